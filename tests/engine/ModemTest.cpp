/*
 * Checks how the engine dials, answers and ends calls over a simulated telephone line. A fixture
 * joins a RunningEngine to a sim::ModemLine that carries simulated panels; a test prepares
 * database rows and panels, calls start(), scripts the next calls or rings the line, and then
 * waits with comesTrue() or isSettled(). Outcomes are read from the shell's messages, the ALARM
 * and ALARMAC tables and the state of line and panels. Messages pile up in shell.said, so waiting
 * for a repeated one means comparing its count. Derived fixtures change one timing each or add a
 * second modem.
 */
#include <gmock/gmock.h>

#include "RunningEngine.h"

namespace {

using Call = sim::ModemLine::Call;
using testing::Contains;
using testing::ElementsAre;

// Commas, blanks and slash are kept on purpose: dials() looks for "ATDT" followed by exactly this
// text, so the number must reach the modem as it was entered.
const QByteArray kPhone = "0,,0049 30 / 555 1234";
// Looked up in engine_.events(). It must be absent after a call in which the panel has told
// everything, and present when the carrier went while events were still waiting.
constexpr int kNotResponding = -200;
// As with real ones, the ringing of a call is over long before both ends agree.
constexpr auto kGiveUp = 600ms;
// A call connects after 150 ms, well within the 600 ms after which the modem gives up, so a call
// that is answered can't be mistaken for one that isn't.
constexpr sim::ModemLine::Timings kInAHurry{.connect = 150ms, .giveUp = kGiveUp, .guard = 20ms, .ring = 20ms};

// Gives a test one engine, one modem line and one simulated panel, which has address 1 and hangs
// on that line. Nothing is running until start() is called.
class Modem : public testing::Test {
 protected:
  // Derived fixtures pass their own timings here, because the engine takes them when it is
  // constructed.
  explicit Modem(const Timings& timings = inAHurry()) : engine_(timings) {}

  // Brings up port 1 with panel 1 and returns when the modem has reported OK. Further ports and
  // panels are added before this call; a test that changes PORTS or DROVA rows later calls
  // communications.start(1) again. The update names three columns, so other ALRMSYS values that a
  // test has set before stay as they are.
  void start(DialStyle style, int calls, int rings = 2) {
    engine_.database->update("ALRMSYS", {1}, {{"NUMCALLS", calls}, {"NUMRINGS", rings}, {"REDIALATTEMPTSLIMIT", 5}});
    engine_.addSerialPort(1, line_, CommsMode::Modem);
    engine_.addPanel(1, 1, style, {{"PHONENO", kPhone}});
    engine_.communications.start(1);
    ASSERT_TRUE(comesTrue([this] { return engine_.shell.said.contains("modem: MODEM OK"); }));
  }
  auto alarms() { return engine_.database->rows("ALARMAC", {1}).size(); }
  // Counts calls to kPhone alone; a call to another panel's number doesn't show here.
  int dials() const { return int(line_.commands().count("ATDT" + kPhone)); }
  // Lists the modem's entries in the log, oldest first: the rows come newest first and are
  // prepended one by one. The prefix up to the first ": " is cut off, so "Port No 1: MODEM
  // Connected OK" becomes "MODEM Connected OK".
  QStringList modemEvents() {
    QStringList texts;
    for (const Row& event : engine_.database->rows("ALARM", {1}))
      if (event.text("ALARMDETAILS").contains("MODEM")) texts.prepend(event.text("ALARMDETAILS").section(": ", 1));
    return texts;
  }

  // The order of these members matters. panel_ refers into line_ and so must follow it, and as
  // members are destroyed in reverse, the line goes before the engine.
  RunningEngine engine_;
  sim::ModemLine line_{kInAHurry};
  sim::SimulatedPanel& panel_ = line_.add();
};

// Follows one call from beginning to end. The event is reported before dialling, so that it is
// waiting in the panel when the connection comes about.
TEST_F(Modem, CallsAPanelAndHangsUp) {
  start(DialStyle::MultiRing, 1);
  const auto isActive = [this] { return engine_.communications.SaveState().front().active; };
  EXPECT_FALSE(isActive());
  panel_.report(0, QByteArray::fromHex("0C000100"));
  engine_.communications.Dial(1);
  ASSERT_TRUE(engine_.isSettled(1));
  EXPECT_TRUE(isActive());
  ASSERT_TRUE(comesTrue([this] { return panel_.waitingEvents() == 0; }));
  EXPECT_TRUE(engine_.communications.isModemBusy());
  EXPECT_THAT(engine_.shell.said, Contains(QString("modem: Got Line Speed: 9600")));
  EXPECT_THAT(engine_.shell.said, Contains(QString("modem: Got error correction")));
  EXPECT_FALSE(engine_.shell.said.contains("modem: Got data compression"));
  EXPECT_EQ(engine_.communications.modemState(1)->ModemStatusText, "Connection successful");

  // Hanging up earlier could cut the panel off with something left to tell, and that would raise
  // the kNotResponding event which is excluded below.
  ASSERT_TRUE(comesTrue([this] { return engine_.communications.engine()->panel(1)->hasToldAll; }));
  // Stays empty if the panel never notices the end of the call, and an empty value doesn't equal
  // false either, so the check below also proves that hungUp was emitted.
  std::optional<bool> wasActive;
  // The state is taken at the very moment the panel hangs up. Asked afterwards, it would be false
  // in any case and prove nothing about the order.
  QObject::connect(&panel_, &sim::SimulatedPanel::hungUp, [&] { wasActive = isActive(); });
  engine_.communications.HangupModem();
  ASSERT_TRUE(comesTrue([this] { return !line_.isConnected() && !engine_.communications.isModemBusy(); }));
  EXPECT_EQ(wasActive, false) << "what is ordered meanwhile waits for the next call";
  EXPECT_FALSE(engine_.communications.FindDrova(1)->onLine);
  EXPECT_FALSE(isActive());
  EXPECT_FALSE(engine_.events().contains(kNotResponding));
  EXPECT_EQ(dials(), 1);
  EXPECT_THAT(modemEvents(), ElementsAre("MODEM dial attempt 1", "MODEM Connected OK", "MODEM HANGUP"));
  EXPECT_TRUE(engine_.database->find("DROVA", {1, 1})->dateTime("DIALTIME").isValid());
}

// One call serves them all.
TEST_F(Modem, ReachesAllPanelsOfAPlaceHoweverTheirNumberIsWritten) {
  // Without punctuation this is 5551234, and the digits of kPhone, 00049305551234, end in the same
  // seven. Panel 3 has no number at all, and yet belongs to the call.
  engine_.addPanel(2, 1, DialStyle::MultiRing, {{"PHONENO", "55-51234"}});
  engine_.addPanel(3, 1, DialStyle::MultiRing);
  for (const int panel : {2, 3}) line_.add({.address = panel});
  start(DialStyle::MultiRing, 1);
  // Panels 2 and 3 are never dialled themselves; they can settle only by way of the call to panel
  // 1.
  engine_.communications.Dial(1);
  EXPECT_TRUE(engine_.isSettled(2) && engine_.isSettled(3));
}

// Its line was replaced by a modem, and only the port's record tells that.
TEST_F(Modem, APanelWhoseModeDoesNotFitIsToldNotToBeWatched) {
  // A Direct panel on a port opened in Modem mode is the mismatch. The message must come exactly
  // once.
  start(DialStyle::Direct, 1);
  EXPECT_EQ(engine_.shell.said.filter("Drovanteer 1 is not watched").size(), 1);
}

// Two calls only ring; the panel answers the third.
TEST_F(Modem, RingsSeveralTimes) {
  engine_.addPanel(2, 1, DialStyle::MultiRing, {{"PHONENO", "5555678"}});
  start(DialStyle::MultiRing, 3);
  // These outcomes are used up one per call. With three calls to an attempt, the third finds the
  // list empty and is answered as usual.
  line_.nextCalls({Call::RingsOnly, Call::RingsOnly});
  engine_.communications.Dial(1);
  // dials() doesn't count the number of panel 2, so this order would show itself by disturbing the
  // three calls to panel 1 or the last entry of the log.
  engine_.communications.Dial(2);  // by a double click
  ASSERT_TRUE(engine_.isSettled(1));
  EXPECT_EQ(dials(), 3);
  EXPECT_EQ(modemEvents().last(), "MODEM Connected OK");
}

// Whether the modem gives up by itself, or this program does. The ringing of a call is over before both ends agree.
TEST_F(Modem, CallsAgainAfterThePauseWhenNobodyAnswers) {
  // Counted in the engine's shortened seconds, timings.second, which is why the expected duration
  // below multiplies by it.
  constexpr int kPause = 25;
  engine_.database->update("ALRMSYS", {1}, {{"REDIALTIMEOUT", kPause}});
  start(DialStyle::MultiRing, 1);
  // One call to an attempt means that each of these failures ends an attempt. The third attempt
  // gets through, within the limit of five that start() sets.
  line_.nextCalls({Call::RingsOnly, Call::NoCarrier});
  QElapsedTimer calling;
  calling.start();
  engine_.communications.Dial(1);
  ASSERT_TRUE(engine_.isSettled(1));
  EXPECT_EQ(dials(), 3);
  // A lower bound: three attempts have two pauses between them, 2 * 25 = 50 shortened seconds, and
  // at least one of the failed calls lasts the full 600 ms. A busy computer can only make it
  // longer.
  EXPECT_GE(calling.elapsed(), (kGiveUp + 2 * kPause * engine_.timings.second).count());
}

// The call that only rings is the signal to the panel; the connection then comes from the other
// side. Auto-answer isn't switched on here, so it is the dialling that makes the program take the
// call.
TEST_F(Modem, WaitsForThePanelToCallBack) {
  start(DialStyle::CallBack, 1);
  line_.nextCalls({Call::RingsOnly});
  engine_.communications.Dial(1);
  ASSERT_TRUE(comesTrue([this] { return engine_.shell.said.contains("modem: Waiting for ring..."); }));
  // Ringing is part of the condition, so the line rings anew each time it is examined, until a
  // ring has led to a connection.
  ASSERT_TRUE(comesTrue([this] {
    line_.ring();
    return line_.isConnected();
  }));
  ASSERT_TRUE(engine_.isSettled(1));
  EXPECT_EQ(modemEvents().last(), "MODEM Connected OK");
}

// Many don't know a setting of the shipped list.
TEST_F(Modem, IsUsedAlsoWhenItRefusesASetting) {
  start(DialStyle::MultiRing, 1);
  // The row is changed after start(), so the port is started once more to use it. The second
  // "MODEM OK" shows that the refusal didn't keep the modem from becoming ready.
  engine_.database->update("PORTS", {1, 1}, {{"MODEMINIT", "AT&F&D2+MS=V21"}});
  engine_.communications.start(1);
  ASSERT_TRUE(comesTrue([this] { return engine_.shell.said.count("modem: MODEM OK") == 2; }));
  EXPECT_EQ(engine_.shell.said.filter("refuses \"AT&F&D2+MS=V21\"").size(), 1);
  engine_.communications.Dial(1);
  EXPECT_TRUE(engine_.isSettled(1));
}

// Answering is set to the second ring, which leaves a gap after the first in which the operator
// can dial. The log must then hold the connection alone, without a dial attempt. The restart in
// between must not lose the auto-answer setting.
TEST_F(Modem, AnswersAPanelThatCalls) {
  start(DialStyle::MultiRing, 1);
  engine_.communications.setAutoAnswer(true, 2);
  engine_.communications.start(1);  // as after each save of the system
  ASSERT_TRUE(comesTrue([this] { return engine_.shell.said.count("modem: MODEM OK") == 2; }));
  line_.ring();
  ASSERT_TRUE(comesTrue([this] { return engine_.shell.said.contains("modem: Rings = 1"); }));
  engine_.communications.Dial(1);  // which would cut it off
  ASSERT_TRUE(engine_.isSettled(1));
  EXPECT_THAT(modemEvents(), ElementsAre("MODEM Connected OK"));
  line_.loseCarrier();
  ASSERT_TRUE(comesTrue([this] { return !engine_.communications.isModemBusy(); }));
  EXPECT_FALSE(engine_.events().contains(kNotResponding)) << "it has told everything";
}

// As by a burglar who finds the telephone line.
TEST_F(Modem, TellsThatAPanelWasCutOffBeforeItHadToldAll) {
  start(DialStyle::MultiRing, 1);
  engine_.communications.setAutoAnswer(true, 1);
  // So many that they can't all be fetched between the first confirmed one and the loss of the
  // carrier. Only then is the panel cut off in the middle of its report.
  for (int event = 0; event < 500; ++event) panel_.report(0, QByteArray::fromHex("0C000100"));
  line_.ring();
  ASSERT_TRUE(comesTrue([this] { return panel_.confirmedEvents() > 0; }));
  line_.loseCarrier();
  ASSERT_TRUE(comesTrue([this] { return !engine_.communications.isModemBusy(); }));
  EXPECT_TRUE(engine_.events().contains(kNotResponding));
}

// One that was cut off calls again.
TEST_F(Modem, AsksFirstWhoWasInACallLast) {
  for (int panel = 2; panel <= 5; ++panel) {
    // Numbers 5555672 to 5555675 make each panel a place of its own, so that an answer from one
    // says nothing about the others.
    engine_.addPanel(panel, 1, DialStyle::MultiRing, {{"PHONENO", QString("555567%1").arg(panel)}});
    line_.add({.address = panel});
  }
  start(DialStyle::MultiRing, 1);
  engine_.communications.setAutoAnswer(true, 1);
  QList<int> asked;
  for (size_t i = 0; i < line_.panels().size(); ++i) {
    const auto& panel = line_.panels()[i];
    // The panels were added in the order of their addresses, beginning with panel_, so the index
    // plus one is the number. A panel is noted once per call, at the first time it is asked.
    QObject::connect(panel.get(), &sim::SimulatedPanel::heard, [&asked, number = int(i) + 1] {
      if (!asked.contains(number)) asked += number;
    });
    // A count of -1 keeps the panel silent until behave() is called. It still emits heard, which
    // is how the order of asking can be observed.
    panel->misbehave({.times = -1});
  }
  for (const int caller : {2, 4, 3}) {
    sim::SimulatedPanel& panel = *line_.panels()[size_t(caller) - 1];
    panel.behave();
    asked.clear();
    line_.ring();
    ASSERT_TRUE(engine_.isSettled(caller));
    // The caller falls silent again before the carrier goes, so that in the next call only the
    // next caller answers.
    panel.misbehave({.times = -1});
    line_.loseCarrier();
    ASSERT_TRUE(comesTrue([this] { return !engine_.communications.isModemBusy(); }));
  }
  // The list was cleared before the third call. By then 4 had called most recently and 2 before
  // it, so these two are asked ahead of the others, although this time it is 3 that calls.
  EXPECT_THAT(asked.first(2), ElementsAre(4, 2));
}

// A caller hangs up before all of many panels have been asked, and calls again.
TEST_F(Modem, AsksLastWhomItHasJustAskedInVain) {
  // With six panels and four questions to a call, the calls ask 1 2 3 4, then 5 6 1 2, then 3 4 5
  // 6. Starting from the beginning each time would never reach 5 and 6.
  constexpr int kAskedInACall = 4;
  for (int panel = 2; panel <= 6; ++panel) {
    engine_.addPanel(panel, 1, DialStyle::MultiRing);
    line_.add({.address = panel});
  }
  start(DialStyle::MultiRing, 1);
  engine_.communications.setAutoAnswer(true, 1);
  std::vector<int> asked;
  for (const auto& panel : line_.panels()) {
    panel->misbehave({.times = -1});
    // Unlike in the test before, repeated questions are kept, because the whole sequence over the
    // three calls is compared.
    QObject::connect(panel.get(), &sim::SimulatedPanel::heard, [&, number = panel->settings().address] {
      asked.push_back(number);
      if (asked.size() % kAskedInACall == 0) line_.loseCarrier();
    });
  }
  for (size_t calls = 1; calls <= 3; ++calls) {
    line_.ring();
    ASSERT_TRUE(comesTrue([&] { return asked.size() == calls * kAskedInACall; }));
    ASSERT_TRUE(comesTrue([this] { return !engine_.communications.isModemBusy(); }));
  }
  EXPECT_THAT(asked, ElementsAre(1, 2, 3, 4, 5, 6, 1, 2, 3, 4, 5, 6));
}

// An alarm panel hangs up when nobody talks to it, and the others may each have a long time to answer.
TEST_F(Modem, SoonFindsOutWhichOfItsPanelsCalls) {
  // Must be set before the port starts. Panel 2 is known to the engine but isn't on the line, so a
  // question to it gets no answer, and waiting that long for it would keep the caller from being
  // found.
  engine_.database->update("ALRMSYS", {1}, {{"COMMANDTIMEOUT", 9999}});
  engine_.addPanel(2, 1, DialStyle::MultiRing, {{"PHONENO", "5555678"}});
  start(DialStyle::MultiRing, 1);
  engine_.communications.setAutoAnswer(true, 1);
  line_.ring();
  EXPECT_TRUE(engine_.isSettled(1));
}

TEST_F(Modem, SoonAsksAgainWhoCallsWhenTheFirstAnswerGotLost) {
  // The panel has to be asked again without waiting for the poll timeout, or it won't settle in
  // time.
  engine_.database->update("ALRMSYS", {1}, {{"DIRECTPOLLTIMEOUT", 9999}});
  start(DialStyle::MultiRing, 1);
  engine_.communications.setAutoAnswer(true, 1);
  panel_.misbehave({.fault = sim::Fault::Mute});
  line_.ring();
  EXPECT_TRUE(engine_.isSettled(1));
}

TEST_F(Modem, WorksForAPanelAlsoWhileItAsksManyOthersWhetherTheyAreThere) {
  // Nineteen panels that aren't on the line. Looking for them must leave room for the work of
  // panel 1, which does answer.
  for (int panel = 2; panel <= 20; ++panel) engine_.addPanel(panel, 1, DialStyle::MultiRing);  // without a number
  start(DialStyle::MultiRing, 1);
  engine_.communications.Dial(1);
  EXPECT_TRUE(engine_.isSettled(1));
}

TEST_F(Modem, TellsThatSomebodyCalledWhomItDoesNotKnow) {
  start(DialStyle::MultiRing, 1);
  engine_.communications.setAutoAnswer(true, 1);
  // Looks among the active alarms for the note about an unknown caller. It is first expected to be
  // missing after a call from a known panel, and then to appear when nobody in the call answers.
  const auto isTold = [this] {
    return std::ranges::any_of(engine_.database->rows("ALARMAC", {1}), [](const Row& alarm) {
      return alarm.text("ALARMDETAILS").startsWith("Somebody called the modem of port 1");
    });
  };
  line_.ring();
  ASSERT_TRUE(engine_.isSettled(1));
  line_.loseCarrier();
  ASSERT_TRUE(comesTrue([this] { return !engine_.communications.isModemBusy(); }));
  EXPECT_FALSE(isTold());

  // From here on the line still connects, but no panel on it speaks. The count of 2 includes the
  // connection of the first call.
  panel_.vanish();
  ASSERT_TRUE(comesTrue([this] {
    line_.ring();
    return engine_.shell.said.count("modem: Connection successful") == 2;
  }));
  line_.loseCarrier();
  EXPECT_TRUE(comesTrue(isTold));
}

// Adds a second port with a panel of another place. Both are entered in the constructor, before
// SetUp() starts the engine.
struct TwoModems : Modem {
  TwoModems() {
    other_.add({.address = 2});
    engine_.addSerialPort(2, other_, CommsMode::Modem);
    engine_.addPanel(2, 2, DialStyle::MultiRing, {{"PHONENO", "5555678"}});
  }
  void SetUp() override {
    start(DialStyle::MultiRing, 1);
    // start() is content with the first modem that reports OK; the second message says that both
    // are ready.
    ASSERT_TRUE(comesTrue([this] { return engine_.shell.said.count("modem: MODEM OK") == 2; }));
    engine_.communications.setAutoAnswer(true, 1);
  }

  sim::ModemLine other_{kInAHurry};
};

TEST_F(TwoModems, AnswerBoth) {
  for (sim::ModemLine* line : {&line_, &other_})
    ASSERT_TRUE(comesTrue([&] {
      line->ring();
      return line->isConnected();
    }));
  ASSERT_TRUE(engine_.isSettled(1) && engine_.isSettled(2));
  // Neither call was dialled here, so ending the call ends both. As soon as the operator has a
  // call of his own, only that one is ended, as the next two tests show.
  engine_.communications.HangupModem();
  EXPECT_TRUE(comesTrue([this] { return !line_.isConnected() && !other_.isConnected(); }));
}

TEST_F(TwoModems, DoNotCutOffAPanelThatCallsWhenTheOperatorEndsHisOwnCall) {
  engine_.communications.Dial(1);
  other_.ring();
  ASSERT_TRUE(engine_.isSettled(1) && engine_.isSettled(2));
  engine_.communications.HangupModem();
  EXPECT_TRUE(comesTrue([this] { return !engine_.communications.FindDrova(1)->onLine; }));
  EXPECT_TRUE(engine_.communications.FindDrova(2)->onLine);
}

// A panel that calls back comes in like any other caller, yet its call belongs to the operator who
// dialled it. Hanging up must end that one and spare the call on the other modem.
TEST_F(TwoModems, DoNotCutOffAPanelThatCallsEitherWhenTheOperatorWasCalledBack) {
  engine_.database->update("DROVA", {1, 1}, {{"MODE", int(DialStyle::CallBack)}});
  engine_.communications.start(1);
  // Two modems started twice make four messages.
  ASSERT_TRUE(comesTrue([this] { return engine_.shell.said.count("modem: MODEM OK") == 4; }));
  line_.nextCalls({Call::RingsOnly});
  engine_.communications.Dial(1);
  ASSERT_TRUE(comesTrue([this] { return engine_.shell.said.contains("modem: Waiting for ring..."); }));
  other_.ring();
  ASSERT_TRUE(comesTrue([this] {
    line_.ring();
    return line_.isConnected();
  }));
  ASSERT_TRUE(engine_.isSettled(1) && engine_.isSettled(2));
  engine_.communications.HangupModem();
  EXPECT_TRUE(comesTrue([this] { return !engine_.communications.FindDrova(1)->onLine; }));
  EXPECT_TRUE(engine_.communications.FindDrova(2)->onLine);
}

// The line may hand on its call because that modem is busy, or the two have changed their names at a restart.
TEST_F(Modem, FetchesTheAlarmsOfAPanelThatCallsAnotherModemThanItsOwn) {
  sim::ModemLine own(kInAHurry);
  // Panel 2 exists on both lines: here on the one its record names, and below on the first modem's
  // line, from where it calls.
  own.add({.address = 2});
  engine_.addSerialPort(2, own, CommsMode::Modem);
  engine_.addPanel(2, 2, DialStyle::MultiRing, {{"PHONENO", "5555678"}});
  for (int panel = 3; panel <= 20; ++panel) engine_.addPanel(panel, 1, DialStyle::MultiRing);  // are asked first
  sim::SimulatedPanel& caller = line_.add({.address = 2});
  start(DialStyle::MultiRing, 1);
  ASSERT_TRUE(comesTrue([this] { return engine_.shell.said.count("modem: MODEM OK") == 2; }));
  engine_.communications.setAutoAnswer(true, 1);
  panel_.vanish();
  // The second round checks that a caller is found again after it has already been served once on
  // the wrong port.
  for (int call = 0; call < 2; ++call) {
    caller.report(0, QByteArray::fromHex("0C000100"));
    line_.ring();
    ASSERT_TRUE(comesTrue([&] { return caller.waitingEvents() == 0; })) << call;
    line_.loseCarrier();
    ASSERT_TRUE(comesTrue([this] { return !engine_.communications.isModemBusy(); }));
  }
  // Having answered the panel on port 1 must not move it there: dialled, it is reached through its
  // own modem.
  engine_.communications.Dial(2);
  EXPECT_TRUE(engine_.isSettled(2));
  EXPECT_TRUE(own.isConnected());
}

// Panels 4 and 5 belong to port 2 but are heard on port 1. When panel 2 drops out of those to be
// asked, because it is suddenly logged in, the search must still go from 4 to 5 without a gap.
TEST_F(Modem, PassesOverNoCallerOfAnotherModemWhileThatOneGetsACallToo) {
  sim::ModemLine own;
  engine_.addSerialPort(2, own, CommsMode::Modem);
  for (int panel = 2; panel <= 5; ++panel) engine_.addPanel(panel, 2, DialStyle::MultiRing);
  start(DialStyle::MultiRing, 1);
  engine_.communications.setAutoAnswer(true, 1);
  panel_.vanish();
  QList<int> asked;
  for (const int panel : {4, 5}) {
    sim::SimulatedPanel& caller = line_.add({.address = panel});
    caller.misbehave({.times = -1});
    QObject::connect(&caller, &sim::SimulatedPanel::heard, [&, panel] {
      asked += panel;
      // Set by hand, as if the modem of port 2 had just got a call of its own.
      engine_.communications.engine()->panel(2)->isLoggedIn = true;
    });
  }
  line_.ring();
  ASSERT_TRUE(comesTrue([&] { return asked.size() >= 2; }));
  EXPECT_THAT(asked.first(2), ElementsAre(4, 5));
}

// On a line that is slow or long it comes when the next one has been asked.
TEST_F(Modem, FetchesTheAlarmOfACallerWhoseAnswerToTheLoginIsLate) {
  sim::ModemLine other;
  engine_.addSerialPort(2, other, CommsMode::Modem);
  // Panel 2 gets port 1 and panel 3 gets port 2, so the late answer is tried both with a panel of
  // the ringing modem and with one of the other.
  for (const int panel : {2, 3}) engine_.addPanel(panel, panel - 1, DialStyle::MultiRing, {{"PHONENO", "5555678"}});
  start(DialStyle::MultiRing, 1);
  engine_.communications.setAutoAnswer(true, 1);
  panel_.vanish();
  for (const int panel : {2, 3}) {
    sim::SimulatedPanel& caller = line_.add({.address = panel});
    caller.misbehave({.fault = sim::Fault::Slow, .times = -1, .pauses = 3});
    caller.report(0, QByteArray::fromHex("0C000100"));
    line_.ring();
    ASSERT_TRUE(comesTrue([&] { return caller.waitingEvents() == 0; })) << panel;
    // Otherwise panel 2 would still be there to answer in the second round, which is meant for
    // panel 3.
    caller.vanish();
    line_.loseCarrier();
    ASSERT_TRUE(comesTrue([this] { return !engine_.communications.isModemBusy(); }));
  }
}

// The first that answers shows which place has called.
TEST_F(Modem, FetchesTheAlarmsOfAllPanelsAtThePlaceThatCallsWhateverTheirPort) {
  sim::ModemLine other;
  engine_.addSerialPort(2, other, CommsMode::Modem);
  // The number is that of panel 1, which makes them one place. When panel 1 answers, panel 2 is to
  // be asked in the same call, although its record names port 2.
  engine_.addPanel(2, 2, DialStyle::MultiRing, {{"PHONENO", kPhone}});
  sim::SimulatedPanel& second = line_.add({.address = 2});
  start(DialStyle::MultiRing, 1);
  engine_.communications.setAutoAnswer(true, 1);
  second.report(0, QByteArray::fromHex("0C000100"));
  line_.ring();
  EXPECT_TRUE(comesTrue([&] { return second.waitingEvents() == 0; }));
}

// The setting must outlive the object that took it. A second TCommunications on the same site and
// options is started only after the first has stopped, since both use the same port, and must
// report the same answersCalls, whether on or off.
TEST_F(Modem, AnswersAPanelAlsoAfterARestartOfTheProgram) {
  start(DialStyle::MultiRing, 1);
  for (const bool answers : {true, false}) {
    engine_.communications.setAutoAnswer(answers, 2);
    stop(engine_.communications);
    TCommunications next(engine_.site, engine_.options);
    next.start(1);
    EXPECT_EQ(next.modemState(1)->answersCalls, answers);
    stop(next);
    engine_.communications.start(1);
  }
}

// Takes the hurried timings and replaces the one that the member pointer selects, so that a
// fixture can do this within its constructor's initializer.
Timings inAHurryWith(Timings::Wait Timings::*wait, Timings::Wait time) {
  Timings timings = inAHurry();
  timings.*wait = time;
  return timings;
}

// Gives a fresh connection two seconds to settle, so that the time for ringing can run out in the
// meantime.
struct SettlingModem : Modem {
  SettlingModem() : Modem(inAHurryWith(&Timings::settling, 2s)) {}
};

TEST_F(SettlingModem, KeepsACallThatConnectsJustBeforeItsRingingEnds) {
  // Two calls are allowed, so if the end of the ringing were still acted upon after the
  // connection, a second dial would be counted.
  start(DialStyle::MultiRing, 2, 45);
  engine_.communications.Dial(1);
  ASSERT_TRUE(engine_.isSettled(1));
  EXPECT_EQ(dials(), 1);
}

// Ten minutes for an answer make sure that a test can't pass by waiting until the modem's time is
// up.
struct UnhurriedModem : Modem {
  UnhurriedModem() : Modem(inAHurryWith(&Timings::modemAnswer, 10min)) {}
};

// They may let it answer in numbers, or not at all, until it is told otherwise.
TEST_F(UnhurriedModem, IsUsedWhateverSettingsItHasStored) {
  // V0 makes a modem answer in digits instead of words, and Q1 makes it answer nothing. The engine
  // must undo either before it can rely on an "OK".
  line_.storeSettings("V0");
  start(DialStyle::MultiRing, 1);
  line_.storeSettings("Q1");
  engine_.communications.start(1);
  EXPECT_TRUE(comesTrue([this] { return engine_.shell.said.count("modem: MODEM OK") == 2; }));
}

// Sets the time allowed for a slow line to two seconds, against a command timeout that the test
// makes very short.
struct PatientModem : Modem {
  PatientModem() : Modem(inAHurryWith(&Timings::lineAnswer, 2s)) {}
};

// A login and its answer take a second there.
TEST_F(PatientModem, GivesACallerTimeToAnswerOnASlowLine) {
  sim::ModemLine other;
  engine_.database->update("ALRMSYS", {1}, {{"COMMANDTIMEOUT", 100}});
  engine_.addSerialPort(2, other, CommsMode::Modem);
  engine_.addPanel(2, 2, DialStyle::MultiRing, {{"PHONENO", "5555678"}});
  sim::SimulatedPanel& caller = line_.add({.address = 2});
  line_.setSpeed(300);
  start(DialStyle::MultiRing, 1);
  engine_.communications.setAutoAnswer(true, 1);
  panel_.vanish();
  constexpr quint8 kLogin = 0x01;
  int logins = 0;
  QObject::connect(&caller, &sim::SimulatedPanel::heard,
                   [&](const sim::HostFrame& request) { logins += request.command == kLogin; });
  // Only the answer to the login is delayed. If the engine lost patience, it would send the login
  // again and the count would be 2.
  caller.misbehave({.fault = sim::Fault::Slow, .command = kLogin, .pauses = 60});
  line_.ring();
  EXPECT_TRUE(engine_.isSettled(2));
  EXPECT_EQ(logins, 1);
}

struct QuietModem : Modem {
  QuietModem() : Modem(inAHurryWith(&Timings::modemSilent, 100ms)) {}
};

TEST_F(QuietModem, IsMissedOnceWhenItHasLostItsPowerAndAnswersAgainAfterwards) {
  start(DialStyle::MultiRing, 1);
  engine_.communications.setAutoAnswer(true, 2);
  line_.setPower(false);
  ASSERT_TRUE(comesTrue([&] { return alarms() > 0; }));
  EXPECT_EQ(engine_.shell.lamps[1], PortLamp::Fault);
  const auto errors = [this] { return engine_.shell.said.count("modem: MODEM ERROR - Command Timeout"); };
  // The value of before is taken when the lambda is made. The condition asks for at least four
  // more timeouts, and all of them together may raise no second alarm.
  ASSERT_TRUE(comesTrue([&, before = errors()] { return errors() > before + 3; }));
  EXPECT_EQ(alarms(), 1);

  line_.setPower(true);
  ASSERT_TRUE(comesTrue([this] { return engine_.shell.lamps[1] == PortLamp::Open; }));
  EXPECT_TRUE(comesTrue([this] {
    line_.ring();  // again, where a busy computer took the panel for silent
    return engine_.communications.FindDrova(1)->onLine;
  }));
}

// During a call the modem isn't sent commands that it could leave unanswered, so its silence has
// to be noticed in another way.
TEST_F(QuietModem, IsMissedAlsoWhenItLosesItsPowerDuringACall) {
  start(DialStyle::MultiRing, 1);
  engine_.communications.setAutoAnswer(true, 1);
  ASSERT_TRUE(comesTrue([this] {
    line_.ring();  // again, where a busy computer took the modem for silent
    return engine_.communications.FindDrova(1)->onLine;
  }));
  line_.setPower(false);
  EXPECT_TRUE(comesTrue([this] { return alarms() > 0; }));
}

// Ends an idle call after 500 ms, longer than the 200 ms between the events that the test
// produces.
struct SharedModem : Modem {
  SharedModem() : Modem(inAHurryWith(&Timings::modemIdle, 500ms)) {}
};

// The panels of other places need the line, or the computer that lent it.
TEST_F(SharedModem, EndsACallThatNobodyUsesAnyMoreAlsoWherePeopleComeAndGo) {
  engine_.addPanel(2, 1, DialStyle::MultiRing, {{"PHONENO", "5555678"}});
  start(DialStyle::MultiRing, 1);
  QTimer people;
  // The panel keeps sending events, so the line is never quiet. The call has to end all the same,
  // with auto-answer and without, which means that such events don't count as use.
  QObject::connect(&people, &QTimer::timeout, [this] { panel_.report(0, QByteArray::fromHex("0C000100")); });
  for (const bool answers : {true, false}) {
    engine_.communications.setAutoAnswer(answers, 1);
    engine_.communications.Dial(1);
    ASSERT_TRUE(engine_.isSettled(1));
    people.start(200ms);
    EXPECT_TRUE(comesTrue([this] { return !engine_.communications.isModemBusy(); })) << answers;
    people.stop();
  }
}

struct CalledModem : Modem {
  CalledModem() : Modem(inAHurryWith(&Timings::modemTold, 300ms)) {}
};

// Its panel may wait for this end to hang up.
TEST_F(CalledModem, SoonEndsACallThatHasBroughtItsAlarm) {
  start(DialStyle::CallBack, 1);
  engine_.communications.setAutoAnswer(true, 1);
  panel_.report(0, QByteArray::fromHex("0C000100"));
  line_.ring();
  ASSERT_TRUE(engine_.isSettled(1));
  EXPECT_TRUE(comesTrue([this] { return !engine_.communications.isModemBusy(); }));
  EXPECT_EQ(panel_.waitingEvents(), 0);
  EXPECT_FALSE(engine_.events().contains(kNotResponding));
}

TEST_F(Modem, IsMissedWhenItsPlugIsPulled) {
  start(DialStyle::MultiRing, 1);
  engine_.communications.setAutoAnswer(true, 1);
  line_.unplug();
  EXPECT_TRUE(comesTrue([this] { return alarms() > 0; }));
}

TEST_F(Modem, AnswersPanelsAlsoAfterACallToOneThatCallsBack) {
  start(DialStyle::CallBack, 1);
  engine_.communications.setAutoAnswer(true, 2);
  line_.nextCalls({Call::RingsOnly});
  engine_.communications.Dial(1);
  ASSERT_TRUE(comesTrue([this] { return engine_.shell.said.contains("modem: Waiting for ring..."); }));
  // The first call is the one that the panel was asked for; the second is an ordinary one. It is
  // answered only if the modem has returned to answering after the callback.
  for (int call = 0; call < 2; ++call) {
    ASSERT_TRUE(comesTrue([this] {
      line_.ring();
      return line_.isConnected();
    })) << call;
    ASSERT_TRUE(engine_.isSettled(1));
    engine_.communications.HangupModem();
    ASSERT_TRUE(comesTrue([this] { return !line_.isConnected() && !engine_.communications.isModemBusy(); }));
  }
}

TEST_F(Modem, TheLogDoesNotTakeWhoCallsForThePanelThatWasDialledBefore) {
  start(DialStyle::MultiRing, 1);
  engine_.communications.setAutoAnswer(true, 1);
  engine_.communications.Dial(1);
  ASSERT_TRUE(engine_.isSettled(1));
  engine_.communications.HangupModem();
  ASSERT_TRUE(comesTrue([this] { return !engine_.communications.isModemBusy(); }));
  line_.ring();
  ASSERT_TRUE(engine_.isSettled(1));
  QStringList connections;
  for (const Row& event : engine_.database->rows("ALARM", {1}))
    if (event.text("ALARMDETAILS").endsWith("MODEM Connected OK")) connections += event.text("ALARMDETAILS");
  // Newest first here, as the rows come. The incoming call is logged with its port alone, because
  // nobody knows yet who is calling; the dialled one names panel 1 as well.
  EXPECT_THAT(connections, ElementsAre("Port No 1: MODEM Connected OK", "DrovaNo 1 - Port No 1: MODEM Connected OK"));
}

TEST_F(Modem, StopsDiallingWhenItIsToAnswer) {
  start(DialStyle::MultiRing, 1);
  line_.nextCalls({Call::RingsOnly});
  engine_.communications.Dial(1);
  // Given while the call is still ringing. The missing timeout message shows that dialling was
  // broken off and didn't merely run out.
  engine_.communications.setAutoAnswer(true, 1);
  ASSERT_TRUE(comesTrue([this] {
    line_.ring();
    return line_.isConnected();
  }));
  EXPECT_FALSE(engine_.shell.said.contains("modem: Connection attempt timed out"));
}

// The panel that was dialled doesn't answer, and is to be dialled again.
TEST_F(Modem, DoesNotCutOffWhoCallsBetweenTwoCallsOfOnesOwn) {
  // The dialled call rings 20 times at most while answering waits for 25 rings, so the caller is
  // still ringing when the engine might dial again.
  start(DialStyle::MultiRing, 1, 20);
  engine_.communications.setAutoAnswer(true, 25);  // later than that
  // The first outcome is for the call that is dialled, the second for the one that is answered. So
  // the second failure belongs to the caller, and the count of dials stays at 1.
  line_.nextCalls({Call::RingsOnly, Call::RingsOnly});
  engine_.communications.Dial(1);
  const auto failed = [this] { return engine_.shell.said.count("modem: Connection Failed"); };
  ASSERT_TRUE(comesTrue([&] { return failed() == 1; }));
  ASSERT_TRUE(comesTrue([this] {
    line_.ring();
    return line_.commands().contains("ATA");
  }));
  EXPECT_TRUE(comesTrue([&] { return failed() == 2; }));
  EXPECT_EQ(dials(), 1);
}

// Auto-answer is off and the engine has dialled nobody; the connection simply appears and must be
// used like any other.
TEST_F(Modem, TakesACallThatTheModemHasAnsweredByItself) {
  start(DialStyle::MultiRing, 1);
  line_.answer();
  EXPECT_TRUE(engine_.isSettled(1));
}

// Limits the wait for a connection to 300 ms, since the modem itself won't report that this caller
// has gone.
struct HurriedModem : Modem {
  HurriedModem() : Modem(inAHurryWith(&Timings::modemConnect, 300ms)) {}
};

// Somebody has the wrong number, and the modem says nothing when he hangs up.
TEST_F(HurriedModem, AnswersAPanelAfterACallerWithoutModem) {
  start(DialStyle::MultiRing, 1);
  engine_.communications.setAutoAnswer(true, 1);
  line_.nextCalls({Call::RingsOnly});
  line_.ring();
  ASSERT_TRUE(comesTrue([this] { return engine_.shell.said.contains("modem: MODEM Answer Timeout"); }));
  ASSERT_TRUE(comesTrue([this] {
    line_.ring();
    return line_.isConnected();
  }));
  ASSERT_TRUE(engine_.isSettled(1));
  EXPECT_EQ(dials(), 0);
  // The caller without a modem leaves no trace in the modem's log; only the panel's call is there.
  EXPECT_THAT(modemEvents(), ElementsAre("MODEM Connected OK"));
}

TEST_F(Modem, GivesUpOnABusyLine) {
  start(DialStyle::MultiRing, 1);
  line_.nextCalls({Call::Busy});
  engine_.communications.Dial(1);
  ASSERT_TRUE(comesTrue([this] { return modemEvents().contains("MODEM BUSY"); }));
  EXPECT_FALSE(engine_.communications.isModemBusy());
  EXPECT_THAT(engine_.shell.said, Contains(QString("modem: Dialled number is busy")));
}

TEST_F(Modem, TellsHowACallGoes) {
  start(DialStyle::MultiRing, 1);
  // One outcome for each round of the loop. The texts are searched for as parts of messages,
  // because the second one goes on after its colon.
  line_.nextCalls({Call::NoDialTone, Call::RingsOnly});
  for (const char* text : {"modem: No dialtone", "modem: Waiting To Connect: "}) {
    engine_.communications.Dial(1);
    ASSERT_TRUE(comesTrue([&] { return !engine_.shell.said.filter(text).isEmpty(); })) << text;
  }
}

// The number is wrong, and "MODEM Hangup" alone wouldn't say so.
TEST_F(Modem, GoesOnShowingThatSomebodySpeaks) {
  start(DialStyle::MultiRing, 1);
  line_.nextCalls({Call::Voice});
  engine_.communications.Dial(1);
  const auto state = [this] { return *engine_.communications.modemState(1); };
  // Both must hold: the hang-up has been announced and the modem can dial again. Only then is it
  // certain that the status text has survived the end of the call.
  ASSERT_TRUE(comesTrue([&] { return engine_.shell.said.contains("modem: MODEM Hangup") && state().canDial; }));
  EXPECT_EQ(state().ModemStatusText, "Got voice line");
}

// To put its port right the system must be made inactive, which waits for a modem that is busy.
TEST(DeadModem, KeepsNobodyWaitingForGood) {
  // Nothing on this line ever answers, so the port can't get beyond waiting for its modem. Once
  // that has timed out, it must not count as busy.
  RunningEngine engine;
  sim::SerialLine line;
  engine.addSerialPort(1, line, CommsMode::Modem);
  engine.communications.start(1);
  ASSERT_TRUE(comesTrue([&] { return engine.communications.modemState(1)->readiness == ModemState::TimedOut; }));
  EXPECT_FALSE(engine.communications.isModemBusy());
}

// A modem in a call takes whatever follows for data.
TEST(SlowModem, HangsUpACallThatComesThroughInTheLastMoment) {
  Timings timings = inAHurry();
  // Leaves a second after the hang-up in which a late CONNECT can still arrive.
  timings.afterHangUp = 1s;
  RunningEngine engine(timings);
  // Says OK to whatever ends in a carriage return and connects only when the test writes CONNECT
  // itself. The escape "+++" has no carriage return, so it is recorded without an answer.
  struct : sim::SerialLine {
    using SerialLine::write;
    void arrived(const QByteArray& bytes) override {
      typed += bytes;
      if (bytes.endsWith('\r')) write("OK\r\n");
    }
    QByteArray typed;
  } modem;
  engine.addSerialPort(1, modem, CommsMode::Modem);
  engine.addPanel(1, 1, DialStyle::MultiRing);
  engine.communications.start(1);
  ASSERT_TRUE(comesTrue([&] { return engine.shell.said.contains("modem: MODEM OK"); }));
  engine.communications.Dial(1);
  engine.communications.HangupModem();
  // The hang-up has already been ordered. As the modem is now passing on data, the engine must
  // first bring it back to commands with "+++".
  modem.write("CONNECT\r\n");
  EXPECT_TRUE(comesTrue([&] { return modem.typed.contains("+++"); }));
}

TEST_F(Modem, HangsUpAlsoWhileASilentPanelHasLongToAnswer) {
  engine_.database->update("ALRMSYS", {1}, {{"DIRECTPOLLTIMEOUT", 9999}, {"COMMANDTIMEOUT", 9999}});
  start(DialStyle::MultiRing, 1);
  engine_.communications.Dial(1);
  ASSERT_TRUE(engine_.isSettled(1));
  panel_.vanish();
  const TDrova& known = *engine_.communications.engine()->panel(1);
  ASSERT_TRUE(comesTrue([&] { return known.unanswered > 0 || known.isSlow(); }));  // slow on a busy computer
  // The hang-up is to come while the port waits for an answer that may take 9999 to time out,
  // which is the case that could block it.
  ASSERT_TRUE(comesTrue([this] { return engine_.communications.engine()->FindPort(1)->isWaiting(); }));
  engine_.communications.HangupModem();
  EXPECT_EQ(engine_.communications.modemState(1)->ModemStatusText, "MODEM Hangup");
  EXPECT_TRUE(comesTrue([this] { return !line_.isConnected(); }));
}

TEST_F(Modem, HangsUpWhileAFirmwareTransferGetsNoAnswer) {
  start(DialStyle::MultiRing, 1);
  engine_.communications.Dial(1);
  ASSERT_TRUE(engine_.isSettled(1));
  panel_.misbehave({.fault = sim::Fault::Deaf, .times = -1, .command = 0x51});
  bool isAsked = false;
  QObject::connect(&panel_, &sim::SimulatedPanel::heard,
                   [&](const sim::HostFrame& request) { isAsked |= request.command == 0x51; });
  // Held until the test ends, so the line is still lent out when the hang-up is ordered.
  const auto line = engine_.communications.borrowLine(1);
  line->send(QByteArray::fromHex("510D"));
  // Without this wait the hang-up might come before the request was sent, and the test would miss
  // the state it is about.
  ASSERT_TRUE(comesTrue([&] { return isAsked; }));
  engine_.communications.HangupModem();
  EXPECT_TRUE(comesTrue([this] { return !line_.isConnected(); }));
}

// The next system starts only when this one has stopped.
TEST_F(Modem, EndsACallAlsoWhenAnotherProgramMayTalkToThePanels) {
  start(DialStyle::MultiRing, 1);
  // Stopping and losing the right to drive the panels happen in both orders. The first line of
  // each round gives the right back, as the round before took it away.
  for (const bool isStopping : {false, true}) {
    engine_.site.session.mayDrive = [] { return true; };
    engine_.communications.start(1);
    ASSERT_TRUE(comesTrue(
        [this] { return engine_.communications.modemState(1).value_or(ModemState()).readiness == ModemState::Ready; }));
    engine_.communications.Dial(1);
    ASSERT_TRUE(comesTrue([this] { return engine_.communications.FindDrova(1)->onLine; }));
    bool isStopped = false;
    const auto stop = [&] { engine_.communications.stop([&] { isStopped = true; }); };
    if (isStopping) stop();
    engine_.site.session.mayDrive = [] { return false; };
    if (!isStopping) stop();
    ASSERT_TRUE(comesTrue([&] { return isStopped; })) << isStopping;
    line_.loseCarrier();  // as a modem does whose port is closed
  }
}

// Losing the carrier must put the panel off line and also leave the modem free to dial it again.
TEST_F(Modem, NoticesTheLostCarrier) {
  start(DialStyle::MultiRing, 1);
  engine_.communications.Dial(1);
  ASSERT_TRUE(engine_.isSettled(1));
  line_.loseCarrier();
  ASSERT_TRUE(comesTrue([this] { return !engine_.communications.FindDrova(1)->onLine; }));
  engine_.communications.Dial(1);
  EXPECT_TRUE(engine_.isSettled(1));
}

TEST_F(Modem, TellsThatADoorOpensWithTheNextCall) {
  start(DialStyle::MultiRing, 1);
  for (const bool wasSent : {false, true}) {
    engine_.communications.Dial(1);
    ASSERT_TRUE(engine_.isSettled(1));
    // In the first round the panel answers nothing and goes off line, so the order can't be sent.
    // In the second it ignores command 0x04 alone, so the order goes out and stays unconfirmed.
    panel_.misbehave({.times = -1, .command = wasSent ? std::optional<quint8>(0x04) : std::nullopt});
    ASSERT_TRUE(wasSent || comesTrue([this] { return !engine_.communications.FindDrova(1)->onLine; }));
    engine_.site.queue.AddCommand(
        {.request = RequestType::Unlock, .record = RecordType::Door, .panel = 1, .first = 17});
    const auto isSent = [this] { return engine_.database->rows("CMDQUE", {1}).front().integer("TRANSCOUNT") > 0; };
    ASSERT_TRUE(!wasSent || comesTrue(isSent));
    line_.loseCarrier();
    EXPECT_TRUE(comesTrue([this] { return !engine_.shell.said.filter("still wait for it: 1.").isEmpty(); })) << wasSent;
    panel_.behave();
    // The message of the first round would otherwise satisfy the wait of the second at once.
    engine_.shell.said.clear();
    engine_.site.queue.removeAll(1);
  }
}

// But a record that ends every call is given up.
TEST_F(Modem, ADownloadOutlastsCallsThatBreakOff) {
  constexpr quint8 kArea = 0x31;
  constexpr int kBrokenCalls = 5;
  start(DialStyle::MultiRing, 1);
  for (const int area : {1, 2, 3}) {
    engine_.database->insert("AREA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", area}});
    engine_.site.queue.AddCommand(
        {.request = RequestType::Download, .record = RecordType::Area, .panel = 1, .first = area, .last = area});
  }
  // Breaks off the call at every record of area 2, and at the first five sends of the other areas
  // taken together. From the sixth on these get through. The count lives in the lambda, which is
  // why it is mutable.
  QObject::connect(&panel_, &sim::SimulatedPanel::heard, [&, sends = 0](const sim::HostFrame& request) mutable {
    const bool isSecond = request.data.startsWith(2);
    if (request.command != kArea || (!isSecond && ++sends > kBrokenCalls)) return;
    panel_.misbehave({});
    // Put off until the event loop runs again, so the carrier isn't lost in the middle of the
    // panel's own signal.
    QTimer::singleShot(0, &line_, [this] { line_.loseCarrier(); });
  });
  // Allows at most 4 * 5 + 1 = 21 calls, so the test ends even if the queue never becomes empty.
  for (int call = 0; call <= 4 * kBrokenCalls && engine_.site.queue.count(1) > 0; ++call) {
    engine_.communications.Dial(1);
    ASSERT_TRUE(
        comesTrue([this] { return !engine_.communications.isModemBusy() || engine_.site.queue.count(1) == 0; }));
  }
  EXPECT_TRUE(panel_.records().find(kArea, 1));
  EXPECT_TRUE(panel_.records().find(kArea, 3));
  // Only area 2 of panel 1 is given up, written as 1:2-2. Areas 1 and 3 must arrive in spite of
  // the broken calls.
  EXPECT_THAT(engine_.failed(), ElementsAre("failed: DownLoad Areas  :- Max Retries all failed : 1:2-2"));
}

}  // namespace
