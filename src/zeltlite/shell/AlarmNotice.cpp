/*
 * Signals blinking, and beeping if preferred, every second while ALARMAC has a record for the
 * site's system, which is checked again whenever the pending alarms change.
 */
#include "zeltlite/shell/AlarmNotice.h"

#include "core/site/TDataModule1.h"

constexpr int kBeeps = 6;

AlarmNotice::AlarmNotice(TDataModule1& site, QObject* parent) : QObject(parent), site_(site) {
  AlarmNotifyTimer.setInterval(1000);
  connect(&AlarmNotifyTimer, &QTimer::timeout, this, &AlarmNotice::tick);
  connect(&site.alarms, &PendingAlarms::changed, this, &AlarmNotice::UpdateAlarmNotify);
}

void AlarmNotice::UpdateAlarmNotify() {
  if (site_.database.exists("ALARMAC", {site_.system()})) {
    // Starting a running timer again would put off its next tick.
    if (!AlarmNotifyTimer.isActive()) AlarmNotifyTimer.start();
    return;
  }
  AlarmNotifyTimer.stop();
  emit blink(lit_ = false);
}

void AlarmNotice::ResetAlarmNotify() {
  UpdateAlarmNotify();
  beeps_ = 0;
}

void AlarmNotice::tick() {
  const TMorvaPreferences& preferences = site_.preferences;
  if (preferences.BeepContinuousCheck) emit beep();
  // This beep ends after six ticks, until ResetAlarmNotify sets the count back to 0.
  if (preferences.BeepCheck && beeps_ < kBeeps) {
    ++beeps_;
    emit beep();
  }
  emit blink(lit_ = !lit_);
}
