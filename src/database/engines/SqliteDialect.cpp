/*
 * Translates the program's values, tables and errors into SQLite's terms and back. Values go
 * through toStored before they are bound and through fromStored after they are read. Both rest on
 * the same text forms, so a change to one side needs the other, and for booleans also the CHECK
 * that createTable writes. The other methods mostly build SQL text; only open and ask run
 * statements here.
 */
#include "database/engines/SqliteDialect.h"

#include <QSqlDatabase>
#include <QSqlQuery>
#include <QSqlRecord>

namespace {

constexpr auto kDateTime = "yyyy-MM-dd HH:mm:ss.zzz";
constexpr auto kTime = "HH:mm:ss";

// The stored forms have fixed places, which makes them ten times as fast to read as a format does.
int number(QStringView text, qsizetype at, qsizetype digits) {
  int value = 0;
  // A part that is missing from a short text gives 0. From "2024-03-09", place 5 with 2 digits
  // gives 0, then 0 * 10 + 3 = 3.
  for (qsizetype i = at; i < at + digits && i < text.size(); ++i) value = value * 10 + text[i].digitValue();
  return value;
}

QDate date(QStringView text) {
  return {number(text, 0, 4), number(text, 5, 2), number(text, 8, 2)};
}

QTime time(QStringView text) {
  return {number(text, 0, 2), number(text, 3, 2), number(text, 6, 2), number(text, 9, 3)};
}

QString columnType(FieldType type) {
  return type == FieldType::Integer ? "INTEGER" : type == FieldType::Blob ? "BLOB" : "TEXT";
}

}  // namespace

// The busy timeout is read when the connection opens, so it is set before. page_size comes before
// journal_mode, since a database in WAL mode keeps its page size. A negative cache_size counts KiB
// instead of pages, and foreign_keys holds for one connection only.
void SqliteDialect::open(QSqlDatabase& connection, const DatabaseAlias& alias) const {
  connection.setDatabaseName(alias.database);
  connection.setConnectOptions("QSQLITE_BUSY_TIMEOUT=" + QString::number(kBusyTimeout));
  if (!connection.open()) throw error(connection.lastError());
  // An acknowledged alarm must survive a power cut: every commit waits for the disk.
  for (const QString& setting :
       {QString("page_size = %1").arg(alias.blockSize), QString("cache_size = -%1").arg(alias.bufferKilobytes),
        QString("journal_mode = WAL"), QString("synchronous = FULL"), QString("foreign_keys = ON")})
    run(connection, "PRAGMA " + setting);
}

QList<QVariantList> SqliteDialect::ask(QSqlDatabase& database, const QString& sql, const QVariantList& values) {
  QSqlQuery query(database);
  query.setForwardOnly(true);
  if (!query.prepare(sql)) throw SqliteDialect().error(query.lastError());
  for (const QVariant& value : values) query.addBindValue(value);
  QList<QVariantList> rows;
  // After a failed exec there is no row to step to, so the loop ends at once and the check behind
  // it throws the error.
  for (query.exec(); query.next();) {
    QVariantList& row = rows.emplace_back();
    for (int i = 0; i < query.record().count(); ++i) row += query.value(i);
  }
  if (query.lastError().isValid()) throw SqliteDialect().error(query.lastError());
  return rows;
}

QVariant SqliteDialect::toStored(const FieldSchema& field, const QVariant& value) const {
  return toStored(fitted(field, value));
}

// Dates and times are ISO texts, so that they sort as they should.
QVariant SqliteDialect::toStored(const QVariant& value) const {
  if (value.isNull()) return {};
  switch (value.typeId()) {
    case QMetaType::Bool:
      return value.toBool() ? "T" : "F";
    case QMetaType::QDate:
      return value.toDate().toString(Qt::ISODate);
    case QMetaType::QTime:
      // Milliseconds are dropped: 14:05:09.250 is stored as "14:05:09".
      return value.toTime().toString(kTime);
    case QMetaType::QDateTime:
      return asRead(value.toDateTime()).toString(kDateTime);
    default:
      return value;
  }
}

QVariant SqliteDialect::fromStored(const FieldSchema& field, const QVariant& stored) const {
  if (stored.isNull()) return {};
  switch (field.type) {
    case FieldType::Integer:
      return stored.toInt();
    case FieldType::Boolean:
      return stored.toString() == "T";
    case FieldType::Date:
      return date(stored.toString());
    case FieldType::Time:
      return time(stored.toString());
    case FieldType::DateTime: {
      const QString text = stored.toString();
      // Date and space take places 0 to 10, so "2024-03-09 14:05:09.007" gives its time from place
      // 11 on, with 7 milliseconds. A text with the date alone gives midnight.
      return asRead({date(text), time(QStringView(text).mid(11))});
    }
    default:
      return stored;
  }
}

QStringList SqliteDialect::createTable(const TableSchema& table) const {
  QStringList columns;
  for (const FieldSchema& field : table.fields) {
    QString column = quoted(field.name) + ' ' + columnType(field.type);
    if (field.anyCase) column += " COLLATE NOCASE";
    if (table.isKey(field.name)) column += " NOT NULL";
    // NULL passes this check, since the comparison is then neither true nor false.
    if (field.type == FieldType::Boolean) column += " CHECK (" + quoted(field.name) + " IN ('T', 'F'))";
    columns += column;
  }
  columns += "PRIMARY KEY (" + quoted(table.key) + ")";
  // A link covers the first link.fields fields of the key: of A, B, C with 2 fields, (A, B) refers
  // to the master. No master columns are named, so SQLite takes its primary key, which must have
  // as many fields.
  for (const LinkSchema& link : table.links)
    columns += QString("CONSTRAINT %1 FOREIGN KEY (%2) REFERENCES %3 ON UPDATE CASCADE ON DELETE RESTRICT")
                   .arg(quoted(link.name), quoted(table.key.first(link.fields)), quoted(link.master));
  QStringList statements{"CREATE TABLE " + quoted(table.name) + " (" + columns.join(", ") + ") STRICT"};
  for (const IndexSchema& index : table.indexes)
    statements += "CREATE INDEX " + quoted(table.name + '_' + index.name) + " ON " + quoted(table.name) + " (" +
                  quoted(index.fields) + ")";
  return statements;
}

// Values must be bound in the order of the fields. With key A and fields A and B, an existing row
// gets B from excluded, the row that couldn't be inserted, and keeps its other columns. With key
// fields alone it stays as it is.
QString SqliteDialect::upsert(const TableSchema& table, const QStringList& fields) const {
  QStringList changes;
  for (const QString& field : fields)
    if (!table.isKey(field)) changes += quoted(field) + " = excluded." + quoted(field);
  return "INSERT INTO " + quoted(table.name) + " (" + quoted(fields) + ") VALUES (" +
         QStringList(fields.size(), "?").join(", ") + ") ON CONFLICT (" + quoted(table.key) + ") DO " +
         (changes.isEmpty() ? "NOTHING" : "UPDATE SET " + changes.join(", "));
}

QString SqliteDialect::limited(const QString& select, int count) const {
  return select + " LIMIT " + QString::number(count);
}

DatabaseError::Kind SqliteDialect::kind(const QSqlError& error) const {
  using Kind = DatabaseError::Kind;
  const int code = error.nativeErrorCode().toInt();
  if (code == 1555 || code == 2067 || code == 2579) return Kind::KeyViolation;  // primary key, unique, row id
  if (code == 4874) return Kind::DiskFull;  // "disk I/O error" at the opening: the file shared by its users can't grow
  // The low byte of an extended code is its primary code: 517 & 0xFF = 5, busy. 1555, 2067 and
  // 2579 all give 19 here, so they must be told apart before.
  switch (code & 0xFF) {
    case 5:  // busy
    case 6:  // locked
      return Kind::Busy;
    case 13:
      return Kind::DiskFull;
    case 11:  // corrupt
    case 26:  // not a database
      return Kind::Damaged;
    default:
      return Kind::Other;
  }
}
