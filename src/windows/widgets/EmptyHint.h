#pragma once

#include <QAbstractItemView>
#include <QLabel>

// Tells in an empty list what it will hold and how it gets filled.
class EmptyHint : public QLabel {
  Q_OBJECT

 public:
  EmptyHint(const QString& text, QAbstractItemView* list);

 protected:
  bool eventFilter(QObject* viewport, QEvent* event) override;

 private:
  QAbstractItemView* list_;
};
