/*
 * Writes and reads a SQLite file with a single table. On opening, the columns found are mapped to
 * SQL expressions by field name; later queries are built from that map, with NULL for a field the
 * file lacks, so files with other columns still give complete rows. Reading is one forward walk
 * that rewind() starts and next() or nextChecked() continues; without rewind() it covers all
 * fields in key order.
 */
#include "core/archives/TableFile.h"

#include <QFileInfo>
#include <QUuid>

#include "database/TableFields.h"
#include "database/engines/SqliteDialect.h"

namespace {

using Kind = DatabaseError::Kind;

// Sets the page size of new files and turns bytes into pages in limitTo(), so the two have to stay
// the same.
constexpr int kPage = 4096;

const SqliteDialect sqlite;

// As earlier versions called them.
const QHash<QString, QString> kRenamedFields{{"ACTION1", "ACTION"}, {"POSITION", "POSITION1"}};

// SQLite lets a column hold values of any type, so the raw value is checked against its converted
// form. Null fits every field.
bool makesSense(const FieldSchema& field, const QVariant& stored, const QVariant& value) {
  if (stored.isNull()) return true;
  switch (field.type) {
    case FieldType::Integer:
      // A number passes only when conversion gives it back unchanged, and anything else only when
      // its text stays the same.
      return stored.typeId() == QMetaType::LongLong ? stored == value : stored.toString() == value.toString();
    case FieldType::Boolean:
      return stored == "T" || stored == "F";
    case FieldType::Date:
    case FieldType::DateTime:
      return value.toDate().isValid();
    case FieldType::Time:
      return value.toTime().isValid();
    default:
      return true;
  }
}

// A damaged backup is no damaged database.
DatabaseError failure(const QSqlError& error, const QSqlDatabase& connection) {
  const Kind kind = sqlite.kind(error);
  return {kind == Kind::Damaged ? Kind::Other : kind, error.databaseText() + ": " + connection.databaseName()};
}

}  // namespace

// Qt keeps connections by name, so a fresh UUID lets several files be open at once.
TableFile::Connection::Connection() : QSqlDatabase(addDatabase(sqlite.driver(), QUuid::createUuid().toString())) {}

TableFile::Connection::~Connection() {
  const QString name = connectionName();
  close();
  // removeDatabase() expects that nothing uses the connection any more, so this object lets go of
  // it first; the name is saved above because it is lost here. The walk's query is declared after
  // the connection in TableFile, and so is already gone.
  QSqlDatabase::operator=({});
  removeDatabase(name);
}

TableFile::TableFile(const QString& file, const TableSchema& table, Mode mode) : table_(table) {
  // An absolute path can't be mistaken for a special name such as ":memory:".
  connection_.setDatabaseName(QFileInfo(file).absoluteFilePath());
  connection_.setConnectOptions(mode == Mode::Read ? "QSQLITE_OPEN_READONLY" : "QSQLITE_OPEN_URI");
  if (!connection_.open()) throw failure(connection_.lastError(), connection_);
  // Comes before the first use of the file's table, so that its schema can't call functions that
  // SQLite doesn't count as harmless.
  run("PRAGMA trusted_schema = OFF");
  if (mode == Mode::Create) {
    // It counts only when it is complete and has been put on disk, so it needs no care on the way.
    for (const QString& setting :
         {QString("page_size = %1").arg(kPage), QString("journal_mode = MEMORY"), QString("synchronous = OFF")})
      run("PRAGMA main." + setting);
    // Comes after the settings, because a page size takes effect only while the file is empty.
    run(sqlite.createTable(table_).first());
  }
  findColumns();
  // The engine would fill up the last page with zeros.
  if (QSqlQuery page = run("PRAGMA page_size"); !page.next() || QFileInfo(file).size() % page.value(0).toInt() != 0)
    throw DatabaseError(Kind::Other, file + " is cut off.");
}

// Only a real table counts: a view, or a virtual table, would be a stranger's program.
void TableFile::findColumns() {
  // UPPER() accepts field names in any letter case. When there is no such table, or only a view,
  // no row comes back and has() is false for every field.
  QSqlQuery names = run(R"(SELECT UPPER(c.name) FROM pragma_table_list(?) t, pragma_table_info(t.name) c
                           WHERE t.schema = 'main' AND t.type = 'table')",
                        {table_.name});
  // The present name wins whichever comes first: "ACTION1" stands in for "ACTION" only while that
  // isn't found, and is replaced when it turns up later.
  while (names.next())
    if (const QString name = names.value(0).toString(); table_.field(name))
      columns_[name] = Dialect::quoted(name);
    else if (const QString now = kRenamedFields.value(name); table_.field(now) && !has(now))
      columns_[now] = "CAST(" + Dialect::quoted(name) + " AS TEXT)";
}

void TableFile::require(const QStringList& fields, const QString& what) const {
  for (const QString& field : fields)
    if (!has(field)) throw DatabaseError(Kind::Other, QString("%1 holds no %2.").arg(connection_.databaseName(), what));
}

QStringList TableFile::fieldNames() const {
  return ::fieldNames(table_);
}

// One expression per field in the schema's order, so the list matches fieldNames(). A missing
// integer field becomes CAST(NULL AS INTEGER), which is still null.
QStringList TableFile::typedColumns() const {
  QStringList columns;
  for (const FieldSchema& field : table_.fields)
    columns += QString("CAST(%1 AS %2)")
                   .arg(columns_.value(field.name, "NULL"), field.type == FieldType::Integer ? "INTEGER" : "TEXT");
  return columns;
}

QSqlQuery TableFile::prepared(const QString& sql) {
  QSqlQuery query(connection_);
  query.setForwardOnly(true);
  if (!query.prepare(sql)) throw failure(query.lastError(), connection_);
  return query;
}

// Binds by position, and can be called again on the same prepared query, as insert() does for each
// row.
void TableFile::execute(QSqlQuery& query, const QVariantList& values) {
  for (int i = 0; i < values.size(); ++i) query.bindValue(i, sqlite.toStored(values[i]));
  if (!query.exec()) throw failure(query.lastError(), connection_);
}

QSqlQuery TableFile::run(const QString& sql, const QVariantList& values) {
  QSqlQuery query = prepared(sql);
  execute(query, values);
  return query;
}

qint64 TableFile::count() {
  QSqlQuery query = run("SELECT COUNT(*) FROM main." + Dialect::quoted(table_.name));
  return query.next() ? query.value(0).toLongLong() : 0;
}

void TableFile::verify(qint64 rows) {
  QSqlQuery check = run("PRAGMA main.quick_check(1)");
  // quick_check(1) stops at the first problem, and gives the single row "ok" when there is none.
  // The rows are counted only after that.
  if (!check.next() || check.value(0) != "ok" || count() != rows)
    throw DatabaseError(Kind::Other, connection_.databaseName() + " doesn't read back as it was written.");
}

// DESC applies to one field only, so each needs its own: A and B give "A" DESC, "B" DESC.
QString TableFile::reversedKey() const {
  return '"' + table_.key.join("\" DESC, \"") + "\" DESC";
}

// `prefix` holds values for the leading key fields: two of them give WHERE "A" = ? AND "B" = ?.
// `fields` must be names from the table's schema, in the order in which the rows are to have them.
void TableFile::rewind(Order order, const QStringList& fields, const QVariantList& prefix) {
  walked_.clear();
  QStringList columns;
  for (const QString& name : fields.isEmpty() ? fieldNames() : fields) {
    walked_.push_back(table_.field(name));
    columns += columns_.value(name, "NULL");
  }
  const QString where = R"(WHERE ")" + table_.key.first(prefix.size()).join(R"(" = ? AND ")") + R"(" = ?)";
  walk_ = run(QString(R"(SELECT %1 FROM main."%2" %3 ORDER BY %4)")
                  .arg(columns.join(", "), table_.name, prefix.isEmpty() ? QString() : where,
                       order == Order::Key ? Dialect::quoted(table_.key) : reversedKey()),
              prefix);
}

Rows TableFile::next(int most) {
  if (!walk_) rewind();
  Rows rows;
  // The size is tested first; the other way round, a row would be fetched and lost at the end of
  // each chunk.
  while (std::ssize(rows) < most && walk_->next()) {
    Row& row = rows.emplace_back();
    row.reserve(walked_.size());
    for (int column = 0; const FieldSchema* field : walked_)
      row.append(field->name, sqlite.fromStored(*field, walk_->value(column++)));
  }
  // The walk ends in the same way at the last row and on an error; without this a damaged file
  // would pass for a shorter one.
  if (walk_->lastError().isValid()) throw failure(walk_->lastError(), connection_);
  return rows;
}

// Nothing at all means the end, while a row without fields means a bad value. The walk has already
// moved past that row, so the caller can go on with the next.
std::optional<Row> TableFile::nextChecked() {
  if (!walk_) rewind();
  if (!walk_->next()) {
    if (walk_->lastError().isValid()) throw failure(walk_->lastError(), connection_);
    return std::nullopt;
  }
  Row row;
  row.reserve(walked_.size());
  for (int column = 0; const FieldSchema* field : walked_) {
    const QVariant stored = walk_->value(column++);
    const QVariant value = sqlite.fromStored(*field, stored);
    if (!makesSense(*field, stored, value)) return Row();
    row.append(field->name, value);
  }
  return row;
}

void TableFile::insert(const Rows& rows) {
  const QStringList fields = fieldNames();
  // Names no columns, so the values must come in the order of the schema's fields, in which the
  // table was created.
  QSqlQuery insert = prepared(
      QString(R"(INSERT INTO main."%1" VALUES (%2))").arg(table_.name, QStringList(fields.size(), "?").join(", ")));
  // One transaction for all the rows saves a commit for each.
  run("BEGIN");
  for (const Row& row : rows) {
    QVariantList values;
    for (const FieldSchema& field : table_.fields) values += Dialect::fitted(field, row.value(field.name));
    execute(insert, values);
  }
  run("COMMIT");
}

void TableFile::limitTo(qint64 bytes) {
  // Rounds down to whole pages: 1,000,000 bytes allow 244. At least one page is asked for, because
  // SQLite takes a limit of 0 as no change.
  run(QString("PRAGMA main.max_page_count = %1").arg(std::clamp<qint64>(bytes / kPage, 1, 1'000'000'000)));
}
