#pragma once

#include <QFrame>
#include <QMap>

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
  void showWhyNoAlarms(const QString& reason);  // empty: they come
  QStringList notices() const;                  // what is red here, in words; some may be empty
  void setPortLamp(int port, PortLamp lamp);
  void setWatching(bool isWatching);  // while no alarm can be stored, traffic is no reason for green

 signals:
  void queueDoubleClicked();
  void alarmDoubleClicked();
  void noticeChanged();

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override;

 private:
  void paintLamp(int port);
  QString faultsFrom(int firstPort) const;
  void setNotice(QLabel* notice, const QString& text);  // empty: hidden

  QMap<int, PortLamp> states_;
  bool isWatching_ = true;
  QLabel* moreFaults_;
  QLabel* noAlarms_;
  QLabel* lCommand;
  QProgressBar* gCmdQueStatus;
  QLabel* Panel2;
  QList<QLabel*> lamps_;
};
