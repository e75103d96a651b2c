#pragma once

#include <QDateTime>
#include <QDeadlineTimer>
#include <QHash>

// A panel that was out of reach tells afterwards what it kept: also who went through its doors, and may have gone on
// since through those of another one. So each event has its moment by this computer's clock. What a panel tells as it
// happens has that of now, whatever its own clock shows. What it tells after its return has its time, corrected by what
// its clock showed then.
class LatePassages {
 public:
  // Who has told nothing old for so long has told all that it kept.
  explicit LatePassages(std::chrono::milliseconds pause = std::chrono::seconds(15)) : pause_(pause) {}

  void panelReturned(int panel) { catchingUp_[panel] = QDeadlineTimer(pause_); }
  void clockShows(int panel, const QDateTime& time);  // now
  void reported(int panel, const QDateTime& time);

  bool isCatchingUp(int panel) const { return !catchingUp_.value(panel).hasExpired(); }
  bool isClockKnown(int panel) const { return behind_.contains(panel); }
  QDateTime momentOf(int panel, const QDateTime& time) const;
  bool isKept(int panel, const QDateTime& time) const;  // it didn't happen just now

 private:
  const std::chrono::milliseconds pause_;
  QHash<int, QDeadlineTimer> catchingUp_;  // by panel
  QHash<int, qint64> behind_;              // by panel: its clock, in seconds
};
