/*
 * Sends many rows to a Firebird server with one EXECUTE BLOCK. Rows gather in waiting_ until a
 * batch is full, and the caller must call finish() after the last one, or the rest is never sent.
 * A batch that the server refuses is repeated row by row, to find the one at fault. The free
 * function insertTogether builds the same kind of statement for rows of different tables, and uses
 * a plain transaction on an embedded database.
 */
#include "database/server/BatchInsert.h"

#include <algorithm>

#include "database/TMyDatabase.h"
#include "database/TableFields.h"
#include "database/engines/Dialect.h"

namespace {

// The values of one statement must fit into 64 KB, where each text takes four bytes for every character it may have.
size_t rowsOfBatch(const TableSchema& table) {
  // Ten fields of width 20 take 10 * (32 + 80) = 1120 bytes, so 42 rows go into a batch. The
  // limits matter at both ends: a very wide row would give 0, and a narrow one more than 50.
  constexpr size_t kBytes = 48'000, kMostRows = 50, kBytesOfField = 32;
  size_t bytes = 0;
  for (const FieldSchema& field : table.fields) bytes += kBytesOfField + 4 * size_t(field.width);
  return std::clamp(kBytes / bytes, size_t(1), kMostRows);
}

using RowOf = std::pair<const TableSchema*, QStringList>;  // and the fields that it has

// The parameters are numbered through all rows: two rows of two fields have P0 to P3. The values
// must be bound in just that order, row after row and field after field.
QString insertOf(const std::vector<RowOf>& rows) {
  QStringList parameters, inserts;
  for (const auto& [table, fields] : rows) {
    const QString name = Dialect::quoted(table->name);
    QStringList values;
    for (const QString& field : fields) {
      const QString parameter = 'P' + QString::number(parameters.size());
      values += ':' + parameter;
      parameters += QString("%1 TYPE OF COLUMN %2.%3 = ?").arg(parameter, name, Dialect::quoted(field));
    }
    inserts += QString("INSERT INTO %1 (%2) VALUES (%3);").arg(name, Dialect::quoted(fields), values.join(", "));
  }
  return QString("EXECUTE BLOCK (%1) AS BEGIN %2 END").arg(parameters.join(", "), inserts.join(' '));
}

QString insertOf(const TableSchema& table, size_t rows) {
  return insertOf(std::vector<RowOf>(rows, {&table, fieldNames(table)}));
}

}  // namespace

// The statement needs size_, which is initialized before it because the class declares it first.
BatchInsert::BatchInsert(TMyDatabase& database, const TableSchema& table)
    : database_(database), table_(table), size_(rowsOfBatch(table)), statement_(insertOf(table, size_)) {}

QString BatchInsert::keyText(const TableSchema& table, const Row& row) {
  QStringList values;
  for (const QString& field : table.key) values += row.value(field).toString();
  return '(' + values.join(", ") + ')';
}

void BatchInsert::add(Row row) {
  waiting_.push_back(std::move(row));
  if (waiting_.size() == size_) finish();
}

void BatchInsert::finish() {
  if (waiting_.empty()) return;
  try {
    insertTogether();
  } catch (const DatabaseError& error) {
    // Only these two kinds are tried again, as a single row may cause them. With any other the
    // rows stay in waiting_, which is cleared only after a success.
    if (error.kind() != DatabaseError::Kind::Other && error.kind() != DatabaseError::Kind::KeyViolation) throw;
    insertOneByOne();  // a statement that fails stores nothing; one by one it shows which row is at fault
  }
}

void BatchInsert::insertTogether() {
  QVariantList values;
  // Values are taken by their position, and the names in the row aren't compared with the fields.
  for (const Row& row : waiting_)
    for (auto value = row.begin(); const FieldSchema& field : table_.fields)
      values += Dialect::fitted(field, (value++)->second);
  // The ready statement fits only a full batch; a smaller last one needs its own.
  database_.execute(table_.name, waiting_.size() == size_ ? statement_ : insertOf(table_, waiting_.size()), values);
  waiting_.clear();
}

void BatchInsert::insertOneByOne() {
  // The rows leave waiting_ before the first insert, so after a failure a later finish() doesn't
  // send them again. Those before the faulty row are already inserted, and those after it aren't
  // tried.
  for (const Row& row : std::exchange(waiting_, {})) {
    try {
      database_.insert(table_.name, row);
    } catch (const DatabaseError& error) {
      throw DatabaseError(error.kind(), "row " + keyText(table_, row) + ": " + error.message());
    }
  }
}

void insertTogether(TMyDatabase& database, const std::vector<std::pair<QString, Row>>& rows) {
  if (database.alias().isEmbedded()) {
    Transaction transaction(database);
    for (const auto& [table, row] : rows) database.insert(table, row);
    return transaction.commit();
  }
  std::vector<RowOf> targets;
  QVariantList values;
  for (const auto& [name, row] : rows) {
    const TableSchema& table = Schema::instance().table(name);
    QStringList fields;
    for (const auto& [field, value] : row) {
      fields += field;
      values += Dialect::fitted(*table.field(field), value);
    }
    targets.emplace_back(&table, fields);
  }
  // There must be at least one row here, since the first one names the table for the call.
  database.execute(rows.front().first, insertOf(targets), values);
}
