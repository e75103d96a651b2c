/*
 * Lets the engine talk over a simulated serial line and checks that alarms, commands and firmware
 * transfers don't hold each other up while panels are silent, slow or send damaged answers. A test
 * with an engine enters a port and panels in the database, starts the communications and waits for
 * a condition, often that a panel is settled. Then it gives a simulated panel a fault, reports
 * events or queues commands. The outcome is read from the simulator's counts of events, the stored
 * alarms, the command queue and the lines told to the shell. Two tests drive a serial port without
 * an engine.
 */
#include <gmock/gmock.h>

#include <QTest>
#include <QThread>

#include "RunningEngine.h"
#include "base/ByteWriter.h"
#include "base/PanelTime.h"

namespace {

using sim::Fault;
using testing::ElementsAre;

// A busy computer delays answers too, and none of them shall count as slow.
Timings patient() {
  // An answer may take 1 s here instead of the 50 ms of inAHurry(), and 2 s from a panel that is
  // known as slow.
  Timings timings = inAHurry();
  timings.lineAnswer = 1s;
  timings.slowPanel = 2s;
  return timings;
}

// The panels 1 to this one share the line, and are in contact.
void share(sim::SerialLine& line, RunningEngine& engine, int panels) {
  // Port and panels have to be in the database, and the panels on the line, before the start, so
  // that none of them begins as a silent one.
  engine.addSerialPort(1, line);
  for (int panel = 1; panel <= panels; ++panel) {
    line.add({.address = panel});
    engine.addPanel(panel, 1, DialStyle::Direct);
  }
  engine.communications.start(1);
  // A failed assertion leaves just this function, not the test. Callers therefore wrap the call in
  // ASSERT_NO_FATAL_FAILURE.
  for (int panel = 1; panel <= panels; ++panel) ASSERT_TRUE(engine.isSettled(panel));
}

// The database knows two panels on one port, but the line has just the one with address 2. Panel 1
// is silent until a test adds it to the line, and what a test does with panel 1 before that gets
// no answer.
class Serial : public testing::Test {
 protected:
  // The body runs after the members below are made, so the line has its path and panel 2 is
  // connected to it before the engine starts.
  explicit Serial(const Timings& timings = inAHurry()) : engine_(timings) {
    engine_.addSerialPort(1, line_);
    engine_.addPanel(1, 1, DialStyle::Direct);
    engine_.addPanel(2, 1, DialStyle::Direct);
    engine_.communications.start(1);
  }

  // Made before the line and destroyed after it, so the engine is stopped when the line is already
  // gone.
  RunningEngine engine_;
  sim::SerialLine line_;
  sim::SimulatedPanel& panel_ = line_.add({.address = 2});
};

// For tests that tell a slow panel from a silent one, where the short times of the plain fixture
// would blur the two.
struct PatientSerial : Serial {
  PatientSerial() : Serial(patient()) {}
};

// Panel 1 isn't on the line, so the command to it has to run through its retries while panel 2 has
// twenty events to deliver.
TEST_F(Serial, ASilentPanelDoesNotHoldUpTheOthers) {
  ASSERT_TRUE(engine_.isSettled(2));
  engine_.site.queue.AddCommand(
      {.request = RequestType::Arm, .record = RecordType::Area, .panel = 1, .first = 1, .last = 1});
  for (int i = 0; i < 20; ++i) panel_.report(0, QByteArray::fromHex("0C000100"));
  ASSERT_TRUE(comesTrue([&] { return panel_.confirmedEvents() == 20; }));
  // The reports have the same content, and still twenty of them have to be stored: being alike
  // doesn't make them repetitions.
  EXPECT_EQ(engine_.events().count(0), 20);
  ASSERT_TRUE(comesTrue([&] { return !engine_.failed().isEmpty(); }));
  // Exactly one line is expected: the retries together make one failure, not one each.
  EXPECT_THAT(engine_.failed(), ElementsAre("failed: Arm Areas  :- Max Retries all failed : 1:1-1"));
}

// One that was slow long ago has no more time for its answer than others.
TEST_F(PatientSerial, AlarmsComeWhileAnotherPanelIsGivenTimeToAnswer) {
  engine_.database->update("ALRMSYS", {1}, {{"DIRECTPOLLTIMEOUT", 10'000}});
  sim::SimulatedPanel& other = line_.add({.address = 1});
  ASSERT_TRUE(engine_.isSettled(1) && engine_.isSettled(2));
  const TDrova& known = *engine_.communications.engine()->panel(1);
  // With a pause of 20 ms, as ACommandThatTakesLongIsCarriedOut reckons, 60 pauses make 1.2 s.
  // That is more than the 1 s for an answer and less than the 2 s for a slow panel, so the panel
  // becomes known as slow without being lost.
  other.misbehave({.fault = Fault::Slow, .pauses = 60});
  ASSERT_TRUE(comesTrue([&] { return known.isSlow(); }));
  // The panel has to have been slow and then have recovered, or the test would say nothing about
  // the time it is given afterwards.
  ASSERT_TRUE(comesTrue([&] { return !known.isSlow() && known.unanswered == 0; }));
  int polls = 0;
  QObject::connect(&other, &sim::SimulatedPanel::heard, [&] { ++polls; });
  ASSERT_TRUE(comesTrue([&] { return polls >= 2; }));  // the first may still have had the time of a slow panel
  other.misbehave({.fault = Fault::Deaf, .times = -1});
  // The count is copied when the condition is made, after the panel went deaf. One more request
  // heard means that the engine now waits for an answer that won't come, and the alarms below are
  // reported into that wait.
  ASSERT_TRUE(comesTrue([&, answered = polls] { return polls > answered; }));
  for (int i = 0; i < 5; ++i) panel_.report(0, QByteArray::fromHex("0C000100"));
  EXPECT_TRUE(comesTrue([&] { return panel_.waitingEvents() == 0; }));
}

// The transfer to panel 2 has the line while panel 1 is lost, found again and has alarms to tell.
TEST_F(Serial, AlarmsComeWhileFirmwareIsSentToAnotherPanel) {
  sim::SimulatedPanel& other = line_.add({.address = 1});
  ASSERT_TRUE(engine_.isSettled(1) && engine_.isSettled(2));
  const auto transfer = engine_.communications.borrowLine(2);
  EXPECT_TRUE(engine_.communications.SaveState().front().portIsLent);
  int answers = 0;
  const auto ask = [&] { transfer->send(QByteArray::fromHex("510D")); };
  // Each answer leads to the next request, so the transfer has something to send from beginning to
  // end and leaves no gap by itself.
  transfer->answered = [&](quint8, quint8, const QByteArray&, bool) {
    ++answers;
    ask();
  };
  ask();
  other.vanish();
  // Being lost has to be noticed during the transfer. That shows that panel 1 is still polled, and
  // its return then needs a new login between the requests of the transfer.
  ASSERT_TRUE(comesTrue([&] { return !engine_.communications.FindDrova(1)->onLine; }));
  other.comeBack();
  for (int i = 0; i < 5; ++i) other.report(0, QByteArray::fromHex("0C000100"));
  EXPECT_TRUE(comesTrue([&] { return other.waitingEvents() == 0; }));
  // The count is taken after the alarms have come, so more than five further answers prove that
  // the transfer went on and wasn't given up for them.
  EXPECT_TRUE(comesTrue([&, before = answers] { return answers > before + 5; }));
}

// It starts anew with what it got, or has lost its power.
TEST_F(Serial, AlarmsComeWhileThePanelThatGetsFirmwareIsSilent) {
  sim::SimulatedPanel& other = line_.add({.address = 1});
  ASSERT_TRUE(engine_.isSettled(1) && engine_.isSettled(2));
  engine_.database->update("ALRMSYS", {1}, {{"COMMANDTIMEOUT", 10'000}, {"DIRECTPOLLTIMEOUT", 10'000}});
  // 10,000 seconds of the settings last 200 s here. A value above 100 s shows that the engine has
  // taken over the new setting, which must be so before the panel falls silent.
  ASSERT_TRUE(comesTrue([&] { return engine_.communications.engine()->settings.commandTimeOut > 100s; }));
  const auto transfer = engine_.communications.borrowLine(2);
  panel_.vanish();
  // Used twice, for a login without an answer and for data without one. It returns true when panel
  // 1 has got rid of its five events, which mustn't take the 200 s that a command may have.
  const auto alarmsCome = [&] {
    for (int i = 0; i < 5; ++i) other.report(0, QByteArray::fromHex("0C000100"));
    return comesTrue([&] { return other.waitingEvents() == 0; });
  };
  transfer->logIn();
  EXPECT_TRUE(alarmsCome());
  transfer->send(QByteArray::fromHex("510D"));
  // Sending again must leave room for the other panel too, not begin a wait that shuts it out.
  transfer->sendAgain();
  EXPECT_TRUE(alarmsCome());
}

// The command to panel 1 is ignored in the first round and refused for lack of data in the second.
// Neither may delay the alarm of panel 2.
TEST_F(PatientSerial, AlarmsComeSoonAfterACommandWithoutAnswerOrData) {
  engine_.database->update("ALRMSYS", {1}, {{"DIRECTPOLLTIMEOUT", 10'000}});
  sim::SimulatedPanel& other = line_.add({.address = 1});
  ASSERT_TRUE(engine_.isSettled(1) && engine_.isSettled(2));
  constexpr quint8 kArm = 0x02, kNoData = 5;
  bool isAsked = false;
  QObject::connect(&other, &sim::SimulatedPanel::heard,
                   [&](const sim::HostFrame& request) { isAsked |= request.command == kArm; });
  for (const Fault fault : {Fault::Deaf, Fault::Refusal}) {
    // The fault is bound to the arm command, so panel 1 goes on answering polls and stays in
    // contact.
    other.misbehave({.fault = fault, .command = kArm, .code = kNoData});
    engine_.site.queue.AddCommand(
        {.request = RequestType::Arm, .record = RecordType::Area, .panel = 1, .first = 1, .last = 1});
    // It may still be true from the round before, and then the alarm would be reported before this
    // round's command is heard.
    isAsked = false;
    ASSERT_TRUE(comesTrue([&] { return isAsked; }));
    panel_.report(0, QByteArray::fromHex("0C000100"));
    EXPECT_TRUE(comesTrue([&] { return panel_.waitingEvents() == 0; })) << int(fault);
  }
}

// While its answer is waited for, the others have no turns.
TEST_F(Serial, ASlowPanelBringsItsAlarmsToo) {
  sim::SimulatedPanel& slow = line_.add({.address = 1});
  ASSERT_TRUE(engine_.isSettled(1) && engine_.isSettled(2));
  slow.misbehave({.fault = Fault::Slow, .times = -1});
  for (int i = 1; i <= 5; ++i)  // of several inputs: after a lost answer the same alarm passes for a repetition
    for (sim::SimulatedPanel* panel : {&slow, &panel_}) panel->report(0, QByteArray::fromHex("0C00") + char(i) + '\0');
  // Counts can't be negative, so the sum is zero only when both panels have delivered everything.
  ASSERT_TRUE(comesTrue([&] { return slow.waitingEvents() + panel_.waitingEvents() == 0; }));
  // Five inputs on each of two panels make ten alarms: none lost and none stored twice, though one
  // panel is late with its answers.
  EXPECT_EQ(engine_.events().count(0), 10);
}

// On a line an event is the answer to whatever was sent.
TEST_F(Serial, AnEventInTheMiddleOfACommand) {
  ASSERT_TRUE(engine_.isSettled(2));
  // Up to six sends of the arm command are answered with an event. These must not use up its
  // retries, so the list of failed commands has to stay empty below.
  panel_.misbehave({.fault = Fault::EventInstead, .times = 6, .command = 0x02});
  for (int i = 0; i < 6; ++i) panel_.report(0, QByteArray::fromHex("0C000100"));
  engine_.site.queue.AddCommand(
      {.request = RequestType::Arm, .record = RecordType::Area, .panel = 2, .first = 1, .last = 1});
  ASSERT_TRUE(comesTrue([&] { return panel_.waitingEvents() == 0 && engine_.site.queue.count(1) == 0; }));
  EXPECT_EQ(engine_.events().count(0), 6);
  EXPECT_THAT(engine_.failed(), ElementsAre());
}

// The alarm may be the last of them. And an input that never rests is isolated by a command.
TEST_F(Serial, ManyEventsComeInOneGoAndLeaveTimeForCommands) {
  sim::SimulatedPanel& other = line_.add({.address = 1});
  ASSERT_TRUE(engine_.isSettled(1) && engine_.isSettled(2));
  engine_.database->update("ALRMSYS", {1}, {{"POLLRATE", 500}});
  int pollsOfOther = 0;
  QObject::connect(&other, &sim::SimulatedPanel::heard, [&] { ++pollsOfOther; });
  // The inputs differ, so no event can pass for a repetition of another. A char holds values up to
  // 100 even where it is signed.
  for (char input = 1; input <= 100; ++input) panel_.report(0, QByteArray(1, input));
  ASSERT_TRUE(comesTrue([&] { return panel_.waitingEvents() == 0; }));
  EXPECT_EQ(engine_.events().count(0), 100);
  // With one turn of the other panel for each event it would hear about 100 requests. Fewer than
  // 60 show that several events are fetched in one go, and more than 0 that the other panel isn't
  // left out.
  EXPECT_THAT(pollsOfOther, testing::AllOf(testing::Gt(0), testing::Lt(60)));

  // From here each request brings a new event, so the panel has always something to tell. Waiting
  // for its events to end would be in vain, and the test waits for the command alone.
  QObject::connect(&panel_, &sim::SimulatedPanel::heard, [&] { panel_.report(0, QByteArray::fromHex("0C000100")); });
  engine_.site.queue.AddCommand(
      {.request = RequestType::Isolate, .record = RecordType::Input, .panel = 2, .first = 12, .last = 12});
  EXPECT_TRUE(comesTrue([&] { return engine_.site.queue.count(1) == 0; }));
}

// Runs the same upload twice: first to compare the turns of both panels, then with a hundred
// events waiting in the panel that is read.
TEST_F(Serial, AnUploadFromOnePanelHoldsUpNeitherTheOthersNorItsEvents) {
  sim::SimulatedPanel& other = line_.add({.address = 1});
  ASSERT_TRUE(engine_.isSettled(1) && engine_.isSettled(2));
  std::map<const sim::SimulatedPanel*, int> polls;
  for (const sim::SimulatedPanel* panel : {&panel_, &other})
    QObject::connect(panel, &sim::SimulatedPanel::heard, [&polls, panel](const sim::HostFrame& request) {
      // Adds one for a poll and nothing for other requests, so the commands of the upload don't
      // count as turns.
      polls[panel] += request.kind == sim::HostFrame::Poll;
    });
  // Starts from fresh counts and queues 25 commands for one input each. It is finished when the
  // queue is empty.
  const auto upload = [&] {
    polls.clear();
    for (int input = 1; input <= 25; ++input)
      engine_.site.queue.AddCommand(
          {.request = RequestType::Status, .record = RecordType::Input, .panel = 2, .first = input, .last = input});
    return comesTrue([&] { return engine_.site.queue.count(1) == 0; });
  };
  ASSERT_TRUE(upload());
  // The panel with the upload may have at most five polls more than the other. If it got 30, for
  // example, the other needs at least 25.
  EXPECT_GE(polls[&other] + 5, polls[&panel_]);
  for (char input = 1; input <= 100; ++input) panel_.report(0, QByteArray(1, input));
  ASSERT_TRUE(upload());
  // The hundred events needn't all be through when the upload ends, but at least 20 must have been
  // confirmed alongside the commands.
  EXPECT_GE(panel_.confirmedEvents(), 20);
}

// As while another program writes to the database.
TEST_F(PatientSerial, ACommandThatCannotBeCountedIsTriedAgainAlsoWhileEventsCome) {
  line_.add({.address = 1});
  ASSERT_TRUE(engine_.isSettled(1) && engine_.isSettled(2));
  engine_.database->update("ALRMSYS", {1}, {{"POLLRATE", 100}});
  // Slow answers and a new event at each request keep the panel busy, so that the command has to
  // find its turn among them.
  panel_.misbehave({.fault = Fault::Slow, .times = -1});
  QObject::connect(&panel_, &sim::SimulatedPanel::heard, [&] { panel_.report(0, QByteArray::fromHex("0C000100")); });
  QSqlQuery query(engine_.database->connection());
  // The trigger makes updates of the command queue fail but lets rows be added and deleted, so the
  // command can be queued while the engine can't write its count.
  ASSERT_TRUE(query.exec(R"(CREATE TRIGGER FULL BEFORE UPDATE ON "CMDQUE" BEGIN SELECT RAISE(ABORT, 'full'); END)"));
  engine_.site.queue.AddCommand(
      {.request = RequestType::Isolate, .record = RecordType::Input, .panel = 2, .first = 12, .last = 12});
  // More than eight confirmed events show that alarms are still taken while the count can't be
  // written.
  ASSERT_TRUE(comesTrue([&] { return panel_.confirmedEvents() > 8; }));
  // From here updates succeed again, and the command has to leave the queue without being ordered
  // anew.
  ASSERT_TRUE(query.exec("DROP TRIGGER FULL"));
  EXPECT_TRUE(comesTrue([&] { return engine_.site.queue.count(1) == 0; }));
}

// It comes again then; another one that looks the same is to be stored, too.
TEST_F(Serial, AnEventWhoseConfirmationGetsLostIsStoredOnce) {
  ASSERT_TRUE(engine_.isSettled(2));
  // Once an alarm is stored, the first request that acknowledges is lost. std::exchange returns
  // the old value and sets the flag, so this happens a single time.
  QObject::connect(&panel_, &sim::SimulatedPanel::heard, [&, isLost = false](const sim::HostFrame& request) mutable {
    const bool confirms = request.acknowledges && engine_.events().contains(0);
    if (confirms && !std::exchange(isLost, true)) panel_.misbehave({.fault = Fault::Deaf});
  });
  for (int i = 0; i < 2; ++i) panel_.report(0, QByteArray::fromHex("0C000100"));
  ASSERT_TRUE(comesTrue([&] { return panel_.waitingEvents() == 0; }));
  // Two reports and one repetition must give two rows. Three would mean that the repetition was
  // stored, one that the second report was taken for it.
  EXPECT_EQ(engine_.events().count(0), 2);
}

// Its clock stands still, so that the next alarm looks like the last one.
TEST_F(Serial, AnAlarmAfterALostAnswerIsNoRepetition) {
  ASSERT_TRUE(engine_.isSettled(2));
  int polls = 0;
  // The count stays 0 until the first confirmation after an alarm is stored. That one takes it to
  // 2 and silences the answer; later requests add one, or two if they acknowledge. The panel has
  // heard the confirmation here, unlike in the test before.
  QObject::connect(&panel_, &sim::SimulatedPanel::heard, [&](const sim::HostFrame& request) {
    const bool confirms = request.acknowledges && engine_.events().contains(0);
    if (confirms && polls++ == 0) panel_.misbehave({.fault = Fault::Mute});
    if (polls > 0) ++polls;
  });
  const quint32 stamp = EncodePanelTime1990(QDateTime::currentDateTime());
  // Built by hand with one time stamp for both reports, so that they are equal to the last byte.
  const QByteArray alarm = ByteWriter().number(stamp, 4).bytes(QByteArray::fromHex("000C000100000000")).data();
  panel_.report(alarm);
  // The second report waits until requests have gone on for a while after the lost answer, so it
  // can't be a repetition of the first.
  ASSERT_TRUE(comesTrue([&] { return polls > 5; }));
  panel_.report(alarm);
  ASSERT_TRUE(comesTrue([&] { return panel_.waitingEvents() == 0; }));
  EXPECT_EQ(engine_.events().count(0), 2);
}

// Each of five faults spoils answers twice while one event waits. Whatever arrives in the
// meantime, the event has to be stored once, which makes five in all.
TEST_F(Serial, ADamagedAnswerOrAnEchoIsNone) {
  ASSERT_TRUE(engine_.isSettled(2));
  for (const Fault fault : {Fault::BadCheckSum, Fault::Echo, Fault::Noise, Fault::InPieces, Fault::Mute}) {
    panel_.misbehave({.fault = fault, .times = 2});
    panel_.report(0, QByteArray::fromHex("0C000100"));
    ASSERT_TRUE(comesTrue([&] { return panel_.waitingEvents() == 0; })) << int(fault);
  }
  EXPECT_EQ(engine_.events().count(0), 5);
}

// The program has stood still until the time for it was up.
TEST_F(Serial, ADamagedAnswerThatIsReadTooLateDoesNotStopTheLine) {
  ASSERT_TRUE(engine_.isSettled(2));
  // The first five requests get a damaged answer, and the thread then sleeps for 500 ms, ten times
  // the 50 ms for an answer. By the time it is read the wait is already over. From the sixth
  // request on the panel behaves.
  QObject::connect(&panel_, &sim::SimulatedPanel::heard, [&, heard = 0]() mutable {
    if (++heard > 5) return;
    panel_.misbehave({.fault = Fault::BadCheckSum});
    QThread::msleep(500);
  });
  panel_.report(0, QByteArray::fromHex("0C000100"));
  EXPECT_TRUE(comesTrue([&] { return panel_.waitingEvents() == 0; }));
}

// Follows a line from the loss of its device through the failed attempts to open it to its return
// under another path.
TEST_F(Serial, AnUnpluggedLineComesBack) {
  ASSERT_TRUE(engine_.isSettled(2));
  for (const int door : {17, 18})
    engine_.site.queue.AddCommand(
        {.request = RequestType::Unlock, .record = RecordType::Door, .panel = 2, .first = door, .last = door});
  line_.unplug();
  ASSERT_TRUE(comesTrue([&] { return !engine_.communications.FindDrova(2)->onLine; }));
  // The two unlock commands are told as a count in one message, not one message each.
  EXPECT_EQ(engine_.shell.said.filter("still wait for it: 2.").size(), 1);
  // The commands would otherwise be left for the panel's return, and isSettled() below needs an
  // empty queue.
  engine_.site.queue.removeAll(1);
  const QString told =
      "log: The following Comm Port(s) could not be initialised:\ncom1\n\nAnother device (e.g. mouse) may be using the "
      "port.";
  ASSERT_TRUE(comesTrue([&] { return engine_.shell.said.contains(told); }));
  sim::SerialLine other;
  other.add({.address = 2});
  // The engine asks for the device of a COM number through a function that reads this map, so a
  // changed entry is enough to lead it to the new line.
  engine_.devices[1] = other.path();
  engine_.communications.engine()->FindPort(1)->plugIn(1);
  EXPECT_TRUE(engine_.isSettled(2));
  QMap<int, QList<int>> kinds;  // of each panel
  for (const Row& event : engine_.database->rows("ALARM", {1}))
    kinds[event.integer("DROVANTEERNO")].prepend(event.integer("DATA2"));
  // In contact, lost and in contact again, in the order of arrival: the rows come newest first and
  // are prepended.
  EXPECT_THAT(kinds[2], ElementsAre(201, 200, 201));
  EXPECT_THAT(kinds[1], ElementsAre(200)) << "it never answered";
  // Joined into one string, so that the match also demands a further status after the message
  // about the attempt.
  EXPECT_THAT(engine_.shell.said.filter("status: ").join('|').toStdString(),
              testing::HasSubstr("status: Morva is attempting to establish USB connection.|status: "));
}

// The port row has no COM number, so opening has to fail with a message until the arrival of an
// adapter supplies one.
TEST(SerialPort, WithoutANumberOpensNothing) {
  RunningEngine engine;
  sim::SerialLine line;
  line.add();
  engine.addSerialPort(1, line, CommsMode::Usb);
  engine.database->update("PORTS", {1, 1}, {{"COMMSPORT", QVariant()}});
  engine.addPanel(1, 1, DialStyle::Usb);
  engine.communications.start(1);
  ASSERT_TRUE(comesTrue([&] { return !engine.shell.said.filter("unable to open the required").isEmpty(); }));
  // Brings COM number 1, whose device addSerialPort() has already entered in the map.
  engine.communications.usbArrived(1);
  EXPECT_TRUE(engine.isSettled(1));
}

TEST(SerialPort, BringsAlarmsAlsoWhenTheLineDoublesThem) {
  struct : sim::SerialLine {
    // What the panels send arrives twice in a row. The qualified call reaches the base class; a
    // plain one would call this function again without end.
    void write(const QByteArray& bytes) override { SerialLine::write(bytes + bytes); }
  } line;
  RunningEngine engine;
  sim::SimulatedPanel& panel = line.add();
  engine.addSerialPort(1, line);
  engine.addPanel(1, 1, DialStyle::Direct);
  engine.communications.start(1);
  for (int i = 0; i < 3; ++i) panel.report(0, QByteArray::fromHex("0C000100"));
  ASSERT_TRUE(comesTrue([&] { return panel.waitingEvents() == 0; }));
  // Three events on a line that delivers six copies still make three rows.
  EXPECT_EQ(engine.events().count(0), 3);
}

TEST(SerialPort, ALostAnswerHoldsUpNoAlarm) {
  // A panel alone on its line and one that shares it are tried in turn, each with a new engine and
  // line.
  for (const int panels : {1, 2}) {
    RunningEngine engine(patient());
    sim::SerialLine line;
    ASSERT_NO_FATAL_FAILURE(share(line, engine, panels));
    engine.database->update("ALRMSYS", {1}, {{"DIRECTPOLLTIMEOUT", 10'000}, {"POLLRATE", 250}});
    sim::SimulatedPanel& panel = *line.panels().front();
    int polls = 0;
    QObject::connect(&panel, &sim::SimulatedPanel::heard, [&](const sim::HostFrame& request) {
      ++polls;
      // An answer after about 1.2 s is later than the 1 s of patient(), so the command makes the
      // panel look slow.
      if (request.kind == sim::HostFrame::Command) panel.misbehave({.fault = Fault::Slow, .pauses = 60});
    });
    engine.site.queue.AddCommand(
        {.request = RequestType::Arm, .record = RecordType::Area, .panel = 1, .first = 1, .last = 1});
    ASSERT_TRUE(comesTrue([&] { return engine.site.queue.count(1) == 0; }));
    polls = 0;
    // Two more requests have to be heard after the command is done, so that the mute answer below
    // doesn't fall into the aftermath of the slow one.
    ASSERT_TRUE(comesTrue([&] { return polls > 1; }));
    // Set before the report, so the answer that could bring the alarm is the one that gets lost.
    panel.misbehave({.fault = Fault::Mute});
    panel.report(0, QByteArray::fromHex("0C000100"));
    EXPECT_TRUE(comesTrue([&] { return panel.waitingEvents() == 0; })) << panels;
  }
}

// As while a site is set up, or after a loss of power.
TEST(SerialPort, CommandsAndFirmwareReachTheOnlyPanelThatAnswers) {
  RunningEngine engine;
  sim::SerialLine line;
  line.add();
  engine.addSerialPort(1, line);
  // Sixteen panels are expected but one is on the line. The other fifteen cost a time-out whenever
  // they are asked.
  for (int panel = 1; panel <= 16; ++panel) engine.addPanel(panel, 1, DialStyle::Direct);
  engine.communications.start(1);
  ASSERT_TRUE(engine.isSettled(1));

  const auto transfer = engine.communications.borrowLine(1);
  int answers = 0;
  const auto ask = [&] { transfer->send(QByteArray::fromHex("510D")); };
  transfer->answered = [&](quint8, quint8, const QByteArray&, bool) {
    ++answers;
    ask();
  };
  // Adds up the time-outs of the fifteen absent panels. The difference of two sums tells how much
  // waiting for them fell into the transfer.
  const auto timeOuts = [&] {
    int count = 0;
    for (int panel = 2; panel <= 16; ++panel) count += engine.communications.engine()->panel(panel)->timeOuts;
    return count;
  };
  const int before = timeOuts();
  ask();
  ASSERT_TRUE(comesTrue([&] { return answers >= 100; }));
  // With a hundred answers this allows on average one absent panel between two requests. A full
  // round each time would cost fifteen.
  EXPECT_LE(timeOuts() - before, 100) << "each takes seconds";
}

// But the others are asked in between, for their alarms.
TEST(SerialPort, ADownloadToOneOfManyPanelsIsQuickerThanItsTurns) {
  constexpr int kPanels = 16, kCommands = 25;
  RunningEngine engine(patient());
  sim::SerialLine line;
  ASSERT_NO_FATAL_FAILURE(share(line, engine, kPanels));
  int polls = 0;
  for (const auto& panel : line.panels())
    QObject::connect(panel.get(), &sim::SimulatedPanel::heard,
                     [&](const sim::HostFrame& request) { polls += request.kind == sim::HostFrame::Poll; });
  for (int input = 1; input <= kCommands; ++input)
    engine.site.queue.AddCommand(
        {.request = RequestType::Status, .record = RecordType::Input, .panel = 1, .first = input, .last = input});
  ASSERT_TRUE(comesTrue([&] { return engine.site.queue.count(1) == 0; }));
  // For 25 commands the polls must number between 50 and 175, so at least some other panels are
  // asked between commands. A full round after each would take about 15 polls of the others, 375
  // in all.
  EXPECT_THAT(polls, testing::AllOf(testing::Gt(2 * kCommands), testing::Lt(7 * kCommands)));
}

// As by a cut line. Each costs the time of many polls.
TEST(SerialPort, PanelsThatFallSilentTogetherLeaveTheOthersHalfOfTheTime) {
  // RunningEngine::events() returns the suite's own events as minus their kind, so a lost panel,
  // kind 200, appears as -200.
  constexpr int kPanels = 5, kLost = -200;
  Timings timings = inAHurry();
  timings.lineAnswer = 200ms;
  RunningEngine engine(timings);
  sim::SerialLine line;
  ASSERT_NO_FATAL_FAILURE(share(line, engine, kPanels));
  // Starts at index 1: the panel at index 0 keeps answering and is the one whose turns are
  // counted.
  for (size_t i = 1; i < kPanels; ++i) line.panels()[i]->vanish();
  int polls = 0;
  QObject::connect(line.panels().front().get(), &sim::SimulatedPanel::heard, [&] { ++polls; });
  ASSERT_TRUE(comesTrue([&] { return engine.events().count(kLost) == kPanels - 1; }));
  // Four panels run through their time-outs of 200 ms here. The one that answers must still hear
  // at least 25 requests before the last of them is given up.
  EXPECT_GE(polls, 25);
}

// Beside panels that are gone, each of which takes seconds.
TEST(SerialPort, AnAlarmWhoseFrameIsDamagedWaitsForNoDeadPanel) {
  constexpr int kPanels = 9, kLost = -200;
  Timings timings = inAHurry();
  timings.lineAnswer = 200ms;
  RunningEngine engine(timings);
  sim::SerialLine line;
  engine.addSerialPort(1, line);
  for (int panel = 1; panel <= kPanels; ++panel) engine.addPanel(panel, 1, DialStyle::Direct);
  sim::SimulatedPanel& panel = line.add();
  engine.communications.start(1);
  ASSERT_TRUE(engine.isSettled(1));
  // The eight absent panels have to be given up first. The test is about the polls of panels that
  // are known to be gone, not about the search for them.
  ASSERT_TRUE(comesTrue([&] { return engine.events().count(kLost) == kPanels - 1; }));
  const auto timeOuts = [&] {
    int count = 0;
    for (int dead = 2; dead <= kPanels; ++dead) count += engine.communications.engine()->panel(dead)->timeOuts;
    return count;
  };
  panel.misbehave({.fault = Fault::BadCheckSum});
  const int before = timeOuts();
  panel.report(0, QByteArray::fromHex("0C000100"));
  ASSERT_TRUE(comesTrue([&] { return panel.waitingEvents() == 0; }));
  // After the damaged answer the panel must be asked again soon: at most three absent panels may
  // use up their time before the alarm is through.
  EXPECT_LE(timeOuts() - before, 3);
}

// With 3 s between rounds, a damaged answer that had to wait for the next round would delay the
// alarm by that long.
TEST(SerialPort, AnAlarmWhoseFrameIsDamagedWaitsForNoFurtherRound) {
  RunningEngine engine(patient());
  sim::SerialLine line;
  ASSERT_NO_FATAL_FAILURE(share(line, engine, 2));
  sim::SimulatedPanel& second = *line.panels().back();
  engine.communications.engine()->settings.pollRate = 3s;
  QTest::qWait(100);  // the next tick takes it over
  const TDrova& other = *engine.communications.engine()->panel(1);
  std::vector<bool> beginRounds;
  // Notes for each request to the second panel whether a time is set for the next turn of the
  // first one. The entry at index 1 belongs to the request that follows the damaged answer, and
  // must be false: it is still the same round.
  QObject::connect(&second, &sim::SimulatedPanel::heard, [&] { beginRounds.push_back(!other.due.isForever()); });
  second.report(0, QByteArray::fromHex("0C000100"));
  second.misbehave({.fault = Fault::BadCheckSum});
  ASSERT_TRUE(comesTrue([&] { return beginRounds.size() >= 2; }));
  EXPECT_FALSE(beginRounds[1]);
}

// The last send of a command has as much time as the site gives its panels, which may be long.
TEST(SerialPort, AnAlarmAfterAnIgnoredCommandComesAsSoonAsAfterALostPoll) {
  constexpr quint8 kArm = 0x02;
  constexpr int kSends = 4;
  Timings timings = inAHurry();
  timings.lineCommand = 50ms;
  RunningEngine engine(timings);
  sim::SerialLine line;
  ASSERT_NO_FATAL_FAILURE(share(line, engine, 2));
  engine.database->update("ALRMSYS", {1}, {{"POLLRATE", 50}, {"DIRECTPOLLTIMEOUT", 50}});
  sim::SimulatedPanel& panel = *line.panels().front();
  const TDrova& known = *engine.communications.engine()->panel(1);
  // Just the arm command is ignored, again and again. Polls are answered, so the panel stays in
  // contact and can deliver its alarm afterwards.
  panel.misbehave({.fault = Fault::Deaf, .times = -1, .command = kArm});
  engine.site.queue.AddCommand(
      {.request = RequestType::Arm, .record = RecordType::Area, .panel = 1, .first = 1, .last = 1});
  // Four more time-outs than before mean that the last send of the command has gone unanswered
  // too. The alarm is reported right after that.
  ASSERT_TRUE(comesTrue([&, before = known.timeOuts] { return known.timeOuts >= before + kSends; }));
  int pollsOfOther = 0;
  QObject::connect(line.panels().back().get(), &sim::SimulatedPanel::heard, [&] { ++pollsOfOther; });
  panel.report(0, QByteArray::fromHex("0C000100"));
  ASSERT_TRUE(comesTrue([&] { return panel.waitingEvents() == 0; }));
  // The requests to the other panel serve as a clock: fewer than ten of them may pass before the
  // alarm is fetched.
  EXPECT_LT(pollsOfOther, 10);
}

// What is ordered is given up soon, and isn't carried out when the panel has its power back. Who waits for a quiet line
// doesn't wait for it.
TEST(SerialPort, NeverRestsWhileItsOnlyPanelIsSilent) {
  RunningEngine engine;
  sim::SerialLine line;
  sim::SimulatedPanel& panel = line.add();
  panel.vanish();
  // A short time at first, so that the panel is soon counted as missed. It is made long again
  // before the command is queued, which must then fail without using that time.
  engine.database->update("ALRMSYS", {1}, {{"DIRECTPOLLTIMEOUT", 1}});
  engine.addSerialPort(1, line);
  engine.addPanel(1, 1, DialStyle::Direct);
  engine.communications.start(1);
  const TDrova& known = *engine.communications.engine()->panel(1);
  ASSERT_TRUE(comesTrue([&] { return known.isMissed; }));
  engine.database->update("ALRMSYS", {1}, {{"DIRECTPOLLTIMEOUT", 10'000}});
  engine.site.queue.AddCommand({.request = RequestType::Unlock, .record = RecordType::Door, .panel = 1, .first = 17});
  ASSERT_TRUE(comesTrue([&] { return !engine.failed().isEmpty(); }));
  // The line keeps trying after the command has been given up, as further time-outs show.
  ASSERT_TRUE(comesTrue([&, before = known.timeOuts] { return known.timeOuts > before; }));
  engine.database->update("ALRMSYS", {1}, {{"COMMANDTIMEOUT", 150}});
  // 150 seconds of the settings last 3 s here, so a value above 2 s shows that the engine has
  // taken them over.
  ASSERT_TRUE(comesTrue([&] { return engine.communications.engine()->settings.commandTimeOut > 2s; }));
  ASSERT_TRUE(comesTrue([&, before = known.timeOuts] { return known.timeOuts > before; }));
  bool isOpen = false;
  engine.communications.whenIdle([&] { isOpen = true; }, 60'000);
  // The limit of 1.5 s is half of the 3 s for a command, so whoever waits for the idle line has to
  // get it before such a wait could end.
  EXPECT_TRUE(comesTrue([&] { return isOpen; }, 1500));
  panel.comeBack();
  EXPECT_TRUE(engine.isSettled(1));
}

// The answers to the first, third, fifth request and so on are late. A command has to get through
// although late and timely answers alternate.
TEST(SerialPort, CommandsReachAPanelThatIsSlowNowAndThen) {
  Timings timings = inAHurry();
  timings.lineAnswer = 150ms;
  RunningEngine engine(timings);
  sim::SerialLine line;
  engine.addSerialPort(1, line);
  sim::SimulatedPanel& panel = line.add();
  engine.addPanel(1, 1, DialStyle::Direct);
  engine.communications.start(1);
  ASSERT_TRUE(engine.isSettled(1));
  int requests = 0;
  QObject::connect(&panel, &sim::SimulatedPanel::heard, [&] {
    if (++requests % 2 == 1) panel.misbehave({.fault = Fault::Slow});
  });
  ASSERT_TRUE(comesTrue([&] { return requests > 1; }));
  engine.site.queue.AddCommand(
      {.request = RequestType::Arm, .record = RecordType::Area, .panel = 1, .first = 1, .last = 1});
  EXPECT_TRUE(comesTrue([&] { return engine.site.queue.count(1) == 0; }));
}

// It hears nothing meanwhile, and its answer then passes for that to a poll.
TEST(SerialPort, ACommandThatTakesLongIsCarriedOut) {
  Timings timings = inAHurry();
  timings.lineAnswer = 100ms;
  // A command gets 250 ms and a poll 100 ms, while the panel below is busy for 500 ms. Both times
  // are up before its answer comes.
  timings.lineCommand = 250ms;
  RunningEngine engine(timings);
  sim::SerialLine line;
  engine.addSerialPort(1, line);
  sim::SimulatedPanel& panel = line.add();
  engine.addPanel(1, 1, DialStyle::Direct);
  engine.database->update("ALRMSYS", {1}, {{"DIRECTPOLLTIMEOUT", 50}});
  engine.communications.start(1);
  ASSERT_TRUE(engine.isSettled(1));
  constexpr int kPauses = 25;
  // Has expired from the beginning, so the panel isn't busy until the first command arrives.
  QDeadlineTimer busy(0);
  QObject::connect(&panel, &sim::SimulatedPanel::heard, [&](const sim::HostFrame& request) {
    // Whatever arrives during the 25 pauses of 20 ms goes unheard, repeated sends of the command
    // included. The panel is free again after 500 ms.
    if (!busy.hasExpired()) return panel.misbehave({.fault = Fault::Deaf});
    if (request.kind != sim::HostFrame::Command) return;
    busy.setRemainingTime(kPauses * 20ms);
    panel.misbehave({.fault = Fault::Slow, .pauses = kPauses});
  });
  engine.site.queue.AddCommand(
      {.request = RequestType::Arm, .record = RecordType::Area, .panel = 1, .first = 1, .last = 1});
  ASSERT_TRUE(comesTrue([&] { return engine.site.queue.count(1) == 0; }));
  // The late answer has to settle the command. An empty queue alone wouldn't tell, because a
  // command that was given up leaves it too.
  EXPECT_THAT(engine.failed(), ElementsAre());
}

// The program may have stood still until the time for the answer was up.
TEST(SerialPort, ReadsWhatHasArrivedBeforeAnAnswerIsGivenUp) {
  // The using declaration makes the function public, so that the test itself can put bytes on the
  // line without a panel.
  struct : sim::SerialLine {
    using SerialLine::write;
  } line;
  TSerialPort transport({}, line.path(), 9600);
  ASSERT_TRUE(transport.open());
  int received = 0;
  QObject::connect(&transport, &Transport::received, [&] { ++received; });
  line.write(sim::encode({}, sim::Wire::Serial));
  // The loop runs no event loop itself, so afterReceiving() has to read the waiting bytes and
  // report the frame. The deadline ends it if nothing comes.
  for (const QDeadlineTimer patience(kPatience); received == 0 && !patience.hasExpired();)
    transport.afterReceiving([] {});
  EXPECT_EQ(received, 1);
}

// While the port is held, an adapter that comes back gets another name.
TEST(SerialPort, TellsAtOnceThatItsAdapterWasPulledOut) {
  sim::SerialLine line;
  TSerialPort port({}, line.path(), 9600);
  ASSERT_TRUE(port.open());
  bool isBroken = false;
  QObject::connect(&port, &Transport::broken, [&] { isBroken = true; });
  // Nothing is sent afterwards, so the port has to notice the loss by itself rather than through a
  // failed write.
  line.unplug();
  EXPECT_TRUE(comesTrue([&] { return isBroken; }));
}

// Such a frame must not pass for one of the first panel that has no route.
TEST(SerialPort, TellsOfARouteThatNoPanelHas) {
  struct : sim::SerialLine {
    using SerialLine::write;
  } line;
  RunningEngine engine;
  line.add();
  engine.addSerialPort(1, line);
  engine.addPanel(1, 1, DialStyle::Direct);
  engine.communications.start(1);
  ASSERT_TRUE(engine.isSettled(1));
  for (const char* route : {"0FFFFF", "01234F"})
    line.write(sim::encode(sim::PanelFrame{.route = QByteArray::fromHex(route)}, sim::Wire::Serial));
  // Two frames lead to three lines. The route 0F FF FF contains no digits of an address and is
  // told twice, also as an invalid route; 01 23 4F contains 1234 and is told once, as an address
  // that no panel has.
  ASSERT_TRUE(comesTrue([&] { return engine.shell.said.filter("Invalid").size() == 3; }));
  EXPECT_THAT(engine.shell.said.filter("Invalid"),
              ElementsAre("log: Recv 5e 10 0f ff ff Invalid Route Address: 0f ff ff",
                          "log: Invalid computer address for route address , Recv 5e 10 0f ff ff",
                          "log: Invalid computer address for route address 1234, Recv 5e 10 01 23 4f"));
}

}  // namespace
