/*
 * Copies and deletes whole systems and panels in background jobs, and checks what is stored
 * afterwards, also when a job fails, is killed halfway or meets another program. Two systems or
 * places are compared by taking their rows with rowsOfPlace, mostly before the work, and comparing
 * them after it. While a copy or a deletion is under way a mark stands for its place, so many
 * tests end by counting the marks. Most tests run once per database engine, and the last one needs
 * a server.
 */
#include "core/systems/SystemWork.h"

#include <fcntl.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include "core/records/FreeNumbers.h"
#include "core/records/UnseenRecords.h"
#include "core/site/Marks.h"
#include "core/site/TDataModule1.h"
#include "core/site/queue/UploadMarks.h"
#include "core/systems/KeyStretches.h"
#include "core/systems/Leftovers.h"
#include "core/users/UserGroups.h"
#include "core/work/CommunicationsClaim.h"
#include "support/Backups.h"
#include "support/Engines.h"
#include "support/StoppedCommunications.h"
#include "support/TestServer.h"
#include "support/ToldShell.h"
#include "support/Waiting.h"
#include "support/WholeSystem.h"

// The bytes that the disk is said to have free. While it is empty the real figure is passed on.
static std::optional<qint64> room;

// In place of the C library's: what a disk says of its room.
extern "C" int statvfs(const char* path, struct statvfs* status) noexcept {
  // The path is opened because fstatvfs isn't replaced: calling statvfs from here would only call
  // this function again.
  const int place = open(path, O_RDONLY | O_CLOEXEC);
  const int result = fstatvfs(place, status);
  close(place);
  // Free room is counted in blocks of f_frsize bytes: with 4096, a room of 33'500'000 becomes 8178
  // blocks.
  if (room) status->f_bavail = fsblkcnt_t(*room) / status->f_frsize;
  return result;
}

namespace {

using namespace std::chrono_literals;

// An empty text means success, which is why tests compare with "".
QString errorOf(const LongJob::Outcome& outcome) {
  return outcome.error ? outcome.error->message() : QString();
}

// Lets a test act outside of any step, when the tables before this one are stored.
class InterruptedSource : public SnapshotSource {
 public:
  InterruptedSource(const DatabaseAlias& alias, const Place& place, QString table, std::function<void()> act)
      : SnapshotSource(alias, place), table_(std::move(table)), act_(std::move(act)) {}

  Walk walk(const TableSchema& table) override {
    if (table.name != table_) return SnapshotSource::walk(table);
    // The count lives in the returned function itself. The second call acts before it asks for
    // more rows, so the act falls into a walk that has already begun, and happens once.
    return [this, rows = SnapshotSource::walk(table), calls = 0]() mutable {
      if (++calls == 1) QThread::msleep(250);  // ends the reading ahead
      if (calls == 2) act_();
      return rows();
    };
  }

 private:
  const QString table_;
  const std::function<void()> act_;
};

struct Kill {};  // no handler takes it, so nothing is put right

struct SystemWorkTest : testing::TestWithParam<DatabaseAlias::Engine> {
  TestDatabase database{GetParam()};

  SystemWorkTest() { addWholeSystem(*database, 1); }

  // A Kill is caught here, outside of the work, so the job ends without an error and what it had
  // stored stays behind. A killed job therefore also gives "".
  QString run(const LongJob::Work& work) {
    return errorOf(runJob(database.alias(), [&](LongJob::Worker& worker) {
      try {
        work(worker);
      } catch (const Kill&) {
      }
    }));
  }
  // What the copy left out is kept in a member for the test to look at. After a refusal it still
  // holds the earlier value.
  QString copy(const Place& from, const SystemWork::Copy& to) {
    return run([&](LongJob::Worker& worker) {
      leftOut = SystemWork::copy(worker, std::make_unique<SnapshotSource>(database.alias(), from), to);
    });
  }
  // The act has a connection of its own.
  QString copyAndAct(const Place& from, const Place& to, const std::function<void(TMyDatabase&)>& act) {
    // The second connection is opened inside the job and used there by the act, which runs when
    // the copy has come to MAPLIST.
    return run([&](LongJob::Worker& worker) {
      TMyDatabase other(database.alias());
      SystemWork::copy(worker,
                       std::make_unique<InterruptedSource>(database.alias(), from, "MAPLIST", [&] { act(other); }),
                       {.target = to});
    });
  }
  QString remove(const Place& place) {
    return run([&](LongJob::Worker& worker) { SystemWork::remove(worker, place); });
  }
  QString eraseLeftovers() {
    return run([](LongJob::Worker& worker) { SystemWork::eraseLeftovers(worker); });
  }
  qsizetype count(const QString& table, int system) { return qsizetype(database->rows(table, {system}).size()); }
  size_t marks() { return unfinishedPlaces(*database).size(); }

  SystemWork::LeftOut leftOut;
};

TEST_P(SystemWorkTest, ACopyHasAllButHistoryCommandsAndUploadMarksAndIsNotLive) {
  // Taken before the system is made live and given pending changes, so a copy that equals these
  // rows has taken over neither.
  auto wanted = rowsOfPlace(*database, {1});
  ASSERT_GT(wanted.size(), 50);
  database->update("ALRMSYS", {1}, {{"LIVESYSTEM", true}});
  MarkPendingChanges(*database, 1, RecordType::Input, 2, 1);
  // A leftover row doesn't make number 7 taken, since there is no system record. It must be gone
  // afterwards, or the comparison below would find one region too many.
  database->insert("REGION", {{"SYSTEMNO", 7}, {"DROVANTEERNO", 9}, {"DEVICENO", 9}});  // of an earlier system 7

  EXPECT_EQ(copy({1}, {.target = {7}, .description = "Branch"}), "");
  for (Row& panel : wanted["DROVA"]) panel.set("UNSEEN", unseenWithUsers(panel));  // its source goes on changing them
  expectSameRows(rowsOfPlace(*database, {7}), wanted);
  EXPECT_EQ(database->find("ALRMSYS", {7})->text("DESCRIPTION"), "Branch");
  EXPECT_EQ(count("ALARM", 7) + count("CMDQUE", 7), 0);
  EXPECT_EQ(marks(), 0u);
}

TEST_P(SystemWorkTest, TheOriginalNoLongerKnowsTheUsersOfItsPanelsOnceACopyIsActive) {
  database->execute("DROVA", R"(UPDATE "DROVA" SET "PORT" = 1)");
  // Three copies start out alike. The next two lines make 8 and 9 stand for other panels, by
  // description and by address, so that only 1 still shares its panels with 7.
  for (const int system : {7, 8, 9}) EXPECT_EQ(copy({1}, {.target = {system}}), "");
  for (const int panel : {1, 2}) database->update("DROVA", {8, panel}, {{"DESCRIPTION", "Another site's"}});
  database->execute("PORTS", R"(UPDATE "PORTS" SET "IP_ADDRESS" = '10.0.0.9' WHERE "SYSTEMNO" = 9)");  // likewise
  const auto areUsersKnown = [&](int system) {
    return !isUnseen(database->find("DROVA", {system, 1}).value(), RecordType::User);
  };
  ASSERT_TRUE(areUsersKnown(1));
  ToldShell shell;
  TDataModule1 site(*database, shell);
  StoppedCommunications panels;
  database->update("ALRMSYS", {7}, {{"LIVESYSTEM", true}});
  // The flag alone does nothing to the other systems. It is this call that marks the users as
  // unseen on the panels of the original.
  CommunicationsClaim(site, panels).noteActivation(7);
  EXPECT_FALSE(areUsersKnown(1));
  EXPECT_TRUE(areUsersKnown(7) && areUsersKnown(8) && areUsersKnown(9));

  // Another program has switched it off.
  database->update("ALRMSYS", {7}, {{"LIVESYSTEM", false}});
  // System 10 is made after 7 was last noted as active, so a second note for the same system must
  // do its work again.
  EXPECT_EQ(copy({7}, {.target = {10}}), "");
  database->update("ALRMSYS", {7}, {{"LIVESYSTEM", true}});
  CommunicationsClaim(site, panels).noteActivation(7);
  EXPECT_FALSE(areUsersKnown(10));
}

TEST_P(SystemWorkTest, ADeletedSystemLeavesNothingAndTakesNothingElse) {
  addWholeSystem(*database, 7);
  EXPECT_EQ(remove({7}), "");
  // System 1 must still have rows in these tables. That also proves that the tables had been
  // filled, without which a count of 0 for system 7 would mean nothing.
  for (const TableSchema* table : catalogue(*database, R"("SYSDELETE" <> 'never')")) {
    EXPECT_EQ(count(table->name, 7), 0) << table->name.toStdString();
    EXPECT_GT(count(table->name, 1), 0) << table->name.toStdString();
  }
  EXPECT_EQ(marks(), 0u);
  EXPECT_EQ(remove({7}), "System number 7 does not exist.");
}

TEST_P(SystemWorkTest, ADeletedPanelTakesItsRecordsAndGroupsAlongAndVoidsItsCardsEachTime) {
  // With the groups of user 1 emptied, only those of user 2 can show what the deletion does to
  // them.
  database->update("USERS", {1, 1}, {{"GROUPS", {}}});
  const auto other = rowsOfPlace(*database, {1, 2});
  for (int time = 1; time <= 2; ++time) {
    EXPECT_EQ(remove({1, 1}), "");
    // The cards outlive their panel, but under record type 1 and with status 5 instead of type 0.
    EXPECT_EQ(rowsOfPlace(*database, {1, 1}).keys(), QStringList{"USERSCARDS"});
    EXPECT_FALSE(database->find("USERSCARDS", {1, 2, 0, 1}));
    EXPECT_EQ(database->find("USERSCARDS", {1, 2, 1, 1}).value_or(Row()).integer("STATUS"), 5);
    // Panel 2 is copied into the empty place so that the second round has a panel to delete. Its
    // void card then meets the one from the first round, which has the same key.
    if (time == 1) {
      EXPECT_EQ(copy({1, 2}, {.target = {1, 1}}), "");
    }
  }
  expectSameRows(rowsOfPlace(*database, {1, 2}), other);
  for (const char* table : {"ALARMAC", "CMDQUE", "USERCMDS"}) EXPECT_EQ(count(table, 1), 1) << table;
  for (const char* table : {"USERS", "ALARM", "PORTS"}) EXPECT_EQ(count(table, 1), 2) << table;
  // Groups take three bytes per panel. Those of panel 1 are zeroed and those of panel 2 stay 4, 5
  // and 6, so no other panel moves to a different place.
  EXPECT_EQ(database->find("USERS", {1, 2})->bytes("GROUPS"), QByteArray("\0\0\0\4\5\6", 6));
}

// Otherwise the users that only the deleted panel was still to confirm would be taken for gone.
TEST_P(SystemWorkTest, ADeletedPanelGivesUpAnUploadOfUsersThatWaitsForIt) {
  const Row command{{"DEVTYPE", int(RecordType::User)}, {"DEVSTRTNO", 0}, {"DEVFNSHNO", 0}};
  database->update("CMDQUE", {1, 1}, Row(command).set("REQTYPE", int(RequestType::Upload)));
  // The completion is the command that remains, and its text must tell that the upload has been
  // given up.
  database->update("CMDQUE", {1, 2}, Row(command).set("REQTYPE", int(RequestType::UploadComplete)));
  EXPECT_EQ(remove({1, 1}), "");
  EXPECT_EQ(database->find("CMDQUE", {1, 2})->text("DATASTR"), kGivenUpUpload);
}

TEST_P(SystemWorkTest, APanelsCardsGoOnlyToUsersOfTheSameName) {
  addWholeSystem(*database, 3);
  // Panel 5 has the bytes 12 to 14, and byte 14 is its door group. It lets user 2 of system 3 into
  // the new panel, though his name differs from that of user 2 in system 1.
  const QByteArray doorOfPanel5 = QByteArray(14, '\0') + '\1';
  database->update("USERS", {3, 2}, {{"LAST_NAME", "Other"}, {"PINCARDNO", "own"}, {"GROUPS", doorOfPanel5}});
  // This site code goes along with the panel and turns up in the card that is built for the user
  // of another name.
  database->update("SYSOPT", {1, 2}, {{"SITECODEA", "77"}});
  auto wanted = rowsOfPlace(*database, {1, 2});
  // These tables are not expected at the new place, and the lines below adjust the columns that a
  // copied panel doesn't keep.
  for (const char* table : {"MAPLIST", "IPCFG", "PANELLNK"}) wanted.remove(table);
  wanted["DROVA"][0].setNothing("SYNCHRONISED").setNothing("DOWNLOADEDNAMES");
  wanted["COMMS"][0].set("COMPUTER", 5);  // the address that the panel is told to listen to
  for (const char* table : kFilledInTables)
    for (Row& row : wanted[table]) row.setNothing("TAG");  // they were uploaded from another one
  wanted["DROVA"][0].set("UNSEEN", unseenWithUsers(wanted["DROVA"][0]));

  EXPECT_EQ(copy({1, 2}, {.target = {3, 5}, .description = "Annex", .buildsCards = true}), "");
  auto found = rowsOfPlace(*database, {3, 5});
  // Cards are compared on their own: user 1 has the same name and gets the card as it was, while
  // user 2 gets one built from site code 77 and his own PIN, without raw data.
  const Rows cards = found.take("USERSCARDS");
  ASSERT_EQ(cards.size(), 2u);
  EXPECT_EQ(cards[0], wanted.take("USERSCARDS")[0]);
  EXPECT_EQ(cards[1].text("SITECODE") + ' ' + cards[1].text("PINCARDNO") + cards[1].text("RAWCARDDATA"), "77 own");
  EXPECT_EQ(leftOut.cardsOfOthers, 1);
  expectSameRows(found, wanted);
  const Row panel = database->find("DROVA", {3, 5}).value_or(Row());
  // The address follows the new panel number, 5, and the description is the one that was asked
  // for.
  EXPECT_EQ(panel.text("ADDRESS") + panel.text("DESCRIPTION"), "5Annex");
  EXPECT_EQ(count("USERS", 3), 2);
}

TEST_P(SystemWorkTest, ARefusedCopyChangesNothing) {
  addWholeSystem(*database, 2);
  addWholeSystem(*database, 3);
  database->update("ALRMSYS", {3}, {{"LIVESYSTEM", true}});
  // Without cards in system 2, a refused copy that built some all the same would be noticed, as
  // all cases ask for cards.
  database->remove("USERSCARDS", {2});
  const auto before = rowsOfPlace(*database, {2});
  // Each case breaks one rule: a source that is missing, a target that is taken, a system that is
  // missing or active, or a panel that would become a system.
  const struct {
    Place from, to;
    const char* refusal;
  } cases[] = {
      {{9}, {4}, "System number 9 does not exist."},
      {{1, 9}, {2, 9}, "Drovanteer number 9 does not exist for system 1"},
      {{1}, {2}, "System number 2 already exists."},
      {{1, 1}, {8, 1}, "System number 8 does not exist."},
      {{1, 2}, {2, 1}, "Drovanteer number 1 already exists for system 2"},
      {{1, 1}, {3, 9}, "Cannot import into active system.\nChange or De-Activate system first."},
      {{1, 1}, {9}, "A system can only become a system, and a drovanteer only a drovanteer."},
  };
  for (const auto& [from, to, refusal] : cases) EXPECT_EQ(copy(from, {.target = to, .buildsCards = true}), refusal);
  expectSameRows(rowsOfPlace(*database, {2}), before);
  EXPECT_EQ(marks(), 0u);
}

TEST_P(SystemWorkTest, ACopyShowsOneMomentAndMeanwhileOnlyItsNumberIsTaken) {
  const auto wanted = rowsOfPlace(*database, {1});
  EXPECT_EQ(copyAndAct({1}, {2},
                       [](TMyDatabase& other) {
                         // Seen from the other connection the copy doesn't exist yet, but its
                         // number is reserved: the lowest free one is 3, and a second copy to 2 is
                         // refused.
                         EXPECT_FALSE(other.exists("ALRMSYS", {2}));
                         EXPECT_EQ(firstFreeNumber(other, "ALRMSYS", {}, {1, 9}), 3);
                         EXPECT_THROW(SystemWork::checkTarget(other, {2}), DatabaseError);
                         // The source loses these rows while they are being copied. The copy must
                         // still have them, since it shows the state at its start.
                         other.remove("MAPLIST", {1});
                       }),
            "");
  expectSameRows(rowsOfPlace(*database, {2}), wanted);
}

TEST_P(SystemWorkTest, AFailedCopyIsErasedAtOnce) {
  const auto activate = [](TMyDatabase& other) { other.update("ALRMSYS", {1}, {{"LIVESYSTEM", true}}); };
  // An old void card already lies at the place of the new panel. Erasing the failed copy must not
  // take it along.
  database->insert("USERSCARDS", {{"SYSTEMNO", 1}, {"DEVICENO", 1}, {"RECTYPE", 1}, {"DROVANTEERNO", 5}});
  const auto before = rowsOfPlace(*database, {1});
  EXPECT_TRUE(copyAndAct({1, 2}, {1, 5}, activate).startsWith("Cannot import into active system."));
  // The act changed this flag after the rows were noted, so it is set back before they are
  // compared.
  database->update("ALRMSYS", {1}, {{"LIVESYSTEM", false}});
  expectSameRows(rowsOfPlace(*database, {1}), before);
  EXPECT_EQ(marks(), 0u);
}

TEST_P(SystemWorkTest, ACopyLeavesRoomForEvents) {
  if (GetParam() != DatabaseAlias::Engine::SQLite) GTEST_SKIP() << "the disk is the server's";
  // Sets the real figure again however the test ends, or later tests would run on a full disk.
  const auto asItIs = qScopeGuard([] { room.reset(); });
  // The disk fills up in the middle of the copy, so what is stored by then has to be erased.
  EXPECT_TRUE(copyAndAct({1}, {2}, [](TMyDatabase&) { room = 0; }).startsWith("There is no room"));
  EXPECT_TRUE(rowsOfPlace(*database, {2}).isEmpty());
  EXPECT_EQ(marks(), 0u);

  database->update("USERS", {1, 1}, {{"PICTURE", QByteArray(1'000'000, 'p')}});
  // Makes the version count what other connections have written, as the copy uses one of its own.
  database->lookForOtherWriters();
  const quint64 before = database->version();
  // This time the shortage is there from the start. The unchanged version shows that the copy was
  // refused before its first write, even of a mark.
  room = 33'500'000;
  EXPECT_TRUE(copy({1}, {.target = {2}}).startsWith("There is no room"));
  database->lookForOtherWriters();
  EXPECT_EQ(database->version(), before) << "something was written all the same";
}

TEST_P(SystemWorkTest, ACopyThatHasLostItsMarkTouchesNothingMore) {
  const auto takeNumber = [](TMyDatabase& other) {
    // Takes away all marks, as if the copy had been undone, and puts a full system at its number.
    // The copy must stop with an error and leave those rows alone.
    other.remove("MAINTENANCE", {});
    addWholeSystem(other, 2);
  };
  EXPECT_TRUE(copyAndAct({1}, {2}, takeNumber).contains("another program has undone it"));
  expectSameRows(rowsOfPlace(*database, {2}), rowsOfPlace(*database, {1}));
}

TEST_P(SystemWorkTest, WhatAKilledCopyLeavesIsNeitherCopiedNorKept) {
  const auto before = rowsOfPlace(*database, {1});
  const auto killOnceStored = [&](const Place& from, const Place& to) {
    return run([&](LongJob::Worker& worker) {
      TMyDatabase other(database.alias());
      // The copy asks this as it goes. Once its own connection has stored floor groups, it is
      // slowed down until the other connection sees areas, which proves that a step has been
      // committed, and is then killed.
      const auto isGivenUp = [&] {
        QThread::msleep(1);
        if (worker.database().exists("FLOORGRP", to.key())) {
          if (other.exists("AREA", to.key())) throw Kill();
          QThread::msleep(35);  // ends the step
        }
        return false;
      };
      SystemWork::copy(worker, std::make_unique<SnapshotSource>(database.alias(), from),
                       {.target = to, .isGivenUp = isGivenUp});
    });
  };
  EXPECT_EQ(killOnceStored({1, 2}, {1, 5}), "");
  EXPECT_EQ(killOnceStored({1}, {2}), "");
  // The panel's or system's own record is missing while other tables have rows already, so an
  // unfinished copy doesn't show up as a panel or system.
  EXPECT_FALSE(database->exists("DROVA", {1, 5}) || database->exists("ALRMSYS", {2}));
  EXPECT_TRUE(database->exists("AREA", {1, 5}) && database->exists("AREA", {2}));
  // The unfinished panel 1/5 lies within system 1 and blocks its deletion. A copy of system 1 is
  // still possible and leaves that panel out.
  EXPECT_EQ(remove({1}), "Drovanteer 5 of system 1 is being copied or imported. Please try again later.");
  EXPECT_EQ(copy({1}, {.target = {3}}), "");
  expectSameRows(rowsOfPlace(*database, {3}), before);

  ToldShell shell;
  TDataModule1 site(*database, shell);
  watchForLeftovers(site);
  // The leftovers are erased in the background, so the test waits for the marks to go.
  EXPECT_TRUE(comesTrue([&] { return marks() == 0; }));
  expectSameRows(rowsOfPlace(*database, {1}), before);
  EXPECT_TRUE(rowsOfPlace(*database, {2}).isEmpty());
}

TEST_P(SystemWorkTest, AKilledDeleteShowsNoSystemAndIsFinishedOnceItsProgramHasEnded) {
  addWholeSystem(*database, 2);
  run([&](LongJob::Worker& worker) {
    // The pause at USERS lets the step so far be committed, and the kill at AREA leaves the rest
    // undone.
    QObject::connect(&worker.database(), &TMyDatabase::written, [](const QString& table) {
      if (table == "USERS") QThread::msleep(35);  // ends the step
      if (table == "AREA") throw Kill();
    });
    SystemWork::remove(worker, {2});
  });
  // A deletion goes the other way round from a copy: the system's record goes early, so nobody
  // sees a half-deleted system, while the panels are still stored.
  EXPECT_EQ(count("ALRMSYS", 2) + count("USERS", 2), 0);
  EXPECT_EQ(count("DROVA", 2), 2);
  EXPECT_EQ(whyUnfinished(*database, {2, 1}), "System 2 is being deleted. Please try again later.");
  {
    // Stands for the program that is still at work. As long as this object lives the mark belongs
    // to somebody and nothing may be erased; at the end of the block it is given up.
    Marks running(*database);
    // "2/0" is system 2 as a whole, without a panel.
    running.set(UnfinishedPlace::kKind, "2/0", UnfinishedPlace::kDeleted);
    EXPECT_EQ(eraseLeftovers(), "");
    EXPECT_EQ(count("DROVA", 2), 2);
  }
  EXPECT_EQ(eraseLeftovers(), "");
  EXPECT_TRUE(rowsOfPlace(*database, {2}).isEmpty());
  EXPECT_EQ(marks(), 0u);
}

TEST_P(SystemWorkTest, StretchesAreShortAndTakeEveryRowOfThePlaceOnce) {
  Transaction transaction(*database);
  for (int n = 0; n < 1000; ++n) {
    // Up to 300 journal rows share a device number, more than a stretch may hold, so a stretch
    // must also be able to end within one device.
    database->insert("USRJRNL", {{"SYSTEMNO", 4}, {"DEVICENO", n / 300}, {"CHANGEDATE", kBeforeTheEvents.addSecs(n)}});
    // Panel 0 gets 700 rows and panel 1 the other 300. The last number of the key is negative, so
    // it can't be taken to start at 0.
    database->insert("DOORGRPI", {{"SYSTEMNO", 4}, {"DROVANTEERNO", n / 700}, {"DEVICENO", n / 130}, {"SUBDEVNO", -n}});
    // A quarter of the commands, 250, belong to panel 1.
    database->insert("CMDQUE", {{"SYSTEMNO", 4}, {"COMMANDID", n}, {"DROVANO", n % 4}});
  }
  transaction.commit();
  const struct {
    QString table;
    Place place;
    size_t rows;
  } cases[] = {{"USRJRNL", {4}, 1000}, {"DOORGRPI", {4}, 1000}, {"DOORGRPI", {4, 1}, 300}, {"CMDQUE", {4, 1}, 250}};
  for (const auto& [table, place, rows] : cases) {
    size_t seen = 0;
    KeyStretches stretches(*database, Schema::instance().table(table), place);
    while (const auto stretch = stretches.next()) {
      // Moves on behind this stretch. Without it the loop would be given the same one again.
      stretches.pass(*stretch);
      const Rows some =
          database->select(table, "SELECT 1 FROM \"" + table + "\" WHERE " + stretch->where, stretch->values);
      EXPECT_LE(some.size(), 200u);
      seen += some.size();
    }
    // The sum is right only if no row is left out and none is counted twice.
    EXPECT_EQ(seen, rows) << table.toStdString();
  }
}

INSTANTIATE_TEST_SUITE_P(Engines, SystemWorkTest, kEngines, engineName);

// Here it is the age of a mark that counts: the object that set it lives until the end of the
// test, and yet the place is erased once the mark is no longer renewed.
TEST(SystemWorkOnAServerTest, AMarkIsErasedAfterItsSilenceAndNotWhileItIsRenewed) {
  TestServer server;
  TMyDatabase database(server.alias());
  addWholeSystem(database, 1);
  const auto erase = [&](std::chrono::milliseconds silence) {
    return errorOf(
        runJob(server.alias(), [=](LongJob::Worker& worker) { SystemWork::eraseLeftovers(worker, silence); }));
  };
  EXPECT_EQ(errorOf(runJob(server.alias(),
                           [&](LongJob::Worker& worker) {
                             SystemWork::copy(worker, std::make_unique<SnapshotSource>(server.alias(), Place{1}),
                                              {.target = {2}, .buildsCards = true});
                           })),
            "");
  expectSameRows(rowsOfPlace(database, {2}), rowsOfPlace(database, {1}));

  Marks elsewhere(database);
  elsewhere.set(UnfinishedPlace::kKind, "2/0", UnfinishedPlace::kMade);
  // Without its system record, system 2 looks like a copy that was never finished.
  database.remove("ALRMSYS", {2});
  QTimer renewal;
  renewal.callOnTimeout([&] { elsewhere.renew(UnfinishedPlace::kKind, "2/0"); });
  renewal.start(100);
  // Renewed every 100 ms, the mark never comes near ten minutes of silence, so the users stay.
  EXPECT_EQ(erase(10min), "");
  EXPECT_TRUE(database.exists("USERS", {2}));
  renewal.stop();
  // Nobody renews it any more, and 200 ms of silence are enough.
  EXPECT_EQ(erase(200ms), "");
  EXPECT_TRUE(rowsOfPlace(database, {2}).isEmpty());
  EXPECT_TRUE(unfinishedPlaces(database).empty());
}

}  // namespace
