#include "core/site/events/EventLog.h"

#include <QDateTime>

#include "core/site/Session.h"
#include "core/site/ShellServices.h"
#include "database/TMyDatabase.h"
#include "database/server/BatchInsert.h"

namespace {

// The fields that an event and its pending alarm have in common.
Row pendingAlarm(const Row& event) {
  Row pending;
  for (const FieldSchema& field : Schema::instance().table("ALARMAC").fields)
    if (event.has(field.name)) pending.set(field.name, event.value(field.name));
  return pending;
}

Row computerEvent(const QString& text) {
  return {{"ALARMDETAILS", text}, {"DATA1", 255}, {"DATA2", 255}, {"DATA3", 0}, {"DATA4", 0},
          {"DATA5", 0},           {"DATA6", 0},   {"DATA7", 0},   {"DATA8", 0}, {"COLOR", 0}};
}

int freeNumber(TMyDatabase& database, int system) {
  const Rows newest = database.select(
      "ALARM",
      database.limited(R"(SELECT "ALARMNUMBER" FROM "ALARM" WHERE "SYSTEMNO" = ? ORDER BY "SYSTEMNO", "ALARMNUMBER")",
                       1),
      {system});
  return newest.empty() ? -1 : newest.front().integer("ALARMNUMBER") - 1;
}

void insertOfflineEvent(TMyDatabase& database, int system, Row event) {
  event.merge({{"SYSTEMNO", system},
               {"ALARMNUMBER", freeNumber(database, system)},
               {"ALARMDATE", QDateTime::currentDateTime()},
               {"DROVANTEERNO", 0},
               {"DEVTYPE", int(RecordType::System)},
               {"DEVNO", 0},
               {"INTERNAL", 1}});
  database.insert("ALARM", event);
}

}  // namespace

void addOfflineEvent(TMyDatabase& database, const QString& text) {
  Rows systems = database.rows("ALRMSYS");
  if (systems.empty()) systems.push_back({{"SYSTEMNO", 1}});  // the one that a site begins with
  for (const Row& system : systems) insertOfflineEvent(database, system.integer("SYSTEMNO"), computerEvent(text));
}

void addMaintenanceEvent(TMyDatabase& database, int system, const QString& name, const QString& text) {
  Transaction transaction(database);
  if (!database.exists("ALRMSYS", {system})) {
    const Rows systems = database.rows("ALRMSYS");
    const auto live = std::ranges::find_if(systems, [](const Row& row) { return row.boolean("LIVESYSTEM"); });
    system = systems.empty() ? 1 : (live == systems.end() ? systems.front() : *live).integer("SYSTEMNO");
  }
  Row event = computerEvent(text);
  event.set("USERNAME", name);
  insertOfflineEvent(database, system, event);
  transaction.commit();
}

EventLog::EventLog(TMyDatabase& database, ShellServices& shell, const Session& session)
    : database_(database), shell_(shell), session_(session) {
  connect(&database, &TMyDatabase::committed, this, [this] {
    newest_ = {};
    tell();
  });
  connect(&database, &TMyDatabase::rolledBack, this, [this] {
    newest_ = {};
    if (!database_.InTransaction()) untold_.clear();
  });
}

// An event that is part of a greater transaction is news only when all of it is on disk.
void EventLog::tell() {
  if (database_.InTransaction()) return;
  bool isAlarm = false;
  for (const Stored& event : std::exchange(untold_, {})) {
    emit stored(event.system, event.number, event.isAlarm);
    isAlarm |= event.isAlarm;
  }
  try {
    if (isAlarm) shell_.ResetAlarmNotify();
  } catch (const DatabaseError& error) {
    // Whoever has committed would take it for his own failure, and store the event again.
    if (error.kind() == DatabaseError::Kind::Damaged) shell_.DatabaseCorrupt(error.message());
  }
}

// Whoever writes has the database to himself, so nobody else takes a number meanwhile.
int EventLog::nextNumber(int system) const {
  return newest_.second != 0 && newest_.first == system ? newest_.second - 1 : freeNumber(database_, system);
}

Row EventLog::numbered(Row event) const {
  const int system = event.integer("SYSTEMNO", session_.GlobalSystemNo);
  event.set("SYSTEMNO", system);
  event.set("ALARMNUMBER", nextNumber(system));
  if (event.isNothing("ALARMDATE")) event.set("ALARMDATE", QDateTime::currentDateTime());
  return event;
}

int EventLog::append(Row event, bool isAlarm) {
  // A step within the caller's transaction would cost another way to the server.
  std::optional<Transaction> transaction;
  if (!database_.InTransaction()) transaction.emplace(database_);
  event = numbered(std::move(event));
  // First, since an alarm whose event got lost may still have the number. Then nothing is stored.
  if (isAlarm)
    insertTogether(database_, {{"ALARMAC", pendingAlarm(event)}, {"ALARM", event}});
  else
    database_.insert("ALARM", event);
  newest_ = {event.integer("SYSTEMNO"), event.integer("ALARMNUMBER")};
  const auto [system, number] = newest_;
  if (transaction) transaction->commit();
  untold_.push_back({system, number, isAlarm});
  tell();
  return number;
}

void EventLog::appendAll(const Rows& events) {
  constexpr size_t kAtOnce = 20;  // a statement on a server takes the values of some 40
  Transaction transaction(database_);
  std::vector<std::pair<QString, Row>> rows;
  for (const Row& event : events) {
    rows.emplace_back("ALARM", numbered(event));
    newest_ = {rows.back().second.integer("SYSTEMNO"), rows.back().second.integer("ALARMNUMBER")};
    untold_.push_back({newest_.first, newest_.second, false});
    if (rows.size() == kAtOnce) insertTogether(database_, std::exchange(rows, {}));
  }
  if (!rows.empty()) insertTogether(database_, rows);
  transaction.commit();
}

Row EventLog::internalEvent(RecordType type, int device, const QString& text, int panel) const {
  Row event = computerEvent(text);
  event.merge({{"DROVANTEERNO", panel},
               {"DEVTYPE", int(type)},
               {"DEVNO", device},
               {"INTERNAL", 1},
               {"USERNAME", session_.OperatorName.toUpper()}});
  if (type == RecordType::User) event.merge({{"DATA5", device & 0xFF}, {"DATA6", device >> 8 & 0xFF}});
  return event;
}

int EventLog::AddInternalEvent(RecordType type, int device, const QString& text, int panel) {
  return append(internalEvent(type, device, text, panel));
}

int EventLog::AddInternalAlarm(const QString& text) {
  Transaction transaction(database_);
  const int number = append(internalEvent(RecordType::System, 0, text, 0), true);
  // The pending alarm is about no device that could be looked for.
  database_.update("ALARMAC", {session_.GlobalSystemNo, number}, {{"DEVTYPE", -1}, {"DATA1", 0}, {"DATA2", 0}});
  transaction.commit();
  return number;
}

int EventLog::AddOperatorEvent(int panel, const QString& text) {
  QString details = text;
  if (panel != 0) {
    const auto row = database_.find("DROVA", {session_.GlobalSystemNo, panel});
    const QString name = row ? row->text("DESCRIPTION") : QString();
    details = name.isEmpty() ? QString("DrovaNo %1 - %2").arg(panel).arg(text)
                             : QString("DrovaNo %1 (%2) - %3").arg(panel).arg(name, text);
  }
  Row event = computerEvent(details);
  event.merge({{"DROVANTEERNO", 0},
               {"DEVTYPE", int(RecordType::Comms)},
               {"USERNAME", session_.OperatorName},
               {"DATA5", session_.OperatorUserId & 0xFF},
               {"DATA6", session_.OperatorUserId >> 8 & 0xFF}});
  return append(event);
}
