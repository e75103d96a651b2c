#include "panel/engine/events/EventSpace.h"

#include <QFileInfo>

#include "core/site/TDataModule1.h"
#include "machine/ServerPlace.h"
#include "machine/files/Folders.h"

namespace {

constexpr int kCountedEvery = 1000;  // events
constexpr std::chrono::hours kLookForGapsEvery{1};
constexpr int kLookAtDiskEvery = 10'000;  // milliseconds
constexpr int kFresh = 24 * 3600;         // seconds

double neededFree(RememberedRows& remembered) {
  const Rows found =
      remembered.select("CONFIG", R"(SELECT "DATA" FROM "CONFIG" WHERE "DESCRIPTION" = ?)", {"DiskFree"});
  return found.empty() ? 0 : found.front().text("DATA").toDouble();
}

QString GetDatabaseDrive(const TMyDatabase& database) {
  return QFileInfo(database.alias().database).absolutePath();
}

// MIN gives the newest, MAX the oldest; 0 when the log is empty.
int endOfLog(TDataModule1& site, const QString& function) {
  const QString sql =
      QString(R"(SELECT %1("ALARMNUMBER") AS "ALARMNUMBER" FROM "ALARM" WHERE "SYSTEMNO" = ?)").arg(function);
  return site.database.select("ALARM", sql, {site.system()}).front().integer("ALARMNUMBER");
}

// The first that a purge takes, since it leaves the alarms that nobody has answered; 0 when there is none.
int oldestToPurge(TDataModule1& site) {
  const QString sql = R"(SELECT "ALARMNUMBER" FROM "ALARM" WHERE "SYSTEMNO" = ?
      AND NOT EXISTS (SELECT 1 FROM "ALARMAC" "P" WHERE "P"."SYSTEMNO" = "ALARM"."SYSTEMNO"
                      AND "P"."ALARMNUMBER" = "ALARM"."ALARMNUMBER")
      ORDER BY "SYSTEMNO" DESC, "ALARMNUMBER" DESC)";
  const Rows oldest = site.database.select("ALARM", site.database.limited(sql, 1), {site.system()});
  return oldest.empty() ? 0 : oldest.front().integer("ALARMNUMBER");
}

}  // namespace

EventSpace::EventSpace(TDataModule1& site, qint64 limit) : site_(site), mostEvents_(limit / kEventBytes) {
  QObject::connect(&site.database, &TMyDatabase::committed, &asker_, [this] { isToldOnTrust_ = false; });
  QObject::connect(&site.database, &TMyDatabase::rolledBack, &asker_, [this] {
    if (std::exchange(isToldOnTrust_, false)) site_.preferences.diskFullTold = false;
  });
}

void EventSpace::makeRoom() {
  const bool isFull = isLogFull();
  if ((isDiskFull() && !isOldestAFreshAlarm()) || isFull) DeleteOldestEvent();
  ++events_;
}

// After a purge the oldest events are alarms that nobody has answered. They stay as long as there is room.
bool EventSpace::isLogFull() {
  if (--untilCounted_ < 0) countEvents();
  if (events_ >= mostEvents_ && oldestToPurge_ != 0 &&
      !site_.database.exists("ALARM", {site_.system(), oldestToPurge_})) {
    oldestToPurge_ = 0;
    nextLookForGaps_.setRemainingTime(0);
    countEvents();
  }
  return events_ >= mostEvents_;
}

// Events are numbered without gaps until some are taken out, so the numbers tell how many there are at most. Only near
// the limit they are really counted, and not in every storm: a server takes seconds, in which no alarm is stored.
void EventSpace::countEvents() {
  untilCounted_ = kCountedEvery;
  const int oldest = endOfLog(site_, "MAX");
  const qint64 numbers = oldest == 0 ? 0 : qint64(oldest) - endOfLog(site_, "MIN") + 1;
  if (numbers + kCountedEvery > mostEvents_ && nextLookForGaps_.hasExpired()) {
    nextLookForGaps_.setRemainingTime(kLookForGapsEvery);
    gaps_ = numbers -
            site_.database
                .select("ALARM", R"(SELECT COUNT(*) AS "DATA1" FROM "ALARM" WHERE "SYSTEMNO" = ?)", {site_.system()})
                .front()
                .integer("DATA1");
  }
  events_ = numbers - gaps_;
}

bool EventSpace::isDiskFull() {
  if (!nextLookAtDisk_.hasExpired()) return isDiskFull_;
  nextLookAtDisk_.setRemainingTime(kLookAtDiskEvery);
  const double needed = neededFree(site_.remembered);
  const QString folder = GetDatabaseDrive(site_.database);
  const double free = GetDiskFreeBytes(folder);
  isDiskFull_ = needed > 0 && free >= 0 && free < DiskPercentToBytes(folder, needed) && isDatabaseHere();
  if (isDiskFull_ && !site_.preferences.diskFullTold) {
    site_.events.AddInternalAlarm(
        "Disk full to user specified amount. Now deleting oldest event from log for each event added");
    site_.preferences.diskFullTold = isToldOnTrust_ = true;
  }
  return isDiskFull_;
}

// A folder of that name here says nothing about the disk of a server elsewhere. Asked only when it matters, and until
// the answer is there nothing is deleted. A look-up may also fail, so the next look at the disk asks again.
bool EventSpace::isDatabaseHere() {
  if (!isDatabaseHere_)
    askIfThisComputer(site_.database.alias().host, &asker_, [this](bool isHere) { isDatabaseHere_ = isHere; });
  return isDatabaseHere_;
}

// While the disk is full an open alarm stays for a day, even if it is the oldest event of a short log: nobody may have
// seen it yet.
bool EventSpace::isOldestAFreshAlarm() {
  const Rows oldest = site_.database.select("ALARMAC", R"(SELECT "ALARMDATE" FROM "ALARMAC" WHERE "SYSTEMNO" = ?
      AND "ALARMNUMBER" = (SELECT MAX("ALARMNUMBER") FROM "ALARM" WHERE "SYSTEMNO" = ?))",
                                            {site_.system(), site_.system()});
  if (oldest.empty()) return false;
  const QDateTime raised = oldest.front().dateTime("ALARMDATE");
  return raised.isValid() && std::abs(raised.secsTo(QDateTime::currentDateTime())) < kFresh;
}

void EventSpace::DeleteOldestEvent() {
  site_.shell.AddLine("~~~~~~~~TPollObj.DeleteOldestEvent");
  const int number = endOfLog(site_, "MAX");
  if (number == 0) return;
  if (site_.alarms.find(number)) {
    if (number == site_.alarms.current())
      return site_.shell.AddLine("Not deleting because resp dialog open%%%%%%%%%%%%%%%");
    site_.shell.AddLine("Deleting alarmac%%%%%%%%%%%%%%%%%%%%%%%%%%%%%%%");
    site_.database.remove("ALARMAC", {site_.system(), number});
  }
  site_.database.remove("ALARM", {site_.system(), number});
  --events_;
  if (oldestToPurge_ == 0 || oldestToPurge_ == number) oldestToPurge_ = oldestToPurge(site_);
}
