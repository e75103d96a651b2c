#include "core/records/UnseenRecords.h"

#include "database/TMyDatabase.h"

namespace {

const QString kField = "UNSEEN";

// Between bars, so that no number is found within another.
QString entry(RecordType type) {
  return QString("|%1|").arg(int(type));
}

// Its door groups are read in two halves.
RecordType wholeOf(RecordType type) {
  return type == RecordType::DoorGroupLow || type == RecordType::DoorGroupHigh ? RecordType::DoorGroup : type;
}

void forgetUsers(TMyDatabase& database, const QString& where = "1 = 1", const QVariantList& values = {}) {
  database.execute("DROVA",
                   QString(R"(UPDATE "DROVA" SET "UNSEEN" = COALESCE("UNSEEN", '') || '%1'
                              WHERE COALESCE("UNSEEN", '') NOT LIKE '%%1%' AND )")
                           .arg(entry(RecordType::User)) +
                       where,
                   values);
}

}  // namespace

bool isFilledIn(RecordType type) {
  return std::ranges::count(kFilledInTables, QString(recordType(type).table)) > 0;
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
  const QString types = panel.text(kField);
  return isUnseen(panel, RecordType::User) ? types : types + entry(RecordType::User);
}

void forgetUsersOfPanels(TMyDatabase& database, int system) {
  system == 0 ? forgetUsers(database) : forgetUsers(database, R"("SYSTEMNO" = ?)", {system});
}

void forgetUsersOfTwins(TMyDatabase& database, int system) {
  QString isTwin = R"("P"."SYSTEMNO" = ? AND "P"."DROVANTEERNO" = "DROVA"."DROVANTEERNO")";
  for (const char* field : {"DESCRIPTION", "LOCATION", "PHONENO", "SECPASSWD"})
    isTwin += QString(R"( AND COALESCE("P"."%1", '') = COALESCE("DROVA"."%1", ''))").arg(field);
  forgetUsers(database, R"("SYSTEMNO" <> ? AND EXISTS (SELECT 1 FROM "DROVA" "P" WHERE )" + isTwin + ')',
              {system, system});
}

// The controllers are read with what belongs to them.
bool isUnseen(const Row& panel, RecordType type) {
  return panel.text(kField).contains(entry(belongsToControllers(type) ? RecordType::DoorController : wholeOf(type)));
}

void markSeen(TMyDatabase& database, int system, int panel, RecordType type) {
  const auto record = database.find("DROVA", {system, panel});
  if (!record || belongsToControllers(type) || !isUnseen(*record, type)) return;
  database.update("DROVA", {system, panel}, {{kField, record->text(kField).remove(entry(wholeOf(type)))}});
}
