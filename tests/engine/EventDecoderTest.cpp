/*
 * Feeds hand-made panel records to the event decoder and checks the text, the device and the
 * passage that come out. A small site with one panel of each kind, a few named devices and one
 * user with an end date in the past supplies the names. Its decode method puts a fixed time and
 * the event type in front of the given hex data. A table of cases covers the wording, one test
 * goes through the event codes, and the others look at renaming, passages and card events.
 */
#include "panel/engine/events/EventDecoder.h"

#include <gtest/gtest.h>

#include "base/ByteWriter.h"
#include "base/PanelTime.h"
#include "core/site/TDataModule1.h"
#include "panel/engine/events/EventRules.h"
#include "support/TestDatabase.h"
#include "support/ToldShell.h"
#include "support/Waiting.h"

namespace {

constexpr int kV8Panel = 2;
constexpr int kPanel = 3;

// Only panel 3 has a description and named devices, so texts for panel 2 show what is written when
// no name is known.
struct Site {
  Site() {
    const auto store = [&](const QString& table, int panel, int number, Row fields) {
      fields.merge({{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"DEVICENO", number}});
      database->insert(table, fields);
    };
    database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", kV8Panel}, {"NODETYPE", 1}});
    database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", kPanel}, {"NODETYPE", 2}, {"DESCRIPTION", "Depot"}});
    store("INPUTS", kPanel, 12, {{"DESCRIPTION", "Gate"}, {"TEXTCOLOR", 255}});
    store("RAS", kPanel, 5, {{"DESCRIPTION", "Lobby"}});
    store("DOOR", kPanel, 20, {{"DESCRIPTION", "Cellar"}});
    store("REGION", kPanel, 4, {{"DESCRIPTION", "Store"}});
    store("RELAYMAP", kPanel, 8, {{"DESCRIPTION", "Horn"}, {"SETRELAYTEXT", "Sounding"}});
    database->insert("USERS", {{"SYSTEMNO", 1},
                               {"DEVICENO", 7},
                               {"FIRST_NAME", "Eve"},
                               {"LAST_NAME", "Stone"},
                               {"END_DATE", QDate(2020, 1, 31)},
                               {"END_TIME", QTime(23, 0)}});
    site.session.OperatorName = "Ann";
    site.session.OperatorUserId = 9;
  }

  // The record consists of four bytes of time, one byte of type and then the data, so the first
  // data byte is byte 5. A new decoder is made for each call and keeps nothing between events;
  // whatever lasts is held by the site.
  DecodedEvent decode(int panel, int type, const QByteArray& data, bool isInternal = false) {
    const QDateTime time(QDate(2024, 5, 6), QTime(7, 8, 9));
    const QByteArray record =
        ByteWriter().low(EncodePanelTime1990(time), 4).byte(type).bytes(QByteArray::fromHex(data)).data();
    return EventDecoder(site).DecodeEvent(panel, record, isInternal);
  }

  // The site is built from the database and the shell, so these two must stand before it.
  TestDatabase database;
  ToldShell shell;
  TDataModule1 site{*database, shell};
};

TEST(EventDecoderTest, UsesANewNameAtOnceWhoeverHasGivenIt) {
  Site site;
  const auto text = [&] { return site.decode(kPanel, 0, "0C0006").row.text("ALARMDETAILS"); };
  const auto rename = [](TMyDatabase& by, const QString& name) {
    by.update("INPUTS", {1, kPanel, 12}, {{"DESCRIPTION", name}});
  };
  ASSERT_TRUE(text().contains("Gate"));
  // A change through the site's own database object has to show in the very next text.
  rename(*site.database, "Fence");
  EXPECT_TRUE(text().contains("Fence"));
  // The second connection stands for another program. News of its change takes a while to arrive,
  // so this check waits where the one above did not.
  TMyDatabase other(site.database.alias());
  rename(other, "Wall");
  EXPECT_TRUE(comesTrue([&] { return text().contains("Wall"); }));
}

struct Case {
  int panel;
  int type;
  const char* data;  // from byte 5 on
  const char* text;
  int deviceType;
  int device;
  bool isInternal = false;
};

// GoogleTest finds this by its name and prints type and data in place of the raw bytes of the
// structure.
void PrintTo(const Case& test, std::ostream* out) {
  *out << test.type << " " << test.data;
}

class EventText : public testing::TestWithParam<Case> {};

// Builds a new site for each case, so no case depends on another.
TEST_P(EventText, SaysWhatHappenedWhere) {
  Site site;
  const Case& test = GetParam();
  const Row row = site.decode(test.panel, test.type, test.data, test.isInternal).row;
  EXPECT_EQ(row.text("ALARMDETAILS").toStdString(), test.text);
  EXPECT_EQ(row.integer("DEVTYPE"), test.deviceType);
  EXPECT_EQ(row.integer("DEVNO"), test.device);
}

// The first two cases carry the same bytes: 0C is input 12 and 06 is area 6, but for the V8 panel
// the area is left out. User 7 is called expired because the end date of 2020 lies before the
// event in 2024. The level 80 is 128 of 255, about 50%. Where data is empty, as for type 80, the
// text shows zeros.
INSTANTIATE_TEST_SUITE_P(
    Events, EventText,
    testing::Values(
        Case{kPanel, 0, "0C0006", "Drova 3 (Depot) Input Alarm: Input 12 (Gate) Area 6", 0, 12},
        Case{kV8Panel, 0, "0C0006", "Drova 2 Input Alarm: Input 12", 0, 12},
        Case{kPanel, 80, "", "Drova 3 (Depot) Alarm 80 0 0. Computer operator 9 (Ann)", -1, 0},
        Case{kPanel, 11, "0000060700", "Drova 3 (Depot) Area Armed: Area 6 User 7 (Eve Stone)", 1, 6},
        Case{kPanel, 33, "100100020300", "Drova 3 (Depot) DGP Restarted: Dgp 16  (1, 2, 3)", 2, 16},
        Case{kPanel, 59, "000004", "Drova 3 (Depot) Linked Panel Offline: 4", -1, 4},
        Case{kPanel, 132, "0800", "Drova 3 (Depot) Sounding: Relay 8 (Horn)", 22, 8},
        Case{kPanel, 139, "0500000700",
             "Drova 3 (Depot) Access Denied, User Not Valid: Door 5 (Lobby) (Eve Stone, User 7) Expired", 7, 5},
        Case{kPanel, 136, "05", "Drova 3 (Depot) Door Forced: Door 5", 7, 5},
        Case{kPanel, 209, "0200008000", "Drova 3 (Depot) Automation Zone On Zone 2 Level 50% (128)", 71, 2},
        Case{kV8Panel, 203, "39000500", "Drova 2 User Added at RAS: Misc 57 Ras 5", 38, 5},
        Case{kV8Panel, 208, "1A000500", "Drova 2 Time Zone Added: Misc 43 Ras 5", 38, 5},
        Case{kPanel, 254, "010200FF", "Drova 3 (Depot) Dial Attempt Fail Count 255 Comm Path 2", 68, 0},
        Case{kPanel, 255, "1A010007", "Drova 3 (Depot) Auto Test Call Comm Path 1 User 7 (Eve Stone)", 37, 1},
        Case{kPanel, 255, "010C00", "Ann: Drova 3 (Depot) Area Changed: 12", -1, 0, true},
        Case{kPanel, 255, "C8", "Ann: Drova 3 (Depot) Drovanteer Not Responding:", 2, 16, true}));

// Types from 252 on are tried with all 256 values of the first data byte, the others with 0 only.
// That makes 252 + 4 * 256 = 1276 records, each read for two panels and both values of isInternal.
TEST(EventDecoder, ReadsEveryCode) {
  Site site;
  for (const int panel : {kPanel, kV8Panel})
    for (int type = 0; type < 256; ++type)
      for (int subType = 0; subType < (type >= 252 ? 256 : 1); ++subType)
        for (const bool isInternal : {false, true}) {
          const QByteArray data = QByteArray(1, char(subType)).toHex() + "0000";
          const Row row = site.decode(panel, type, data, isInternal).row;
          // Internal events need not name a panel, so for them the test only shows that decoding
          // gets through.
          EXPECT_TRUE(isInternal || row.text("ALARMDETAILS").contains("Drova")) << type << " " << subType;
        }
}

TEST(EventDecoder, KeepsTheLastPassage) {
  Site site;
  // 14 is door 20, 04 00 is region 4 and 07 00 is user 7. Their names are those which the site
  // stored for panel 3.
  const DecodedEvent event = site.decode(kPanel, 147, "1404000700");
  EXPECT_EQ(event.row.text("USERNAME"), "EVE STONE");
  EXPECT_EQ(event.passage, (Row{{"SYSTEMNO", 1},
                                {"DEVICENO", 7},
                                {"LST_DOOR", 20},
                                {"LSTDR_TIME", QDateTime(QDate(2024, 5, 6), QTime(7, 8, 9))},
                                {"LST_DOORSTR", "Cellar"},
                                {"LST_DROVA", kPanel},
                                {"LST_DROVASTR", "Depot"},
                                {"LSTDR_REGION", 4},
                                {"LST_REGIONSTR", "Store"}}));
  // An event of another type yields no passage, even though its data has the same form.
  EXPECT_TRUE(site.decode(kPanel, 134, "0500000700").passage.isEmpty());
}

TEST(EventDecoder, TellsTheDoorAndTheDataOfACard) {
  Site site;
  // The card's bytes are printed from last to first. On this panel the seventh byte, 14, is door
  // 20 and the data begins with 34; on the V8 panel the byte 1A stays in the data as 26 and the
  // door is 34.
  EXPECT_EQ(site.decode(kPanel, 75, "01020304050614").row.text("ALARMDETAILS").section(": ", 1),
            "Door 20 (Cellar), CardData( 34.6.5.4.3.2.1 )");
  EXPECT_EQ(site.decode(kV8Panel, 75, "0102030405061A").row.text("ALARMDETAILS").section(": ", 1),
            "Door 34, CardData( 26.6.5.4.3.2.1 )");
}

// Where other events have the year, card events have a part of the card. The event before may be of a panel that has
// lost its clock.
TEST(EventDecoder, GivesCardEventsTheYearInWhichTheyHappen) {
  // Noon today is the fixed point for both loops, so the dates do not shift between the nine
  // combinations.
  const QDateTime now(QDate::currentDate(), QTime(12, 0));
  // The newest stored event may be of today, a year ahead or from 2001. None of them may influence
  // the year of the card event.
  for (const QDateTime& newest : {now, now.addYears(1), QDateTime(QDate(2001, 1, 1), QTime(0, 0))})
    for (const QDateTime& read : {now.addMonths(-10), now, now.addDays(2)}) {
      // Each combination needs an empty event log, so that the one alarm inserted below is the
      // newest.
      Site site;
      site.database->insert("ALARM", {{"SYSTEMNO", 1}, {"ALARMNUMBER", -1}, {"ALARMDATE", newest}});
      const QByteArray record = ByteWriter().low(EncodePanelTime1990(read), 4).byte(75).data();
      EXPECT_EQ(EventDecoder(site.site).DecodeEvent(kPanel, record).row.dateTime("ALARMDATE"), read);
    }
}

}  // namespace
