/*
 * Checks how a panel's records are rewritten when its model changes: first the bare rules for area
 * rights, chains of alternates and input numbers, then convertPanel on a test database. The
 * Conversion fixture programs panels 1 and 2 alike and as a rule converts panel 2, so the
 * untouched panel 1 gives both the expected areas and the proof that a neighbour stays as it was.
 * Helpers turn the new area fields back into areas and rights that compare with the old bit masks.
 * Later tests start from unusual states: no options, no free area group, no programming, or a
 * write that fails.
 */
#include <gmock/gmock.h>

#include "core/conversion/ConversionRules.h"
#include "core/conversion/PanelConversion.h"
#include "core/records/UnseenRecords.h"
#include "core/site/TDataModule1.h"
#include "core/work/defaults/DefaultRecords.h"
#include "support/TestDatabase.h"
#include "support/ToldShell.h"
#include "support/V8Programming.h"

namespace {

using namespace AreaRight;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pair;

// Time isn't part of it: a group gets that right through a category, so the cases add it by name.
constexpr int kAll = Arm | Disarm | Reset;

// Flag bits from 0x100 up choose categories: 0x100 is category 1, 0x200 category 2 and 0x8000
// category 8, which has no row here. In 0x00106 the group's own bits leave Reset, and category 1
// adds Time through AREATOTIME. The alternate decides which ALT fields of a category count.
TEST(ConversionRules, RightsOfAnArea) {
  const Rows categories{{{"DEVICENO", 1}, {"AREATOTIME", 1}, {"ALT1ARMRST", 1}, {"ALT2TIME", 1}, {"ALT2ARMRST", 1}},
                        {{"DEVICENO", 2}, {"ALT1ARMRST", 1}}};
  const struct {
    int flags, alternate, rights;
  } cases[] = {
      {0x00100, 0, 0},  // no alarm control
      {0x00002, 0, kAll},
      {0x00006, 0, Reset},
      {0x00106, 0, Reset | Time},
      {0x0000A, 0, Arm | Reset},
      {0x80002, 0, Disarm},
      {0x00102, 1, Arm | Reset},
      {0x00302, 1, kAll},         // "arm and reset only" counts of a single category
      {0x00102, 2, kAll | Time},  // and not beside the time
      {0x08002, 0, kAll},         // a category without a record
  };
  for (const auto& [flags, alternate, rights] : cases) {
    const Row group{{"AREA", 1}, {"ALRMGRPFLAGS", flags}};
    EXPECT_EQ(AreaFlagsFromV8(group, CategoryAreaRights(group, categories, alternate, 1), 1), rights) << flags;
    // AREA is the mask 1, so area 2 lies outside the group and gets no rights, whatever the flags
    // and categories say.
    EXPECT_EQ(AreaFlagsFromV8(group, CategoryAreaRights(group, categories, alternate, 2), 2), 0);
  }
}

TEST(ConversionRules, ChainsOfAlternates) {
  // Maps a group to the alternate it names; 1 has no entry and ends a chain. 11, 12 and 13 fill
  // the three places 0 to 2. 21 starts a chain of four, so 21, 22 and 23 conflict, while 24 at its
  // end stands alone at place 0. 16 names itself, which is no conflict; 31 and 32 name each other,
  // which is one.
  const std::map<int, int> alternateOf{{11, 12}, {12, 13}, {13, 1}, {15, 16}, {16, 16}, {21, 22},
                                       {22, 23}, {23, 24}, {24, 1}, {30, 31}, {31, 32}, {32, 31}};
  const std::tuple<int, int, bool> cases[] = {{11, 0, false}, {12, 1, false}, {13, 2, false}, {15, 0, false},
                                              {16, 0, false}, {21, 0, true},  {22, 1, true},  {23, 2, true},
                                              {24, 0, false}, {30, 0, true},  {31, 1, true}};
  for (const auto& [group, alternate, isConflict] : cases) {
    EXPECT_EQ(placeAmongAlternates(alternateOf, group).alternate, alternate) << group;
    EXPECT_EQ(placeAmongAlternates(alternateOf, group).isConflict, isConflict) << group;
  }
}

TEST(ConversionRules, InputNumbers) {
  // Numbers up to 32 stay. Above that, each block of 16 goes to the start of a block of 32: 256 is
  // offset 15 in block 13, so it becomes 33 + 13 * 32 + 15 = 464. With the expanders given below
  // it lands 16 higher, at 480.
  const int cases[][3] = {{0, 0, 0}, {32, 32, 32}, {33, 33, 49}, {48, 48, 64}, {49, 65, 81}, {256, 464, 480}};
  for (const auto& [input, withoutExpander, withIt] : cases) {
    EXPECT_EQ(newInputNumber(input, {}), withoutExpander);
    EXPECT_EQ(newInputNumber(input, {1, 2, 3, 15}), withIt);
  }
}

// Panel 2 is converted; panel 1 is its twin.
struct Conversion : testing::Test {
  TestDatabase database;
  ToldShell shell;
  TDataModule1 site{*database, shell};

  Conversion() {
    for (int panel : {1, 2}) {
      database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"NODETYPE", 1}});
      programV8Panel(*database, panel);
      // A waiting command per panel shows later what a conversion does to the queue: none is left
      // for panel 2 once its records are migrated, but it is still there after a failure.
      site.queue.AddCommand({.request = RequestType::Arm, .record = RecordType::Area, .panel = panel});
    }
    CreateDefaultAlarmGroups(site);
  }

  ConversionSummary convert(PanelModel model = PanelModel::Drovanteer10,
                            InputNumbers inputs = InputNumbers::Renumbered) {
    return convertPanel(site, 2, model, inputs);
  }
  // The system and panel go before the key. A missing record becomes an empty Row rather than an
  // empty optional, so reading its fields stays defined.
  Row row(const QString& table, const QVariantList& key = {}) {
    return database->find(table, QVariantList{1, 2} + key).value_or(Row());
  }
  // The fields come by value because the three key fields are set on this copy before it is
  // inserted.
  void add(const QString& table, int number, Row fields) {
    database->insert(table, fields.set("SYSTEMNO", 1).set("DROVANTEERNO", 2).set("DEVICENO", number));
  }
  std::vector<int> column(const QString& table, const char* field) {
    std::vector<int> values;
    // Null reads as -1, which keeps an empty field apart from a stored 0.
    for (const Row& each : database->rows(table, {1, 2})) values.push_back(each.integer(field, -1));
    return values;
  }

  // That a record reaches on a newer panel, with the rights to them.
  std::map<int, int> areasOf(const Row& record) {
    std::map<int, int> areas;
    // With AREAGROUPTYPE 0 this is the number of an area, and the record's own AREAFLAGS hold the
    // rights. With 1 it is the number of an area group whose members each carry their own rights.
    // A group without a record leaves the map empty.
    const int number = record.integer("AREAV10");
    if (record.integer("AREAGROUPTYPE") == 0 && number > 0) areas[number] = record.integer("AREAFLAGS");
    if (record.integer("AREAGROUPTYPE") == 1 && database->exists("AREAGROUP", {1, 2, number}))
      for (const Row& member : database->rows("AREAGROUPAREAS", {1, 2, number}))
        areas[member.integer("AREANO")] = member.boolean("ARM") * Arm | member.boolean("DISARM") * Disarm |
                                          member.boolean("RESET") * Reset | member.boolean("TIME") * Time;
    return areas;
  }

  // Area n becomes bit n - 1, so areas 5 and 6 give 0x30, which must equal the old mask in the
  // twin's row. Rows are paired by position; that works because renumbering keeps the inputs in
  // order.
  void expectSameAreas() {
    for (const auto& [table, mask] : {std::pair("INPUTS", "AREA"),
                                      {"AREALK", "AREAS"},
                                      {"VAULT", "AREAS"},
                                      {"SYSOPT", "TOTAREADISARM"},
                                      {"ALRMGRP", "AREA"}}) {
      const Rows before = database->rows(table, {1, 1}), after = database->rows(table, {1, 2});
      ASSERT_EQ(before.size(), after.size());
      // The fixed groups are skipped: number 2 reaches 99 areas, more than the bits of the int
      // built below. Wrapping the name in a QString compares text, not pointers.
      for (size_t i = table == QString("ALRMGRP") ? kFixedAlarmGroups : 0; i < after.size(); ++i) {
        int reached = 0;
        for (const auto& area : areasOf(after[i])) reached |= 1 << (area.first - 1);
        EXPECT_EQ(reached, before[i].integer(mask)) << table << ' ' << i;
      }
    }
  }
};

// The models are passed through in order. What is asked for in inputs and what must happen in
// movesInputs can differ: the earlier firmware moves the inputs even when asked to keep them as on
// the V8.
struct Way {
  std::vector<PanelModel> models;
  InputNumbers inputs;
  bool movesInputs;
};
struct ConversionWay : Conversion, testing::WithParamInterface<Way> {};

TEST_P(ConversionWay, KeepsAreasAndWiresAndLeavesOtherPanelsAlone) {
  const auto addAlarm = [&](int number, RecordType type) {
    database->insert(
        "ALARMAC",
        {{"SYSTEMNO", 1}, {"ALARMNUMBER", number}, {"DROVANTEERNO", 2}, {"DEVNO", 49}, {"DEVTYPE", int(type)}});
  };
  // Both alarms carry device number 49 and differ in type alone, so the input's has to follow the
  // renumbering and the door's has to stay.
  addAlarm(-2, RecordType::Input);
  addAlarm(-1, RecordType::Door);
  // Taken before the first conversion, so that a change to panel 1 in any step of a way shows up.
  const auto twin = recordsOfPanel(*database, 1);
  for (PanelModel model : GetParam().models) convert(model, GetParam().inputs);
  EXPECT_EQ(site.model(2), GetParam().models.back());
  EXPECT_TRUE(recordsOfPanel(*database, 1) == twin);
  EXPECT_EQ(site.queue.count(1, 2), 0);
  expectSameAreas();

  const auto number = [](int kept, int moved) { return GetParam().movesInputs ? moved : kept; };
  // CONTACTID keeps the number an input had on the V8, also where DEVICENO moves.
  EXPECT_THAT(column("INPUTS", "CONTACTID"), ElementsAre(1, 32, 33, 49, 65));
  // 33 is in block 0 and goes 16 up to 49; 49 starts block 1 and becomes 33 + 32 = 65 with nothing
  // added; 65 starts block 2 and becomes 33 + 64 + 16 = 113. The extra 16 is thus decided for each
  // block separately.
  EXPECT_THAT(column("INPUTS", "DEVICENO"), ElementsAre(1, 32, number(33, 49), number(49, 65), number(65, 113)));
  EXPECT_THAT(column("INPTSHNT", "INPUTNOTOSHUNT"), ElementsAre(number(33, 49), number(50, 66)));
  EXPECT_EQ(column("INPTSHNT", "RASDOORNO"), column("INPTSHNT", "DEVICENO"));
  EXPECT_THAT(column("MCRLOGIC", "RULE5_NUMBER"), ElementsAre(number(49, 65), 49));
  const auto icon = [&](int device, RecordType type) {
    // MAPX still holds the device's old number, so it tells which icon has arrived under the new
    // key. The type is part of the key, because input 33 and door 33 both have one.
    return database->find("MAPLIST", {1, 1, 2, device, int(type)}).value_or(Row()).integer("MAPX");
  };
  EXPECT_EQ(icon(number(33, 49), RecordType::Input), 33);
  EXPECT_EQ(icon(number(49, 65), RecordType::Input), 49);
  EXPECT_EQ(icon(33, RecordType::Door), 33);
  EXPECT_EQ(database->find("ALARMAC", {1, -2})->integer("DEVNO"), number(49, 65));
  EXPECT_EQ(database->find("ALARMAC", {1, -1})->integer("DEVNO"), 49);
  EXPECT_EQ(row("CONTRLRM", {1, 1}).integer("RULE3_CALCVAL"), number(800, 784));
  EXPECT_EQ(row("CONTRLRM", {1, 1}).integer("RULE5_CALCVAL"), number(785, 769));
  // The two values differ by 0x100, the bit that is set where the inputs keep their V8 numbers.
  EXPECT_EQ(row("SYSOPT").integer("FLAGS"), number(0x328, 0x228));

  // The text words go, and the names count as not downloaded, only on arrival at the newest model;
  // a panel that stops at the earlier firmware keeps its TXTWRD rows.
  const bool isNewest = site.model(2) == PanelModel::Drovanteer10;
  EXPECT_EQ(database->exists("TXTWRD", {1, 2}), !isNewest);
  EXPECT_EQ(row("ALRMGRP", {11}).integer("MENUFLAGS"), isNewest ? 1 : 0x800001);
  EXPECT_EQ(row("DROVA").boolean("DOWNLOADEDNAMES", true), !isNewest);
  EXPECT_FALSE(row("DROVA").boolean("SYNCHRONISED", true));
  EXPECT_TRUE(database->exists("IPCFG", {1, 2}));
}

// The ways are: to the earlier firmware, to the newest by way of the earlier, and straight to the
// newest with and without new input numbers. The second and third must end alike, so a detour may
// not move an input twice.
INSTANTIATE_TEST_SUITE_P(
    Each, ConversionWay,
    testing::Values(Way{{PanelModel::Drovanteer10Before06}, InputNumbers::AsOnV8, true},
                    Way{{PanelModel::Drovanteer10Before06, PanelModel::Drovanteer10}, InputNumbers::Renumbered, true},
                    Way{{PanelModel::Drovanteer10}, InputNumbers::Renumbered, true},
                    Way{{PanelModel::Drovanteer10}, InputNumbers::AsOnV8, false}));

TEST_F(Conversion, GivesGroupsTheirRightsAndSharesThem) {
  convert();
  EXPECT_THAT(areasOf(row("ALRMGRP", {11})), ElementsAre(Pair(1, kAll | Time), Pair(2, kAll)));
  EXPECT_THAT(areasOf(row("ALRMGRP", {12})), ElementsAre(Pair(1, kAll), Pair(2, Arm | Reset)));
  EXPECT_THAT(areasOf(row("ALRMGRP", {13})), ElementsAre(Pair(5, Reset)));
  EXPECT_THAT(areasOf(row("VAULT")), ElementsAre(Pair(5, kAll), Pair(6, kAll)));
  EXPECT_EQ(areasOf(row("ALRMGRP", {2})).size(), 99u);
  // The third and fourth input point to the same area group 5, so equal needs use up one group
  // instead of two.
  EXPECT_THAT(column("INPUTS", "AREAV10"), ElementsAre(3, 0, 5, 5, 2));
}

TEST_F(Conversion, RewritesWhatTheModelsHoldDifferently) {
  const ConversionSummary summary = convert();
  EXPECT_THAT(column("AREA", "ACCOUNTCODE"), ElementsAre(1234, 5678));
  // The default of -1 makes sure that a 0 was really stored and the field isn't just empty.
  EXPECT_EQ(row("COMMS").integer("DIALACC2", -1), 0);
  EXPECT_THAT(summary.text().toStdString(), HasSubstr("station number 12."));
  EXPECT_THAT(column("COMMPATH", "STATIONNO"), testing::AllOf(testing::SizeIs(10), testing::Each(12)));
  EXPECT_THAT(summary.text().toStdString(), HasSubstr("reported its alarms by itself"));
  const struct {
    const char* table;
    QVariantList key;
    Row fields;
  } cases[] = {
      {"DOOR", {17}, {{"LOCKRELAYNO", 1}, {"DOORINPUTNO", 4}, {"FAULTRELAY", QVariant()}}},
      {"CONTRLR", {1}, {{"TAMPERRELAY", 16}, {"MAINFAILRELAY", 0}, {"STARTINGAREANO", 1}}},
      {"LIFTS", {18}, {{"STARTINPUT", 5}}},
      {"RAS", {1}, {{"RELAYCONTROLGROUP", 17}, {"LED1AREA", 1}, {"LED16AREA", 16}}},
      {"HOLIDAY", {1}, {{"HOLIDAYTYPE", 1}, {"DATEEND", QDate(2030, 1, 1)}, {"RECURRING", false}}},
      {"INPTSHNT", {3}, {{"RASDOORNO", 3}}},
      {"CONTRLRM",
       {1, 1},
       {{"RULE1_CALCVAL", 4093},
        {"RULE1_EVNTRLY", 11},
        {"RULE1_NUMBER", 3},
        {"RULE2_CALCVAL", 4205},
        {"RULE3_NUMBER", 16},
        {"RULE4_CALCVAL", 20},
        {"RULE5_EVNTRLY", 6}}},
      {"INPUTS", {1}, {{"DESCRIPTION", "'Front Door' 3"}, {"TEXTWORDSA1", QVariant()}, {"TEXTWORDSB1", QVariant()}}},
      {"INPUTS", {32}, {{"DESCRIPTION", "Old"}, {"TEXTWORDSA1", QVariant()}}},
      {"INPUTS", {113}, {{"DESCRIPTION", "'Front Door' 'Front Door' 'Front Door' '"}}},
      {"AREA", {1}, {{"DESCRIPTION", "Main Hall"}, {"TEXTWORD", QVariant()}}},
      {"AREA", {2}, {{"DESCRIPTION", "Store"}, {"TEXTWORD", QVariant()}}},
      {"ALRMGRP", {2}, {{"DESCRIPTION", "Master"}, {"TEXTWORD", QVariant()}}},
      {"ALRMGRP", {4}, {{"DESCRIPTION", "Spare"}, {"TEXTWORD", QVariant()}}},
      {"ALRMGRP", {12}, {{"DESCRIPTION", "Front Door"}}},
      {"USRCAT", {1}, {{"DESCRIPTION", "Main Hall"}}},
      {"SYSOPT", {}, {{"EVENTTEXTDESC", "Main Hall"}, {"EVENTTEXT", QVariant()}}},
  };
  // Comparing as text lets one table hold numbers, dates and strings; QVariant() stands for a
  // field that must be empty.
  for (const auto& each : cases)
    for (const auto& [field, value] : each.fields)
      EXPECT_EQ(row(each.table, each.key).text(field), value.toString()) << each.table << ' ' << field.toStdString();
  // This was input 65. Four quoted names of 12 characters and three spaces make 51; the record
  // above keeps the first 40, which is three names, three spaces and a lone quote. The summary
  // gives the whole text, so that nothing is lost unnoticed.
  EXPECT_THAT(summary.cutDescriptions, ElementsAre("Input 113: 'Front Door' 'Front Door' 'Front Door' 'Front Door'"));
}

TEST_F(Conversion, KeptNumberingNeedsOptionsButNotThoseOfAnotherPanel) {
  // Without this record there is no place for the bit that keeps the numbering, so the conversion
  // has to create one. SITECODEA must stay empty in it, since another panel's site code doesn't
  // belong there.
  database->remove("SYSOPT", {1, 2});
  convert(PanelModel::Drovanteer10, InputNumbers::AsOnV8);
  EXPECT_EQ(row("SYSOPT").integer("FLAGS"), 0x338);
  EXPECT_TRUE(row("SYSOPT").isNothing("SITECODEA"));

  // Here the record exists but its flags are null; they must come to the same 0x338 as in a new
  // record.
  database->update("SYSOPT", {1, 1}, {{"FLAGS", QVariant()}});
  convertPanel(site, 1, PanelModel::Drovanteer10, InputNumbers::AsOnV8);
  EXPECT_EQ(database->find("SYSOPT", {1, 1})->integer("FLAGS"), 0x338);
}

TEST_F(Conversion, OnlyRecordsThatNeedAGroupStayWithoutWhenNoneIsLeft) {
  {
    Transaction transaction(*database);
    // Takes the group numbers 4 to 255, so the few below are soon used up. Input 70 has the mask
    // 0x8, area 4 alone, which is stored directly and needs no group.
    for (int group = 4; group <= 255; ++group) add("AREAGROUP", group, {});
    add("INPUTS", 70, {{"AREA", 0x8}});
    transaction.commit();
  }
  const ConversionSummary summary = convert();
  // The inputs that otherwise share group 5 now get 0 and appear in the notes under their old and
  // new numbers, while input 70 still gets its area 4.
  EXPECT_THAT(column("INPUTS", "AREAV10"), ElementsAre(3, 0, 0, 0, 2, 4));
  EXPECT_THAT(summary.ConversionNotes, ElementsAre("Area Link 1", "Input 33 (now 49)", "Input 49 (now 65)", "Vault"));
  EXPECT_THAT(summary.text().toStdString(), HasSubstr(" V8 Vault Drovanteer 2 System 1\r\n4. The following alarm"));
  EXPECT_THAT(summary.text().toStdString(), HasSubstr("System 1\r\n Alarm Group 13\r\n5."));
}

TEST_F(Conversion, ToTheNewestFirmwareTouchesOnlyWordsAndPaths) {
  // This first step does the migration from the V8. The command is queued after it, so it shows
  // whether the second step leaves the queue alone.
  convert(PanelModel::Drovanteer10Before06);
  site.queue.AddCommand({.request = RequestType::Arm, .record = RecordType::Area, .panel = 2});
  // The short key removes all paths of the panel, which leaves just the four below to be judged.
  database->remove("COMMPATH", {1, 2});
  add("COMMPATH", 1, {{"LOCATION", 1}, {"LOCATIONSLOT", 3}, {"FORMAT", 1}, {"EVENTREPLYTIMEOUT", 0}});
  add("COMMPATH", 2, {{"LOCATION", 1}, {"LOCATIONSLOT", 3}, {"FORMAT", 2}, {"TIMEOUT", 9}, {"CONNECTIONTIMEOUT", 5}});
  add("COMMPATH", 3, {{"LOCATION", 2}, {"LOCATIONSLOT", 1}, {"FORMAT", 2}, {"TIMEOUT", 9}, {"ENCRYPTIONTYPE", 3}});
  add("COMMPATH", 4, {{"LOCATION", 1}, {"LOCATIONSLOT", 1}, {"FORMAT", 0}, {"EVENTREPLYTIMEOUT", 0}});
  EXPECT_FALSE(convert().migratedRecords);
  EXPECT_EQ(site.queue.count(1, 2), 1);
  // Read these four lists by column, one for each path. Path 1 gets values where it had none or 0.
  // Path 2 keeps its connection timeout of 5, but its timeout of 9 becomes 2000; path 3, at
  // another location, keeps the 9. Path 4 has format 0 and stays as it was, even its reply timeout
  // of 0.
  EXPECT_THAT(column("COMMPATH", "CONNECTIONTIMEOUT"), ElementsAre(90, 5, 30, -1));
  EXPECT_THAT(column("COMMPATH", "TIMEOUT"), ElementsAre(1250, 2000, 9, -1));
  EXPECT_THAT(column("COMMPATH", "EVENTREPLYTIMEOUT"), ElementsAre(10, -1, -1, 0));
  EXPECT_THAT(column("COMMPATH", "ENCRYPTIONTYPE"), ElementsAre(0, -1, 3, -1));
  // The panel already is of this model, and converting it to the same one again is refused.
  EXPECT_THROW(convert(), DatabaseError);
}

// Whoever has chosen the wrong type for a new panel corrects it so.
TEST_F(Conversion, APanelThatWasNeverUploadedKeepsItsOwnProgramming) {
  database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 3}, {"NODETYPE", 1}});
  const ConversionSummary summary = convertPanel(site, 3, PanelModel::Drovanteer10, InputNumbers::AsOnV8);
  const Row panel = *database->find("DROVA", {1, 3});
  // Both flags default to true, so they pass as long as the conversion doesn't set them to false,
  // as it does for a programmed panel.
  EXPECT_TRUE(panel.boolean("SYNCHRONISED", true));
  EXPECT_TRUE(panel.boolean("DOWNLOADEDNAMES", true));
  EXPECT_FALSE(summary.isProgrammed);
}

TEST_F(Conversion, WhatTheOldPanelCouldNotHoldNeedsNoUpload) {
  database->update("DROVA", {1, 2}, {{"UNSEEN", unseenAtFirst()}});
  // After this loop the list of unseen types holds the users and those types a V8 doesn't have.
  // The conversion must strike the latter, since the old panel can't hold anything of them, and
  // keep the users.
  for (const RecordTypeInfo& info : recordTypes())
    if (info.models.testFlag(PanelModel::V8) && info.type != RecordType::User) markSeen(*database, 1, 2, info.type);
  const ConversionSummary summary = convert();
  EXPECT_THAT(summary.text().toStdString(), HasSubstr("answer No")) << "a restore leaves the users unknown";
  EXPECT_EQ(row("DROVA").text("UNSEEN"), QString("|%1|").arg(int(RecordType::User)));
}

// Its installer may have programmed what the new firmware has before the type was changed here.
TEST_F(Conversion, AnUpgradedPanelMayHoldMore) {
  // Node type 0 is the newer panel with earlier firmware. The same list that is shortened for a V8
  // must stay whole here.
  database->update("DROVA", {1, 2}, {{"UNSEEN", unseenAtFirst()}, {"NODETYPE", 0}});
  convert();
  EXPECT_EQ(row("DROVA").text("UNSEEN"), unseenAtFirst());
}

TEST_F(Conversion, AFailureInTheLastStepChangesNothing) {
  // Format 1 in this slot needs new timeouts, so the conversion is sure to write this table. The
  // row is added before the listener is connected, or this insert would throw.
  add("COMMPATH", 1, {{"LOCATION", 1}, {"LOCATIONSLOT", 3}, {"FORMAT", 1}});
  const auto before = recordsOfPanel(*database, 2);
  // Without a context object the call is direct, so the exception rises in the middle of the
  // conversion. Records, model and queue must then all be as before, though earlier steps had
  // already changed them.
  QObject::connect(&*database, &TMyDatabase::written, [](const QString& table) {
    if (table == "COMMPATH") throw DatabaseError(DatabaseError::Kind::Other, "Forced");
  });
  EXPECT_THROW(convert(), DatabaseError);
  EXPECT_TRUE(recordsOfPanel(*database, 2) == before);
  EXPECT_EQ(site.model(2), PanelModel::V8);
  EXPECT_EQ(site.queue.count(1, 2), 1);
}

}  // namespace
