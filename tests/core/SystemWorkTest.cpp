#include "core/work/SystemWork.h"

#include <gtest/gtest.h>

#include "core/site/TDataModule1.h"
#include "support/TestDatabase.h"
#include "support/ToldShell.h"

namespace {

// A row of system 1 in every table that a system can have, some of two panels.
struct SystemWorkTest : testing::Test {
  TestDatabase database;
  ToldShell shell;
  TDataModule1 site{*database, shell};

  SystemWorkTest() {
    Transaction transaction(*database);
    for (const TableSchema& table : Schema::instance().tables()) {
      if (!table.isKey("SYSTEMNO") || table.name.endsWith("DEF") || table.name == "COMMPATHFORMATDEFAULTS") continue;
      for (int panel : {1, 2}) {
        Row row;
        for (const QString& field : table.key)
          row.set(field, field == "SYSTEMNO" ? 1 : value(*table.field(field), panel));
        for (const char* field : {"DROVANTEERNO", "DROVANO"})
          if (table.field(field)) row.set(field, panel);
        if (table.name == "USERS") row.set("GROUPS", QByteArray("\1\2\3\4\5\6", 6));
        if (panel == 1 || table.key.size() > 1) database->insert(table.name, row);
      }
    }
    transaction.commit();
  }

  static QVariant value(const FieldSchema& field, int number) {
    switch (field.type) {
      case FieldType::Date:
        return QDate(2026, 1, number);
      case FieldType::DateTime:
        return QDateTime(QDate(2026, 1, number), QTime(0, 0));
      case FieldType::Time:
        return QTime(number, 0);
      default:
        return number;
    }
  }

  qsizetype count(const QString& table, int system) { return qsizetype(database->rows(table, {system}).size()); }

  static void run(SystemWork work) {
    while (work.step()) {
    }
  }
};

TEST_F(SystemWorkTest, ACopyHasAllButHistoryAndWaitingCommandsAndIsNotLive) {
  database->upsert("ALRMSYS", {{"SYSTEMNO", 1}, {"LIVESYSTEM", true}});
  SystemWork copy = SystemWork::copySystem(site, 1, 7, "Branch");
  EXPECT_GT(copy.CountTables(), 30);
  while (copy.table() != "ALRMSYS") ASSERT_TRUE(copy.step());
  EXPECT_EQ(count("ALRMSYS", 7), 0);
  run(copy);
  const Row system = *database->find("ALRMSYS", {7});
  EXPECT_EQ(system.text("DESCRIPTION"), "Branch");
  EXPECT_FALSE(system.boolean("LIVESYSTEM"));
  for (const Row& row : database->rows("TABLES"))
    if (row.boolean("SYSCOPY")) {
      EXPECT_EQ(count(row.text("FILENAME"), 7), count(row.text("FILENAME"), 1)) << row.text("FILENAME").toStdString();
    }
  EXPECT_EQ(count("ALARM", 7), 0);
  EXPECT_EQ(count("CMDQUE", 7), 0);

  run(SystemWork::deleteSystem(site, 7));
  for (const Row& row : database->rows("TABLES"))
    if (row.text("SYSDELETE") != "never") {
      EXPECT_EQ(count(row.text("FILENAME"), 7), 0) << row.text("FILENAME").toStdString();
      EXPECT_GT(count(row.text("FILENAME"), 1), 0) << row.text("FILENAME").toStdString();
    }
}

TEST_F(SystemWorkTest, ADeletedPanelTakesItsRecordsAndTheUsersGroupsAlong) {
  run(SystemWork::deletePanel(site, 1, 1));
  for (const char* table : {"DROVA", "AREA", "INPUTS", "MAPLIST", "ALARMAC", "CMDQUE", "USERCMDS"})
    EXPECT_EQ(count(table, 1), 1) << table;
  for (const char* table : {"USERS", "ALARM", "PORTS"}) EXPECT_EQ(count(table, 1), 2) << table;
  EXPECT_EQ(database->find("USERS", {1, 1})->bytes("GROUPS"), QByteArray("\0\0\0\4\5\6", 6));
}

}  // namespace
