/*
 * Carries out lists of record changes on the database, and reads records for whoever needs them.
 * change collects the key fields that a row holds, then passes row and key to store, add or
 * updateOrDelete, depending on the kind. The first two deal with one record, the last with all
 * that share the given part of the key.
 */
#include "panel/engine/commands/StoredRecords.h"

#include "core/records/UnseenRecords.h"
#include "database/TMyDatabase.h"

namespace {

// MAX without grouping yields one row even for an empty table, so front() has something to read.
int next(TMyDatabase& database, const RecordChange& change) {
  const QString sql = QString(R"(SELECT MAX("%1") AS "%1" FROM "%2")").arg(change.numbered, change.table);
  return database.select(change.table, sql, {}).front().integer(change.numbered) + 1;
}

void store(TMyDatabase& database, const RecordChange& change, const QVariantList& key) {
  Row row = change.row;
  // A record that exists keeps its number; only a new one gets the next, such as 8 after 7.
  if (!change.numbered.isEmpty() && !database.exists(change.table, key))
    row.set(change.numbered, next(database, change));
  database.upsert(change.table, row);
}

// An existing record keeps its settings: only its TAG is cleared, and the new row is ignored.
void add(TMyDatabase& database, const RecordChange& change, const QVariantList& key) {
  const auto old = database.find(change.table, key);
  if (!old)
    database.upsert(change.table, change.row);
  else if (old->boolean("TAG"))
    database.update(change.table, key, {{"TAG", false}});
}

// Neither has a panel answered for settings that an editor has merely filled in.
QString isUnconfirmed(const QString& table) {
  return isFilledIn(table) ? R"(("TAG" = 'T' OR "TAG" IS NULL))" : R"("TAG" = 'T')";
}

// Of all records below the key.
void updateOrDelete(TMyDatabase& database, const RecordChange& change, const QVariantList& key) {
  const TableSchema& table = Schema::instance().table(change.table);
  const bool isUpdate = change.kind == RecordChange::Update;
  QStringList settings;
  QVariantList values;
  for (const auto& [field, value] : change.row) {
    if (!isUpdate || table.isKey(field)) continue;
    settings += '"' + field + "\" = ?";
    values += value;
  }
  // Without a setting the SET clause would be empty, and the statement invalid.
  if (isUpdate && settings.empty()) return;
  QStringList conditions;
  // With a key of three fields and values for the first two, this matches every record that shares
  // those two.
  for (qsizetype i = 0; i < key.size(); ++i) conditions += '"' + table.key[i] + "\" = ?";
  if (change.unconfirmed) conditions += isUnconfirmed(table.name);
  const QString what = isUpdate ? QString(R"(UPDATE "%1" SET )").arg(table.name) + settings.join(", ")
                                : QString(R"(DELETE FROM "%1")").arg(table.name);
  // The settings' placeholders come before those of the key, so the values must too.
  database.execute(table.name, what + " WHERE " + conditions.join(" AND "), values + key);
}

}  // namespace

std::optional<Row> StoredRecords::find(const QString& table, const QVariantList& key) const {
  return database_.find(table, key);
}

Rows StoredRecords::rows(const QString& table, const QVariantList& prefix) const {
  return database_.rows(table, prefix);
}

void StoredRecords::change(const std::vector<RecordChange>& changes) {
  for (const RecordChange& change : changes) {
    QVariantList key;
    // Values are matched to key fields by position later, so only fields at the end of the key may
    // be absent.
    for (const QString& field : Schema::instance().table(change.table).key)
      if (change.row.has(field)) key += change.row.value(field);
    const auto carryOut = change.kind == RecordChange::Store ? store
                          : change.kind == RecordChange::Add ? add
                                                             : updateOrDelete;
    carryOut(database_, change, key);
  }
}
