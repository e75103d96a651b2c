/*
 * Makes an old embedded database, fills it with recognisable values and checks after an update or
 * a move that they are all still there. fillEveryField takes the tables and fields from the
 * database's own catalogue, stores rows under the old names and returns them under today's, which
 * it finds through the schema and Mapping.ini. It has to run before the update, and
 * expectEveryValue afterwards with the rows that it returned.
 */
#include "dbupgrader/OldDatabases.h"

#include <gtest/gtest.h>

#include <QCoreApplication>

#include "database/TMyDatabase.h"
#include "database/engines/Dialect.h"
#include "dbupgrader/run/UpdateFiles.h"
#include "support/BuiltFile.h"

namespace {

// "TABLE" or "TABLE.FIELD": what a later version has given up on purpose, with its values.
const QStringList kDropped{};

// Asks the engine and not the schema, so that a field which today's schema has forgotten is still
// found. Firebird pads the names in its catalogue with blanks, hence TRIM.
QMap<QString, QStringList> storedFields(TMyDatabase& database) {
  const auto sql = database.alias().engine == DatabaseAlias::Engine::SQLite
                       ? R"(SELECT t."name" AS "T", f."name" AS "F" FROM sqlite_schema t, pragma_table_info(t."name") f
                            WHERE t."type" = 'table')"
                       : R"(SELECT TRIM(RDB$RELATION_NAME) AS "T", TRIM(RDB$FIELD_NAME) AS "F" FROM RDB$RELATION_FIELDS
                            WHERE RDB$SYSTEM_FLAG = 0 AND RDB$RELATION_NAME <> 'WRITERS')";
  QMap<QString, QStringList> fields;
  for (const Row& row : database.select("TABLES", sql)) fields[row.text("T")] += row.text("F");
  return fields;
}

// Neighbouring fields and the two rows never have the same value.
QVariant valueFor(const FieldSchema& field, int place, int row) {
  // With rows 1 and 2, place 3 gives 7 and 8 and place 4 gives 9 and 10, so a value that lands in
  // the wrong field or row is noticed.
  const int number = 2 * place + row;
  const QDateTime moment(QDate(2019, 3, 4).addDays(number), QTime(5, 6, 7).addSecs(number));
  if (field.name == "SYSTEMNO") return row;
  switch (field.type) {
    case FieldType::Integer:
      return 9000 + number;
    case FieldType::Text:
      // Cut from the left, so that the number, which makes the value distinct, goes last: 13 in a
      // field of width 3 gives '13 with its quote.
      return QString("ä'%1").arg(number).right(field.width);
    case FieldType::Memo:
      return QString("Größe\r\n%1").arg(number).repeated(50);
    case FieldType::Boolean:
      return (place + row) % 2 == 0;
    case FieldType::Date:
      return moment.date();
    case FieldType::Time:
      return moment.time();
    case FieldType::DateTime:
      return moment.addMSecs(123);
    case FieldType::Blob:
      // The length is given because the text would otherwise end at its first byte, which is zero.
      return QByteArray("\0\xff", 2) + QByteArray(1000, char(number));
  }
  return {};
}

Row fillRow(TMyDatabase& old, const QString& name, const QStringList& fields, const TableSchema& table,
            const Mapping& mapping, int number) {
  Row row;
  QStringList names;
  QVariantList values;
  for (const QString& stored : fields) {
    // A field that still exists under its stored name keeps it; only the others are looked up in
    // the mapping.
    const FieldSchema* field = table.field(table.field(stored) ? stored : mapping.field(table.name, stored));
    EXPECT_TRUE(field || kDropped.contains(name + '.' + stored)) << qPrintable(name + '.' + stored + " is lost");
    if (!field) continue;
    // The place counts the fields kept so far, so a dropped field leaves no gap in the values.
    values += valueFor(*field, int(names.size()), number);
    names += stored;
    row.set(field->name, values.last());
  }
  old.execute(table.name,
              QString("INSERT INTO %1 (%2) VALUES (%3)")
                  .arg(Dialect::quoted(name), Dialect::quoted(names), QStringList(names.size(), "?").join(", ")),
              values);
  return row;
}

}  // namespace

void makeOldEmbeddedDatabase(const DatabaseAlias& alias) {
  TMyDatabase database(alias);
  // The first line is not part of the statements. Only a semicolon at the end of a line separates
  // them, so one inside a line does no harm.
  for (const QString& statement : readLines(":/old/database-2.5-sqlite.sql").mid(1).join('\n').split(";\n"))
    database.execute("TABLES", statement);
}

FilledRows fillEveryField(TMyDatabase& old) {
  // The mapping that is built with the program, not the empty one that OldSite puts into its
  // folder.
  const auto mapping = Mapping::fromLines(readLines(builtFile("Mapping.ini")));
  const auto stored = storedFields(old);
  FilledRows filled;
  Transaction transaction(old);
  for (auto it = stored.begin(); it != stored.end(); ++it) {
    const TableSchema* table = Schema::instance().find(mapping.table(it.key()));
    EXPECT_TRUE(table || kDropped.contains(it.key())) << qPrintable(it.key() + " is lost");
    if (!table) continue;
    for (int number : {1, 2}) filled[table->name].push_back(fillRow(old, it.key(), *it, *table, mapping, number));
  }
  transaction.commit();
  return filled;
}

void expectEveryValue(TMyDatabase& updated, const FilledRows& filled) {
  // Without this, an empty collection would pass, as the loops would compare nothing.
  EXPECT_GT(filled.size(), 100);
  for (auto it = filled.begin(); it != filled.end(); ++it)
    for (const Row& row : *it) {
      QVariantList key;
      for (const QString& field : Schema::instance().table(it.key()).key) key += row.value(field);
      // A missing row becomes an empty one, so each of its fields is reported instead of the test
      // breaking off. Fields that the update has added are not compared.
      const Row found = updated.find(it.key(), key).value_or(Row());
      for (const auto& [field, value] : row) EXPECT_EQ(found.value(field), value) << qPrintable(it.key() + '.' + field);
    }
}
