#include "core/work/transfers/LostTimedCommands.h"

#include "core/records/Panels.h"
#include "core/site/Failures.h"
#include "core/site/Marks.h"
#include "core/site/TDataModule1.h"
#include "core/work/transfers/UserDownloads.h"
#include "database/DatabaseVersion.h"

namespace {

// IDs in CONFIG. That of a system's mark is its number below the first.
constexpr int kRestored = -100;

// By plain statements, since an older database may lack other fields.
void setNote(TMyDatabase& database, int id, const QString& description, const QString& data = {}) {
  database.execute("CONFIG", R"(DELETE FROM "CONFIG" WHERE "ID" = ?)", {id});
  database.insert("CONFIG", {{"ID", id}, {"DESCRIPTION", description}, {"DATA", data}});
}

QString noteOf(TMyDatabase& database, int id) {
  const Rows notes = database.select("CONFIG", R"(SELECT "DATA" FROM "CONFIG" WHERE "ID" = ?)", {id});
  return notes.empty() ? QString() : notes.front().text("DATA");
}

// Of what waited until then nothing is later than now, though the computer's clock may have been ahead.
QDateTime timeOf(const Mark& clock) {
  return std::min(QDateTime::fromString(clock.data, Qt::ISODate).toLocalTime(), QDateTime::currentDateTime());
}

}  // namespace

void markTimedCommandsLost(TMyDatabase& database, int system, const LostSince& since) {
  LostSince lost = since;
  if (const auto before = timedCommandsLostSince(database, system)) {
    lost.starts = std::min(lost.starts, before->starts);
    lost.ends = std::min(lost.ends, before->ends);
  }
  setNote(database, kRestored - system, "TimedCommandsLost",
          QStringList{lost.starts.toString(Qt::ISODate), lost.ends.toString(Qt::ISODate),
                      QDateTime::currentDateTime().toString(Qt::ISODateWithMs)}
              .join(' '));  // the last tells one mark from another
}

void markTimedCommandsLost(TMyDatabase& database, const LostSince& since) {
  for (const Row& system : database.select("ALRMSYS", R"(SELECT "SYSTEMNO" FROM "ALRMSYS")"))
    markTimedCommandsLost(database, system.integer("SYSTEMNO"), since);
}

std::optional<LostSince> timedCommandsLostSince(TMyDatabase& database, int system) {
  const QStringList times = noteOf(database, kRestored - system).split(' ');
  if (times.size() < 2) return std::nullopt;
  LostSince since = QDateTime::fromString(times.front(), Qt::ISODate);
  since.ends = QDateTime::fromString(times.value(1), Qt::ISODate);
  return since;
}

// Who still has a row in USERCMDS would pass for one whose commands wait.
void markTimedCommandsLostAtRest(TMyDatabase& database) {
  const QString isLost = R"(("%1" IS NOT NULL AND NOT EXISTS
      (SELECT 1 FROM "CMDQUE" "C" WHERE "C"."SYSTEMNO" = "USERCMDS"."SYSTEMNO" AND "C"."COMMANDID" = "%1")))";
  database.execute("USERCMDS",
                   R"(DELETE FROM "USERCMDS" WHERE )" + isLost.arg("START_CMD_ID") + " OR " + isLost.arg("END_CMD_ID"));
  markTimedCommandsLost(database, lastRun(database).value_or(QDateTime::currentDateTime()));
}

void noteRestore(TMyDatabase& database) {
  setNote(database, kRestored, "Restored");
}

bool isJustRestored(TMyDatabase& database) {
  return !database.select("CONFIG", R"(SELECT "ID" FROM "CONFIG" WHERE "ID" = ?)", {kRestored}).empty();
}

std::optional<QDateTime> lastRun(Marks& marks, int system) {
  const auto mark = marks.find(kMarkOfClock, QString::number(system));
  return mark ? std::optional(timeOf(*mark)) : std::nullopt;
}

std::optional<LostSince> toldUntil(TMyDatabase& database, int system) {
  Marks marks(database);
  const auto run = lastRun(marks, system);
  if (!run) return std::nullopt;
  LostSince told = *run;
  if (const auto lost = timedCommandsLostSince(database, system)) {  // as after a restore, if it hasn't run since
    told.starts = std::max(told.starts, lost->starts);
    told.ends = std::min(told.ends, lost->ends);
  }
  const QString oldest = R"(SELECT "SENDDATETIME" FROM "CMDQUE" "C" WHERE "SYSTEMNO" = ? AND "SENDDATETIME" <= ?
                            AND EXISTS (SELECT 1 FROM "DROVA" "P" WHERE "P"."SYSTEMNO" = "C"."SYSTEMNO"
                                        AND "P"."DROVANTEERNO" = "C"."DROVANO" AND "P"."MODE" > 0)
                            ORDER BY "SYSTEMNO", "SENDDATETIME")";
  for (const Row& waiting : database.select("CMDQUE", database.limited(oldest, 1), {system, told.ends}))
    told.ends = waiting.dateTime("SENDDATETIME").addSecs(-1);
  return told;
}

std::optional<QDateTime> lastRun(TMyDatabase& database) {
  std::optional<QDateTime> last;
  if (checkDatabaseVersion(database).age == DatabaseVersion::Age::Older) return last;  // it may have no marks
  for (const Mark& clock : Marks(database).all(kMarkOfClock)) last = std::max(last, std::optional(timeOf(clock)));
  return last;
}

// Whoever asks again while that is being done may have a new reason, so it begins anew.
void renewLostTimedCommands(TDataModule1& site) {
  TMyDatabase& database = site.database;
  const int system = site.system();
  if (isJustRestored(database)) database.remove("CONFIG", {kRestored});
  std::optional<LostSince> lost = timedCommandsLostSince(database, system);
  if (!lost) return;
  for (const int other : systemsWithSamePanels(database, system))  // as a copy and its original have
    if (const auto told = toldUntil(database, other)) {
      lost->starts = std::max(lost->starts, told->starts);
      lost->ends = std::max(lost->ends, told->ends);
    }
  const QString name = "Timed commands";
  delete site.queue.findChild<Steps*>(name);
  auto* steps = new Steps(database, &site.queue);
  steps->setObjectName(name);
  QObject::connect(steps, &Steps::finished, steps, [&site, steps](const LongJob::Outcome& outcome) {
    steps->deleteLater();
    if (outcome.error)
      tellFailure(site.shell, *outcome.error,
                  "The users' timed starts and ends could not be queued again. Morva tries again at its next start.");
  });
  const QString mark = noteOf(database, kRestored - system);
  steps->write([&site, system, mark, all = TimedCommandsOfAll(site, *lost)]() mutable {
    if (site.system() != system) return false;  // it goes on when this system is the current one again
    if (all.queueMore()) return true;
    if (noteOf(site.database, kRestored - system) == mark) site.database.remove("CONFIG", {kRestored - system});
    return false;
  });
}

void dropTimedCommandsToldElsewhere(TDataModule1& site, int system) {
  Marks marks(site.database);
  const QDateTime since = lastRun(marks, system).value_or(QDate(1900, 1, 1).startOfDay());
  for (const int other : systemsWithSamePanels(site.database, system))
    if (const auto until = lastRun(marks, other); until && since < *until)
      site.queue.removeDue(system, other, since, *until);
}
