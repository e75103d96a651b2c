#pragma once

#include <QTimer>

struct TDataModule1;

// Makes pending alarms seen and heard: while the current system has any, "ALARM" blinks and the program beeps as the
// preferences say.
class AlarmNotice : public QObject {
  Q_OBJECT

 public:
  AlarmNotice(TDataModule1& site, QObject* parent);

  void UpdateAlarmNotify();
  void ResetAlarmNotify();  // another alarm: all beeps anew
  void tick();              // once a second while alarms are pending
  bool isPending() const { return AlarmNotifyTimer.isActive(); }

 signals:
  void blink(bool lit);
  void beep();

 private:
  void lookForChange();

  TDataModule1& site_;
  QTimer AlarmNotifyTimer;
  int beeps_ = 0;
  bool mayHaveChanged_ = true;
  std::pair<int, int> beepedFor_;  // the newest pending alarm, and how many there were
  bool lit_ = false;
};
