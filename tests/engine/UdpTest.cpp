/*
 * Runs the whole engine against simulated panels over UDP, with a database and a shell that
 * records what the user would be told. A test sets up records, starts communications, waits until
 * the panel is settled, and then disturbs the panel, the network or the database. What counts is
 * what ends up in the events, in the command queue and in the panel itself. Engine and panels work
 * while a test waits, so results are awaited with comesTrue; fixed waits serve mainly to show that
 * something does not happen.
 */
#include <gmock/gmock.h>

#include <QSignalSpy>

#include "RunningEngine.h"

namespace {

using sim::Fault;
using testing::ElementsAre;

class Udp : public testing::Test {
 protected:
  Udp() {
    engine_.addUdpPort(1);
    engine_.addPanel(3, 1, DialStyle::Udp);
    // A panel repeats an unconfirmed event every 30ms, so a lost confirmation costs a test little
    // time.
    line_.repeatEventsEvery(30ms);
    engine_.communications.start(1);
  }

  RunningEngine engine_;
  sim::UdpLine line_;
  // Refers to a panel that line_ has made, so it must be declared after line_.
  sim::SimulatedPanel& panel_ = line_.add({.address = 3});
};

TEST_F(Udp, StoresEachEventOnceAndConfirmsIt) {
  ASSERT_TRUE(engine_.isSettled(3));
  panel_.misbehave({.fault = Fault::Deaf});  // the confirmation gets lost, so the event comes again
  panel_.report(0, QByteArray::fromHex("0C000100"));
  ASSERT_TRUE(comesTrue([&] { return panel_.confirmedEvents() == 1; }));
  // -201 is the panel coming on line and 0 the reported alarm. The alarm was sent twice, yet it
  // stands here once.
  EXPECT_THAT(engine_.events(), ElementsAre(-201, 0));
  // The data 0C 00 01 00 becomes input 12 (0x0C) and area 1.
  const Row event = engine_.database->rows("ALARM", {1}).front();
  EXPECT_EQ(event.text("ALARMDETAILS"), "Drova 3 Input Alarm: Input 12 Area 1");
}

// Its clock and its sequence byte begin anew each time.
TEST(UdpPanel, TellsTheSameAlarmAfterEachLossOfPower) {
  RunningEngine engine;
  engine.addUdpPort(1);
  engine.addPanel(3, 1, DialStyle::Udp);
  engine.communications.start(1);
  for (const int losses : {1, 2}) {
    // A new line and panel in each pass stand for the restart, while the engine and its memory of
    // earlier events live on.
    sim::UdpLine line;
    line.repeatEventsEvery(30ms);
    sim::SimulatedPanel& panel = line.add({.address = 3});
    ASSERT_TRUE(comesTrue([&] { return panel.isLoggedIn(); }));
    panel.misbehave({.fault = Fault::Deaf});  // the confirmation gets lost, so the event comes again
    panel.report(QByteArray::fromHex("65C4D673000C0001"));
    ASSERT_TRUE(comesTrue([&] { return panel.confirmedEvents() == 1; }));
    // The second report has the same bytes as the first. It must be stored all the same, so the
    // count goes from 1 to 2, and must not pass for a repetition.
    EXPECT_EQ(engine.events().count(0), losses);
    QTest::qWait(int(engine.communications.engine()->settings.panelTimeOut.count()));
  }
}

TEST(UdpPanel, GetsItsCommandsWhileOthersBehindItsAddressHaveNoPower) {
  // The command time-out is once shorter than the poll time-out of 30, once far longer, and once
  // short with a panel that answers slowly without end.
  for (const auto& [commandTimeOut, isSlow] : {std::pair(15, false), {3000, false}, {15, true}}) {
    RunningEngine engine;
    engine.database->update("ALRMSYS", {1}, {{"DIRECTPOLLTIMEOUT", 30}, {"COMMANDTIMEOUT", commandTimeOut}});
    engine.addUdpPort(1);
    // Four panels are recorded but only 3 is simulated, so requests to 4, 5 and 6 stay unanswered
    // and take time from the line.
    for (const int panel : {3, 4, 5, 6}) engine.addPanel(panel, 1, DialStyle::Udp);
    sim::UdpLine line;
    sim::SimulatedPanel& panel = line.add({.address = 3});
    if (isSlow) panel.misbehave({.fault = Fault::Slow, .times = -1});
    engine.communications.start(1);
    EXPECT_TRUE(engine.isSettled(3)) << commandTimeOut << ' ' << isSlow;
  }
}

TEST(UdpPanel, GetsItsCommandsBeforeAnotherBehindItsAddressIsMissed) {
  Timings timings = inAHurry();
  timings.lineCommand = 200ms;
  timings.slowPanel = 0ms;  // else a busy computer takes one for slow, and waits
  RunningEngine engine(timings);
  engine.database->update("ALRMSYS", {1}, {{"DIRECTPOLLTIMEOUT", 30}, {"COMMANDTIMEOUT", 10'000}});
  engine.addUdpPort(1);
  sim::UdpLine line;
  for (const int panel : {3, 4}) {
    engine.addPanel(panel, 1, DialStyle::Udp);
    line.add({.address = panel});
  }
  engine.communications.start(1);
  ASSERT_TRUE(engine.isSettled(3) && engine.isSettled(4));
  const auto timeOuts = [&] { return engine.communications.SaveState().back().timeOuts; };
  const int before = timeOuts();
  // Panels stand in the order they were added: back is 4, front is 3.
  line.panels().back()->vanish();
  // The first new time-out shows that the engine has run into the silent panel 4. Only then is the
  // command for panel 3 queued, so the two compete for the line.
  ASSERT_TRUE(comesTrue([&] { return timeOuts() > before; }));
  line.panels().front()->misbehave({.fault = Fault::Deaf});  // the network loses the command
  engine.site.queue.AddCommand(
      {.request = RequestType::Arm, .record = RecordType::Area, .panel = 3, .first = 1, .last = 1});
  EXPECT_TRUE(comesTrue([&] { return engine.site.queue.count(1) == 0; }));
  // -200 would mean that panel 4 has been given up. The lost command must have been repeated and
  // carried out before that.
  EXPECT_FALSE(engine.events().contains(-200));
}

TEST_F(Udp, NoticesWhenThePanelGoesAndComesBack) {
  ASSERT_TRUE(engine_.isSettled(3));
  panel_.vanish();
  ASSERT_TRUE(comesTrue([&] { return !engine_.communications.FindDrova(3)->onLine; }));
  panel_.comeBack();
  ASSERT_TRUE(engine_.isSettled(3));
  // Coming on line is -201, going off is -200; each change is stored once, in this order.
  EXPECT_THAT(engine_.events(), ElementsAre(-201, -200, -201));
}

TEST_F(Udp, NoDoorOpensLongAfterThePanelFellSilent) {
  ASSERT_TRUE(engine_.isSettled(3));
  panel_.vanish();
  for (const int door : {17, 18, 19}) {
    engine_.site.queue.AddCommand(
        {.request = RequestType::Unlock, .record = RecordType::Door, .panel = 3, .first = door, .last = door});
    // Requests between the unlocks make sure that the doors are not simply the first commands in
    // the queue.
    engine_.site.queue.AddCommand({.request = RequestType::DrovanteerVersion, .panel = 3});
  }
  // This waits for the first failure only. All three unlocks must have failed by then, for one
  // left in the queue would open its door whenever the panel came back.
  ASSERT_TRUE(comesTrue([&] { return !engine_.failed().isEmpty(); }));
  EXPECT_EQ(engine_.failed().filter("UnLock").size(), 3) << engine_.failed().join('\n').toStdString();
}

TEST_F(Udp, TellsWhoseStateThePanelDoesNotKnow) {
  ASSERT_TRUE(engine_.isSettled(3));
  // A bare acknowledgement to a request for a state holds no state either, so it must be reported
  // just like NoData.
  for (const quint8 nothing : {sim::PanelFrame::NoData, sim::PanelFrame::Ack}) {
    panel_.misbehave({.fault = Fault::Refusal, .command = 0x60, .code = nothing});
    engine_.site.queue.AddCommand(
        {.request = RequestType::Status, .record = RecordType::Area, .panel = 3, .first = 2, .last = 2});
    ASSERT_TRUE(comesTrue([&] { return engine_.site.queue.count(1) == 0; }));
    EXPECT_THAT(engine_.failed(), ElementsAre("failed: Status Areas  :- No Data : 3:2-2"));
    // Else the second pass would find the message of the first as well.
    engine_.shell.said.clear();
  }
}

// It has nothing to report and no command waits for it.
TEST_F(Udp, LogsInAPanelThatHasStartedAnew) {
  constexpr quint8 kNodeType = 0x7A;
  ASSERT_TRUE(engine_.isSettled(3));
  // Gone and back without a wait between, so the engine can't have noticed an absence. It has to
  // find out from the panel's answers that a login is needed.
  panel_.vanish();
  panel_.comeBack();
  bool isAsked = false;
  QObject::connect(&panel_, &sim::SimulatedPanel::heard, &panel_,
                   [&](const sim::HostFrame& request) { isAsked |= request.command == kNodeType; });
  EXPECT_TRUE(comesTrue([&] { return panel_.isLoggedIn() && isAsked; }));
}

TEST_F(Udp, LeavesEventsToThePanelWhileTheyAreIgnored) {
  ASSERT_TRUE(engine_.isSettled(3));
  engine_.database->update("ALRMSYS", {1}, {{"IGNOREEVENTS", true}});
  QTest::qWait(50);
  panel_.report(0, QByteArray::fromHex("0C000100"));
  // Long enough for about three repetitions at 30ms, none of which may be confirmed.
  QTest::qWait(100);
  EXPECT_EQ(panel_.confirmedEvents(), 0);
  EXPECT_THAT(engine_.events(), ElementsAre(-201));
  engine_.database->update("ALRMSYS", {1}, {{"IGNOREEVENTS", false}});
  // The panel still has the event and goes on repeating it, so nothing is lost by having ignored
  // it.
  EXPECT_TRUE(comesTrue([&] { return panel_.confirmedEvents() == 1; }));
}

TEST_F(Udp, ConfirmsNothingThatIsNotOnDisk) {
  ASSERT_TRUE(engine_.isSettled(3));
  TMyDatabase other(engine_.database.alias());
  // The open transaction of a second connection keeps the engine from saving. Without a saved
  // event there must be no confirmation, since the panel may forget the event once it has one.
  other.StartTrans();  // another program writes, and takes its time
  panel_.report(0, QByteArray::fromHex("0C000100"));
  ASSERT_TRUE(comesTrue([&] { return engine_.shell.said.join(' ').contains("MORVA SAVE ERROR"); }));
  EXPECT_EQ(panel_.confirmedEvents(), 0);
  other.RollbackTrans();
  ASSERT_TRUE(comesTrue([&] { return panel_.confirmedEvents() == 1; }));
  // The failed attempt must leave no trace: after the repetition the event is there exactly once.
  EXPECT_EQ(engine_.events().count(0), 1);
}

TEST_F(Udp, StoresThePanelsTypeWithoutACommitOfItsOwn) {
  bool hasAnswer = false, isTogether = false;
  QObject listener;
  // hasAnswer is true from a write to CMDQUE until the next commit. If DROVA is written within
  // that span, both writes share one commit, and isTogether becomes true.
  QObject::connect(&*engine_.database, &TMyDatabase::committed, &listener, [&] { hasAnswer = false; });
  QObject::connect(&*engine_.database, &TMyDatabase::written, &listener, [&](const QString& table) {
    if (table == "DROVA") isTogether = hasAnswer;
    hasAnswer |= table == "CMDQUE";
  });
  ASSERT_TRUE(engine_.isSettled(3));
  EXPECT_THAT(engine_.database->find("DROVA", {1, 3})->integer("FIRMWARETYPE"), testing::AnyOf(16, 17));
  EXPECT_TRUE(isTogether);
}

TEST_F(Udp, OffersNoTransferThatIsForbidden) {
  engine_.shell.forbidden = {"Installer3"};
  engine_.database->update("DROVA", {1, 3}, {{"SYNCHRONISED", false}, {"DOWNLOADEDNAMES", false}});
  // Waiting for the offer that is allowed keeps the check below from passing just because nothing
  // has been offered yet.
  ASSERT_TRUE(comesTrue([&] { return !engine_.shell.said.filter("entity names").isEmpty(); }));
  EXPECT_TRUE(engine_.shell.said.filter("panel synchronisation").isEmpty());
}

TEST_F(Udp, OffersToSynchronise) {
  engine_.database->update("DROVA", {1, 3}, {{"SYNCHRONISED", false}, {"DOWNLOADEDNAMES", false}});
  const auto wasAsked = [&](const QString& about) { return !engine_.shell.said.filter(about).isEmpty(); };
  ASSERT_TRUE(comesTrue([&] { return wasAsked("panel synchronisation") && wasAsked("entity names"); }));
  // Having asked is not enough: the record must be marked too.
  const auto isNoted = [&](const char* field) { return engine_.database->find("DROVA", {1, 3})->boolean(field); };
  EXPECT_TRUE(comesTrue([&] { return isNoted("SYNCHRONISED") && isNoted("DOWNLOADEDNAMES"); }));
  EXPECT_TRUE(engine_.isSettled(3));
}

// Its doors go by the users in the module, whom this program doesn't send then.
TEST(PanelWithAModule, IsToldWhereItsRecordSaysNo) {
  sim::UdpLine line;
  for (const int panel : {3, 4}) line.add({.address = panel, .model = PanelModel::V8});
  RunningEngine engine;
  engine.addUdpPort(1);
  for (const int panel : {3, 4})
    engine.addPanel(panel, 1, DialStyle::Udp, {{"NODETYPE", 1}, {"KVZINSTALLED", panel == 4}});
  engine.communications.start(1);
  ASSERT_TRUE(engine.isSettled(3) && engine.isSettled(4));
  // Both panels have the same model, and only the record of 3 denies the module. It is told once
  // for 3 and not for 4.
  EXPECT_TRUE(comesTrue([&] { return engine.shell.said.filter("Drovanteer 3 has a KVZ").size() == 1; }));
  EXPECT_TRUE(engine.shell.said.filter("Drovanteer 4 has a KVZ").isEmpty());
}

struct TypeCase {
  std::string name;
  int recorded;  // as NODETYPE
  PanelModel model;
  QString remedy;
  Row conversion = {};
};

class PanelOfAnotherType : public testing::TestWithParam<TypeCase> {};

// What a panel says of itself is held against its record.
TEST_P(PanelOfAnotherType, IsNotUsed) {
  sim::UdpLine line;
  const sim::SimulatedPanel& panel = line.add({.address = 3, .model = GetParam().model});
  RunningEngine engine;
  engine.addUdpPort(1);
  engine.addPanel(3, 1, DialStyle::Udp, Row(GetParam().conversion).set("NODETYPE", GetParam().recorded));
  engine.communications.start(1);
  ASSERT_TRUE(comesTrue([&] {
    return engine.shell.said.contains(
        "error: System 1 Drovanteer 3: Drovanteer type / feature mismatch. The "
        "Drovanteer has been deactivated.\n\n" +
        GetParam().remedy);
  }));
  engine.site.queue.AddCommand({.request = RequestType::Arm, .record = RecordType::Area, .panel = 3});
  // The spy is set only after the deactivation was told, so it must count nothing at all: neither
  // the queued command nor a heartbeat.
  const QSignalSpy heard(&panel, &sim::SimulatedPanel::heard);
  QTest::qWait(100);
  EXPECT_EQ(heard.count(), 0);
}

const QString kCorrect = "Make the system inactive, and correct the Drovanteer Type in Admin, Drovanteer.";
const QString kReplace =
    "Make the system inactive, and delete the Drovanteer in Admin, Drovanteer. Then add it anew with the right "
    "Drovanteer Type.";
const QString kConnect =
    "Make the system inactive, and connect the new Drovanteer: this is still the one from before the conversion.";
const QString kUpgrade =  // a spare one that has lain there for years
    "Upgrade its firmware to V10-06 or newer: Control, Firmware Upgrade. Otherwise it must be deleted in Admin, "
    "Drovanteer, with all that is programmed for it here, and added anew with the right Drovanteer Type.";

// The remedy depends on both sides. The panel before 06 asks for a corrected record where 1 is
// recorded, but for an upgrade where it is 2. A V8 panel recorded as 2 and not yet synchronised is
// taken for the one from before the conversion.
INSTANTIATE_TEST_SUITE_P(
    Of, PanelOfAnotherType,
    testing::Values(TypeCase{"NewerFirmware", 0, PanelModel::Drovanteer10, kCorrect},
                    TypeCase{"NewerPanel", 1, PanelModel::Drovanteer10Before06, kCorrect},
                    TypeCase{"OlderFirmware", 2, PanelModel::Drovanteer10Before06, kUpgrade},
                    TypeCase{"OlderPanel", 0, PanelModel::V8, kReplace},
                    TypeCase{"ConvertedTooEarly", 2, PanelModel::V8, kConnect, {{"SYNCHRONISED", false}}}),
    [](const auto& test) { return test.param.name; });

struct AnswerCase {
  std::string name;
  std::optional<sim::Trouble> trouble;
  bool isDone;  // in the end the panel carried it out
  std::string failure;
};

// Udp is a testing::Test already, so only the parameter interface is added; TestWithParam would
// bring in a second Test base.
class UdpCommand : public Udp, public testing::WithParamInterface<AnswerCase> {};

TEST_P(UdpCommand, EndsAsThePanelAnswers) {
  ASSERT_TRUE(engine_.isSettled(3));
  // A copy, because the parameter is const and the command still has to be filled in.
  if (auto trouble = GetParam().trouble) {
    trouble->command = 0x02;  // not with a heartbeat that comes first
    panel_.misbehave(*trouble);
  }
  ASSERT_TRUE(engine_.site.queue.AddCommand(
      {.request = RequestType::Arm, .record = RecordType::Area, .panel = 3, .first = 2, .last = 2}));
  ASSERT_TRUE(comesTrue([&] { return engine_.site.queue.count(1) == 0; }));
  const auto area = [&](int number) { return panel_.devices().state(sim::Device::Area, number); };
  // No command touches area 1, so it shows the state before arming. Area 2 differs from it only if
  // the panel carried out the command.
  EXPECT_EQ(area(2) != area(1), GetParam().isDone);
  if (GetParam().failure.empty())
    EXPECT_THAT(engine_.failed(), ElementsAre());
  else
    EXPECT_EQ(engine_.failed().join("").toStdString(), "failed: Arm Areas  :- " + GetParam().failure + " : 3:2-2");
}

// A full buffer (code 2) and a request to send again (code 8) are passing troubles: even after six
// or three refusals the command is done. Codes 3, 5 and 7 end it at the first refusal. With
// AnswerLost the panel has acted but wasn't heard, and that must not count as a failure.
INSTANTIATE_TEST_SUITE_P(
    Answers, UdpCommand,
    testing::Values(
        AnswerCase{"Acknowledged", {}, true}, AnswerCase{"LostOnce", sim::Trouble{.fault = Fault::Deaf}, true},
        AnswerCase{"AnswerLost", sim::Trouble{.fault = Fault::Mute}, true},
        AnswerCase{"NeverHeard", sim::Trouble{.fault = Fault::Deaf, .times = -1}, false, "Max Retries all failed"},
        AnswerCase{"BufferFull", sim::Trouble{.fault = Fault::Refusal, .times = 6, .code = 2}, true},
        AnswerCase{"Refused", sim::Trouble{.fault = Fault::Refusal, .code = 3}, false, "Command Failed"},
        AnswerCase{"Unknown", sim::Trouble{.fault = Fault::Refusal, .code = 7}, false, "Command Not Supported"},
        AnswerCase{"NoData", sim::Trouble{.fault = Fault::Refusal, .code = 5}, false, "No Data"},
        AnswerCase{"SendAgain", sim::Trouble{.fault = Fault::Refusal, .times = 3, .code = 8}, true},
        AnswerCase{"LogInAgain", sim::Trouble{.fault = Fault::Refusal, .code = 9}, true},
        AnswerCase{"OldAnswer", sim::Trouble{.fault = Fault::OldSequence}, true},
        AnswerCase{"BadCheckSum", sim::Trouble{.fault = Fault::BadCheckSum}, true}),
    [](const auto& test) { return test.param.name; });

}  // namespace
