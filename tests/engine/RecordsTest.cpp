/*
 * Sends records from the database to a simulated panel, uploads them again and compares what the
 * database holds then. Tests store rows, queue commands through TCommand and wait until the queue
 * is empty. Many of them save, delete or send something while an upload is under way, some from a
 * second database connection, to see whose value wins: what is queued for the panel stays,
 * otherwise the panel's counts. Others change the simulated panel's own records, or let it refuse,
 * to see what an upload may delete.
 */
#include "RunningEngine.h"
#include "base/ByteWriter.h"
#include "core/records/UnseenRecords.h"
#include "core/work/transfers/Requests.h"
#include "core/work/transfers/Transfers.h"
#include "machine/secrets/layoututil.h"

namespace {

// One database row in short form. The system and panel numbers are left to store(), and the number
// becomes DEVICENO.
struct Stored {
  QString table;
  int number = 0;  // 0: the panel has one
  Row fields = {};
};

// Records on their whole way: from the database into a panel and back.
class RecordsOnTheirWay : public testing::Test {
 protected:
  // The default argument lets TEST_F create this fixture, which it does without arguments. Other
  // models need a derived class that passes theirs on.
  explicit RecordsOnTheirWay(PanelModel model = PanelModel::Drovanteer10)
      : panel_(line_.add({.address = 3, .model = model})) {
    engine_.addUdpPort(1);
    // NODETYPE has to agree with the model that the simulated panel was made with: 1 for V8, 2 for
    // the other.
    engine_.addPanel(3, 1, DialStyle::Udp, {{"NODETYPE", model == PanelModel::V8 ? 1 : 2}});
    engine_.communications.start(1);
  }

  // The schema decides whether a table belongs to a panel. USERS, for one, is looked up by system
  // and number alone, while INPUTS also needs panel 3. As this is an upsert, a second call with
  // the same key changes the row instead of adding one, and the tests use that for their changes.
  void store(const Stored& record) {
    Row row{{"SYSTEMNO", 1}};
    if (Schema::instance().table(record.table).field("DROVANTEERNO")) row.set("DROVANTEERNO", 3);
    if (record.number) row.set("DEVICENO", record.number);
    row.merge(record.fields);
    engine_.database->upsert(record.table, row);
  }
  // Waits for the login and an empty queue, then demands that nothing said so far tells of
  // trouble. Tests that provoke a failure therefore wait with comesTrue themselves. The ASSERT
  // leaves only this method, so after a timeout the calling test still goes on.
  void carryOut() {
    ASSERT_TRUE(comesTrue([&] { return panel_.isLoggedIn() && engine_.site.queue.count(1) == 0; }))
        << engine_.site.queue.count(1) << " commands wait";
    EXPECT_TRUE(engine_.shell.said.filter(QRegularExpression("failed|ERROR|WARNING")).isEmpty())
        << engine_.shell.said.join('\n').toStdString();
  }
  // Sends all records of a type, takes them out of the database and reads them back.
  void sendAndReadBack(RecordType type, const std::vector<Stored>& records) {
    SCOPED_TRACE(DevTypeNames(type).toStdString());
    std::map<QString, Rows> before;
    for (const Stored& record : records) store(record);
    // A second loop, because several records can share a table and the snapshot must hold them
    // all. It is read from the database, so it covers all columns of the row and not just the
    // fields given.
    for (const Stored& record : records) before[record.table] = engine_.database->rows(record.table, {1});
    TCommand(engine_.site, type).DownloadAll(3);
    carryOut();
    // With the tables empty, whatever is found later can only have come from the panel. Rows left
    // here would hide a record that the upload misses.
    for (const auto& [table, rows] : before) engine_.database->execute(table, "DELETE FROM \"" + table + '"', {});
    TCommand(engine_.site, type).UploadAll(3);
    carryOut();
    for (const auto& [table, rows] : before) {
      const Rows after = engine_.database->rows(table, {1});
      ASSERT_EQ(after.size(), rows.size()) << table.toStdString();
      // Rows are matched by position, so both reads must give the same order; the ASSERT above
      // keeps the index in range. TAG isn't compared, nor is a column that was null before: if it
      // comes back with a value, that is no failure.
      for (size_t row = 0; row < after.size(); ++row)
        for (const auto& [field, value] : rows[row])
          if (field != "TAG" && !value.isNull() && after[row].value(field) != value)
            ADD_FAILURE() << table.toStdString() << "." << field.toStdString() << " is "
                          << after[row].text(field).toStdString();
    }
  }

  // Follows the mark that says a record type was never fully uploaded. A refused upload and an
  // upload of a range must both leave it set; only a complete upload of each type takes it away.
  void becomesKnown() {
    // Types that the panel's model doesn't have count as seen, so the last loop can go through all
    // types for either model.
    const auto unseen = [this](const RecordTypeInfo& info) {
      return info.models.testFlag(engine_.site.model(3)) &&
             isUnseen(engine_.database->find("DROVA", {1, 3}).value_or(Row()), info.type);
    };
    const RecordTypeInfo& groups = recordType(RecordType::DoorGroup);
    for (const Stored& record :
         {Stored{"DOOR", 17}, {"DOORGRP", 5}, {"DOORGRPI", 5, {{"SUBDEVNO", 17}, {"TIMEZONE", 1}}}})
      store(record);
    TCommand(engine_.site, groups.type).DownloadAll(3);
    carryOut();
    // The group that comes back now names door 17, which the database no longer knows.
    engine_.database->remove("DOOR", {1, 3, 17});
    engine_.database->update("DROVA", {1, 3}, {{"UNSEEN", unseenAtFirst()}});
    // Set after the download, so that only questions for records are refused; 0x25 is the command
    // that asks for them. The refusal has to last until behave(), or a repeated question could
    // succeed.
    panel_.misbehave({.fault = sim::Fault::Refusal, .times = -1, .command = 0x25, .code = 3});
    TCommand(engine_.site, groups.type).UploadAll(3);
    ASSERT_TRUE(comesTrue([&] { return panel_.isLoggedIn() && engine_.site.queue.count(1) == 0; }));
    EXPECT_TRUE(unseen(groups)) << "of an upload that failed";
    panel_.behave();
    // Groups 1 to 5 include the only one that exists, yet a range says nothing about the groups
    // outside it, so the mark stays.
    TCommand(engine_.site, groups.type).Upload(3, 0, 1, 5);
    ASSERT_TRUE(comesTrue([&] { return engine_.site.queue.count(1) == 0; }));
    EXPECT_TRUE(unseen(groups)) << "of an upload of some";
    for (const RecordTypeInfo& info : recordTypes()) TCommand(engine_.site, info.type).UploadAll(3);
    ASSERT_TRUE(comesTrue([&] { return engine_.site.queue.count(1) == 0; }));
    for (const RecordTypeInfo& info : recordTypes()) EXPECT_FALSE(unseen(info)) << info.name;
  }

  // The order of these members matters: panel_ refers into line_, so line_ must be built before it
  // and destroyed after it.
  RunningEngine engine_;
  sim::UdpLine line_;
  sim::SimulatedPanel& panel_;
};

class RecordsOfV8Panels : public RecordsOnTheirWay {
 protected:
  RecordsOfV8Panels() : RecordsOnTheirWay(PanelModel::V8) {}
};

// A panel that stays silent may have him.
TEST_F(RecordsOnTheirWay, AUserIsVoidOnlyWhenAllPanelsHaveDeniedHim) {
  // Only 78 is sent, so panel 3 will deny 77. GROUPS holds three bytes per panel: nine bytes reach
  // up to panel 3, whose share is bytes 6 to 8.
  store({"USERS", 77, {{"STATUS", "1"}}});
  store({"USERS", 78, {{"STATUS", "1"}, {"GROUPS", QByteArray(9, 5)}}});
  TCommand(engine_.site, RecordType::User).Download(3, 0, 78, 78);
  carryOut();
  const auto status = [this] { return engine_.database->find("USERS", {1, 77})->text("STATUS"); };
  // Panel 4 has no simulated counterpart. The upload from all panels (0) asks it too, and its
  // commands are taken out of the queue unanswered, so 77 must stay valid although panel 3 denies
  // him.
  engine_.addPanel(4, 2, DialStyle::Udp);
  TCommand(engine_.site, RecordType::User).UploadAll(0);
  engine_.site.queue.removeAll(1, 4);
  carryOut();
  EXPECT_EQ(status(), "1");
  // This time panel 3 is the only one asked, and 77 has no groups that would let him in elsewhere.
  // Its denial is enough to make him void.
  TCommand(engine_.site, RecordType::User).UploadAll(3);
  carryOut();
  EXPECT_EQ(status(), "2");
}

// Neither whom the first panel told before the second was asked, nor who is let in by one that wasn't asked at all.
TEST_F(RecordsOnTheirWay, UploadsFromTwoOfThreePanelsTakeNobodyForGone) {
  // The three bytes of a panel start at 3 * (panel - 1): panel 3 has bytes 6 to 8, panel 5 has 12
  // to 14. The replacement is as long as what it replaces, so the length stays 3072, enough for
  // 1024 panels.
  const auto letInBy = [](int panel) { return QByteArray(3072, '\0').replace(3 * (panel - 1), 3, "\x03\x04\x05"); };
  for (const int user : {5, 60000}) store({"USERS", user, {{"STATUS", "1"}, {"GROUPS", letInBy(3)}}});
  TCommand(engine_.site, RecordType::User).DownloadAll(3);
  carryOut();
  for (const int panel : {4, 5}) engine_.addPanel(panel, 1, DialStyle::Udp);
  // Stored after the download, so panel 3 doesn't have user 7. Only panel 5 lets him in, and that
  // one is neither simulated nor asked.
  store({"USERS", 7, {{"STATUS", "1"}, {"GROUPS", letInBy(5)}}});
  line_.add({.address = 4});
  bool isStopped = false;
  // Stopping ends later, through the callback. The start has to wait for it, and brings in the
  // panels added since the first start.
  engine_.communications.stop([&] { isStopped = true; });
  ASSERT_TRUE(comesTrue([&] { return isStopped; }));
  engine_.communications.start(1);
  ASSERT_TRUE(engine_.isSettled(4));

  int questions = 0;
  QObject::connect(&panel_, &sim::SimulatedPanel::heard, &panel_, [&](const sim::HostFrame& request) {
    const bool isForUsers = request.command == 0x25 && request.data.startsWith(0x17);
    // The second question for users means that panel 3 has already answered the first. Only then
    // is panel 4 asked, which knows none of the three users and must not undo what panel 3 said.
    if (isForUsers && ++questions == 2) TCommand(engine_.site, RecordType::User).UploadAll(4);
  });
  TCommand(engine_.site, RecordType::User).UploadAll(3);
  ASSERT_TRUE(comesTrue([&] { return questions > 1 && engine_.site.queue.count(1) == 0; }));
  for (const int user : {5, 7, 60000})
    EXPECT_EQ(engine_.database->find("USERS", {1, user})->text("STATUS"), "1") << user;
}

// The engine hears of the second upload a second later, and ends the first one before.
TEST_F(RecordsOnTheirWay, WhatAnotherWorkplaceUploadsTooIsNotTakenForGone) {
  store({"INPUTS", 1, {{"TYPEDESC", 3}, {"AREAV10", 1}, {"HELPFNAME", "Call Ann"}}});
  TCommand(engine_.site, RecordType::Input).DownloadAll(3);
  carryOut();
  // A second connection to the same database with a site of its own stands for the other
  // workplace. Its commands reach the engine through the database, not through engine_.site.
  TMyDatabase elsewhere(engine_.database.alias());
  TDataModule1 otherSite{elsewhere, engine_.shell};
  bool isAsked = false;
  QObject::connect(&panel_, &sim::SimulatedPanel::heard, &panel_, [&](const sim::HostFrame& request) {
    const bool isForNames = request.command == 0x25 && request.data.startsWith(QByteArray::fromHex("9830"));
    // The exchange comes last in the condition, so only a question for the names of inputs sets
    // isAsked, and only the first such question starts the other upload.
    if (isForNames && !std::exchange(isAsked, true)) TCommand(otherSite, RecordType::Input).UploadAll(3);
  });
  TCommand(engine_.site, RecordType::Input).UploadAll(3);
  // Looks at the table itself, since the engine learns of the other workplace's commands with a
  // delay and its own count could be zero too early.
  ASSERT_TRUE(comesTrue([&] { return isAsked && !elsewhere.exists("CMDQUE", {1}); }));
  EXPECT_EQ(elsewhere.find("INPUTS", {1, 3, 1}).value_or(Row()).text("HELPFNAME").toStdString(), "Call Ann");
}

TEST_F(RecordsOnTheirWay, WhatAnotherWorkplaceSavesDuringAnUploadStays) {
  store({"AREA", 1, {{"EXITTIME", 30}}});
  TCommand(engine_.site, RecordType::Area).DownloadAll(3);
  carryOut();
  TMyDatabase elsewhere(engine_.database.alias());
  TDataModule1 otherSite{elsewhere, engine_.shell};
  bool isSaved = false;
  QObject::connect(&panel_, &sim::SimulatedPanel::heard, &panel_, [&](const sim::HostFrame& request) {
    // The flag is set only when the first two tests have let a question for areas through. So the
    // save happens exactly once, between the engine's question and its use of the answer.
    if (request.command != 0x25 || !request.data.startsWith(0x31) || std::exchange(isSaved, true)) return;
    elsewhere.update("AREA", {1, 3, 1}, {{"EXITTIME", 60}});
    TCommand(otherSite, RecordType::Area).Download(3, 0, 1, 1);
  });
  TCommand(engine_.site, RecordType::Area).Upload(3, 0, 1, 1);
  ASSERT_TRUE(comesTrue([&] { return isSaved && !elsewhere.exists("CMDQUE", {1}); }));
  // The panel answered with the 30 it was sent at first. The pending download of the other
  // workplace makes the saved 60 count.
  EXPECT_EQ(elsewhere.find("AREA", {1, 3, 1})->integer("EXITTIME"), 60);
}

TEST_F(RecordsOnTheirWay, APanelIsKnownOnceAllWasUploaded) {
  becomesKnown();
}

TEST_F(RecordsOfV8Panels, APanelIsKnownOnceAllWasUploaded) {
  becomesKnown();
}

// Panel 4 exists in the database only, so its part of the upload may never end. That is why the
// test waits for the mark of panel 3 and not for an empty queue.
TEST_F(RecordsOnTheirWay, APanelsUsersAreKnownWhileAnotherIsAway) {
  engine_.database->update("DROVA", {1, 3}, {{"UNSEEN", unseenAtFirst()}});
  engine_.database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 4}, {"MODE", int(DialStyle::Udp)}});
  TCommand(engine_.site, RecordType::User).UploadAll(0);
  EXPECT_TRUE(comesTrue([&] {
    return !isUnseen(engine_.database->find("DROVA", {1, 3}).value_or(Row()), RecordType::User);
  }));
}

TEST_F(RecordsOnTheirWay, DevicesComeBackAsTheyWere) {
  std::vector<Stored> inputs;
  // Runs through 1 to 14 one by one and then in steps of 199: 213, 412, 611 and 810. The next
  // would be 1009, beyond the limit. The area, input % 99 + 1, stays within 1 to 99; input 810
  // gets area 19.
  for (int input = 1; input <= 1008; input += input < 14 ? 1 : 199)
    inputs.push_back({"INPUTS",
                      input,
                      {{"TYPEDESC", 3}, {"AREAV10", input % 99 + 1}, {"DESCRIPTION", QString("Door %1").arg(input)}}});
  sendAndReadBack(RecordType::Input, inputs);
  sendAndReadBack(RecordType::Area, {{"AREA", 99, {{"EXITTIME", 30}, {"DESCRIPTION", "Vault"}}}});

  std::vector<Stored> stations;
  for (const int station : {1, 16, 65, 80})
    stations.push_back(
        {"RAS", station, {{"AREAGROUP", 2}, {"DOOREVENTFLAG2", 7}, {"ACTIVETIME", 300}, {"DESCRIPTION", "Hall"}}});
  sendAndReadBack(RecordType::ArmingStation, stations);

  std::vector<Stored> expanders;
  for (const int expander : {1, 2})
    expanders.push_back({"DGP", expander, {{"DGPTYP", expander}, {"POLLDGP", true}, {"DESCRIPTION", "Stairs"}}});
  // After the comparison the expanders are still in the database, read back from the panel, and so
  // are there for the doors, lifts and controllers that follow.
  sendAndReadBack(RecordType::Dgp, expanders);
  std::vector<Stored> doors;
  for (const int door : {17, 19, 20, 21, 24})
    doors.push_back({"DOOR", door, {{"ACCESSTIME", door}, {"REGIONIN", 5}, {"DESCRIPTION", "Gate"}}});
  sendAndReadBack(RecordType::Door, doors);
  // The floor count has to fit the range: 2 to 9 are 8 floors.
  sendAndReadBack(RecordType::Lift, {{"LIFTS", 22, {{"STARTFLOOR", 2}, {"LASTFLOOR", 9}, {"TOTALFLOORS", 8}}}});
  // Besides its row, a lift has a record of its own at the panel under this key. Deleting the lift
  // must remove that as well, which a look at the database wouldn't show.
  EXPECT_TRUE(panel_.records().find(0x29, 22, 0x81));
  TCommand(engine_.site, RecordType::Lift).Delete(3, 0, 22, 22);
  carryOut();
  EXPECT_FALSE(panel_.records().find(0x29, 22, 0x81));
  sendAndReadBack(RecordType::ControllerMacro,
                  {{"CONTRLRM", 2, {{"SUBDEVICENO", 7}, {"FUNCTIONTYP", 3}, {"RULE1_CALCVAL", 40}}}});
  sendAndReadBack(RecordType::DoorController,
                  {{"CONTRLR", 1, {{"SITENUMBERONE", "1234"}, {"SITENUMBERONEOFFSET", -5}, {"STARTINGAREANO", 9}}},
                   {"CONTRLR", 2, {{"MODETIME", 20}}}});

  // Relay 300 doesn't fit into one byte, so a number cut to its low byte would come back as 44.
  sendAndReadBack(RecordType::RelayMap,
                  {{"RELAYMAP", 1, {{"MAPTOEVENTFLAGNO", 9}, {"TIMEZONE", 4}, {"DESCRIPTION", "Horn"}}},
                   {"RELAYMAP", 300, {{"MAPTOEVENTFLAGNO", 9}}}});
  sendAndReadBack(RecordType::AutomationZone,
                  {{"AUTOMATIONZONE", 100, {{"RAMPUPTOLEVEL", 80}, {"STAYONFOR", 600}, {"DESCRIPTION", "Lamps"}}}});
  // The length columns are compared like all others, so they must match their texts, as 3 does for
  // "net".
  sendAndReadBack(
      RecordType::CommDevice,
      {{"COMMDEVICE", 1, {{"ETHERNETFLAGS", 1}, {"IP3", 10}, {"ETHERNETNAME", "mill"}}},
       {"COMMDEVICE",
        2,
        {{"EXPANDERTYPE", 4}, {"SIM_PIN", "1234"}, {"SIM_PIN_LENGTH", 4}, {"SIM_APN2", "net"}, {"SIM_APN_LENGTH2", 3}}},
       {"COMMDEVICE", 3, {{"EXPANDERTYPE", 3}, {"PARITY", 2}, {"WIFINETWORKNAME", "yard"}}}});
  sendAndReadBack(RecordType::CommPath, {{"COMMPATH",
                                          10,
                                          {{"DESCRIPTION", "Centre"},
                                           {"ACCOUNTNO", 70000},
                                           {"FIRSTPHONE", "0P555#"},
                                           {"SEND_TO_IP3", 10},
                                           {"ENCRYPTION_KEY", QByteArray(16, 'k')},
                                           {"ENCRYPTIONTYPE", 2},
                                           {"USERNAME", "mill"},
                                           {"PASSWORD2", "secret"}}}});
}

TEST_F(RecordsOnTheirWay, GroupsAndOptionsComeBackAsTheyWere) {
  sendAndReadBack(RecordType::EventFlagName, {{"EVNTDSC", 255, {{"DESCRIPTION", "Fire"}}}});
  // Door groups hold only known doors. Station 1 stands for door 1 here, and doors 20 and 100 get
  // rows of their own. None of these is sent or compared.
  store({"RAS", 1});
  for (const int door : {20, 100}) store({"DOOR", door});
  std::vector<Stored> groups;
  for (const int group : {1, 7}) {
    groups.push_back({"DOORGRP", group, {{"DESCRIPTION", QString("Group %1").arg(group)}}});
    // Doors 1 and 20 are below the limit of 64 and door 100 is above, so each group travels in two
    // records and must be put together again.
    for (const int door : {1, 20, 100})
      groups.push_back({"DOORGRPI", group, {{"SUBDEVNO", door}, {"TIMEZONE", group}}});
  }
  sendAndReadBack(RecordType::DoorGroup, groups);
  sendAndReadBack(RecordType::FloorGroup, {{"FLOORGRP", 128, {{"DESCRIPTION", "Offices"}}},
                                           {"FLRGRPI", 128, {{"SUBDEVNO", 4}, {"TIMEZONE", 2}}}});
  sendAndReadBack(RecordType::AreaGroup, {{"AREAGROUP", 255, {{"DESCRIPTION", "Halls"}}},
                                          {"AREAGROUPAREAS", 255, {{"AREANO", 99}, {"ARM", true}}}});
  sendAndReadBack(RecordType::AlarmGroup, {{"ALRMGRP", 11, {{"AREAV10", 5}, {"ALTALARMGRP", 1}, {"TIMEZONE", 3}}}});

  sendAndReadBack(RecordType::TimeZone, {{"TIMEZONE", 5, {{"STARTTIME1", QTime(8, 0)}, {"DAYS1", 62}}}});
  // Number 25 has no fields of its own; that it comes back at all is checked by the count of rows.
  sendAndReadBack(RecordType::SoftTimeZone, {{"SOFTTZ", 25, {}}, {"SOFTTZ", 41, {{"RELAYTOEFFECTTZ", 300}}}});
  sendAndReadBack(RecordType::Holiday,
                  {{"HOLIDAY", 24, {{"HOLIDAYDATE", QDate(2026, 12, 25)}, {"DESCRIPTION", "Yule"}}}});
  sendAndReadBack(RecordType::MacroLogic,
                  {{"MCRLOGIC", 48, {{"FUNCTIONTYP", 2}, {"RULE1_NUMBER", 300}, {"DESCRIPTION", "Night"}}}});
  // Number 0 leaves DEVICENO out, as a panel has just one such record.
  sendAndReadBack(RecordType::EventFlags, {{"EVNTFLGS", 0, {{"SIRENEVENTFLAG", 12}, {"AREASEARCHENDEVENT", 9}}}});
  sendAndReadBack(RecordType::UserCategory, {{"USRCAT", 8, {{"DESCRIPTION", "Guards"}}}});
  sendAndReadBack(RecordType::InputShunt, {{"INPTSHNT", 1, {{"SHUNTTIME", 5}}}, {"INPTSHNT", 32, {{"SHUNTTIME", 6}}}});
  sendAndReadBack(RecordType::AutoAccessSecure, {{"AUTACC", 16, {{"TIMEZONENO", 5}}}});
  sendAndReadBack(RecordType::AreaLink, {{"AREALK", 99, {{"AREAV10", 5}}}});

  sendAndReadBack(RecordType::SystemOptions, {{"SYSOPT", 0, {{"OFFSETA", -300}, {"EVENTTEXTDESC", "Mill"}}}});
  sendAndReadBack(RecordType::Timers, {{"TIMERS", 0, {{"SIRENTIME", 9}}}});
  sendAndReadBack(RecordType::Vault, {{"VAULT", 0, {{"AREAV10", 9}}}});
  sendAndReadBack(RecordType::BatteryTest, {{"BATTST", 0, {{"STARTTIME", QTime(2, 30)}}}});
}

TEST_F(RecordsOnTheirWay, UsersComeBackAsTheyWere) {
  QByteArray groups(3072, '\0');
  // Bytes 6 to 8 are the share of panel 3, the only panel here.
  groups.replace(6, 3, "\x03\x04\x05");
  std::vector<Stored> users;
  for (const int number : {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 200, 201, 1000, 1001, 65535}) {
    Row user{{"STATUS", "1"}, {"GROUPS", groups}, {"USERTYPE", 2}};
    // The list meets both limits from either side: 200 has a name and 201 has none, 1000 has a
    // card and 1001 has none. The names and cards fill only part of the users, so a user without
    // them must also come back.
    if (number <= 200) user.set("LAST_NAME", "Miller").set("FIRST_NAME", QString("Ann %1").arg(number));
    users.push_back({"USERS", number, user});
    if (number <= 1000)
      users.push_back(
          {"USERSCARDS", number, {{"RECTYPE", 0}, {"STATUS", 1}, {"PINCARDNO", EncodeOperatorPassword("4711")}}});
  }
  sendAndReadBack(RecordType::User, users);
}

TEST_F(RecordsOfV8Panels, ComeBackAsTheyWere) {
  sendAndReadBack(RecordType::PanelLink,
                  {{"PANELLNK", 0, {{"RPTPRIORITY4", 0}, {"COMMONAREA", 5}, {"GLOBALAREAS", 7}}}});
  sendAndReadBack(RecordType::PanelLinkEventMap, {{"EVENTMAP", 16, {{"EM_AREA", 3}, {"EM_EVENTFLAG", 9}}}});
  sendAndReadBack(RecordType::RasLeds,
                  {{"RASLEDS", 1, {{"PANEL3", 2}, {"AREA3", 4}}}, {"RASLEDS", 16, {{"AREA1", 4}}}});
  sendAndReadBack(RecordType::PanelLinkRelayMap,
                  {{"PLRLYMAP", 5, {{"EVENTNO", 9}}}, {"PLRLYMAP", 16, {{"EVENTNO", 8}}}});
  sendAndReadBack(RecordType::ClockCorrection, {{"CLOCK", 0, {{"EMONTH", 9}, {"CLKCORRECTION", -12}}}});
  sendAndReadBack(RecordType::SecurityPasswordAttempts, {{"SECPASAT", 0, {{"ATTEMPTS", 3}}}});
  sendAndReadBack(RecordType::IpConfiguration, {{"IPCFG", 0, {{"ETHERNET_TIMEOUT", 30}, {"MINS", true}}}});
  sendAndReadBack(RecordType::Comms, {{"COMMS", 0, {{"DIALACC1", 121234}, {"TESTCALLTIME", QTime(7, 5)}}}});
  sendAndReadBack(RecordType::AlarmPrinter, {{"ALRMPRN", 0, {{"PRINTERTYPE", 2}}}});
  sendAndReadBack(RecordType::TextWord, {{"TXTWRD", 905, {{"DESCRIPTION", "Main Gate"}}}});
  // Relay 255 is the highest number that fits into one byte; the test for the other model goes up
  // to 300.
  sendAndReadBack(RecordType::RelayMap, {{"RELAYMAP", 255, {{"TIMEZONE", 4}}}});
  sendAndReadBack(RecordType::SoftTimeZone, {{"SOFTTZ", 25, {}}, {"SOFTTZ", 41, {{"RELAYTOEFFECTTZ", 3}}}});
}

// The area editor sends the panel's only link record under the number of the area.
TEST_F(RecordsOfV8Panels, AChangedGlobalAreaStaysDuringAnUpload) {
  const auto storeAreas = [&](int areas) { store({"PANELLNK", 0, {{"GLOBALAREAS", areas}}}); };
  TCommand link(engine_.site, RecordType::PanelLink);
  storeAreas(1);
  link.DownloadAll(3);
  carryOut();
  link.UploadAll(3);
  // The upload is already queued when the new value is saved, so the panel will still answer with
  // 1.
  storeAreas(5);
  // Here the record goes by the number 3, although it was stored without one. The engine must see
  // that this is the same record the upload is about to read, or the 1 would overwrite the 5.
  link.Download(3, 0, 3, 3);
  carryOut();
  EXPECT_EQ(engine_.database->find("PANELLNK", {1, 3})->integer("GLOBALAREAS"), 5);
}

// Doors come with their controllers, and door groups hold only doors that are known.
TEST_F(RecordsOnTheirWay, DoorGroupsFindTheirDoors) {
  const std::vector<Stored> records{{"DOOR", 17}, {"DOORGRP", 1}, {"DOORGRPI", 1, {{"SUBDEVNO", 17}}}};
  store({"DGP", 1, {{"DGPTYP", 1}, {"POLLDGP", true}}});
  for (const Stored& record : records) store(record);
  for (const RecordType type : {RecordType::Dgp, RecordType::Door, RecordType::DoorGroup})
    TCommand(engine_.site, type).DownloadAll(3);
  carryOut();
  // The expander isn't among these records and stays, so the controller is still known when its
  // doors are asked for.
  for (const Stored& record : records) engine_.database->execute(record.table, "DELETE FROM " + record.table, {});
  // Doors aren't uploaded by their own type. They have to come with the controllers, which
  // therefore go before the groups; in the other order door 17 would be unknown when its group
  // arrives.
  for (const RecordType type : {RecordType::DoorController, RecordType::DoorGroup})
    TCommand(engine_.site, type).UploadAll(3);
  carryOut();
  for (const Stored& record : records) EXPECT_EQ(engine_.database->rows(record.table, {1, 3}).size(), 1u);
}

TEST_F(RecordsOnTheirWay, DoorGroupsBringDoorsThatWereNeverUploaded) {
  const std::vector<Stored> records{{"DGP", 1, {{"DGPTYP", 1}, {"POLLDGP", true}}},
                                    {"RAS", 1},
                                    {"DOOR", 17},
                                    {"DOORGRP", 1},
                                    {"DOORGRPI", 1, {{"SUBDEVNO", 1}}},
                                    {"DOORGRPI", 1, {{"SUBDEVNO", 17}}}};
  for (const Stored& record : records) store(record);
  for (const RecordType type : {RecordType::Dgp, RecordType::ArmingStation, RecordType::Door, RecordType::DoorGroup})
    TCommand(engine_.site, type).DownloadAll(3);
  carryOut();
  for (const Stored& record : records) engine_.database->execute(record.table, "DELETE FROM " + record.table, {});
  // Marks all types as never uploaded, so the transfer can tell that the doors are still missing
  // here.
  engine_.database->update("DROVA", {1, 3}, {{"UNSEEN", unseenAtFirst()}});
  queueTransfer(TCommand(engine_.site, RecordType::DoorGroup), TransferDirection::Upload, 3);
  // The transfer is queued bit by bit. Without this wait the queue could look empty before the
  // commands are in it, and carryOut would return too early.
  ASSERT_TRUE(comesTrue([&] { return !isQueuingTransfer(engine_.site); }));
  carryOut();
  // Door 1 belongs to arming station 1 and door 17 to the expander, so both kinds must have been
  // fetched for the group to be complete.
  EXPECT_EQ(engine_.database->rows("DOORGRPI", {1, 3, 1}).size(), 2u);
}

// A record of which only the name is known can't be sent back after a change.
TEST_F(RecordsOnTheirWay, NamesOfUnknownRecordsBringTheRecords) {
  const std::vector<Stored> records{{"INPUTS", 8, {{"DESCRIPTION", "Safe"}, {"TYPEDESC", 2}}},
                                    {"INPUTS", 9, {{"DESCRIPTION", "Vault"}, {"TYPEDESC", 3}}},
                                    {"DOORGRP", 5, {{"DESCRIPTION", "Staff"}}},
                                    {"DOORGRPI", 5, {{"SUBDEVNO", 17}, {"TIMEZONE", 1}}},
                                    {"DOORGRPI", 5, {{"SUBDEVNO", 100}, {"TIMEZONE", 2}}}};
  for (const int door : {17, 100}) store({"DOOR", door});
  for (const Stored& record : records) store(record);
  constexpr RecordType kTypes[] = {RecordType::Input, RecordType::DoorGroup};
  for (const RecordType type : kTypes) TCommand(engine_.site, type).DownloadAll(3);
  carryOut();
  for (const Stored& record : records) engine_.database->execute(record.table, "DELETE FROM " + record.table, {});
  // Asks for names only, after all rows are gone. The test passes only if the full records follow,
  // as it compares types, doors and time zones too.
  for (const RecordType type : kTypes)
    TCommand(engine_.site, type).all(TransferDirection::UploadDescriptions, 3).queue(engine_.site);
  carryOut();
  // Group 5 has two door rows under the same number, so it is enough that one of the rows found
  // holds all the stored fields.
  for (const auto& [table, number, fields] : records)
    EXPECT_TRUE(std::ranges::any_of(engine_.database->rows(table, {1, 3, number}),
                                    [&](const Row& row) {
                                      return std::ranges::all_of(fields, [&](const auto& field) {
                                        return row.value(field.first) == field.second;
                                      });
                                    }))
        << table.toStdString() << ' ' << number;
}

// Doors up to 64 and those above are separate records. A group without doors of one kind has none there, and no answer
// names it.
TEST_F(RecordsOnTheirWay, DoorGroupsLoseTheDoorsOfAHalfThatIsGone) {
  // The codes of the two records of a group: the first for doors up to 64, the second for those
  // above.
  constexpr int kLow = 0x13, kHigh = 0x71;
  for (const int door : {17, 100}) store({"DOOR", door});
  const auto doorsOf = [&](int group) {
    QList<int> doors;
    for (const Row& item : engine_.database->rows("DOORGRPI", {1, 3, group})) doors += item.integer("SUBDEVNO");
    return doors;
  };
  TCommand groups(engine_.site, RecordType::DoorGroup);
  // The first round uploads everything, the second only groups 1 to 3. The second has to restore
  // what the first took away, so rows are stored only where they are missing.
  for (const bool isWhole : {true, false}) {
    for (const int group : {1, 2, 3, 4}) {
      if (!engine_.database->exists("DOORGRP", {1, 3, group})) store({"DOORGRP", group});
      for (const int door : {17, 100})
        if (!doorsOf(group).contains(door)) store({"DOORGRPI", group, {{"SUBDEVNO", door}, {"TIMEZONE", 1}}});
    }
    groups.DownloadAll(3);
    carryOut();
    // A record of nothing but the group's number empties that half at the panel. Group 1 loses
    // door 17, group 2 loses door 100, group 4 loses both and group 3 is left as it was.
    for (const auto& [code, group] : {std::pair(kLow, 1), {kHigh, 2}, {kLow, 4}, {kHigh, 4}})
      panel_.records().write(quint8(code), QByteArray(1, char(group)));
    if (isWhole)
      groups.UploadAll(3);
    else
      groups.Upload(3, 0, 1, 3);
    carryOut();
    EXPECT_THAT(doorsOf(1), testing::ElementsAre(100));
    EXPECT_THAT(doorsOf(2), testing::ElementsAre(17));
    EXPECT_THAT(doorsOf(3), testing::ElementsAre(17, 100));
    // Group 4 has nothing left at the panel. A whole upload proves that and deletes it; an upload
    // of 1 to 3 never asked for it, so it stays.
    EXPECT_EQ(engine_.database->exists("DOORGRP", {1, 3, 4}), !isWhole);
  }
}

// What is saved or deleted while the panel's records are being read goes to the panel, not the other way round.
TEST_F(RecordsOnTheirWay, AChangeDuringAnUploadStays) {
  for (const int relay : {1, 2, 3}) store({"RELAYMAP", relay, {{"DESCRIPTION", "Old"}, {"TIMEZONE", 1}}});
  TCommand relays(engine_.site, RecordType::RelayMap);
  relays.DownloadAll(3);
  carryOut();
  relays.UploadAll(3);
  store({"RELAYMAP", 2, {{"DESCRIPTION", "New"}, {"TIMEZONE", 5}}});
  relays.Download(3, 0, 2, 2);
  // The panel still has relay 3 when it is read. Without regard for the queued deletion the upload
  // would bring the row back.
  engine_.database->remove("RELAYMAP", {1, 3, 3});
  relays.Delete(3, 0, 3, 3);
  carryOut();
  const auto timeZones = [&] {
    QString all;
    for (const Row& relay : engine_.database->rows("RELAYMAP", {1, 3}))
      all += relay.text("DEVICENO") + relay.text("DESCRIPTION") + relay.text("TIMEZONE") + ' ';
    return all;
  };
  // Each relay gives its number, name and time zone: "2New5" is relay 2 with the new values, and
  // relay 3 is gone.
  EXPECT_EQ(timeZones(), "1Old1 2New5 ");
  // A second upload, now with nothing pending, shows that the panel itself has taken the change
  // and the deletion.
  relays.UploadAll(3);
  carryOut();
  EXPECT_EQ(timeZones(), "1Old1 2New5 ");
}

// The panel denies all inputs that it doesn't know, also one that is still to be sent.
TEST_F(RecordsOnTheirWay, AnInputMadeDuringAnUploadKeepsItsType) {
  for (const int input : {1, 2}) store({"INPUTS", input, {{"TYPEDESC", 2}}});
  TCommand inputs(engine_.site, RecordType::Input);
  // Input 2 is stored but never sent, so the panel denies it and the upload deletes it. Input 200
  // is unknown to the panel as well, but its download is queued, and that must save it.
  inputs.Download(3, 0, 1, 1);
  carryOut();
  inputs.UploadAll(3);
  store({"INPUTS", 200, {{"TYPEDESC", 5}}});
  inputs.Download(3, 0, 200, 200);
  carryOut();
  EXPECT_FALSE(engine_.database->exists("INPUTS", {1, 3, 2}));
  EXPECT_EQ(engine_.database->find("INPUTS", {1, 3, 200}).value_or(Row()).integer("TYPEDESC"), 5);
}

TEST_F(RecordsOnTheirWay, NoDataOfAnEmptySlotKeepsTheModulesBehindIt) {
  store({"COMMDEVICE", 3, {{"EXPANDERTYPE", 3}}});
  TCommand devices(engine_.site, RecordType::CommDevice);
  devices.DownloadAll(3);
  carryOut();
  QObject::connect(&panel_, &sim::SimulatedPanel::heard, [this](const sim::HostFrame& request) {
    // The question is for record 0x37 of slot 2, in front of the module in slot 3. Code 5 must not
    // count as a failure, which carryOut would report, nor as the end of the list.
    if (request.data == QByteArray::fromHex("3702")) panel_.misbehave({.fault = sim::Fault::Refusal, .code = 5});
  });
  devices.UploadAll(3);
  carryOut();
  EXPECT_EQ(engine_.database->find("COMMDEVICE", {1, 3, 3})->integer("EXPANDERTYPE"), 3);
}

// Names, and the second event flags of arming stations and doors, travel apart from the records.
TEST_F(RecordsOnTheirWay, AChangeOfWhatTravelsApartStaysDuringAnUpload) {
  store({"DGP", 1, {{"DGPTYP", 1}, {"POLLDGP", true}}});
  // Writes the flag and the names derived from it, so 7 marks everything sent at first and 9
  // everything changed during the upload.
  const auto change = [&](int flag) {
    for (const auto& [table, number] : {std::pair("RAS", 5), {"RAS", 6}, {"DOOR", 17}})
      store({table, number, {{"DOOREVENTFLAG2", flag}}});
    for (const char* table : {"DGP", "CONTRLR"}) store({table, 1, {{"DESCRIPTION", QString("Name %1").arg(flag)}}});
  };
  change(7);
  TCommand stations(engine_.site, RecordType::ArmingStation), doors(engine_.site, RecordType::Door),
      expanders(engine_.site, RecordType::Dgp);
  for (TCommand* type : {&stations, &doors, &expanders}) type->DownloadAll(3);
  carryOut();
  for (TCommand* type : {&stations, &expanders}) type->UploadAll(3);
  change(9);
  // Station 6 was changed like station 5 but isn't sent, so it shows the opposite case. The
  // expander's download has to protect the name of its controller too.
  stations.Download(3, 0, 5, 5);
  doors.Download(3, 0, 17, 17);
  expanders.Download(3, 0, 1, 1);
  carryOut();
  const auto stored = [&](const char* table, int number, const char* field) {
    return engine_.database->find(table, {1, 3, number})->text(field);
  };
  EXPECT_EQ(stored("RAS", 5, "DOOREVENTFLAG2"), "9");
  EXPECT_EQ(stored("DOOR", 17, "DOOREVENTFLAG2"), "9");
  EXPECT_EQ(stored("RAS", 6, "DOOREVENTFLAG2"), "7") << "not sent, so the panel's counts";
  EXPECT_EQ(stored("DGP", 1, "DESCRIPTION"), "Name 9");
  EXPECT_EQ(stored("CONTRLR", 1, "DESCRIPTION"), "Name 9");
}

// Names and event flags of doors come behind the records, at a first upload long after.
TEST_F(RecordsOnTheirWay, ARecordThatIsChangedBeforeItsNameHasComeKeepsIt) {
  const Row hall{{"DESCRIPTION", "Hall"}, {"DOOREVENTFLAG2", 7}, {"ACTIVETIME", 9}};
  store({"RAS", 5, hall});
  TCommand stations(engine_.site, RecordType::ArmingStation);
  stations.DownloadAll(3);
  carryOut();
  // Makes this a first upload for the station: its row comes back without name and event flag,
  // which follow later.
  engine_.database->remove("RAS", {1, 3, 5});
  bool isChanged = false;
  QObject::connect(&panel_, &sim::SimulatedPanel::heard, &panel_, [&](const sim::HostFrame& request) {
    const bool isForNames = request.command == 0x25 && request.data.startsWith('\x98');
    if (!isForNames || std::exchange(isChanged, true)) return;
    // At this moment the row lacks "Hall" and the flag. Sending it must neither wipe them at the
    // panel nor keep the upload from filling them in here.
    store({"RAS", 5, {{"AREAGROUP", 4}}});
    stations.Download(3, 0, 5, 5);
  });
  stations.UploadAll(3);
  carryOut();
  const Row station = engine_.database->find("RAS", {1, 3, 5}).value_or(Row());
  EXPECT_EQ(station.integer("AREAGROUP"), 4);
  for (const auto& [field, value] : hall) EXPECT_EQ(station.value(field), value) << field.toStdString();
  EXPECT_EQ(panel_.records().description(0x28, 5), "Hall");
  // Station 5, flag 7, then the active time 9 in two bytes with the low one first.
  EXPECT_EQ(panel_.records().find(0x76, 5), QByteArray::fromHex("05070900"));
}

// So does that of a record which is one of a controller's, or a part of a shared row.
TEST_F(RecordsOnTheirWay, AChangeOfAMacroOrOptionDuringAnUploadStays) {
  // A macro is found by its controller and its own number, here always 3, so two controllers have
  // macros that differ only in the controller.
  const auto storeMacro = [&](int controller, int duration) {
    store({"CONTRLRM", controller, {{"SUBDEVICENO", 3}, {"DURATION", duration}}});
  };
  for (const int controller : {1, 2}) {
    store({"DGP", controller, {{"DGPTYP", 1}, {"POLLDGP", true}}});
    storeMacro(controller, 10);
  }
  store({"SYSOPT", 0, {{"CUSTOMRASTEXT", "Old"}}});
  TCommand macros(engine_.site, RecordType::ControllerMacro), text(engine_.site, RecordType::CustomRas);
  for (TCommand* type : {&macros, &text}) type->DownloadAll(3);
  carryOut();
  for (TCommand* type : {&macros, &text}) type->UploadAll(3);
  for (const int controller : {1, 2}) storeMacro(controller, 20);
  macros.Download(3, 1, 3, 3);  // that of the second controller isn't sent, so the panel's counts
  store({"SYSOPT", 0, {{"CUSTOMRASTEXT", "New"}}});
  // The text is one column of the options row but has its own record type. It is stored without a
  // number and sent as number 1.
  text.Download(3, 0, 1, 1);
  carryOut();
  EXPECT_EQ(engine_.database->find("CONTRLRM", {1, 3, 1, 3})->integer("DURATION"), 20);
  EXPECT_EQ(engine_.database->find("CONTRLRM", {1, 3, 2, 3})->integer("DURATION"), 10);
  EXPECT_EQ(engine_.database->find("SYSOPT", {1, 3})->text("CUSTOMRASTEXT"), "New");
}

TEST_F(RecordsOnTheirWay, MacrosOutlastAnUploadRightBehindTheirDownload) {
  store({"DGP", 1, {{"DGPTYP", 1}, {"POLLDGP", true}}});
  for (const int macro : {3, 4}) store({"CONTRLRM", 1, {{"SUBDEVICENO", macro}, {"DURATION", 10}}});
  TCommand macros(engine_.site, RecordType::ControllerMacro);
  macros.DownloadAll(3);
  // Queued while the macros are still unsent. What the panel lacks at this point must not be taken
  // for deleted.
  macros.UploadAll(3);
  carryOut();
  EXPECT_EQ(engine_.database->rows("CONTRLRM", {1, 3, 1}).size(), 2u);
}

// A panel has names for some event flags only. The others stay here as long as they are in use.
TEST_F(RecordsOnTheirWay, AnEventFlagInUseKeepsItsName) {
  store({"EVNTFLGS", 0, {{"SIRENEVENTFLAG", 12}}});
  store({"RAS", 1});
  for (const RecordType type : {RecordType::EventFlags, RecordType::ArmingStation})
    TCommand(engine_.site, type).DownloadAll(3);
  carryOut();
  // Stored after the download and never sent, so the panel names neither flag. Flag 12 is the
  // siren's and must keep its name, while 13 is used by nothing and goes.
  for (const int flag : {12, 13}) store({"EVNTDSC", flag, {{"DESCRIPTION", "Siren"}}});
  for (const RecordType type : {RecordType::EventFlagName, RecordType::EventFlags, RecordType::ArmingStation})
    TCommand(engine_.site, type).UploadAll(3);
  carryOut();
  EXPECT_TRUE(engine_.database->exists("EVNTDSC", {1, 3, 12}));
  EXPECT_FALSE(engine_.database->exists("EVNTDSC", {1, 3, 13}));
  EXPECT_FALSE(engine_.database->exists("EVNTDSC", {1, 3, 0})) << "that is none";
}

// What is missing of a record keeps its value, and the others come whole.
TEST_F(RecordsOnTheirWay, ADoorTriggerThatIsCutOffKeepsItsValues) {
  constexpr quint8 kTrigger = 0x76;
  for (const int station : {1, 2}) store({"RAS", station, {{"DOOREVENTFLAG2", 7}, {"ACTIVETIME", 300}}});
  TCommand(engine_.site, RecordType::ArmingStation).DownloadAll(3);
  carryOut();
  // The record holds the station, the flag and two bytes of time. Station 1 gets its number alone
  // and keeps 7 and 300; station 2 gets flag 9 without a time and keeps only the 300.
  panel_.records().put(kTrigger, 1, QByteArray::fromHex("01"));
  panel_.records().put(kTrigger, 2, QByteArray::fromHex("0209"));
  for (const int station : {1, 2}) TCommand(engine_.site, RecordType::ArmingStation).Upload(3, 0, station, station);
  carryOut();
  const auto trigger = [&](int station) {
    const Row row = engine_.database->find("RAS", {1, 3, station}).value_or(Row());
    return std::pair(row.integer("DOOREVENTFLAG2"), row.integer("ACTIVETIME"));
  };
  EXPECT_EQ(trigger(1), std::pair(7, 300));
  EXPECT_EQ(trigger(2), std::pair(9, 300));
}

// A holiday that doesn't exist is told. What else the upload would have said isn't known, so nothing goes.
TEST_F(RecordsOnTheirWay, AnImpossibleDateDeletesNothing) {
  for (const int holiday : {3, 9}) store({"HOLIDAY", holiday});
  // The bytes after the number are day, month and year: 0x1F and 02 make 31 February, for the
  // start and the end alike.
  panel_.records().put(0x12, 3, QByteArray::fromHex("031F02181F02180100"));
  TCommand(engine_.site, RecordType::Holiday).UploadAll(3);
  ASSERT_TRUE(comesTrue([&] { return !engine_.failed().isEmpty() && engine_.site.queue.count(1) == 0; }));
  EXPECT_TRUE(engine_.failed()[0].contains("invalid start date in 1.3.3; ")) << engine_.failed()[0].toStdString();
  // The panel has no holiday 9, so a clean upload would have deleted it. After the bad date both
  // rows must remain.
  EXPECT_EQ(engine_.database->rows("HOLIDAY", {1, 3}).size(), 2u);
}

// Three commands set the night light of a reader: read its record, write it back, see whether it took it.
TEST_F(RecordsOnTheirWay, ReaderIsReadAndWrittenBack) {
  // Keypads count from 0 at the panel, so arming station 5 is keypad 4.
  constexpr quint8 kReader = 0x16, kKeypad = 4;
  store({"RAS", 5});
  panel_.records().put(kReader, 0, QByteArray::fromHex("010203048506070809 0A0B"), kKeypad);
  for (const RequestType request :
       {RequestType::UploadReader, RequestType::DownloadReader, RequestType::UploadReaderFollowup})
    engine_.site.queue.AddCommand(
        {.request = request, .record = RecordType::ArmingStation, .panel = 3, .first = 5, .last = 5});
  carryOut();
  QByteArrayList told;
  // Only the two uploads answer with a reader record. Each reply has the type, the length 0x0b for
  // eleven bytes, the record, and then panel 3 and station 5. The fifth byte goes from 85 to 05,
  // so the write in between cleared its top bit and the panel took it.
  for (const QByteArray& reply : engine_.shell.replies)
    if (reply[0] == char(RecordType::Reader)) told << reply.toHex(' ');
  EXPECT_EQ(told, QByteArrayList({"49 0b 01 02 03 04 85 06 07 08 09 0a 0b 03 00 05",
                                  "49 0b 01 02 03 04 05 06 07 08 09 0a 0b 03 00 05"}));
}

}  // namespace
