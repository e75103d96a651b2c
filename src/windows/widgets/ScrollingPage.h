#pragma once

#include <QScrollArea>

// Holds a page of controls. Unseen while there is room; on a small screen the page keeps its size and scrolls, also to
// the control that gets the keyboard.
class ScrollingPage : public QScrollArea {
 public:
  explicit ScrollingPage(QWidget* page);

  QSize sizeHint() const override;
};
