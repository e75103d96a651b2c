#include "CodecTest.h"
#include "base/CardFormats.h"
#include "core/records/UnseenRecords.h"
#include "machine/secrets/layoututil.h"

namespace {

using enum RequestType;

// Users of system 1 and their cards on panel 3.
class Users : public testing::Test {
 protected:
  void store(int number, Row fields = {}) {
    Row user{{"SYSTEMNO", 1}, {"DEVICENO", number}, {"STATUS", "1"}, {"GROUPS", groups(3, 0, 5)}};
    user.merge(fields);
    rows_.store("USERS", user);
  }
  void storeCard(int number, Row fields = {}) {
    Row card{{"SYSTEMNO", 1}, {"DEVICENO", number}, {"RECTYPE", 0}, {"DROVANTEERNO", 3}, {"STATUS", 1}, {"CARDID", 7}};
    card.merge(fields);
    rows_.store("USERSCARDS", card);
  }
  void panelsKeepPeriods() { rows_.store("ALRMSYS", {{"SYSTEMNO", 1}, {"SENDSTARTENDTIMETOPANEL", "T"}}); }

  // Alarm, floor and door group on panel 3.
  static QByteArray groups(int alarm, int floor, int door) {
    QByteArray groups(3072, '\0');
    groups[6] = char(alarm);
    groups[7] = char(floor);
    groups[8] = char(door);
    return groups;
  }

  QString send(int number, RequestType request = Download, PanelModel model = k10, bool hasModule = false) const {
    return sent({model, RecordType::User, request, number}, rows_, {.running = true, .hasUserMemory = hasModule});
  }
  CodecOutcome receive(const QByteArray& reply, PanelModel model = k10) {
    return answer({model, RecordType::User, Upload, 1, 1000}, reply, rows_);
  }
  QString user(int number, const QStringList& fields) const { return rows_.show("USERS", {1, number}, fields); }
  QString card(int number, const QStringList& fields) const {
    return rows_.show("USERSCARDS", {1, number, 0, 3}, fields);
  }
  QByteArray groupsOf(int number) const { return rows_.find("USERS", {1, number})->bytes("GROUPS").mid(6, 3).toHex(); }

  StoredRows rows_;
};

TEST_F(Users, RecordsByNumberAndPanel) {
  struct Case {
    int number;
    PanelModel model;
    bool hasModule;
    const char* start;
    int length;
  };
  for (const Case& wanted : {Case{200, k10, false, "17 1C C8 00 05 00 02 ", 28},
                             {201, k10, false, "17 0C C9 00 05 00 02 ", 12},
                             {1001, k10, false, "17 06 E9 03 05 00 02 ", 6},
                             {200, kV8, true, "1D 23 C8 00 05 00 02 ", 35},
                             {201, kV8, true, "1D 13 C9 00 05 00 02 ", 19},
                             {1001, k10, true, "1D 2B E9 03 05 00 02 ", 43}}) {
    store(wanted.number);
    const QString wire = send(wanted.number, Download, wanted.model, wanted.hasModule);
    EXPECT_TRUE(wire.startsWith(wanted.start)) << wire.toStdString();
    EXPECT_EQ(wire.size(), 3 * (wanted.length + 2) - 1);
  }
}

TEST_F(Users, WhoIsNotActiveGetsNoGroups) {
  store(1001);
  EXPECT_EQ(send(1001), "17 06 E9 03 05 00 02 00");
  storeCard(1001, {{"STATUS", 3}});
  EXPECT_EQ(send(1001), "17 06 E9 03 00 00 00 00");
  storeCard(1001);
  EXPECT_EQ(send(1001, VoidUser), "17 06 E9 03 00 00 00 00");
  panelsKeepPeriods();
  EXPECT_EQ(send(1001, VoidUser), "17 06 E9 03 00 00 00 00");
  storeCard(1001, {{"STATUS", 6}});
  EXPECT_EQ(send(1001, Download, k10, true).left(20), "1D 2B E9 03 00 00 00");
  storeCard(1001);

  const struct {
    RequestType request;
    const char* status;
  } changes[] = {{DownloadUserExpiryKvz, "4"},
                 {ActivateUserKvz, "1"},
                 {VoidUser, "2"},
                 {ActivateUser, "2"},
                 {DownloadUserExpiry, "2"}};
  for (const auto& [request, status] : changes) {
    rows_.apply(codecFor({k10, RecordType::User, request, 1001}, rows_)->BuildCommand().changes);
    EXPECT_EQ(user(1001, {"STATUS"}), QString("STATUS=") + status);
  }
}

// And an upload then doesn't take them from the database.
TEST_F(Users, OutsideHisPeriodOnlyAPanelThatKnowsItGetsHisGroups) {
  const QDate today = QDate::currentDate();
  const struct {
    bool option;
    PanelModel model;
    bool hasModule;
    const char* groups;
  } cases[] = {{false, k10, true, "00 00 00"},
               {true, kV8, true, "00 00 00"},
               {true, k10, false, "00 00 00"},
               {true, k10, true, "05 00 02"}};
  for (const Row& dates : {Row{{"START_DATE", today.addDays(2)}}, Row{{"END_DATE", today.addDays(-1)}}})
    for (const auto& [option, model, hasModule, wanted] : cases) {
      rows_ = {};
      if (option) panelsKeepPeriods();
      store(300, dates);
      QString wire = send(300, Download, model, hasModule);
      EXPECT_EQ(wire.mid(12, 8), wanted) << option << hasModule;
      panelsKeepPeriods();  // as another panel's upload decides
      receive(wire.remove(3, 3).toLatin1(), model);
      EXPECT_EQ(groupsOf(300), "030005");
    }
}

TEST_F(Users, APanelThatGotNoPinTakesNoneAway) {
  const QString pin = EncodeOperatorPassword("4711");
  store(300, {{"PINCARDNO", pin}});
  for (int upload = 0; upload < 2; ++upload) receive(send(300).remove(3, 3).toLatin1());
  EXPECT_EQ(rows_.find("USERS", {1, 300})->text("PINCARDNO"), pin);
}

// The panel has him now, whatever an upload has found before.
TEST_F(Users, WhoIsSentIsNotTakenForGone) {
  store(300, {{"TAG", true}});
  rows_.apply(codecFor({k10, RecordType::User, Download, 300}, rows_)->BuildCommand().changes);
  EXPECT_EQ(user(300, {"TAG"}), "TAG=false");
}

TEST_F(Users, NoAlarmGroupComesBackAsNone) {
  store(300, {{"GROUPS", groups(0, 0, 5)}});
  store(301, {{"GROUPS", groups(1, 0, 5)}});
  for (const int number : {300, 301}) receive(send(number).remove(3, 3).toLatin1());
  EXPECT_EQ(groupsOf(300) + ' ' + groupsOf(301), "000005 010005");
}

TEST_F(Users, CodeCardNameAndPeriod) {
  panelsKeepPeriods();
  const QString raw = BuildRawCard26({12, 345});
  rows_.store("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 3}, {"KVZFORMAT", "26WIEG"}});
  store(5, {{"FIRST_NAME", "Mary Ann"},
            {"LAST_NAME", "Featherstone"},
            {"USERTYPE", 3},
            {"LONGACCESS", true},
            {"START_DATE", QDate(1999, 3, 15)},
            {"END_DATE", QDate(2031, 5, 6)},
            {"END_TIME", QTime(17, 30)}});
  storeCard(5, {{"PINCARDNO", EncodeOperatorPassword("4711")}, {"RAWCARDDATA", raw}});
  const QByteArray wire = QByteArray::fromHex(send(5, Download, k10, true).toLatin1());
  EXPECT_EQ(wire.mid(7, 7).toHex(' '), "43 74 11 00 00 00 04");
  EXPECT_EQ(wire.mid(21, 16), "Mary Ann Feather");

  // Read into an empty database it says the same, as far as the panel knows it.
  StoredRows before = rows_;
  rows_ = {};
  rows_.store("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 3}, {"KVZFORMAT", "26WIEG"}});
  rows_.store("ALRMSYS", {{"SYSTEMNO", 1}});
  const QByteArray reply = wire.first(1).toHex() + wire.sliced(2).toHex();
  EXPECT_EQ(receive(reply).lastDevice, 5);
  EXPECT_EQ(user(5, {"FIRST_NAME", "LAST_NAME", "USERTYPE", "LONGACCESS", "START_DATE", "END_DATE", "END_TIME",
                     "STATUS", "LAYOUTCODE", "TAG"}),
            "FIRST_NAME=Mary Ann LAST_NAME=Feather USERTYPE=3 LONGACCESS=true START_DATE=2000-01-01 "
            "END_DATE=2031-05-06 END_TIME=17:30:00.000 STATUS=1 LAYOUTCODE=1 TAG=false");
  EXPECT_EQ(card(5, {"RAWCARDDATA", "SITECODE", "CARDNO", "STATUS", "CARDID"}),
            "RAWCARDDATA=" + raw + " SITECODE=12 CARDNO=345 STATUS=1 CARDID=1");
  EXPECT_EQ(DecodeOperatorPassword(rows_.find("USERSCARDS", {1, 5, 0, 3})->text("PINCARDNO")), "4711");
  EXPECT_EQ(rows_.show("ALRMSYS", {1}, {"SENDSTARTENDTIMETOPANEL"}), "SENDSTARTENDTIMETOPANEL=T");

  // The longer name that is stored stays, and a date as it was entered.
  rows_ = before;
  receive(reply);
  EXPECT_EQ(user(5, {"FIRST_NAME", "LAST_NAME", "START_DATE", "START_TIME"}),
            "FIRST_NAME=Mary Ann LAST_NAME=Featherstone START_DATE=1999-03-15 START_TIME=-");
  EXPECT_EQ(card(5, {"CARDID"}), "CARDID=7");
}

// A void user comes back as he was sent: without groups. That neither takes his own nor makes him or his card active.
TEST_F(Users, VoidUsersStayVoid) {
  store(300, {{"STATUS", "2"}});
  storeCard(300, {{"STATUS", 2}});
  store(301);
  storeCard(301, {{"STATUS", 3}});
  for (const int number : {300, 301}) receive(send(number).remove(3, 3).toLatin1());
  EXPECT_EQ(user(300, {"STATUS", "TAG"}) + " " + groupsOf(300) + " " + card(300, {"STATUS"}),
            "STATUS=2 TAG=false 030005 STATUS=2");
  EXPECT_EQ(user(301, {"STATUS"}) + " " + groupsOf(301) + " " + card(301, {"STATUS"}), "STATUS=1 030005 STATUS=3");

  receive("17 2C 01 05 00 FF 00 00 00 00 00 00 00");  // but the panel may know better
  EXPECT_EQ(user(300, {"STATUS"}) + " " + groupsOf(300) + " " + card(300, {"STATUS"}), "STATUS=1 000005 STATUS=1");
}

// As when the panel was added only after his card was lost.
TEST_F(Users, APanelThatLetsInWhoIsShutOutIsTold) {
  const QByteArray letIn = "17 2C 01 05 00 FF 00 00 00 00 00 00 00";
  EXPECT_EQ(receive(letIn).remarks, QStringList()) << "he is new";
  store(300, {{"STATUS", "2"}});
  EXPECT_EQ(receive(letIn).remarks, QStringList()) << "another panel, uploaded first, gave him no groups";
  rows_.store("USRJRNL", {{"SYSTEMNO", 1}, {"DEVICENO", 300}, {"CHANGEDATE", QDateTime::currentDateTime()}});
  for (const auto& [status, after] : {std::pair("2", "1"), {"3", "3"}, {"4", "4"}}) {
    store(300, {{"STATUS", status}});
    EXPECT_EQ(receive(send(300).remove(3, 3).toLatin1()).remarks, QStringList());
    EXPECT_EQ(receive(letIn).remarks.size(), 1);
    EXPECT_EQ(user(300, {"STATUS"}), QString("STATUS=") + after);
  }
  store(300, {{"END_DATE", QDate::currentDate()}});
  EXPECT_EQ(receive(letIn).remarks.size(), 1) << "his end was entered here";
  rows_.apply({{.kind = RecordChange::Delete, .table = "USERS", .row = {{"SYSTEMNO", 1}, {"DEVICENO", 300}}}});
  EXPECT_EQ(receive(letIn).remarks.size(), 1) << "he was deleted";

  panelsKeepPeriods();
  for (const auto& [years, remarks] : {std::pair(1, 1), {-1, 0}}) {
    store(300, {{"END_DATE", QDate::currentDate().addYears(years)}});
    const QByteArray keptByPanel = send(300, Download, k10, true).remove(3, 3).toLatin1();
    store(300, {{"STATUS", "4"}, {"END_DATE", QDate::currentDate()}});
    EXPECT_EQ(receive(keptByPanel).remarks.size(), remarks) << years;
  }
}

TEST_F(Users, NobodyIsCalledDeletedWhoseNumberAnotherHad) {
  for (const auto& [day, name] : {std::pair(1, "Smith"), {2, "Jones"}})  // as she was called later
    rows_.store("USRJRNL", {{"SYSTEMNO", 1},
                            {"DEVICENO", 5},
                            {"CHANGEDATE", QDate(2026, 1, day).startOfDay()},
                            {"FIRST_NAME", "Maria"},
                            {"LAST_NAME", name}});
  for (const auto& [name, remarks] : {std::pair("Ada Winter", 0), {"Maria Smith", 1}, {"", 1}}) {
    rows_.apply({{.kind = RecordChange::Delete, .table = "USERS", .row = {{"SYSTEMNO", 1}, {"DEVICENO", 5}}}});
    const QByteArray told = QByteArray(name).leftJustified(16, '\0').toHex();
    EXPECT_EQ(receive("17 05 00 05 00 02 00 00 00 00 00 00 00" + told).remarks.size(), remarks) << name;
  }
}

TEST_F(Users, OfTwoDeletedUsersWithOneNumberTheOneThatThePanelHasIsNamed) {
  for (const auto& [day, name] : {std::pair(1, "Maria"), {2, "Bob"}})
    rows_.store("USRJRNL", {{"SYSTEMNO", 1},
                            {"DEVICENO", 5},
                            {"CHANGEDATE", QDate(2026, 1, day).startOfDay()},
                            {"FIRST_NAME", name},
                            {"LAST_NAME", "Lee"}});
  const QByteArray maria = QByteArray("Maria Lee").leftJustified(16, '\0').toHex();
  EXPECT_THAT(receive("17 05 00 05 00 02 00 00 00 00 00 00 00" + maria).remarks.join("").toStdString(),
              testing::HasSubstr("5 (Maria Lee, deleted until now)"));
}

// Panels that worked by themselves have given one number to two people.
TEST_F(Users, AnotherNameIsToldInAPanelsFirstUpload) {
  const auto told = [&](const QByteArray& name, const QString& unseen) {
    rows_.store("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 3}, {"UNSEEN", unseen}});
    store(5, {{"FIRST_NAME", "Ann"}, {"LAST_NAME", "Winterbottom-Hill"}});
    const CodecOutcome outcome =
        receive("17 05 00 05 00 02 00 00 00 00 00 00 00" + name.leftJustified(16, '\0').toHex());
    EXPECT_TRUE(outcome.followUps.empty()) << "an upload only reads";
    return outcome.otherNames.join("");
  };
  EXPECT_EQ(told("Bob Hill", unseenAtFirst()), "5 (Bob Hill, not Ann Winterbottom-Hill)");
  EXPECT_EQ(told("Ann Winterbottom", unseenAtFirst()), "") << "the panel has no room for more";
  EXPECT_EQ(told("", unseenAtFirst()), "");
  EXPECT_EQ(told("Bob Hill", ""), "") << "renamed at the panel";
}

TEST_F(Users, ACardThatIsLostOnOtherPanelsStaysSoOnOneThatWasAddedAgain) {
  const auto letInAndShutOut = {std::pair("05", 1), {"00", 6}};
  for (const auto& [doorGroup, status] : letInAndShutOut) {
    rows_ = {};
    store(300);
    storeCard(300, {{"DROVANTEERNO", 2}, {"STATUS", 6}});
    const auto remarks = receive(QByteArray("17 2C 01 ") + doorGroup + " 00 00 00 00 00 00 00 00 00").remarks;
    EXPECT_EQ(remarks.join("").contains("card Lost"), status == 1);
    EXPECT_EQ(card(300, {"STATUS"}), QString("STATUS=%1").arg(status));
  }
}

TEST_F(Users, Names) {
  const auto received = [this](const QByteArray& name) {
    receive("17 01 00 01 00 00 00 00 00 00 00 00 00" + name.leftJustified(16, '\0').toHex());
    return user(1, {"FIRST_NAME", "LAST_NAME"});
  };
  EXPECT_EQ(received("Jan van Dyck"), "FIRST_NAME=Jan van LAST_NAME=Dyck");
  EXPECT_EQ(received("Dyck"), "FIRST_NAME=Jan van LAST_NAME=Dyck");
  EXPECT_EQ(received("Cleaner"), "FIRST_NAME=Cleaner LAST_NAME=");
  EXPECT_EQ(received(""), "FIRST_NAME=Cleaner LAST_NAME=");
}

// Blocks say the length that records have with a memory module, also when there is none.
TEST_F(Users, RecordsOfABlock) {
  const auto numbers = [this](const QByteArray& block, PanelModel model = k10) {
    rows_ = {};
    receive(block, model);
    QStringList numbers;
    for (const Row& user : rows_.rows("USERS", {})) numbers << user.text("DEVICENO");
    return numbers.join(' ');
  };
  const auto record = [](const char* number, int length) { return number + QByteArray(2 * (length - 2), '0'); };
  EXPECT_EQ(numbers("7D 1D 13" + record("0100", 43) + record("0200", 43)), "1 2");
  EXPECT_EQ(numbers("7D 1D 2B" + record("0100", 19) + record("0200", 19) + record("0300", 19)), "1 2 3");
  EXPECT_EQ(numbers("7D 17 0C" + record("2C01", 12) + record("2D01", 12)), "300 301");
  EXPECT_EQ(numbers("7D 1D 13" + record("2C01", 19) + record("2D01", 19) + "00", kV8), "300 301");
  EXPECT_THROW(receive("7D 1D 13" + record("0100", 20)), std::runtime_error);
  EXPECT_THROW(receive("7D 17 00" + record("0100", 19), kV8), std::runtime_error);
  EXPECT_FALSE(receive("18 01 00").understood);
}

}  // namespace
