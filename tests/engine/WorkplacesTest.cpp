/*
 * Checks that of several programs on one database just one sends to the panels, and that another
 * takes over when it ends, stands still or can't go on. Some tests start real processes and tell
 * them apart by the loopback address from which a simulated panel hears them. Others run
 * CommunicationsClaim in this process and play the other computer by writing its row in
 * MAINTENANCE. State passes through the database and through the lines that the processes print,
 * so the tests wait for it with comesTrue. The order of the starts matters, since it settles who
 * holds the claim first.
 */
#include <sys/prctl.h>

#include <QFile>
#include <QProcess>
#include <csignal>
#include <thread>

#include "core/site/Marks.h"
#include "core/work/CommunicationsClaim.h"
#include "core/work/transfers/LostTimedCommands.h"
#include "core/work/transfers/Requests.h"
#include "core/work/transfers/UserDownloads.h"
#include "engine/RunningEngine.h"
#include "support/BuiltFile.h"
#include "support/StoppedCommunications.h"
#include "support/TestServer.h"

namespace {

// These texts must match word for word: the processes print them, and two tests below compare
// kGateTalks with refusal() as well.
const QString kMine = "mine";
const QString kGateTalks = "Computer GATE talks to the panels.";
const QString kDeskTalks = "Computer DESK talks to the panels.";

// A real program with a settings file of its own.
class OtherProgram {
 public:
  OtherProgram(const DatabaseAlias& alias, const QString& computer, int address)
      : computer_(computer), address_(loopback(address)) {
    // A server's database is written as host/port:database, so host db1 with port 3050 gives
    // "db1/3050:" before the name. An embedded one is its bare name.
    const QString server = alias.isEmbedded() ? QString() : QString("%1/%2:").arg(alias.host).arg(alias.port);
    QFile settings(folder_.filePath("settings.json"));
    EXPECT_TRUE(settings.open(QFile::WriteOnly));
    settings.write(QString(R"({"Aliases": {"mu_morvadb": "%1"}})").arg(server + alias.database).toUtf8());
    process_.setEnvironment(QProcess::systemEnvironment() << "MORVA_SETTINGS=" + settings.fileName());
    process_.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    // Runs in the child before the program is loaded. The kernel then ends the child with its
    // parent, even if the test crashes and the destructor never runs.
    process_.setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGKILL); });
  }
  ~OtherProgram() { kill(); }

  void start() {
    // Without this, says("mine") after a restart could succeed on what the run before had printed.
    state_.clear();
    process_.start(builtFile("workplace"), {computer_, address_, "300"});
  }
  void kill() {
    // The program gets no chance to give up its claim, so the other one has to notice by itself.
    // Waiting for the end lets start() be called again at once.
    process_.kill();
    process_.waitForFinished();
  }
  // The member kill() hides the system function of that name, so the call needs the leading
  // colons.
  void send(int signal) { ::kill(pid_t(process_.processId()), signal); }
  bool says(const QString& state) {
    // Each try reads the whole lines that have come and compares just the newest. A state that was
    // replaced before it was read is therefore missed.
    return comesTrue([&] {
      while (process_.canReadLine()) state_ = process_.readLine().trimmed();
      return state_ == state;
    });
  }
  const QString& address() const { return address_; }

 private:
  const QString computer_;
  const QString address_;
  QTemporaryDir folder_;
  QProcess process_;
  QString state_;
};

// One panel, and two programs that could reach it. The system was activated on GATE.
struct TwoWorkplaces {
  explicit TwoWorkplaces(const DatabaseAlias& alias) : database(alias) {
    database.insert("ALRMSYS", {{"SYSTEMNO", 1}, {"LIVESYSTEM", true}, {"POLLRATE", 20}});
    database.insert("PORTS", udpPort());
    database.insert(
        "DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"PORT", 1}, {"MODE", int(DialStyle::Udp)}, {"NODETYPE", 2}});
    // Passed only because the claim's constructor wants one. Neither it nor the claim is started;
    // the claim just leaves the note for GATE and is gone at the end of the statement.
    TCommunications unused(site, {});
    CommunicationsClaim(site, unused, {"GATE", ""}).noteActivation(1);
    QObject::connect(&panel, &sim::SimulatedPanel::heard, [this](const sim::HostFrame& frame) {
      const QString sender = QHostAddress(line.computer().toIPv4Address()).toString();
      // Frames from GATE, GATE, DESK give the list GATE, DESK. One late frame from GATE would add
      // a third entry, which the tests would see at their end.
      if (senders.isEmpty() || senders.last() != sender) senders += sender;
      if (frame.kind == sim::HostFrame::Command) commands += frame;
    });
  }

  // False unless the panel gets each of them once, from this program.
  testing::AssertionResult unlocksDoors(const OtherProgram& program) {
    // Checked before the commands, so that the program is already polling and older commands are
    // gone, and again after them, when an empty queue means that they were taken out.
    const auto isDone = [&] {
      return !senders.isEmpty() && senders.last() == program.address() && !database.exists("CMDQUE", {1});
    };
    if (!comesTrue(isDone)) return testing::AssertionFailure() << "the panel is not polled";
    // What was sent earlier, as after a login, must not count as one of the unlocks or as a
    // repeat.
    commands.clear();
    std::vector<Command> unlocks;
    for (int door = 17; door <= 28; ++door)
      unlocks.push_back(
          {.request = RequestType::Unlock, .record = RecordType::Door, .panel = 1, .first = door, .last = door});
    if (!comesTrue([&] { return site.queue.AddCommands(unlocks); }) || !comesTrue(isDone))
      return testing::AssertionFailure() << "the commands are not sent";
    QHash<QByteArray, int> times;
    // The key is the command byte with its data, so a repeat falls on the same key. The 12 doors
    // sent once give 12 keys for 12 frames; one sent twice gives 12 for 13 and fails. Other
    // commands may come along, but not twice either.
    for (const sim::HostFrame& frame : commands) ++times[char(frame.command) + frame.data];
    if (times.size() >= qsizetype(unlocks.size()) && times.size() == commands.size())
      return testing::AssertionSuccess();
    return testing::AssertionFailure() << times.size() << " commands arrived " << commands.size() << " times";
  }

  TMyDatabase database;
  ToldShell shell;
  TDataModule1 site{database, shell};
  sim::UdpLine line;
  sim::SimulatedPanel& panel = line.add({.address = 1});
  QStringList senders;  // of all frames, each time that it is another
  QList<sim::HostFrame> commands;
  // Declared last, since both need the alias of the database, and so destroyed first: the programs
  // are killed before the panel and the database go.
  OtherProgram gate{database.alias(), "GATE", 11};
  OtherProgram desk{database.alias(), "DESK", 12};
};

// GATE holds the claim, DESK follows when GATE is killed, and GATE gets it back on its return
// because the system was activated there. Doors are unlocked at each stage to show who really
// sends.
void takesOverAndHandsBack(const DatabaseAlias& alias) {
  TwoWorkplaces site(alias);
  site.gate.start();
  ASSERT_TRUE(site.gate.says(kMine));
  // Started only after GATE has the claim; otherwise either of them could be first.
  site.desk.start();
  ASSERT_TRUE(site.desk.says(kGateTalks));
  ASSERT_TRUE(site.unlocksDoors(site.gate));

  site.gate.kill();
  ASSERT_TRUE(site.desk.says(kMine));
  ASSERT_TRUE(site.unlocksDoors(site.desk));

  site.gate.start();
  ASSERT_TRUE(site.gate.says(kMine));
  ASSERT_TRUE(site.desk.says(kGateTalks));
  ASSERT_TRUE(site.unlocksDoors(site.gate));
  EXPECT_EQ(site.senders, (QStringList{site.gate.address(), site.desk.address(), site.gate.address()}));
}

TEST(Workplaces, OnAServerOneSendsAndTheOtherStandsIn) {
  // The temporary server object lives until the end of the whole statement, and so for the entire
  // call.
  takesOverAndHandsBack(TestServer().alias());
}

TEST(Workplaces, OnOneFileOneSendsAndTheOtherStandsIn) {
  takesOverAndHandsBack(TestDatabase(DatabaseAlias::Engine::SQLite).alias());
}

TEST(Workplaces, OneThatStoodStillSendsNothingBesideItsSuccessor) {
  const TestServer server;
  TwoWorkplaces site(server.alias());
  // With the note of the activation gone too, GATE doesn't take the panel back when it wakes, as
  // it would in takesOverAndHandsBack.
  site.database.remove("MAINTENANCE", {});  // neither is nearer to the lines
  site.gate.start();
  ASSERT_TRUE(site.unlocksDoors(site.gate));
  site.desk.start();
  ASSERT_TRUE(site.desk.says(kGateTalks));
  {
    std::optional<Transaction> lock;  // so that it isn't stopped while it has the write lock
    ASSERT_TRUE(comesTrue([&] {
      try {
        // Throws while another program is writing. The lock then stays empty and comesTrue tries
        // again.
        lock.emplace(site.database);
      } catch (const DatabaseError&) {
      }
      return lock.has_value();
    }));
    // Sent before the block ends and releases the lock. Unlike a killed program, a stopped one
    // keeps its socket and its belief that the claim is its own.
    site.gate.send(SIGSTOP);
  }
  site.panel.report(69, QByteArray::fromHex("0100"));  // waits in its socket, to be stored and confirmed
  ASSERT_TRUE(site.desk.says(kMine));
  ASSERT_TRUE(site.unlocksDoors(site.desk));

  site.gate.send(SIGCONT);
  ASSERT_TRUE(site.gate.says(kDeskTalks));
  ASSERT_TRUE(site.unlocksDoors(site.desk));
  // A single frame from GATE after it woke would have added a third entry.
  EXPECT_EQ(site.senders, (QStringList{site.gate.address(), site.desk.address()}));
  // The successor gets the event when the panel repeats it.
  const auto stored = [&] {
    return site.database.select("ALARM", R"(SELECT "DATA1" FROM "ALARM" WHERE "DATA1" = 69)");
  };
  ASSERT_TRUE(comesTrue([&] { return !stored().empty(); }));
  // Two rows would mean that GATE had stored the event from its socket besides its successor.
  EXPECT_EQ(stored().size(), 1u);
}

// The one that talks to the panel still sees the database as it was when it asked for the record.
TEST(Workplaces, WhatOneSavesWhileTheOtherUploadsItStays) {
  const TestServer server;
  TwoWorkplaces site(server.alias());
  site.gate.start();
  TCommand areas(site.site, RecordType::Area);
  // Does what a user's save does: it changes the record and queues its download.
  const auto save = [&](int exitTime) {
    site.database.upsert("AREA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", 1}, {"EXITTIME", exitTime}});
    areas.Download(1, 0, 1, 1);
  };
  const auto isAllSent = [&] { return site.panel.isLoggedIn() && !site.database.exists("CMDQUE", {1}); };
  save(30);
  ASSERT_TRUE(comesTrue(isAllSent));
  bool isSaved = false;
  QObject::connect(&site.panel, &sim::SimulatedPanel::heard, [&](const sim::HostFrame& request) {
    // Saves 60 just when the panel is asked for the record, while it still holds the 30 sent
    // before. The answer must not overwrite the 60. The flag keeps a repeated request from saving
    // again.
    if (request.command == 0x25 && request.data.startsWith(0x31) && !std::exchange(isSaved, true)) save(60);
  });
  areas.Upload(1, 0, 1, 1);
  ASSERT_TRUE(comesTrue([&] { return isSaved && isAllSent(); }));
  EXPECT_EQ(site.database.find("AREA", {1, 1, 1})->integer("EXITTIME"), 60);
}

// If so, what waits for the panels is from a time that nobody here knows.
TEST(Workplaces, KnowWhetherTheOneBeforeHadEndedWhenTheyStarted) {
  for (const bool runsOn : {false, true}) {
    TestDatabase database;
    ToldShell shell;
    TDataModule1 site(*database, shell);
    TCommunications communications(site, {});
    database->insert("ALRMSYS", {{"SYSTEMNO", 1}, {"LIVESYSTEM", true}});
    Marks(*database, {"GATE", ""}).set("claim");
    // Plays the other computer, which shows that it lives by changing this number.
    const auto beat = [&](int number) { database->update("MAINTENANCE", {"claim", "-"}, {{"BEAT", number}}); };
    beat(1);
    CommunicationsClaim claim(site, communications, {"DESK", ""}, 20ms);
    bool isInherited = false;
    QObject::connect(&claim, &CommunicationsClaim::inherited, [&] { isInherited = true; });
    claim.start();
    // Must follow start(), so that the claim sees 1 first and then 2: GATE was alive at the start
    // and ended later. Without it the number never moves, and GATE had ended before.
    if (runsOn) beat(2);
    ASSERT_TRUE(comesTrue([&] { return communications.isRunning(); }));
    EXPECT_EQ(isInherited, !runsOn);
  }
}

// Like one before this program, the door command that waited in the evening isn't meant for the next morning.
void comesBackAfterASleep(const DatabaseAlias& alias) {
  TMyDatabase database(alias);
  ToldShell shell;
  TDataModule1 site(database, shell);
  TCommunications communications(site, {});
  database.insert("ALRMSYS", {{"SYSTEMNO", 1}, {"LIVESYSTEM", true}});
  CommunicationsClaim claim(site, communications, {"GATE", ""}, 20ms);
  bool isInherited = false;
  QObject::connect(&claim, &CommunicationsClaim::inherited, [&] { isInherited = true; });
  claim.start();
  ASSERT_TRUE(comesTrue([&] { return communications.isRunning(); }));
  EXPECT_FALSE(isInherited);
  // Blocks this thread and its event loop for far longer than the 20 ms given to the claim, as a
  // sleeping computer would.
  std::this_thread::sleep_for(1500ms);
  EXPECT_TRUE(comesTrue([&] { return isInherited && communications.isRunning(); }));
}

TEST(Workplaces, OnAServerOneKnowsThatItHasSlept) {
  comesBackAfterASleep(TestServer().alias());
}

TEST(Workplaces, OnOneFileOneKnowsThatItHasSlept) {
  comesBackAfterASleep(TestDatabase(DatabaseAlias::Engine::SQLite).alias());
}

TEST(Workplaces, AreToldWhenTheWatchIsEndedElsewhere) {
  TestDatabase database;
  ToldShell shell;
  TDataModule1 site(*database, shell);
  TCommunications communications(site, {});
  const auto set = [&](bool isLive) { database->upsert("ALRMSYS", {{"SYSTEMNO", 1}, {"LIVESYSTEM", isLive}}); };
  const auto told = [&] { return shell.said.filter("made inactive elsewhere").size(); };
  CommunicationsClaim claim(site, communications, {"DESK", ""}, 20ms);
  set(true);
  claim.start();
  ASSERT_TRUE(comesTrue([&] { return communications.isRunning(); }));
  set(false);
  bool isChanged = false;
  // Ends the watch through this claim, so no message is due. The second set(false) below comes
  // without this call and looks like another computer's doing.
  claim.changeSystem(1, [&] { isChanged = true; });
  ASSERT_TRUE(comesTrue([&] { return isChanged; }));
  EXPECT_EQ(told(), 0) << "it was done here";
  set(true);
  ASSERT_TRUE(comesTrue([&] { return communications.isRunning(); }));
  set(false);
  EXPECT_TRUE(comesTrue([&] { return told() == 1; }));
}

// Panel 1 was away when the term of user 7 ended, and still lets him in. Panel 2 has been told that of user 8.
TEST(Workplaces, AMinuteWithACopyOfTheSystemLosesAndRepeatsNoEnd) {
  RunningEngine site;
  const auto ago = [](int minutes) { return QDateTime::currentDateTimeUtc().addSecs(-60 * minutes); };
  for (const int panel : {1, 2}) {
    site.addUdpPort(panel);
    site.addPanel(panel, panel, DialStyle::Udp);
  }
  // Makes system 2 a copy with the same ports and panels, differing only in its number.
  for (const char* table : {"ALRMSYS", "PORTS", "DROVA"})
    for (Row row : site.database->rows(table, {1})) site.database->insert(table, row.set("SYSTEMNO", 2));
  for (const auto& [system, user] : {std::pair(1, 8), {2, 7}})
    site.database->insert("USRJRNL", {{"SYSTEMNO", system}, {"DEVICENO", user}, {"CHANGEDATE", ago(90)}});
  const auto expire = [&](int system, int panel, int user) {
    // The queue files the command under the system that is open in the session.
    site.site.session.GlobalSystemNo = system;
    return site.site.queue.AddTimedCommand({.request = RequestType::DownloadUserExpiry,
                                            .record = RecordType::User,
                                            .panel = panel,
                                            .first = user,
                                            .last = user},
                                           ago(30).toLocalTime());
  };
  // The order counts: the second call leaves system 1 open, for the urgent download and for the
  // claim.
  const int told = expire(2, 2, 8), waiting = expire(1, 1, 7);
  ASSERT_TRUE(site.site.queue.AddCommand(urgentDownload(8, 2))) << "as when he loses a card";

  CommunicationsClaim claim(site.site, site.communications, {"DESK", ""}, 20ms);
  claim.start();
  const auto runs = [&](int system) {
    return comesTrue([&] { return Marks(*site.database).find(kMarkOfClock, QString::number(system)).has_value(); });
  };
  ASSERT_TRUE(runs(1)) << "the system that is open";
  Marks(*site.database).set(kMarkOfClock, "1", ago(50).toString(Qt::ISODate));  // the next one comes in ten minutes
  for (const int system : {2, 1}) {
    // Clears the flag everywhere first, so that just one system is live at a time.
    site.database->execute("ALRMSYS", R"(UPDATE "ALRMSYS" SET "LIVESYSTEM" = 'F')");
    site.database->update("ALRMSYS", {system}, {{"LIVESYSTEM", true}});
    claim.noteActivation(system);
    bool isChanged = false;
    claim.changeSystem(system, [&] { isChanged = true; });
    ASSERT_TRUE(comesTrue([&] { return isChanged; }));
    ASSERT_TRUE(runs(system));
  }
  // The end for user 7 must still wait in system 1 after the minute in system 2, and the one for
  // user 8, already told, must not be left to be sent again.
  EXPECT_TRUE(site.database->exists("CMDQUE", {1, waiting}));
  EXPECT_FALSE(site.database->exists("CMDQUE", {2, told}));

  // Removed so that a mark found after the stop can only be a new one.
  Marks(*site.database).remove(kMarkOfClock, "1");
  bool isStopped = false;
  claim.stop([&] { isStopped = true; });
  ASSERT_TRUE(comesTrue([&] { return isStopped; }));
  EXPECT_TRUE(runs(1)) << "until Morva ends";
}

TEST(Workplaces, AreToldWhenTheOneThatWatchesCantStoreWhatItHears) {
  struct : StoppedCommunications {
    bool isDiskFull = false;
    bool storesEvents() const override { return !isDiskFull; }
  } panels;
  const TestServer server;
  // Each claim has its own connection, as on two computers, so DESK can learn of GATE's trouble
  // only through the database.
  TMyDatabase gateDatabase(server.alias()), deskDatabase(server.alias());
  gateDatabase.insert("ALRMSYS", {{"SYSTEMNO", 1}, {"LIVESYSTEM", true}});
  ToldShell gateShell, deskShell;
  TDataModule1 gateSite(gateDatabase, gateShell), deskSite(deskDatabase, deskShell);
  CommunicationsClaim gate(gateSite, panels, {"GATE", ""}, 300ms), desk(deskSite, panels, {"DESK", ""}, 300ms);
  gate.start();
  desk.start();
  ASSERT_TRUE(comesTrue([&] { return desk.refusal() == kGateTalks; }));
  for (const bool isDiskFull : {true, false}) {
    panels.isDiskFull = isDiskFull;
    // Waits in the first round for the message to appear and in the second for it to vanish.
    EXPECT_TRUE(comesTrue([&] { return deskShell.saveError.contains("GATE") == isDiskFull; }));
  }
}

TEST(Workplaces, AreToldWhenNobodyCanTakeOver) {
  TestDatabase database;
  ToldShell shell;
  TDataModule1 site(*database, shell);
  StoppedCommunications panels;
  database->insert("ALRMSYS", {{"SYSTEMNO", 1}, {"LIVESYSTEM", true}});
  Marks(*database, {"GATE", ""}).set("claim");
  database->update("MAINTENANCE", {"claim", "-"}, {{"BEAT", 1}});
  // Refuses new rows only. DESK can still read that GATE's number stays at 1, but can't enter its
  // own claim.
  database->execute("MAINTENANCE",
                    "CREATE TRIGGER NO_ROOM BEFORE INSERT ON MAINTENANCE BEGIN "
                    "SELECT RAISE(ABORT, 'no room'); END");
  CommunicationsClaim claim(site, panels, {"DESK", ""}, 20ms);
  claim.start();
  ASSERT_EQ(claim.refusal(), kGateTalks);
  ASSERT_TRUE(comesTrue([&] { return shell.saveError.contains("no room"); }));
  EXPECT_EQ(claim.refusal(), "No computer talks to the panels.");
  database->execute("MAINTENANCE", "DROP TRIGGER NO_ROOM");
  // The same claim has to succeed by itself once there is room, without another start().
  EXPECT_TRUE(comesTrue([&] { return claim.refusal().isEmpty() && shell.saveError.isEmpty(); }));
}

}  // namespace
