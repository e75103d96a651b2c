#include "histview/LogReach.h"

#include "core/archives/EventWalk.h"
#include "database/TMyDatabase.h"

namespace {

QString timeOf(const Row& event) {
  return event.dateTime("ALARMDATE").toString("dd/MM/yyyy HH:mm");
}

}  // namespace

QString reachOfLog(LongJob::Worker& worker, int system) {
  TMyDatabase& database = worker.database();
  // The first by its number: a panel's clock may have given any time.
  const Rows first = database.select("ALARM",
                                     database.limited(R"(SELECT "ALARMDATE" FROM "ALARM" WHERE "SYSTEMNO" = ?
                                          ORDER BY "SYSTEMNO" DESC, "ALARMNUMBER" DESC)",
                                                      1),
                                     {system});
  if (first.empty()) return {};
  const QString since = " since " + timeOf(first.front());
  // A purge leaves old alarms that are still open, and a restore has a gap before it.
  const EventSelection removals{
      .system = system,
      .condition = R"("USERNAME" = 'System' AND ("ALARMDETAILS" LIKE 'Morva data purge performed%Success Ok'
                                                 OR "ALARMDETAILS" LIKE 'Morva data Restore performed%Success Ok'))",
      .fields = {"ALARMDETAILS"},
      .newestFirst = true};
  for (EventWalk walk(database, removals); const auto found = walk.next(); worker.stopIfCancelled()) {
    if (found->empty()) continue;
    const bool isPurge = found->front().text("ALARMDETAILS").contains("purge");
    return since +
           QString(". Events from before the %1 of %2 may be missing: Open shows those in %3.")
               .arg(isPurge ? "purge" : "restore", timeOf(found->front()), isPurge ? "its archive" : "OldDBBackup");
  }
  return since;
}
