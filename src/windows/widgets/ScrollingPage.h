#pragma once

#include <QScrollArea>

// Holds a page of controls. Unseen while there is room; on a small screen the page keeps its size and scrolls, also to
// the control that gets the keyboard. When it comes to hold more, its window grows as far as there is room.
class ScrollingPage : public QScrollArea {
 public:
  explicit ScrollingPage(QWidget* page);

  QSize sizeHint() const override;

 protected:
  bool event(QEvent* event) override;

 private:
  void growWindow();

  QSize needed_;  // the most so far
};
