#pragma once

#include <QObject>

class QMdiArea;

// Where a button or label of the active window has the same Alt key as a menu, the window comes first.
class AltKeys : public QObject {
 public:
  explicit AltKeys(QMdiArea* windows);

 private:
  bool eventFilter(QObject* object, QEvent* event) override;

  QMdiArea* windows_;
};
