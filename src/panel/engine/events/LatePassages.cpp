#include "panel/engine/events/LatePassages.h"

namespace {

constexpr std::chrono::seconds kPauseAfterBacklog(15);
constexpr int kClocksDiffer = 60;  // seconds; one that is further ahead of the computer's is wrong

}  // namespace

void LatePassages::panelReturned(int panel) {
  backlogs_[panel] = catchingUp_[panel] = QDeadlineTimer(kPauseAfterBacklog);
}

void LatePassages::reported(int panel, const QDateTime& time) {
  if (!tellsWhatItKept(panel)) behind_[panel] = time.secsTo(QDateTime::currentDateTime());
  if (!isCatchingUp(panel)) return;
  const bool isNews = std::abs(time.secsTo(QDateTime::currentDateTime())) <= kClocksDiffer;
  catchingUp_[panel] = isNews ? QDeadlineTimer() : QDeadlineTimer(kPauseAfterBacklog);
}

bool LatePassages::tellsWhatItKept(int panel) const {
  return !backlogs_.value(panel).hasExpired();
}

void LatePassages::eventStored(int panel, const Row& passage) {
  if (tellsWhatItKept(panel)) backlogs_[panel] = QDeadlineTimer(kPauseAfterBacklog);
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
  return last.moment.isValid() && moment.isValid() ? last.moment > moment : last.time.isValid() && last.time > time;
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
