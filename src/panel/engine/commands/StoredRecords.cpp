#include "panel/engine/commands/StoredRecords.h"

#include "core/records/UnseenRecords.h"
#include "database/TMyDatabase.h"

// Neither has a panel answered for settings that an editor has merely filled in.
static QString isUnconfirmed(const TableSchema& table) {
  return isFilledIn(table.name) ? R"(("TAG" = 'T' OR "TAG" IS NULL))" : R"("TAG" = 'T')";
}

std::optional<Row> StoredRecords::find(const QString& table, const QVariantList& key) const {
  return database_.find(table, key);
}

Rows StoredRecords::rows(const QString& table, const QVariantList& prefix) const {
  return database_.rows(table, prefix);
}

int StoredRecords::next(const RecordChange& change) const {
  const QString sql = QString(R"(SELECT MAX("%1") AS "%1" FROM "%2")").arg(change.numbered, change.table);
  return database_.select(change.table, sql, {}).front().integer(change.numbered) + 1;
}

void StoredRecords::change(const std::vector<RecordChange>& changes) {
  for (const RecordChange& change : changes) {
    const TableSchema& table = Schema::instance().table(change.table);
    QVariantList key;
    for (const QString& field : table.key)
      if (change.row.has(field)) key += change.row.value(field);

    if (change.kind == RecordChange::Store) {
      Row row = change.row;
      if (!change.numbered.isEmpty() && !database_.exists(table.name, key)) row.set(change.numbered, next(change));
      database_.upsert(table.name, row);
      continue;
    }
    if (change.kind == RecordChange::Add) {
      const auto old = database_.find(table.name, key);
      if (!old)
        database_.upsert(table.name, change.row);
      else if (old->boolean("TAG"))
        database_.update(table.name, key, {{"TAG", false}});
      continue;
    }

    QStringList settings;
    QVariantList values;
    if (change.kind == RecordChange::Update)
      for (const auto& [field, value] : change.row) {
        if (table.isKey(field)) continue;
        settings += '"' + field + "\" = ?";
        values += value;
      }
    if (change.kind == RecordChange::Update && settings.empty()) continue;
    QStringList conditions;
    for (qsizetype i = 0; i < key.size(); ++i) conditions += '"' + table.key[i] + "\" = ?";
    if (change.unconfirmed) conditions += isUnconfirmed(table);
    const QString name = '"' + table.name + '"';
    const QString what =
        change.kind == RecordChange::Delete ? "DELETE FROM " + name : "UPDATE " + name + " SET " + settings.join(", ");
    database_.execute(table.name, what + " WHERE " + conditions.join(" AND "), values + key);
  }
}
