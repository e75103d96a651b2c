#pragma once

#include <QLabel>
#include <QTimer>

// A red bar across the main window for as long as a fault lasts. It can't be closed.
class FaultBar : public QLabel {
  Q_OBJECT

 public:
  explicit FaultBar(QWidget* parent);

  void showFault(const QString& text);  // empty: it is over

 signals:
  void remind(const QString& text, bool isNew);  // when it begins, and then every few seconds

 private:
  QTimer reminder_{this};
};
