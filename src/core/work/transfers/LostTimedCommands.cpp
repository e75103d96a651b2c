/*
 * Keeps a mark in CONFIG that says until when each panel of a system has been told of the users'
 * timed starts and ends, and queues the lost commands again from there. The times for a mark come
 * from toldUntil(), which looks at the queue, so they hold only as long as the waiting commands
 * are in it. renewLostTimedCommands() reads the mark, takes in what other systems with the same
 * panels have told, queues the commands in steps and then removes the mark. Without a mark, the
 * time that markRun() noted counts. A restore is noted in the same table.
 */
#include "core/work/transfers/LostTimedCommands.h"

#include "base/LocalTime.h"
#include "core/records/Panels.h"
#include "core/records/UserAccess.h"
#include "core/site/Failures.h"
#include "core/site/Marks.h"
#include "core/site/TDataModule1.h"
#include "core/work/transfers/UserDownloads.h"
#include "database/DatabaseVersion.h"

namespace {

// IDs in CONFIG. That of a system's mark is its number below the first; those of its panels follow each other.
constexpr int kRestored = -100;
constexpr int kFirstOfPanels = -1'000'000;
// Panel numbers have to stay below this: panel 2000 of system 1 would get the ID of panel 0 of
// system 2.
constexpr int kPanelsOfSystem = 2000;

const QString kMarks = R"("CONFIG" WHERE ("ID" = ? OR "ID" BETWEEN ? AND ?))";

// System 2, panel 5: -1000000 - 4000 - 5 = -1004005.
int idOfPanel(int system, int panel) {
  return kFirstOfPanels - system * kPanelsOfSystem - panel;
}

// The IDs fall as the panel numbers rise, so the highest panel gives the lower bound that BETWEEN
// wants first.
QVariantList idsOf(int system) {
  return {kRestored - system, idOfPanel(system, kPanelsOfSystem - 1), idOfPanel(system, 1)};
}

// By plain statements, since an older database may lack other fields.
void setNote(TMyDatabase& database, int id, const QString& description, const QString& data = {}) {
  database.execute("CONFIG", R"(DELETE FROM "CONFIG" WHERE "ID" = ?)", {id});
  database.insert("CONFIG", {{"ID", id}, {"DESCRIPTION", description}, {"DATA", data}});
}

QString noteOf(TMyDatabase& database, int id) {
  const Rows notes = database.select("CONFIG", R"(SELECT "DATA" FROM "CONFIG" WHERE "ID" = ?)", {id});
  return notes.empty() ? QString() : notes.front().text("DATA");
}

void unmark(TMyDatabase& database, int system) {
  database.execute("CONFIG", "DELETE FROM " + kMarks, idsOf(system));
}

void mark(TMyDatabase& database, int system, const ToldUntil& told) {
  const QString description = "TimedCommandsLost";
  Transaction transaction(database);
  // An earlier mark may name panels that this one doesn't; their times would otherwise pass for
  // part of it.
  unmark(database, system);
  setNote(database, kRestored - system, description,
          told.time.toString(Qt::ISODate) + ' ' +
              QDateTime::currentDateTime().toString(Qt::ISODateWithMs));  // which tells one mark from another
  for (const auto& [panel, time] : told.ofPanels.asKeyValueRange())
    setNote(database, idOfPanel(system, panel), description, time.toString(Qt::ISODate));
  transaction.commit();
}

// Another system with the same panels, as a copy and its original are, may have told them since this one ran. One that
// never ran has told them nothing itself.
ToldUntil withToldElsewhere(TMyDatabase& database, int system, ToldUntil told) {
  const bool hasRun = lastRun(database, system).has_value();
  QHash<int, QDateTime> elsewhere;
  for (const int other : systemsWithSamePanels(database, system)) {
    const auto run = lastRun(database, other);
    if (!run || (hasRun && *run <= told.time)) continue;
    // Has a value, since toldUntil() falls back on the run that was just found.
    const ToldUntil byOther = toldUntil(database, other).value();
    for (const Row& panel : panels(database, other, 0, PanelUse::InUse)) {
      QDateTime& latest = elsewhere[panel.integer("DROVANTEERNO")];
      latest = std::max(latest, byOther.of(panel.integer("DROVANTEERNO")));
    }
  }
  // With 10:00 here and 12:00 there, 12:00 counts. With 14:00 here, 14:00 stays, but for a system
  // that never ran it is 12:00 all the same.
  for (const auto& [panel, time] : elsewhere.asKeyValueRange())
    told.ofPanels[panel] = hasRun ? std::max(told.of(panel), time) : time;
  return told;
}

}  // namespace

std::optional<ToldUntil> toldUntil(TMyDatabase& database, int system) {
  std::optional<ToldUntil> told = timedCommandsLostSince(database, system);
  // The mark goes before the last run, which may be later than the commands that were lost.
  if (const auto run = lastRun(database, system); run && !told) told = *run;
  if (!told) return told;
  // COALESCE keeps the rows without DATASTR, as NULL <> ? would drop them. If the system's time is
  // 12:00 and the oldest waiting command of a panel was due at 09:30, that panel gets 09:30.
  const QString waiting = R"(SELECT "DROVANO", MIN("SENDDATETIME") AS "SENDDATETIME" FROM "CMDQUE"
                             WHERE "SYSTEMNO" = ? AND "SENDDATETIME" < ? AND COALESCE("DATASTR", '') <> ?
                             GROUP BY "DROVANO")";
  for (const Row& oldest : database.select("CMDQUE", waiting, {system, told->time, kAhead})) {
    const int panel = oldest.integer("DROVANO");
    told->ofPanels[panel] = std::min(told->of(panel), localTime(oldest.dateTime("SENDDATETIME")));
  }
  return told;
}

std::map<int, ToldUntil> toldUntil(TMyDatabase& database) {
  std::map<int, ToldUntil> all;
  for (const Row& row : database.select("ALRMSYS", R"(SELECT "SYSTEMNO" FROM "ALRMSYS")"))
    if (const auto told = toldUntil(database, row.integer("SYSTEMNO"))) all.emplace(row.integer("SYSTEMNO"), *told);
  return all;
}

void markTimedCommandsLost(TMyDatabase& database, int system, const ToldUntil& told) {
  ToldUntil earlier = told;
  if (const auto before = timedCommandsLostSince(database, system)) {
    // of() gives the system's time for a panel that isn't named. With 10:00 in the earlier mark,
    // and 12:00 but 11:00 for panel 3 in the new one, panel 3 gets 10:00. A panel in both lists is
    // done twice with the same result.
    for (const int panel : before->ofPanels.keys() + told.ofPanels.keys())
      earlier.ofPanels[panel] = std::min(told.of(panel), before->of(panel));
    earlier.time = std::min(told.time, before->time);
  }
  mark(database, system, earlier);
}

void markTimedCommandsLost(TMyDatabase& database, const QDateTime& toldOthers, const std::map<int, ToldUntil>& told) {
  for (const Row& row : database.select("ALRMSYS", R"(SELECT "SYSTEMNO" FROM "ALRMSYS")")) {
    const int system = row.integer("SYSTEMNO");
    // toldUntil() has already started from an existing mark, so a time from it replaces the mark.
    // The one time for the others knows nothing of a mark and is merged with it.
    if (const auto known = told.find(system); known != told.end())
      mark(database, system, known->second);
    else
      markTimedCommandsLost(database, system, toldOthers);
  }
}

std::optional<ToldUntil> timedCommandsLostSince(TMyDatabase& database, int system) {
  const QString ofSystem = noteOf(database, kRestored - system);
  if (ofSystem.isEmpty()) return std::nullopt;
  const auto time = [&](int part) {
    return localTime(QDateTime::fromString(ofSystem.section(' ', part, part), Qt::ISODate));
  };
  ToldUntil told = std::min(time(0), time(1));  // older versions noted starts and ends apart
  // The system's own mark comes with this selection; its ID gives a negative number here and is
  // passed over. For system 2, -1004000 + 1004005 is panel 5.
  for (const Row& row : database.select("CONFIG", R"(SELECT "ID", "DATA" FROM )" + kMarks, idsOf(system)))
    if (const int panel = idOfPanel(system, 0) - row.integer("ID"); panel > 0)
      told.ofPanels[panel] = localTime(QDateTime::fromString(row.text("DATA"), Qt::ISODate));
  return told;
}

// Who still has a row in USERCMDS would pass for one whose commands wait.
void markTimedCommandsLostAtRest(TMyDatabase& database) {
  const QString isLost = R"(("%1" IS NOT NULL AND NOT EXISTS
      (SELECT 1 FROM "CMDQUE" "C" WHERE "C"."SYSTEMNO" = "USERCMDS"."SYSTEMNO" AND "C"."COMMANDID" = "%1")))";
  database.execute("USERCMDS",
                   R"(DELETE FROM "USERCMDS" WHERE )" + isLost.arg("START_CMD_ID") + " OR " + isLost.arg("END_CMD_ID"));
  markTimedCommandsLost(database, QDateTime::currentDateTime(), toldUntil(database));
}

void noteRestore(TMyDatabase& database) {
  // Only the row itself counts; its DATA stays empty.
  setNote(database, kRestored, "Restored");
}

bool isJustRestored(TMyDatabase& database) {
  return !database.select("CONFIG", R"(SELECT "ID" FROM "CONFIG" WHERE "ID" = ?)", {kRestored}).empty();
}

void forgetRestore(TMyDatabase& database) {
  if (isJustRestored(database)) database.remove("CONFIG", {kRestored});
}

void markRun(TMyDatabase& database, int system) {
  Marks(database).set(kMarkOfClock, QString::number(system), QDateTime::currentDateTimeUtc().toString(Qt::ISODate));
}

// Of what waited until then nothing is later than now, though the computer's clock may have been ahead.
std::optional<QDateTime> lastRun(TMyDatabase& database, int system) {
  if (checkDatabaseVersion(database).age == DatabaseVersion::Age::Older) return std::nullopt;  // it may have no marks
  const auto clock = Marks(database).find(kMarkOfClock, QString::number(system));
  if (!clock) return std::nullopt;
  return std::min(QDateTime::fromString(clock->data, Qt::ISODate).toLocalTime(), QDateTime::currentDateTime());
}

// Whoever asks again while that is being done may have a new reason, so it begins anew.
void renewLostTimedCommands(TDataModule1& site) {
  TMyDatabase& database = site.database;
  const int system = site.system();
  if (!timedCommandsLostSince(database, system)) return;
  const ToldUntil told = withToldElsewhere(database, system, toldUntil(database, system).value());
  const QString name = "Timed commands";
  // An earlier run goes first, or two would queue the same commands.
  delete site.queue.findChild<Steps*>(name);
  auto* steps = new Steps(database, &site.queue);
  steps->setObjectName(name);
  QObject::connect(steps, &Steps::finished, steps, [&site, steps](const LongJob::Outcome& outcome) {
    steps->deleteLater();
    if (outcome.error)
      tellFailure(site.shell, *outcome.error,
                  "The users' timed starts and ends could not be queued again. Morva tries again at its next start.");
  });
  // A mark that is written while the steps run has another text, so it isn't removed at the end
  // and waits for the next renewal.
  const QString mark = noteOf(database, kRestored - system);
  steps->write([&site, system, mark, all = TimedCommandsOfAll(site, told)]() mutable {
    if (site.system() != system) return false;  // it goes on when this system is the current one again
    if (all.queueMore()) return true;
    if (noteOf(site.database, kRestored - system) == mark) unmark(site.database, system);
    return false;
  });
}

void dropTimedCommandsToldElsewhere(TDataModule1& site, int system) {
  // If this system ran until 08:00 and the other until 17:00, the span from 08:00 to 17:00 is
  // dropped. For one that never ran, the span begins in 1900.
  const QDateTime since = lastRun(site.database, system).value_or(QDate(1900, 1, 1).startOfDay());
  for (const int other : systemsWithSamePanels(site.database, system))
    if (const auto until = lastRun(site.database, other); until && since < *until)
      site.queue.removeDue(system, other, since, *until);
}
