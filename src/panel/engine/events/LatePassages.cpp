#include "panel/engine/events/LatePassages.h"

namespace {

constexpr int kClocksDiffer = 60;  // seconds; one that is further ahead of the computer's is wrong
constexpr int kWaitsForPoll = 5;   // seconds: by so much the delay of events differs that are told as they happen

}  // namespace

void LatePassages::panelReturned(int panel) {
  backlogs_[panel] = catchingUp_[panel] = QDeadlineTimer(pause_);
  delays_.remove(panel);
}

void LatePassages::clockShows(int panel, const QDateTime& time) {
  behind_[panel] = time.secsTo(QDateTime::currentDateTime());
}

// In a rush hour no panel pauses. But while it tells what it has kept, it gets nearer to the present with each event.
// On a slow line it may not, so its clock must be as far behind as before, if that is known.
bool LatePassages::isUpToDate(int panel, qint64 behind) {
  Delay& delay = delays_[panel];
  if (!delay.since.isValid() || std::abs(behind - delay.seconds) > kWaitsForPoll) {
    delay.seconds = behind;
    delay.since.start();
  }
  return delay.since.hasExpired(pause_.count()) && std::abs(behind - behind_.value(panel, behind)) <= kClocksDiffer;
}

void LatePassages::reported(int panel, const QDateTime& time) {
  const qint64 behind = time.secsTo(QDateTime::currentDateTime());
  if (isUpToDate(panel, behind)) backlogs_[panel] = catchingUp_[panel] = QDeadlineTimer();
  if (!tellsWhatItKept(panel)) behind_[panel] = behind;
  if (!isCatchingUp(panel)) return;
  const bool isNews = std::abs(behind) <= kClocksDiffer;
  catchingUp_[panel] = isNews ? QDeadlineTimer() : QDeadlineTimer(pause_);
}

bool LatePassages::tellsWhatItKept(int panel) const {
  return !backlogs_.value(panel).hasExpired();
}

void LatePassages::eventStored(int panel, const Row& passage) {
  if (tellsWhatItKept(panel)) backlogs_[panel] = QDeadlineTimer(pause_);
  if (!passage.isNothing("LSTDR_REGION")) entered(passage.integer("DEVICENO"), panel, passage.dateTime("LSTDR_TIME"));
}

LatePassages::Entry LatePassages::entryOf(int panel, const QDateTime& time) const {
  const bool isAhead = time > QDateTime::currentDateTime().addSecs(kClocksDiffer);
  return {panel, isAhead ? QDateTime() : time, momentOf(panel, time)};
}

QDateTime LatePassages::momentOf(int panel, const QDateTime& time) const {
  const auto behind = behind_.find(panel);
  return behind == behind_.end() ? QDateTime() : time.addSecs(*behind);
}

void LatePassages::entered(int user, int panel, const QDateTime& time) {
  entries_[user] = entryOf(panel, time);
}

// One panel tells its passages in their order, also when its clock is set back.
bool LatePassages::isKeptFromBefore(const Entry& last, const Row& passage) const {
  const int panel = passage.integer("LST_DROVA");
  if (!tellsWhatItKept(panel) || last.panel == 0 || last.panel == panel) return false;
  const QDateTime time = passage.dateTime("LSTDR_TIME"), moment = momentOf(panel, time);
  const QDateTime before = last.moment.isValid() ? last.moment : momentOf(last.panel, last.time);
  if (before.isValid() && moment.isValid()) return before > moment;
  const bool isNews = moment.isValid() && moment.secsTo(QDateTime::currentDateTime()) <= kClocksDiffer;
  return !isNews && last.time.isValid() && last.time > time;
}

bool LatePassages::isOutdated(const Row& passage) const {
  return isKeptFromBefore(entries_.value(passage.integer("DEVICENO")), passage);
}

Row LatePassages::newsOf(const Row& passage, const Row& user) const {
  Row news = passage;
  if (isKeptFromBefore(entryOf(user.integer("LST_DROVA"), user.dateTime("LSTDR_TIME")), passage))
    for (const char* field : {"LST_DOOR", "LST_DOORSTR", "LSTDR_TIME", "LSTDR_HEARD", "LST_DROVA", "LST_DROVASTR"})
      news.remove(field);
  return news;
}
