/*
 * Checks the records that panels are given by default, on a fixture with a database and a site but
 * no panels of its own. One test runs the whole set of creating functions twice over three kinds
 * of panel and compares counts and a few values that depend on the model. The other shows that a
 * large job is spread over several steps, unless the caller holds a transaction.
 */
#include "core/work/defaults/DefaultRecords.h"

#include <gtest/gtest.h>

#include "core/site/TDataModule1.h"
#include "core/work/defaults/DefaultTimeZone.h"
#include "support/TestDatabase.h"
#include "support/ToldShell.h"
#include "support/Waiting.h"

namespace {

struct DefaultRecordsTest : testing::Test {
  TestDatabase database;
  ToldShell shell;
  TDataModule1 site{*database, shell};
};

// Panel 1 is current, 2 a V8, 3 has older firmware.
TEST_F(DefaultRecordsTest, EveryPanelGetsWhatItsModelNeeds) {
  const int nodeTypes[] = {2, 1, 0};
  for (int panel = 1; panel <= 3; ++panel)
    database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"NODETYPE", nodeTypes[panel - 1]}});
  database->insert("AREA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", 4}, {"ACCOUNTCODE", 77}});
  // This number belongs to a default group, so the description has to give way to "Spare" below,
  // without a second row appearing.
  database->insert("ALRMGRP", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", 5}, {"DESCRIPTION", "Mine"}});

  int commits = 0;
  // Declared after the counter, so it is destroyed first and ends the connection before the
  // counter it refers to is gone.
  const QObject listener;
  QObject::connect(&*database, &TMyDatabase::committed, &listener, [&] { ++commits; });
  for (int run = 0; run < 2; ++run) {
    // Set back for each run, so the check after the loop judges the second one, which finds
    // nothing left to write.
    commits = 0;
    CreateDefaultTimeZone(*database, 1);
    CreateDefaultAlarmGroups(site);
    CreateDefaultCommDevices(site);
    CreateDefaultCommPaths(site);
    CreateDefaultAreaGroups(site);
    CreateDefaultServiceTimeZone(site);
    SetDefaultSysOptFilm(site);
  }
  EXPECT_EQ(commits, 0);  // when all is in place

  const auto group = [&](int panel, int number) { return database->find("ALRMGRP", {1, panel, number}).value(); };
  EXPECT_EQ(group(1, 2).integer("ALRMGRPFLAGS"), 2621395);
  EXPECT_EQ(group(1, 3).integer("AREAGROUPTYPE"), 1);
  EXPECT_EQ(group(1, 5).text("DESCRIPTION"), "Spare");
  EXPECT_EQ(group(2, 5).text("DESCRIPTION"), "Disarm");

  // The sizes are for panels 1, 2 and 3 in turn; the V8 in the middle gets no communication
  // records and no area groups.
  const std::vector<std::pair<QString, std::vector<size_t>>> counts{
      {"ALRMGRP", {10, 10, 10}},       {"COMMDEVICE", {4, 0, 4}}, {"COMMPATH", {10, 0, 10}}, {"AREAGROUP", {1, 0, 1}},
      {"AREAGROUPAREAS", {99, 0, 99}}, {"SOFTTZ", {1, 1, 1}},     {"SYSOPT", {1, 1, 1}}};
  for (const auto& [table, expected] : counts)
    for (int panel = 1; panel <= 3; ++panel)
      EXPECT_EQ(database->rows(table, {1, panel}).size(), expected[panel - 1]) << table.toStdString() << panel;

  const auto path = [&](int panel, int number) { return database->find("COMMPATH", {1, panel, number}).value(); };
  EXPECT_EQ(path(1, 1).integer("FORMATFLAGS"), 194);
  EXPECT_NE(path(3, 1).integer("FORMATFLAGS"), 194);
  EXPECT_EQ(path(3, 8).integer("FORMAT"), path(3, 7).integer("FORMAT"));
  EXPECT_NE(path(1, 8).integer("FORMAT"), path(1, 7).integer("FORMAT"));
  EXPECT_EQ(database->find("SYSOPT", {1, 2})->integer("FLAGS"), 552);

  // 0x1802 has bits 1, 11 and 12 set, yet two names are expected. Numbers count from 1, so bit 12
  // is flag 13.
  const std::vector<EventDescription> names = doorEventFlagNames(0x1802);
  ASSERT_EQ(names.size(), 2);
  EXPECT_EQ(names[1].number, 13);
  EXPECT_EQ(names[1].text, "Event Flag 13 Access Alarm");

  EXPECT_EQ(NextCardId(*database), 1);
  database->insert("USERSCARDS",
                   {{"SYSTEMNO", 2}, {"DEVICENO", 1}, {"RECTYPE", 0}, {"DROVANTEERNO", 1}, {"CARDID", 41}});
  // The highest card is in system 2, so the next number is sought across systems: 41 + 1.
  EXPECT_EQ(NextCardId(*database), 42);
}

TEST_F(DefaultRecordsTest, ManyRowsComeInStepsUnlessTheCallerHasATransaction) {
  constexpr int kPanels = 90;
  for (int panel = 1; panel <= kPanels; ++panel)
    database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"NODETYPE", 2}});
  const auto hasAreas = [&](int panel) { return database->rows("AREAGROUPAREAS", {1, panel}).size() == 99; };
  {
    // Inside a transaction the last panel must be served before the call returns, as later steps
    // would fall outside it. It is never committed, so its rows are gone after this block.
    const Transaction undone(*database);
    CreateDefaultAreaGroups(site);
    EXPECT_TRUE(hasAreas(kPanels));
  }
  CreateDefaultAreaGroups(site);
  EXPECT_TRUE(hasAreas(1));
  // The first step has reached panel 1 but not the last one; the rest arrives while comesTrue
  // waits.
  EXPECT_FALSE(database->exists("AREAGROUP", {1, kPanels}));
  EXPECT_TRUE(comesTrue([&] { return hasAreas(kPanels); }));
  for (int panel = 1; panel <= kPanels; ++panel) EXPECT_TRUE(hasAreas(panel)) << panel;
}

}  // namespace
