/*
 * Copies the rows of an updated embedded database to the server and later proves that they
 * arrived. Both passes read the source through walkSource, so they see the same rows, with the
 * same values filled in, in the order of the key. For writing, forServer turns stored values into
 * the server's types; for comparing, the server's values are brought back to the stored form. An
 * error in one table becomes a line of the context and the next table follows, so one run tells as
 * much as possible.
 */
#include "dbupgrader/migration/SiteCopy.h"

#include <QScopeGuard>
#include <algorithm>

#include "database/CreateDatabase.h"
#include "database/TMyDatabase.h"
#include "database/engines/SqliteDialect.h"
#include "database/server/BatchInsert.h"
#include "dbupgrader/migration/Migration.h"
#include "dbupgrader/run/UpdateContext.h"

namespace {

constexpr int kToldDifferences = 10;  // of one table
const QString kMachineName = "MACHINENAME";
const QString kEveryRow = "1 = 1";

// Tables that ship with rows are templates for all systems, whatever system number these bear.
QString rowsThatMove(const TableSchema& table) {
  if (!table.field("SYSTEMNO") || !shippedRows(table.name).empty()) return kEveryRow;
  // Rows of a system that ALRMSYS doesn't know stay behind. The plus sign keeps SQLite from
  // choosing an index on SYSTEMNO for this condition, which would cost a sort by the key.
  return R"(+"SYSTEMNO" IN (SELECT "SYSTEMNO" FROM "ALRMSYS"))";
}

// A column that bears no field's name comes as it is stored.
QString asStored(const QString& column, const FieldSchema& field) {
  return column + " AS " + Dialect::quoted("stored " + field.name);
}

// What was stored under another time zone may lie in the hour that summer time leaves out here, and would become
// nothing. So moments travel in no zone, and come back as texts.
QDateTime momentOf(const QString& text) {
  // "2021-03-28 02:30:00.500" splits into its first 10 characters and those from the 12th on, so
  // either a space or a T may stand between. UTC leaves out no hour, so 02:30 stays 02:30.
  return {QDate::fromString(text.left(10), Qt::ISODate), QTime::fromString(text.mid(11), Qt::ISODateWithMs), Qt::UTC};
}

Row forServer(const TableSchema& table, const Row& stored) {
  Row row;
  row.reserve(table.fields.size());
  // Values are matched to fields by position, as the columns bear other names. The query must
  // therefore list the fields in the order of the schema.
  for (auto next = stored.begin(); const FieldSchema& field : table.fields) {
    const QVariant& value = (next++)->second;
    const bool isMoment = field.type == FieldType::DateTime && !value.isNull();
    row.append(field.name, isMoment ? momentOf(value.toString()) : SqliteDialect().fromStored(field, value));
  }
  return row;
}

QStringList arrivedColumns(const TableSchema& table) {
  QStringList columns;
  for (const FieldSchema& field : table.fields) {
    const QString column = Dialect::quoted(field.name);
    // Firebird writes a moment in 24 characters, as in "2021-03-28 02:30:00.5000". As a text it
    // escapes any conversion by the driver.
    columns += field.type == FieldType::DateTime ? asStored("CAST(" + column + " AS VARCHAR(24))", field) : column;
  }
  return columns;
}

// Both sides are read with the same order, since compare pairs the rows by their position.
QString inKeyOrder(const TableSchema& table, const QStringList& columns, const QString& condition) {
  return QString("SELECT %1 FROM %2 WHERE %3 ORDER BY %4")
      .arg(columns.join(", "), Dialect::quoted(table.name), condition, Dialect::quoted(table.key));
}

// Whether a value from the server is what the embedded file holds. An empty text is nothing there too, and a time may
// be written without the zeros at its end.
bool isSame(const FieldSchema& field, const QVariant& stored, const QVariant& arrived) {
  if (field.type == FieldType::Blob) return stored.toByteArray() == arrived.toByteArray();
  const QString was = stored.toString(), is = SqliteDialect().toStored(arrived).toString();
  if (was == is) return true;
  const bool isTime = field.type == FieldType::DateTime || field.type == FieldType::Time;
  // "12:30:00" equals "12:30:00.000", as the rest holds nothing but a point and zeros, while
  // "12:30:00.250" differs. The stored text mustn't be empty: every text begins with an empty one,
  // so a missing time would pass for midnight.
  return isTime && !was.isEmpty() && is.startsWith(was) &&
         std::ranges::all_of(is.mid(was.size()), [](QChar sign) { return sign == '0' || !sign.isDigit(); });
}

// Both rows have the table's fields in their order.
QStringList differingFields(const TableSchema& table, const Row& stored, const Row& arrived) {
  QStringList names;
  auto was = stored.begin(), is = arrived.begin();
  for (const FieldSchema& field : table.fields)
    if (!isSame(field, (was++)->second, (is++)->second)) names += field.name;
  return names;
}

}  // namespace

// The masters that the mapping names come first, so that their rows are there before others refer
// to them. A name that the schema lacks is passed over, and a table listed twice is taken once.
SiteCopy::SiteCopy(UpdateContext& context, const DatabaseAlias& source) : context_(context), source_(source) {
  const auto add = [this](const TableSchema* table) {
    if (table && std::ranges::count(tables_, table) == 0) tables_.push_back(table);
  };
  for (const QString& master : context.mapping.copiedFirst()) add(Schema::instance().find(master));
  for (const TableSchema& table : Schema::instance().tables()) add(&table);
}

qint64 SiteCopy::count(const TableSchema& table, const QString& condition) {
  const QString question = R"(SELECT COUNT(*) AS "Count" FROM )" + Dialect::quoted(table.name) + " WHERE " + condition;
  return source_.select(table.name, question).front().value("Count").toLongLong();
}

Snapshot::Walk SiteCopy::walkSource(const TableSchema& table) {
  QStringList columns;
  QVariantList values;
  for (const FieldSchema& field : table.fields) {
    QString column = Dialect::quoted(field.name);
    if (field.name == kMachineName) {
      // An empty or missing machine name becomes this machine's, cut to the field's width. As
      // compare reads the source in the same way, the filled-in name isn't told as a difference.
      column = "COALESCE(NULLIF(" + column + ", ''), ?)";
      values += context_.machineName.left(field.width);
    }
    columns += asStored(column, field);
  }
  return source_.walkSelect(table.name, inKeyOrder(table, columns, rowsThatMove(table)), values);
}

void SiteCopy::forEachTable(const QString& errorText, const std::function<void(const TableSchema&)>& work) {
  for (qint64 done = 0; const TableSchema* table : tables_) {
    context_.showStep(done++, qint64(tables_.size()));
    // Clears the record count when a table is left, by an exception too.
    const auto hide = qScopeGuard([this] { context_.showRecords(0, 0); });
    try {
      work(*table);
    } catch (const DatabaseError& error) {
      // These two kinds concern the table at hand. The others, such as a busy or damaged database,
      // would meet the next table as well and end the pass.
      if (error.kind() != DatabaseError::Kind::Other && error.kind() != DatabaseError::Kind::KeyViolation) throw;
      context_.errorLine(errorText.arg(table->name, error.message()));
    }
  }
}

void SiteCopy::copyInto(TMyDatabase& target) {
  forEachTable("Failed to physical copy %1 : %2", [&](const TableSchema& table) { copy(table, target); });
}

void SiteCopy::copy(const TableSchema& table, TMyDatabase& target) {
  context_.progressLine("Copying " + table.name);
  const qint64 total = count(table, rowsThatMove(table));
  // With 100 rows stored and 97 that move, 3 are told as left out, so nothing is dropped in
  // silence.
  if (const qint64 left = count(table, kEveryRow) - total; left > 0)
    context_.progressLine(QString("%1: rows of unknown systems left out: %2").arg(table.name).arg(left));
  // An earlier try may have left rows here, and they would clash with the keys of the new ones.
  target.remove(table.name, {});
  Snapshot::Walk rows = walkSource(table);
  BatchInsert insert(target, table);
  for (qint64 done = 0; auto row = rows.next(); ++done) {
    context_.showRecords(done, total);
    insert.add(forServer(table, *row));
  }
  insert.finish();
}

void SiteCopy::compareWith(const DatabaseAlias& target) {
  context_.progressLine("Comparing the server's data with the old database.");
  // Opened after the commit, and shared by the comparison of all tables.
  Snapshot arrived(target);
  forEachTable("Failed to compare %1 : %2", [&](const TableSchema& table) { compare(table, arrived); });
}

// Values aren't told: they may be PINs or keys.
void SiteCopy::compare(const TableSchema& table, Snapshot& target) {
  const qint64 total = count(table, rowsThatMove(table));
  // The mark was added after the copying and has no counterpart in the source, so it is left out
  // on the server's side.
  const QString copied = table.name == "MAINTENANCE" ? QString(R"("KIND" <> '%1')").arg(kMigrationMark) : kEveryRow;
  Snapshot::Walk stored = walkSource(table);
  Snapshot::Walk arrived = target.walkSelect(table.name, inKeyOrder(table, arrivedColumns(table), copied));
  // Ends after ten differing rows. A row missing in the middle shifts the pairs after it, and
  // without the limit each of them might be told.
  for (qint64 done = 0, told = 0; told < kToldDifferences; ++done) {
    context_.showRecords(done, total);
    const auto was = stored.next(), is = arrived.next();
    // One side ended before the other, so the numbers of rows differ. The return below then ends
    // the table, as it does when both end together.
    if (was.has_value() != is.has_value())
      context_.errorLine(
          QString("%1: the server doesn't hold the %2 rows that were copied.").arg(table.name).arg(total));
    if (!was || !is) return;
    const QStringList fields = differingFields(table, *was, *is);
    if (fields.isEmpty()) continue;
    // Names the row by its key and the fields by their names, so the line can be acted on without
    // showing a value of those fields.
    context_.errorLine(QString("%1, row %2: the server can't hold %3 unchanged. Is the value too long?")
                           .arg(table.name, BatchInsert::keyText(table, forServer(table, *was)), fields.join(", ")));
    ++told;
  }
  context_.errorLine(table.name + ": further rows were not compared.");
}
