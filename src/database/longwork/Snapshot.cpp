/*
 * Answers questions about one unchanging state of the database, over a connection held for as long
 * as the object lives. Questions by key or by field values become SQL in rowsHaving. Each goes
 * through call, which runs it on the embedded connection or hands it to the server's thread and
 * waits. A Walk keeps a number and one page of rows, and fetches the next page from the connection
 * by that number.
 */
#include "database/longwork/Snapshot.h"

#include <QFileInfo>

#include "database/TableFields.h"
#include "database/engines/ServerLine.h"

namespace {

struct Question {
  QString sql;
  QVariantList values;
};

// Without conditions the whole table is asked for. A null value finds no row, since "= NULL" is
// never true in SQL.
Question rowsHaving(const TableSchema& table, const Row& having) {
  QStringList conditions;
  QVariantList values;
  for (const auto& [name, value] : having) {
    if (!table.field(name)) throw DatabaseError(DatabaseError::Kind::Other, table.name + " has no field " + name);
    conditions += Dialect::quoted(name) + " = ?";
    values += value;
  }
  return {"SELECT " + Dialect::quoted(fieldNames(table)) + " FROM " + Dialect::quoted(table.name) +
              (conditions.isEmpty() ? QString() : " WHERE " + conditions.join(" AND ")) + " ORDER BY " +
              Dialect::quoted(table.key),
          values};
}

Question rowsFrom(const TableSchema& table, const QVariantList& prefix) {
  if (prefix.size() > table.key.size())
    throw DatabaseError(DatabaseError::Kind::Other, table.name + " has no key of so many fields");
  Row having;
  // With the key A, B, C the prefix 1, 2 asks for A = 1 and B = 2.
  for (qsizetype i = 0; i < prefix.size(); ++i) having.append(table.key[i], prefix[i]);
  return rowsHaving(table, having);
}

}  // namespace

// A new connection would show another state, so a server that fell silent stays lost.
template <typename Work>
auto Snapshot::call(Work work) try {
  if (embedded_) return std::invoke(work, *embedded_);
  if (isLost_) throw server_->silence();
  return server_->call(std::move(work));
} catch (const DatabaseError& error) {
  isLost_ |= error.kind() == DatabaseError::Kind::NoAnswer;
  throw;
}

Snapshot::Snapshot(const DatabaseAlias& alias) : dialect_(Dialect::of(alias.engine)) {
  if (alias.isEmbedded()) {
    if (!QFileInfo::exists(alias.database))
      throw DatabaseError(DatabaseError::Kind::Other, "There is no database " + alias.database);
    embedded_ = std::make_unique<Connection>(alias);
    embedded_->open();
  } else {
    server_ = std::make_unique<ServerLine>(alias);
    server_->awaitOpen();
  }
  call(&Connection::beginReading);
  exists("CONFIG", {});  // SQLite chooses the state with the first question
}

// Defined here, where Connection, Dialect and ServerLine are complete types, as the unique_ptrs
// need for deleting them.
Snapshot::~Snapshot() = default;

QVariantList Snapshot::stored(const QVariantList& values) const {
  QVariantList result;
  for (const QVariant& value : values) result += dialect_->toStored(value);
  return result;
}

std::optional<Row> Snapshot::find(const QString& table, const QVariantList& key) {
  if (key.size() != Schema::instance().table(table).key.size())
    throw DatabaseError(DatabaseError::Kind::Other, table + ": the key is not complete");
  // A complete key names one row at most, so the first row found is the only one.
  Rows found = rows(table, key);
  if (found.empty()) return std::nullopt;
  return std::move(found.front());
}

Rows Snapshot::rows(const QString& table, const QVariantList& prefix) {
  const Question question = rowsFrom(Schema::instance().table(table), prefix);
  return select(table, question.sql, question.values);
}

bool Snapshot::exists(const QString& table, const QVariantList& prefix) {
  const Question question = rowsFrom(Schema::instance().table(table), prefix);
  return !select(table, dialect_->limited(question.sql, 1), question.values).empty();
}

Rows Snapshot::select(const QString& table, const QString& sql, const QVariantList& values) {
  // The SQL and the values go along as copies, because work given to a server may still run after
  // the caller has stopped waiting.
  return call([&schema = Schema::instance().table(table), sql, values = stored(values)](Connection& connection) {
    return connection.read(schema, sql, values);
  });
}

Snapshot::Walk Snapshot::walk(const QString& table, const Row& having) {
  const Question question = rowsHaving(Schema::instance().table(table), having);
  return walkSelect(table, question.sql, question.values);
}

void Snapshot::forEach(const QString& table, const Row& having, const std::function<void(const Row&)>& take) {
  Walk rows = walk(table, having);
  while (const auto row = rows.next()) take(*row);
}

Snapshot::Walk Snapshot::walkSelect(const QString& table, const QString& sql, const QVariantList& values) {
  return {*this, call([&schema = Schema::instance().table(table), sql, values = stored(values)](
                          Connection& connection) { return connection.beginWalk(schema, sql, values); })};
}

// The source loses its snapshot, so only one of the two ends the walk. After that the source may
// only be destroyed.
Snapshot::Walk::Walk(Walk&& other) noexcept
    : snapshot_(std::exchange(other.snapshot_, nullptr)),
      number_(other.number_),
      page_(std::move(other.page_)),
      place_(other.place_) {}

Snapshot::Walk::~Walk() {
  // A destructor must not throw, so the error ends here. On a lost server call throws at once,
  // without another wait.
  try {
    if (snapshot_) snapshot_->call([number = number_](Connection& connection) { connection.endWalk(number); });
  } catch (const DatabaseError&) {
  }
}

std::optional<Row> Snapshot::Walk::next() {
  // At the first call 0 == 0 fetches the first page. With two rows in it, the third call finds 2
  // == 2 and fetches the next; an empty page is the end.
  if (place_ == page_.size()) {
    page_ = snapshot_->call([number = number_](Connection& connection) { return connection.nextPage(number); });
    place_ = 0;
  }
  if (page_.empty()) return std::nullopt;
  return std::move(page_[place_++]);
}
