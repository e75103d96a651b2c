#pragma once

#include <QFrame>

#include "core/site/ShellServices.h"

class QLabel;
class QProgressBar;

// The strip above the status bar: the command queue with its gauge, the blinking "ALARM" and a lamp for each port.
class StatusStrip : public QFrame {
  Q_OBJECT

 public:
  explicit StatusStrip(QWidget* parent);

  void showQueue(int waiting, const QString& sending);
  void showAlarm(bool lit);
  void showSilentServer(const QString& host);  // empty: it answers
  void setPortLamp(int port, PortLamp lamp);

 signals:
  void queueDoubleClicked();
  void alarmDoubleClicked();

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override;

 private:
  QLabel* silentServer_;
  QLabel* lCommand;
  QProgressBar* gCmdQueStatus;
  QLabel* Panel2;
  QList<QLabel*> lamps_;
};
