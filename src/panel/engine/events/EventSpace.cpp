#include "panel/engine/events/EventSpace.h"

#include <QFileInfo>

#include "core/site/TDataModule1.h"
#include "machine/files/Folders.h"

namespace {

constexpr int kCountedEvery = 1000;       // events
constexpr int kLookAtDiskEvery = 10'000;  // milliseconds
constexpr int kFresh = 24 * 3600;         // seconds

double neededFree(TMyDatabase& database) {
  const Rows found = database.select("CONFIG", R"(SELECT "DATA" FROM "CONFIG" WHERE "DESCRIPTION" = ?)", {"DiskFree"});
  return found.empty() ? 0 : found.front().text("DATA").toDouble();
}

}  // namespace

void EventSpace::makeRoom() {
  const bool isFull = isLogFull();
  if ((isDiskFull() && !isOldestAFreshAlarm()) || isFull) DeleteOldestEvent();
  ++events_;
}

// Events are numbered without gaps until some are taken out, so the numbers tell how many there are at most. Only near
// the limit they are really counted.
bool EventSpace::isLogFull() {
  if (--untilCounted_ < 0) {
    untilCounted_ = kCountedEvery;
    const Row ends = site_.database
                         .select("ALARM",
                                 R"(SELECT (SELECT MIN("ALARMNUMBER") FROM "ALARM" WHERE "SYSTEMNO" = ?) AS "DATA1",
                                           (SELECT MAX("ALARMNUMBER") FROM "ALARM" WHERE "SYSTEMNO" = ?) AS "DATA2"
                                    FROM "CONFIG" WHERE "ID" = 1)",
                                 {site_.system(), site_.system()})
                         .front();
    events_ = ends.isNothing("DATA1") ? 0 : qint64(ends.integer("DATA2")) - ends.integer("DATA1") + 1;
    if (events_ + kCountedEvery > mostEvents_)
      events_ =
          site_.database
              .select("ALARM", R"(SELECT COUNT(*) AS "DATA1" FROM "ALARM" WHERE "SYSTEMNO" = ?)", {site_.system()})
              .front()
              .integer("DATA1");
  }
  return events_ >= mostEvents_;
}

bool EventSpace::isDiskFull() {
  if (!nextLookAtDisk_.hasExpired()) return isDiskFull_;
  nextLookAtDisk_.setRemainingTime(kLookAtDiskEvery);
  const double needed = neededFree(site_.database);
  const QString folder = QFileInfo(site_.database.alias().database).absolutePath();
  const double free = GetDiskFreeBytes(folder);
  isDiskFull_ = needed > 0 && free >= 0 && free < DiskPercentToBytes(folder, needed);
  if (isDiskFull_ && !std::exchange(site_.preferences.diskFullTold, true))
    site_.events.AddInternalAlarm(
        "Disk full to user specified amount. Now deleting oldest event from log for each event added");
  return isDiskFull_;
}

// Others may have filled the disk while the log is short. Then a few events would push out an alarm that nobody has
// seen yet, the one about the disk included.
bool EventSpace::isOldestAFreshAlarm() {
  const Rows oldest = site_.database.select("ALARMAC", R"(SELECT "ALARMDATE" FROM "ALARMAC" WHERE "SYSTEMNO" = ?
      AND "ALARMNUMBER" = (SELECT MAX("ALARMNUMBER") FROM "ALARM" WHERE "SYSTEMNO" = ?))",
                                            {site_.system(), site_.system()});
  if (oldest.empty()) return false;
  const QDateTime raised = oldest.front().dateTime("ALARMDATE");
  return raised.isValid() && std::abs(raised.secsTo(QDateTime::currentDateTime())) < kFresh;
}

void EventSpace::DeleteOldestEvent() {
  const Rows oldest = site_.database.select(
      "ALARM", R"(SELECT MAX("ALARMNUMBER") AS "ALARMNUMBER" FROM "ALARM" WHERE "SYSTEMNO" = ?)", {site_.system()});
  if (oldest.front().isNothing("ALARMNUMBER")) return;
  const int number = oldest.front().integer("ALARMNUMBER");
  if (number == site_.alarms.current()) return;  // an operator is dealing with it
  site_.database.remove("ALARMAC", {site_.system(), number});
  site_.database.remove("ALARM", {site_.system(), number});
  --events_;
}
