#include "core/work/transfers/LostTimedCommands.h"

#include <QScopedValueRollback>

#include "core/records/Panels.h"
#include "core/records/UnseenRecords.h"
#include "core/site/Failures.h"
#include "core/site/Marks.h"
#include "core/site/TDataModule1.h"
#include "core/work/transfers/UserDownloads.h"
#include "database/DatabaseVersion.h"

namespace {

constexpr int kMarkRow = -100;  // below it those of panels
const QString kMarkRows = QString(R"("CONFIG" WHERE "ID" <= %1)").arg(kMarkRow);
const QString kMarkOfCopy = "untimed", kMarkOfUpload = "uploaded", kMarkOfRest = "resting";  // of one system

class Renewal {
 public:
  Renewal(TDataModule1& site, const QList<int>& systems, const LostSince& lost, bool wereEditedSince,
          const std::function<void()>& unmark)
      : site_(site), systems_(systems), lost_(lost), wereEditedSince_(wereEditedSince), unmark_(unmark) {}

  bool operator()() {
    if (systems_.isEmpty()) {
      unmark_();
      return false;
    }
    // The queue serves the current system. Nobody sees the change: no event loop runs inside a piece.
    const QScopedValueRollback current(site_.session.GlobalSystemNo, systems_.first());
    if (!ofSystem_) ofSystem_.emplace(site_, lost_.time, lost_.ofPanels.value(systems_.first()), wereEditedSince_);
    if (!ofSystem_->queueMore()) {
      systems_.removeFirst();
      ofSystem_.reset();
    }
    return true;
  }

 private:
  TDataModule1& site_;
  QList<int> systems_;
  const LostSince lost_;
  const bool wereEditedSince_;
  const std::function<void()> unmark_;
  std::optional<TimedCommandsOfAll> ofSystem_;
};

// The current one first.
QList<int> allSystems(TDataModule1& site) {
  QList<int> systems;
  for (const Row& system : site.database.rows("ALRMSYS")) {
    const int number = system.integer("SYSTEMNO");
    systems.insert(number == site.system() ? 0 : systems.size(), number);
  }
  return systems;
}

// Unless that is still being done.
void renew(TDataModule1& site, const QList<int>& systems, LostSince lost, bool wereEditedSince,
           const std::function<void()>& unmark) {
  const QString name = QString("Timed commands of %1 since %2")
                           .arg(systems.size() == 1 ? systems[0] : 0)
                           .arg(lost.time.toString(Qt::ISODate));
  if (site.queue.findChild<Steps*>(name)) return;
  const QDateTime now = QDateTime::currentDateTime();
  lost.time = lost.time.isValid() ? std::min(lost.time, now) : now;
  auto* steps = new Steps(site.database, &site.queue);
  steps->setObjectName(name);
  QObject::connect(steps, &Steps::finished, steps, [&site, steps](const LongJob::Outcome& outcome) {
    steps->deleteLater();
    if (outcome.error)
      tellFailure(site.shell, *outcome.error,
                  "The users' timed starts and ends could not be queued again. Morva tries again at its next start.");
  });
  steps->write(Renewal(site, systems, lost, wereEditedSince, unmark));
}

// Nothing when it never ran.
std::optional<QDateTime> lastRun(Marks& marks, int system) {
  const auto mark = marks.find(kMarkOfClock, QString::number(system));
  return mark ? std::optional(QDateTime::fromString(mark->data, Qt::ISODate).toLocalTime()) : std::nullopt;
}

// Another system, as the original of a copy, has told panels of this one its users' starts and ends. They may be others
// by now, so these aren't told again; but for panels that were away, or that it doesn't talk to.
struct SentElsewhere {
  int by = 0;  // system
  QString until;
  QHash<int, QDateTime> lackingSince;  // by panel
};

SentElsewhere sentElsewhere(TMyDatabase& database, int system, const QDateTime& since) {
  const QString newest = R"(SELECT "ALARMDATE" FROM "ALARM" WHERE "SYSTEMNO" = ? AND "DROVANTEERNO" > 0
                            AND "INTERNAL" = 0 ORDER BY "SYSTEMNO", "ALARMNUMBER")";
  SentElsewhere latest;
  Marks marks(database);
  for (const int other : systemsWithSamePanels(database, system)) {
    std::optional<QDateTime> until = lastRun(marks, other);  // at night and on Sundays the panels report nothing
    for (const Row& event : database.select("ALARM", database.limited(newest, 1), {other}))
      until = std::max(until, std::optional(event.dateTime("ALARMDATE")));
    if (!until) continue;
    until = std::min(*until, QDateTime::currentDateTime());  // a panel's clock may be ahead, and this computer's was
    if (const QString text = until->toString(Qt::ISODate); text > latest.until)
      latest = {other, text, lackingSince(database, *until, other)};
  }
  QSet<int> told;
  for (const Row& panel : panels(database, latest.by, 0, PanelUse::InUse)) told += panel.integer("DROVANTEERNO");
  for (const Row& panel : panels(database, system, 0, PanelUse::InUse))
    if (const int number = panel.integer("DROVANTEERNO"); !told.contains(number)) latest.lackingSince[number] = since;
  return latest;
}

}  // namespace

void markTimedCommandsLost(TMyDatabase& database, const LostSince& since) {
  if (timedCommandsLostSince(database)) return;  // the earlier time counts
  int id = kMarkRow;
  const auto mark = [&](const QDateTime& time, const QString& ofPanel = {}) {
    database.insert(
        "CONFIG", {{"ID", id--}, {"DESCRIPTION", "TimedCommandsLost"}, {"DATA", time.toString(Qt::ISODate) + ofPanel}});
  };
  mark(since.time);
  for (const auto& [system, panels] : since.ofPanels.asKeyValueRange())
    for (const auto& [panel, time] : panels.asKeyValueRange()) mark(time, QString(" %1 %2").arg(system).arg(panel));
}

// By a plain statement, since an older database may lack other fields.
std::optional<LostSince> timedCommandsLostSince(TMyDatabase& database) {
  std::optional<LostSince> since;
  for (const Row& mark : database.select("CONFIG", R"(SELECT "DATA" FROM )" + kMarkRows + R"( ORDER BY "ID" DESC)")) {
    const QStringList data = mark.text("DATA").split(' ');  // time, system, panel
    const QDateTime time = QDateTime::fromString(data[0], Qt::ISODate);
    if (since)
      since->ofPanels[data.value(1).toInt()][data.value(2).toInt()] = time;
    else
      since = time;
  }
  return since;
}

void noteRestore(TMyDatabase& database) {
  database.update("CONFIG", {kMarkRow}, {{"DESCRIPTION", "Restored"}});
}

bool isJustRestored(TMyDatabase& database) {
  return !database.select("CONFIG", R"(SELECT "ID" FROM )" + kMarkRows + R"( AND "DESCRIPTION" = 'Restored')").empty();
}

QHash<int, QDateTime> lackingSince(TMyDatabase& database, const QDateTime& until, int system) {
  const QString waiting = R"(SELECT "DROVANO", MIN("SENDDATETIME") AS "SENDDATETIME" FROM "CMDQUE" "C"
                             WHERE "SYSTEMNO" = ? AND "SENDDATETIME" <= ?
                             AND EXISTS (SELECT 1 FROM "DROVA" "P" WHERE "P"."SYSTEMNO" = "C"."SYSTEMNO"
                                         AND "P"."DROVANTEERNO" = "C"."DROVANO" AND "P"."MODE" > 0)
                             GROUP BY "DROVANO")";
  QHash<int, QDateTime> since;
  for (const Row& panel : database.select("CMDQUE", waiting, {system, until}))
    since[panel.integer("DROVANO")] = panel.dateTime("SENDDATETIME").addSecs(-1);
  return since;
}

// Who still has a row in USERCMDS would pass for one whose commands wait.
void markTimedCommandsLostAtRest(TMyDatabase& database) {
  const QString isLost = R"(("%1" IS NOT NULL AND NOT EXISTS
      (SELECT 1 FROM "CMDQUE" "C" WHERE "C"."SYSTEMNO" = "USERCMDS"."SYSTEMNO" AND "C"."COMMANDID" = "%1")))";
  database.execute("USERCMDS",
                   R"(DELETE FROM "USERCMDS" WHERE )" + isLost.arg("START_CMD_ID") + " OR " + isLost.arg("END_CMD_ID"));
  QString lastRun;
  if (checkDatabaseVersion(database).age != DatabaseVersion::Age::Older)  // an older one may have no marks
    for (const Mark& clock : Marks(database).all(kMarkOfClock)) lastRun = std::max(lastRun, clock.data);
  const QDateTime since = QDateTime::fromString(lastRun, Qt::ISODate);
  markTimedCommandsLost(database, since.isValid() ? since.toLocalTime() : QDateTime::currentDateTime());
}

void markTimedCommandsLost(Marks& marks, int system, const QDateTime& since) {
  marks.set(kMarkOfCopy, QString::number(system),
            std::max(since, lastRun(marks, system).value_or(since)).toString(Qt::ISODate));
  noteRest(marks, system);  // whoever only looks into it has them queued
}

void markTimedCommandsLost(TDataModule1& site) {
  markTimedCommandsLost(site.database, site.system());
}

void markTimedCommandsLost(TMyDatabase& database, int system) {
  Marks marks(database);
  const QString subject = QString::number(system);
  if (!marks.find(kMarkOfUpload, subject))  // the earlier time counts
    marks.set(kMarkOfUpload, subject, QDateTime::currentDateTime().toString(Qt::ISODate));
}

void noteRest(Marks& marks, int system) {
  const QString subject = QString::number(system);
  if (!marks.find(kMarkOfRest, subject))  // a third one may have been active before
    marks.set(kMarkOfRest, subject, QDateTime::currentDateTime().toString(Qt::ISODate));
}

void forgetTimedCommandsOfRest(TDataModule1& site, int system) {
  const QString subject = QString::number(system);
  const auto rest = Marks(site.database).find(kMarkOfRest, subject);
  if (!rest) return;
  const QDateTime since = QDateTime::fromString(rest->data, Qt::ISODate);
  const SentElsewhere sent = sentElsewhere(site.database, system, since);
  const QDateTime until = QDateTime::fromString(sent.until, Qt::ISODate);
  const QString due = R"(SELECT DISTINCT "DROVANO" FROM "CMDQUE" WHERE "SYSTEMNO" = ? AND "SENDDATETIME" > ?
                         AND "SENDDATETIME" <= ?)";
  for (const Row& row : site.database.select("CMDQUE", due, {system, since, until})) {
    const int panel = row.integer("DROVANO");
    site.queue.removeDue(system, panel, since, sent.lackingSince.value(panel, until), sent.by);
  }
  Marks(site.database).remove(kMarkOfRest, subject);
}

void renewLostTimedCommands(TDataModule1& site) {
  TMyDatabase& database = site.database;
  if (const auto lost = timedCommandsLostSince(database))
    renew(site, allSystems(site), *lost, false,
          [&database] { database.execute("CONFIG", "DELETE FROM " + kMarkRows); });
  const QString system = QString::number(site.system());
  for (const QString& kind : {kMarkOfCopy, kMarkOfUpload})
    if (const auto mark = Marks(database).find(kind, system)) {
      SentElsewhere sent;
      if (kind == kMarkOfCopy) {
        // Meanwhile another system may have given its panels other users.
        if (QDateTime::fromString(mark->data, Qt::ISODate).date() < QDate::currentDate())
          forgetUsersOfPanels(database, site.system());
        sent = sentElsewhere(database, site.system(), QDateTime::fromString(mark->data, Qt::ISODate));
      }
      LostSince lost = QDateTime::fromString(std::max(mark->data, sent.until), Qt::ISODate);
      lost.ofPanels[site.system()] = sent.lackingSince;
      renew(site, {site.system()}, lost, kind == kMarkOfUpload,
            [&database, kind, system] { Marks(database).remove(kind, system); });
    }
}
