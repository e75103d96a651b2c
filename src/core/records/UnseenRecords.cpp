/*
 * Keeps the list of record types whose contents at a panel are unknown, as text in the panel's own
 * row: "|3||5|" for types numbered 3 and 5. The forget functions append to it by SQL, for many
 * panels at once, and markSeen takes a type out again. The questions about a panel read the list
 * from a row that the caller has loaded. A field with nothing in it, or a leading "?", means that
 * the past of the types not listed isn't known. Settings that are filled in here are judged by
 * their own TAG instead.
 */
#include "core/records/UnseenRecords.h"

#include "database/TMyDatabase.h"

namespace {

const QString kField = "UNSEEN";
const QString kOfOlderSite = "?";  // what else was uploaded isn't known

// Between bars, so that no number is found within another.
QString entry(RecordType type) {
  return QString("|%1|").arg(int(type));
}

// The controllers are read with what belongs to them.
QString entryOf(RecordType type) {
  return entry(belongsToControllers(type) ? RecordType::DoorController : wholeOf(type));
}

// Panels that list the type already are skipped, so that no entry is added twice. A field with
// nothing in it starts with "?": for type 5 it becomes "?|5|". The text in panels is put behind
// the WHERE clause, so it must be empty or start with AND.
void forget(TMyDatabase& database, RecordType type, const QString& panels = {}) {
  database.execute("DROVA", QString(R"(UPDATE "DROVA" SET "UNSEEN" = COALESCE("UNSEEN", '%2') || '%1'
                                       WHERE COALESCE("UNSEEN", '') NOT LIKE '%%1%')")
                                    .arg(entryOf(type), kOfOlderSite) +
                                panels);
}

}  // namespace

bool isFilledIn(const QString& table) {
  return std::ranges::count(kFilledInTables, table) > 0;
}

bool isFilledIn(RecordType type) {
  return isFilledIn(QString(recordType(type).table));
}

bool belongsToControllers(RecordType type) {
  return type == RecordType::Door || type == RecordType::Lift || type == RecordType::ControllerMacro;
}

QString unseenAtFirst() {
  QString types;
  for (const RecordTypeInfo& info : recordTypes())
    if (info.requests != RequestKind::None && !belongsToControllers(info.type) && !isFilledIn(info.type))
      types += entry(info.type);
  return types;
}

QString unseenWithUsers(const Row& panel) {
  const QString types = panel.isNothing(kField) ? kOfOlderSite : panel.text(kField);
  return isUnseen(panel, RecordType::User) ? types : types + entry(RecordType::User);
}

void forgetUsersOfPanels(TMyDatabase& database, int system, int panel) {
  QString panels;
  if (system != 0) panels += QString(R"( AND "SYSTEMNO" = %1)").arg(system);
  if (panel != 0) panels += QString(R"( AND "DROVANTEERNO" = %1)").arg(panel);
  forget(database, RecordType::User, panels);
}

void forgetRecordsOfPanels(TMyDatabase& database, const QString& table) {
  static const QHash<QString, QString> ofParts{
      {"AREAGROUPAREAS", "AREAGROUP"}, {"DOORGRPI", "DOORGRP"}, {"FLRGRPI", "FLOORGRP"}, {"USERSCARDS", "USERS"}};
  // Lost rows of USERSCARDS count as a loss in USERS.
  const QString whole = ofParts.value(table, table);
  for (const RecordTypeInfo& info : recordTypes())
    if (whole == info.table && !isFilledIn(info.type)) forget(database, info.type);
}

void forgetNeverUploaded(TMyDatabase& database) {
  const QString isMissing = R"( AND NOT EXISTS (SELECT 1 FROM "%1" "R" WHERE "R"."SYSTEMNO" = "DROVA"."SYSTEMNO"
                                AND "R"."DROVANTEERNO" = "DROVA"."DROVANTEERNO"))";
  // Except for users, two things must coincide: the panel has no timers, and no row of the type
  // itself. A panel that has timers is left alone, whatever else is missing.
  const QString lacksTimers = isMissing.arg("TIMERS"), all = unseenAtFirst();
  for (const RecordTypeInfo& info : recordTypes())
    if (info.type == RecordType::User)  // who are the system's
      forget(database, info.type, lacksTimers);
    else if (*info.table && all.contains(entry(info.type)))
      forget(database, info.type, lacksTimers + isMissing.arg(info.table));
}

bool isUnseen(const Row& panel, RecordType type) {
  return panel.text(kField).contains(entryOf(type));
}

bool wasUploaded(const Row& panel, RecordType type) {
  // markSeen leaves a leading "?" in place, so the answer stays false after it.
  return !panel.isNothing(kField) && !panel.text(kField).startsWith(kOfOlderSite) && !isUnseen(panel, type);
}

// It doesn't matter whether the panel is in use, or talked to just now: what is queued is sent as soon as it is.
bool mayHoldUnseen(const Row& panel, RecordType type, const Row& record) {
  if (panel.isEmpty() || recordType(type).requests == RequestKind::None) return false;
  if (isFilledIn(type)) return record.boolean("TAG", true);
  if (type == RecordType::PanelLink) return record.isNothing("LINKADDRESS");  // which only the panel knows
  return record.isEmpty() && !wasUploaded(panel, type);
}

bool mayBeRestored(const Row& panel) {
  return isUnseen(panel, RecordType::User) && !isUnseen(panel, RecordType::TimeZone);
}

void markSeen(TMyDatabase& database, int system, int panel, RecordType type) {
  const auto record = database.find("DROVA", {system, panel});
  // An upload of one controller's doors, lifts or macros must not clear the entry that they share
  // with the controllers. A field with nothing in it lists no type, so it stays as it is.
  if (!record || belongsToControllers(type) || !isUnseen(*record, type)) return;
  const QString unseen = record->text(kField).remove(entry(wholeOf(type)));
  database.update("DROVA", {system, panel}, {{kField, unseen.isEmpty() ? kAllSeen : unseen}});
}
