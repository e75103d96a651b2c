/*
 * Turns pending alarms into blink and beep signals. A change of the alarms starts or stops the
 * one-second timer, and tick() emits the signals, with lookForChange() deciding when the limited
 * beeps start over.
 */
#include "zeltlite/shell/notices/AlarmNotice.h"

#include "core/site/TDataModule1.h"

constexpr int kBeeps = 6;

AlarmNotice::AlarmNotice(TDataModule1& site, QObject* parent) : QObject(parent), site_(site) {
  AlarmNotifyTimer.setInterval(1000);
  connect(&AlarmNotifyTimer, &QTimer::timeout, this, &AlarmNotice::tick);
  connect(&site.alarms, &PendingAlarms::changed, this, &AlarmNotice::UpdateAlarmNotify);
}

void AlarmNotice::UpdateAlarmNotify() {
  mayHaveChanged_ = true;
  if (site_.database.exists("ALARMAC", {site_.system()})) {
    // A running timer is left alone: restarted at every change, it would never fire while changes
    // came faster than once a second.
    if (!AlarmNotifyTimer.isActive()) AlarmNotifyTimer.start();
    return;
  }
  AlarmNotifyTimer.stop();
  emit blink(lit_ = false);
}

void AlarmNotice::ResetAlarmNotify() {
  if (!AlarmNotifyTimer.isActive()) UpdateAlarmNotify();
  mayHaveChanged_ = true;
  beeps_ = 0;
}

// Whichever workplace added or acknowledged an alarm, the beeps begin anew; not for an event that is no alarm.
void AlarmNotice::lookForChange() {
  if (!std::exchange(mayHaveChanged_, false)) return;
  const std::pair pending(site_.alarms.newest(), site_.alarms.count());
  // If one of two alarms is acknowledged, the count falls from 2 to 1, the pairs differ, and up to
  // six beeps follow.
  if (std::exchange(beepedFor_, pending) != pending) beeps_ = 0;
}

void AlarmNotice::tick() {
  const TMorvaPreferences& preferences = site_.preferences;
  if (preferences.BeepContinuousCheck) emit beep();
  if (preferences.BeepCheck) lookForChange();
  if (preferences.BeepCheck && beeps_ < kBeeps) {
    ++beeps_;
    emit beep();
  }
  emit blink(lit_ = !lit_);
}
