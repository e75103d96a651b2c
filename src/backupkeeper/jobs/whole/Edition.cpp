/*
 * Holds what both editions share: the choice between them, the refusals of an unusable backup, and
 * the changes that make a restored database fit to run on. Those changes must also work on an
 * older database, so a missing table or field is passed over there and is an error elsewhere. The
 * derived editions call the checks on their copies, and makeRestoredFit() on the new database.
 */
#include "backupkeeper/jobs/whole/Edition.h"

#include <QStorageInfo>

#include "backupkeeper/jobs/whole/MultiUserEdition.h"
#include "backupkeeper/jobs/whole/SingleUserEdition.h"
#include "core/records/RecordTypes.h"
#include "core/records/UnseenRecords.h"
#include "core/work/transfers/LostTimedCommands.h"
#include "database/TMyDatabase.h"
#include "database/engines/Dialect.h"

namespace {

constexpr int kMostListed = 10;

QString listed(const QStringList& lines) {
  // Ten lines are shown in full; an eleventh turns into the dots.
  return lines.mid(0, kMostListed).join('\n') + (lines.size() > kMostListed ? "\n..." : "");
}

// Looks the fields up in this program's schema, not in the database, so an older database may lack
// some of these tables.
QSet<QString> tablesWithUploadMarks() {
  QSet<QString> tables;
  for (const RecordTypeInfo& type : recordTypes())
    if (const TableSchema* table = Schema::instance().find(type.table); table && table->field("TAG"))
      tables += table->name;
  return tables;
}

// An older database may lack the table or the field.
void changeWhatIsThere(bool isOlder, const std::function<void()>& change) try {
  change();
} catch (const DatabaseError& error) {
  // Forgiven only in an older database, and only for this kind of error. The rest goes on to the
  // caller.
  if (!isOlder || error.kind() != DatabaseError::Kind::Other) throw;
}

}  // namespace

void RoomNeeded::add(const QString& folder, qint64 bytes) {
  // Asks for the sum so far, not for the new part alone. Two folders on one disk that need 3 GB
  // and 2 GB ask for 3 and then for 5.
  requireRoom(folder, bytes_[QStorageInfo(folder).device()] += bytes);
}

std::unique_ptr<Edition> Edition::of(JobRun& run) {
  if (run.alias().engine == DatabaseAlias::Engine::SQLite) return std::make_unique<SingleUserEdition>(run);
  return std::make_unique<MultiUserEdition>(run);
}

void Edition::requireTables(const QStringList& present) const {
  QString missing;
  // Collects all the missing names before it throws, so that one message tells them together.
  for (const TableSchema& table : Schema::instance().tables())
    if (!present.contains(table.name)) missing += table.name + "; ";
  if (!missing.isEmpty())
    throw JobError("Error in DB Backup because the following database files are missing from " +
                   QFileInfo(run_.alias().database).path() + ":\r\n" + missing);
}

void Edition::requireKnownVersion(const DatabaseVersion& version) {
  if (version.age == DatabaseVersion::Age::Unreadable) refuseAsDamaged({"Its version can't be read."});
  if (version.age == DatabaseVersion::Age::Newer) throw JobError("The backup can't be used. " + version.refusal());
}

void Edition::refuseAsForeign(const QStringList& objects) {
  throw JobError("The backup can't be trusted. Its database holds what no Morva database has:\n" + listed(objects));
}

void Edition::refuseAsDamaged(const QStringList& faults) {
  throw JobError("The database in the backup is damaged:\n" + listed(faults));
}

void forgetCommands(TMyDatabase& database) {
  const bool isOlder = checkDatabaseVersion(database).age == DatabaseVersion::Age::Older;
  const auto change = [&](const QString& table, const QString& statement) {
    // The name goes in quoted, in place of the %1 of the statement.
    changeWhatIsThere(isOlder, [&] { database.execute(table, statement.arg(Dialect::quoted(table))); });
  };
  // One transaction for the queue and the marks: when a change fails for good, neither is stored.
  Transaction transaction(database);
  for (const char* table : {"CMDQUE", "USERCMDS"}) change(table, "DELETE FROM %1");
  for (const QString& table : tablesWithUploadMarks()) change(table, R"(UPDATE %1 SET "TAG" = 'F' WHERE "TAG" = 'T')");
  transaction.commit();
}

void makeRestoredFit(TMyDatabase& database) {
  forgetCommands(database);
  noteRestore(database);
  // The age decides whether a failure of the next change may be passed over.
  const bool isOlder = checkDatabaseVersion(database).age == DatabaseVersion::Age::Older;
  changeWhatIsThere(isOlder, [&] { forgetUsersOfPanels(database); });
}

QString datedPath(const QString& stem) {
  const QString dated = stem + QDateTime::currentDateTime().toString("yyyy-MM-dd-HHmmss");
  QString path = dated;
  // The second job within a second gets "_2", the third "_3". The name is only looked up, not
  // reserved.
  for (int number = 2; QFileInfo::exists(path); ++number) path = dated + '_' + QString::number(number);
  return path;
}
