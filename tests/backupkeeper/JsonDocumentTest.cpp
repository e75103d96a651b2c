/*
 * Fills a database with a system and its panels, exports it with WriteJsonDocument() and compares
 * the outcome, as exact text for an empty system and value by value for panels of two node types.
 * exported() gathers the bytes that the writer hands over and keeps its messages in told_, which
 * later checks read. at() then finds a value in the parsed document by a path of names and
 * indexes. Each test runs on each of the database engines in kEngines.
 */
#include "backupkeeper/jobs/json/JsonDocument.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include "database/longwork/Snapshot.h"
#include "support/Engines.h"

namespace {

// The last two are panel numbers, not models; the model comes from the node type that addPanel()
// gets. A number of one digit and one of four show how unit numbers grow.
constexpr int kSystem = 7, kV8 = 3, kNewest = 1024;

class JsonDocumentTest : public testing::TestWithParam<DatabaseAlias::Engine> {
 protected:
  JsonDocumentTest() {
    database_->insert("ALRMSYS", {{"SYSTEMNO", kSystem}, {"DESCRIPTION", "Caf\u00e9 \"A/B\"\t\x1f"}});
  }

  // A negative number leaves DEVICENO alone, for tables without that field or for rows that hold
  // it already. As this is an upsert, a test can change a record that addPanel() has made.
  void put(const QString& table, int panel, int number, Row row) {
    row.merge({{"SYSTEMNO", kSystem}, {"DROVANTEERNO", panel}});
    database_->upsert(table, number < 0 ? row : row.set("DEVICENO", number));
  }

  // With a record in every table, so that each field that the export names is asked for.
  void addPanel(int panel, int nodeType) {
    for (const TableSchema& table : Schema::instance().tables())
      if (table.key.mid(0, 2) == QStringList{"SYSTEMNO", "DROVANTEERNO"}) {
        Row row;
        // Sets the whole key to 1, DEVICENO included where the table has it. The numbers of the
        // system and the panel come from put().
        for (const QString& field : table.key) row.set(field, 1);
        put(table.name, panel, -1, row);
      }
    put("DROVA", panel, -1, {{"NODETYPE", nodeType}, {"PORT", 1}, {"MODE", 3}, {"KVZFORMAT", "27PELAR"}});
    // PORTS is keyed by system and port, not by panel, so put() can't write it. Device 1 is the
    // PORT of the panel above, and COMMSPORT 2 comes out as COM3.
    database_->upsert("PORTS", {{"SYSTEMNO", kSystem}, {"DEVICENO", 1}, {"COMMSMODE", 1}, {"COMMSPORT", 2}});
  }

  // Panel 0 asks for the whole system.
  QByteArray exported(int panel) {
    QByteArray text;
    Snapshot snapshot(database_.alias());
    told_ = WriteJsonDocument(snapshot,
                              {kSystem, panel, [&](QByteArrayView bytes) { text.append(bytes); }, [](int, int) {}});
    return text;
  }

  // "doors/1/0/mv_door/doorno": group, entry, element, members.
  static QJsonValue at(const QJsonArray& groups, const QString& path) {
    const QStringList steps = path.split('/');
    QJsonValue value;
    // Each group is an object in an array, so the right one is found by the name that it contains.
    for (const QJsonValue group : groups)
      if (group.toObject().contains(steps.first())) value = group;
    // The first step is taken again here, now to enter the group. A number indexes an array and a
    // name an object; what is missing gives Undefined, which differs from a null in the document.
    for (const QString& step : steps)
      value = value.isArray() ? value.toArray().at(step.toInt()) : value.toObject().value(step);
    return value;
  }

  TestDatabase database_{GetParam()};
  QStringList told_;
};

TEST_P(JsonDocumentTest, TheTextHasItsOwnForm) {
  // In a raw string the backslashes are part of the text, so the escapes are compared as they are
  // written.
  QByteArray expected = R"({
  "System 'Café \"A\/B\"\t\u001F' export file":[
    {
      "system":[
        [
          {
            "notes":{
              "notes":""
            },
            "mv_system":{
              "ignorepanelevents":false,
              "noteid":null,
              "readonlyflag":true,
              "systemdesc":"Café \"A\/B\"\t\u001F"
            }
          }
        ]
      ]
    },
    {
      "info":[
        {
          "app version":"Morva 3.4",
          "db version":"Database version 1.0.5600"
        }
      ]
    }
  ]
}
)";
  // The export ends its lines with CR and LF. The replacement touches real line ends only, not the
  // escapes within the text.
  EXPECT_EQ(exported(0), expected.replace("\n", "\r\n"));
}

TEST_P(JsonDocumentTest, RecordsAreConvertedByTheirPanelsModel) {
  for (const auto& [panel, nodeType] : {std::pair(kV8, 1), {kNewest, 2}}) {
    addPanel(panel, nodeType);
    // Door 1 comes from addPanel(), so door 17 is the second entry, doors/1. Areas are bits: 4 in
    // AREAS is area 3, and 1 in AREASPANEL_97_99 is area 97. Input 20 becomes 4 on panel 3, which
    // is 20 less 16, and stays 20 on panel 1024.
    put("DOOR", panel, 17,
        {{"DOORINPUTNO", 20}, {"LOCKRELAYNO", 0}, {"AREAS", 4}, {"AREASPANEL_97_99", 1}, {"FLAGS", 1 << 16}});
    // The second landing field goes on where the first ends, so its lowest bit is item 9.
    put("LIFTS", panel, 1, {{"LANDING2", 1}});
    put("CONTRLR", panel, 1, {{"TAMPERRELAY", 18}});
    put("INPUTS", panel, 1, {{"AREA", 6}, {"AREAV10", panel == kV8 ? 0 : 40}, {"AREAGROUPTYPE", panel != kV8}});
    // Both panels get the same flags, yet agdisarm is true for panel 3 alone and agtime for panel
    // 1024 alone.
    put("ALRMGRP", panel, 1, {{"TEXTWORD", 1200}, {"AREAFLAGS", 8}, {"ALRMGRPFLAGS", 1 << 19}});
    put("CONTRLRM", panel, 2,
        {{"SUBDEVICENO", 9}, {"RULE2_ANDOR", 1}, {"RULE4_NOT", true}, {"RULE3_EVNTRLY", 1}, {"RULE1_CALCVAL", 515}});
    // Fields numbered 4 belong to the interval with index 3, and bit 14 of the days comes out as
    // tmznholiday8.
    put("TIMEZONE", panel, 1, {{"ENDTIME4", QTime(17, 30)}, {"DAYS4", 1 << 14}});
    // The stored name must not show: the second time zone is expected as "Service In", with no
    // third one after it.
    put("TIMEZONE", panel, 25, {{"DESCRIPTION", "Stored"}});
    put("HOLIDAY", panel, 1, {{"HOLIDAYDATE", QDate(2031, 2, 3)}});
    // The key is Latin-1 text, filled up with zero characters to 16 or to 32 as KEYLENGTH is 0 or
    // 1. SEND_TO_IP3 is the first part of the address and SEND_TO_IP0 the last.
    put("COMMPATH", panel, 1,
        {{"KEYLENGTH", int(panel != kV8)},
         {"ENCRYPTION_KEY", QByteArray("k\xe9")},
         {"EVENTREPORTINGFLAGS", 8},
         {"SEND_TO_IP3", 10},
         {"SEND_TO_IP0", 9}});
    put("SYSOPT", panel, -1, {{"TIMEZONE_VALUE", 24}});
  }
  // The document is an object with one member, named after the system. Its array holds the system,
  // the two panels by number and the info.
  const QJsonArray system = QJsonDocument::fromJson(exported(0)).object().constBegin()->toArray();
  ASSERT_EQ(system.size(), 4);
  EXPECT_EQ(system[1].toArray().size(), 36);
  EXPECT_EQ(told_, QStringList());

  // The first means that the document lacks the field or entry, the second that it is there with
  // the value null.
  const QJsonValue none(QJsonValue::Undefined), null;
  const auto key = [](int length) { return QString("k\u00e9").leftJustified(length, QChar(0)); };
  // Unit numbers are put together from panel, kind of unit and device: 3, 006 and 00017 give
  // 300600017, and panel 1024 gives 102400600017, which needs more than 32 bits.
  const struct {
    const char* path;
    QJsonValue v8, newest;
  } cases[] = {
      {"doors/1/0/mv_door/doorunit", 300600017, 102400600017LL},
      {"doors/1/0/mv_basedevice/eventcatid", 106, 106},
      {"doors/1/0/mv_door/doorinput", 4, 20},
      {"doors/1/0/mv_door/lockrelay", null, 0},
      {"doors/1/0/mv_door/twobadgeunlock", true, true},
      {"doors/1/1/0/mv_genericmapping/itemid", 3, 3},
      {"doors/1/1/1/mv_genericmapping/itemid", 97, 97},
      {"lifts/0/1/0/mv_genericmapping/itemid", 9, 9},
      {"dgps/0/0/mv_dgp/tamperrelay", 2, 18},
      {"inputs/0/0/mv_input/areano", 6, 40},
      {"inputs/0/0/mv_input/areatype", 2, 15},
      {"alarm groups/0/0/mv_alarmgroup/textword", 217, 217},
      {"alarm groups/0/0/mv_alarmgroup/agdisarm", true, false},
      {"alarm groups/0/0/mv_alarmgroup/agtime", false, true},
      {"dgp macros/1/0/mv_dgpmacrologic/ml_unit", 303500009, 102403500009LL},
      {"dgp macros/1/0/mv_dgpmacrologic/dgpunit", 300400002, 102400400002LL},
      {"dgp macros/1/0/mv_dgpmacrologic/macrologic", 0x48, 0x48},
      {"dgp macros/1/0/mv_dgpmacrologic/macroinputtype", 0xC4, 0xC4},
      {"dgp macros/1/0/mv_dgpmacrologic/input1no", 515, 515},
      {"door groups/0/1/0/mv_doorfloorgrpmap/itemno", 1, 1},
      {"panel time zones/0/2/3/mv_tmzninterval/endtime", "17:30:00", "17:30:00"},
      {"panel time zones/0/2/3/mv_tmzninterval/tmznholiday8", true, true},
      {"panel time zones/0/2/7/mv_tmzninterval/begintime", none, "00:00:00"},
      {"panel time zones/1/1/mv_timezone/tmzndesc", "Service In", "Service In"},
      {"panel time zones/2", none, none},
      {"holidays/0/0/mv_holiday/startdate", "2031/02/03", "2031/02/03"},
      {"holidays/0/0/mv_holiday/enddate", null, null},
      {"holiday types/0/0/mv_holidaytypedesc/holtypedescno", none, 1},
      {"comm paths/0/0/mv_commpath/encryptionkey", key(16), key(32)},
      {"comm paths/0/0/mv_commpath/commseventtriggerspath", true, true},
      {"comm paths/0/0/mv_commpath/cisip", "10.0.0.9", "10.0.0.9"},
      {"panel/0/0/mv_panel/nodetype", 10, 16},
      {"panel/0/0/mv_panel/enablecallback", true, true},
      {"panel/0/0/mv_panel/panelcommaddress", "COM3", "COM3"},
      {"panel/0/0/mv_panel/paneltimezone", 1, 10},
      {"panel/0/0/mv_panel/cardformatid", 2, 2},
      {"panel/0/2/mv_panel_no/dvnno", kV8, kNewest},
  };
  for (const auto& [path, v8, newest] : cases) {
    EXPECT_EQ(at(system[1].toArray(), path), v8) << path;
    EXPECT_EQ(at(system[2].toArray(), path), newest) << path;
  }
}

// Node type 9 and the two modes 6 have no word in the export. It must still be written in full,
// with one message for each of them.
TEST_P(JsonDocumentTest, OnePanelStandsAloneAndWhatHasNoWordIsToldOnce) {
  addPanel(kV8, 9);
  // The second panel must not show in the export of the first.
  addPanel(kNewest, 2);
  put("DROVA", kV8, -1, {{"MODE", 6}});
  database_->update("PORTS", {kSystem, 1}, {{"COMMSMODE", 6}});
  database_->remove("CLOCK", {kSystem});

  const QJsonArray groups = QJsonDocument::fromJson(exported(kV8))["Panel '3' export file"].toArray();
  ASSERT_EQ(groups.size(), 36);
  // A port without a known type leaves the address out, whereas the missing CLOCK record below
  // gives a null.
  EXPECT_TRUE(at(groups, "panel/0/0/mv_panel/panelcommaddress").isUndefined());
  EXPECT_TRUE(at(groups, "panel/0/0/mv_panel/startday").isNull());
  EXPECT_EQ(told_, (QStringList{"Unsupported node type!", "Unsupported comms type!", "Unsupported port type!"}));
}

INSTANTIATE_TEST_SUITE_P(Engines, JsonDocumentTest, kEngines, engineName);

}  // namespace
