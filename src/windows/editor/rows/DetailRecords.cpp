/*
 * Moves the rows that belong to a record between their table and the nested lists in which a
 * control holds them. A row is a list of its fields in the order of the spec with its number
 * first, and that number tells which rows of two lists are the same. Storing and the check for a
 * double change both compare such lists field by field.
 */
#include "windows/editor/rows/DetailRecords.h"

#include "database/TMyDatabase.h"
#include "database/TableFields.h"
#include "database/engines/Dialect.h"

QVariant loadDetail(TMyDatabase& database, const FieldSpec& detail, const QVariantList& key) {
  QVariantList rows;
  for (const Row& row : database.rows(detail.detailTable, key)) {
    QVariantList fields;
    for (const FieldSpec& field : detail.detail) fields += row.value(field.name());
    rows += QVariant(fields);
  }
  return rows;
}

void storeDetail(TMyDatabase& database, const FieldSpec& detail, const QVariantList& key, const QVariant& before,
                 const QVariant& after) {
  const TableSchema& table = Schema::instance().table(detail.detailTable);
  // The old rows by number. Those found again are taken out below, so what stays was removed in
  // the control.
  QHash<int, QVariantList> left;
  for (const QVariant& row : before.toList()) left.insert(row.toList().front().toInt(), row.toList());
  for (const QVariant& value : after.toList()) {
    const QVariantList fields = value.toList();
    const QVariantList old = left.take(fields.front().toInt());
    if (fields == old) continue;
    // With before 1:5, 2:7 and after 1:6, 3:7, row 1 gets just its changed field, row 3 is written
    // whole because its old list is empty, and row 2 is removed.
    Row row = withKey({}, table, key).set(table.key.back(), fields.front());
    for (qsizetype i = 1; i < fields.size(); ++i)
      if (old.isEmpty() || fields[i] != old[i]) row.set(detail.detail[size_t(i)].name(), fields[i]);
    database.upsert(detail.detailTable, row);
  }
  for (auto gone = left.cbegin(); gone != left.cend(); ++gone)
    database.remove(detail.detailTable, key + QVariantList{gone.key()});
}

// A row missing from a list gives invalid values, so adding or removing one counts as a change.
// Shown 5, typed 6, loaded 5 and stored 7 is a conflict; with 6 stored, both sides agree and it is
// none.
bool isChangedTwice(const QVariant& shown, const QVariant& typed, const QVariant& loaded, const QVariant& stored) {
  const auto fieldsOf = [](const QVariant& rows) {
    QHash<std::pair<int, qsizetype>, QVariant> all;  // by the row's number and their place in it
    for (const QVariant& row : rows.toList())
      for (qsizetype i = 0; i < row.toList().size(); ++i) all[{row.toList().front().toInt(), i}] = row.toList()[i];
    return all;
  };
  const auto before = fieldsOf(shown), after = fieldsOf(typed), then = fieldsOf(loaded), now = fieldsOf(stored);
  return std::ranges::any_of(before.keys() + after.keys(), [&](const auto& field) {
    return before.value(field) != after.value(field) && then.value(field) != now.value(field) &&
           now.value(field) != after.value(field);
  });
}

// The key must not be empty, nor longer than the table's. With a table key A, B, C, a key of two
// values and the column X, rows match by A and X, and their distinct values of B are returned.
std::vector<int> removeDependents(TMyDatabase& database, const Dependent& dependent, const QVariantList& key) {
  const TableSchema& table = Schema::instance().table(dependent.table);
  const QString owner = table.key[key.size() - 1];
  QStringList columns = table.key.first(key.size());
  if (!dependent.column.isEmpty()) columns.back() = dependent.column;
  for (QString& column : columns) column = Dialect::quoted(column) + " = ?";
  const QString rows = " FROM " + Dialect::quoted(table.name) + " WHERE " + columns.join(" AND ");
  std::vector<int> owners;
  // Read before the delete, which takes away the rows that tell it.
  for (const Row& row : database.select(table.name, "SELECT DISTINCT " + Dialect::quoted(owner) + rows, key))
    owners.push_back(row.integer(owner));
  database.execute(table.name, "DELETE" + rows, key);
  return owners;
}
