/*
 * Builds a system with made-up data and gives the means to check a copy of it. Values follow from
 * row number and field position, so that a lost or swapped field can show. The rows of a place are
 * read without the fields in which two places may differ, and two such sets are then compared
 * table by table.
 */
#pragma once

#include <gtest/gtest.h>

#include "core/systems/PlaceSource.h"
#include "core/users/UserFunctions.h"
#include "database/TMyDatabase.h"

// Rows 1 and 2 in every table that a system can have, of panels 1 and 2, with another value in every field.

inline QVariant sampleValue(const FieldSchema& field, int number) {
  // For 3 a time is 00:03:03, a date 4 January 2026 and a text 3é', whose accent and quote try
  // encoding and SQL quoting.
  switch (field.type) {
    case FieldType::Boolean:
      return number % 2 == 0;
    case FieldType::Date:
      return QDate(2026, 1, 1).addDays(number);
    case FieldType::DateTime:
      return QDateTime(QDate(2026, 1, 1), QTime(1, 2, 3, 4)).addSecs(number);
    case FieldType::Time:
      return QTime(0, 0).addSecs(61 * number);
    case FieldType::Blob:
      return QByteArray("\0\xff", 2) + QByteArray::number(number);
    case FieldType::Integer:
      return number;
    default:
      return QString("%1é'").arg(number);
  }
}

inline void addWholeSystem(TMyDatabase& database, int system) {
  static const QHash<QString, Row> particular{
      {"ALRMSYS", {{"LIVESYSTEM", false}}},
      {"DROVA", {{"KVZINSTALLED", false}}},
      {"USERS", {{"GROUPS", QByteArray("\1\2\3\4\5\6", 6)}}},
      {"SYSOPT", {{"SITECODEA", "25"}}},
      {"USERSCARDS", {{"RECTYPE", 0}, {"SITECODE", "25"}}},
  };
  Transaction transaction(database);
  for (const TableSchema* table : catalogue(database, R"("SYSDELETE" <> 'never')"))
    for (int number = 1; number <= (table->key.size() > 1 ? 2 : 1); ++number) {
      Row row;
      for (const FieldSchema& field : table->fields) {
        const bool isNumber = table->isKey(field.name) || field.name.startsWith("DROVA") || field.name == "ADDRESS";
        // The position is added except in keys and panel numbers, which have to match between
        // tables: in row 2 the field at index 5 gets 7, but a key stays 2.
        row.append(field.name, sampleValue(field, isNumber ? number : number + int(row.size())));
      }
      // SYSTEMNO is a key, so the loop gave it the row's number.
      row.set("SYSTEMNO", system).merge(particular.value(table->name));
      if (row.has("TAG")) row.set("TAG", false);
      database.upsert(table->name, row);
    }
  for (const Row& panel : database.rows("DROVA", {system})) BuildUserCards(database, panel);
  transaction.commit();
}

// What a copy takes of a place, by table, without the numbers of the place itself.
inline QMap<QString, Rows> rowsOfPlace(TMyDatabase& database, const Place& place) {
  QMap<QString, Rows> all;
  for (const TableSchema* table : copiedTables(database))
    for (Row& row : database.rows(table->name, {place.system})) {
      if (place.isPanel() && row.integer("DROVANTEERNO") != place.panel) continue;
      row.remove("SYSTEMNO");
      if (place.isPanel()) row.remove("DROVANTEERNO");
      if (place.isPanel() && table->name == "DROVA") row.remove("ADDRESS");
      if (table->name == place.table()) row.remove("DESCRIPTION");
      all[table->name].push_back(row);
    }
  return all;
}

inline void expectSameRows(const QMap<QString, Rows>& found, const QMap<QString, Rows>& wanted) {
  // A table missing on either side shows here; the loop goes through the wanted ones and would
  // pass over extra tables.
  EXPECT_EQ(found.keys(), wanted.keys());
  for (const QString& table : wanted.keys()) EXPECT_EQ(found[table], wanted[table]) << table.toStdString();
}
