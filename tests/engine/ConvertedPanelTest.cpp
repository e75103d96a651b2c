/*
 * Runs the communications engine against simulated panels to see what it asks when a panel first
 * answers, and what a panel holds after its V8 record was converted. Two questions matter, one on
 * synchronisation and one on names. The answer to them is remembered beyond a single start, and
 * the reset calls make the engine ask again. The shell both answers the questions and keeps their
 * texts, so the tests count entries in its list.
 */
#include <gmock/gmock.h>

#include "RunningEngine.h"
#include "core/conversion/PanelConversion.h"
#include "core/records/UnseenRecords.h"
#include "support/V8Programming.h"

namespace {

using testing::ElementsAre;

// The operator has said no to both questions earlier in the same run, about another panel.
TEST(ConvertedPanel, GoesLiveAndGetsItsProgramming) {
  RunningEngine engine;
  engine.addUdpPort(1);
  const Row ofRestoredSite{{"SYNCHRONISED", false}, {"DOWNLOADEDNAMES", false}, {"UNSEEN", unseenWithUsers(Row())}};
  engine.addPanel(2, 1, DialStyle::Udp, ofRestoredSite);
  sim::UdpLine line;
  line.add({.address = 2});
  sim::SimulatedPanel& panel = line.add({.address = 3});
  // True only when the two questions together have been said exactly twice, so a repeated question
  // fails as well.
  const auto wasAsked = [&] {
    return engine.shell.said.filter("panel synchronisation").size() + engine.shell.said.filter("entity names").size() ==
           2;
  };
  engine.shell.answer = false;
  engine.communications.start(1);
  ASSERT_TRUE(comesTrue(wasAsked));
  const auto saysWhenNo = [&] { return !engine.shell.said.filter("If the database was restored").isEmpty(); };
  EXPECT_TRUE(saysWhenNo()) << "it may hold newer programming";
  bool isStopped = false;
  // Stopping finishes later and reports through the callback. The panel's record may go only after
  // that.
  engine.communications.stop([&] { isStopped = true; });
  ASSERT_TRUE(comesTrue([&] { return isStopped; }));
  // With its record and its queued work gone, panel 2 takes no part in the second start, and the
  // questions counted there belong to panel 3.
  engine.database->remove("DROVA", {1, 2});
  engine.site.queue.removeAll(1);

  engine.addPanel(3, 1, DialStyle::Udp, {{"NODETYPE", 1}, {"KVZINSTALLED", true}, {"UNSEEN", unseenAtFirst()}});
  programV8Panel(*engine.database, 3);
  convertPanel(engine.site, 3, PanelModel::Drovanteer10, InputNumbers::Renumbered);
  // Without these two resets the refusals from the first start would still hold, and panel 3 would
  // not be asked about.
  engine.communications.resetMigrationSyncAsked();
  engine.communications.resetMigrationNamesAsked();
  engine.shell.said.clear();
  engine.shell.answer = true;
  engine.communications.start(1);
  ASSERT_TRUE(comesTrue([&] { return engine.database->find("DROVA", {1, 3})->boolean("DOWNLOADEDNAMES"); }));
  ASSERT_TRUE(engine.isSettled(3));
  EXPECT_TRUE(wasAsked());
  EXPECT_FALSE(saysWhenNo());
  EXPECT_THAT(engine.shell.said.filter(QRegularExpression("^(failed|error): ")), ElementsAre());

  EXPECT_FALSE(isUnseen(*engine.database->find("DROVA", {1, 3}), RecordType::User));

  EXPECT_EQ(engine.database->find("COMMPATH", {1, 3, 1})->integer("STATIONNO"), 12);

  const Row input = *engine.database->find("INPUTS", {1, 3, 49});
  // Renumbering has moved the input to 49. The database and the panel must agree on that, and the
  // panel must have nothing at 33.
  EXPECT_FALSE(panel.records().find(0x30, 33));
  EXPECT_TRUE(panel.records().find(0x30, 49));
  EXPECT_TRUE(panel.records().find(0x70, input.integer("AREAV10")));
  EXPECT_EQ(panel.records().description(0x31, 1), "Main Hall");
}

TEST(ConvertedPanel, NamesThatWereRefusedAreOfferedAgainOnlyAfterTheNextConversion) {
  RunningEngine engine;
  engine.addUdpPort(1);
  sim::UdpLine line;
  for (const int panel : {2, 3}) {
    line.add({.address = panel});
    engine.addPanel(panel, 1, DialStyle::Udp, {{"DOWNLOADEDNAMES", false}});
  }
  // Makes a new TCommunications for each run and returns how often the names were asked about. The
  // run ends once both panels have told their build and the queue is empty.
  const auto questionsOfRun = [&](bool answer) {
    engine.shell.said.clear();
    engine.shell.answer = answer;
    TCommunications communications(engine.site, engine.options);
    communications.start(1);
    EXPECT_TRUE(comesTrue([&] {
      const auto isKnown = [&](int panel) { return communications.FindDrova(panel)->build > 0; };
      return isKnown(2) && isKnown(3) && engine.site.queue.count(1) == 0;
    }));
    stop(communications);
    return engine.shell.said.filter("entity names").size();
  };
  // Two panels lead to one question. The refusal then silences the second run although the answer
  // would be yes, and the reset lets the third run ask once. The reset is called on another object
  // than the runs use, so the memory is shared between them.
  EXPECT_EQ(questionsOfRun(false), 1);
  EXPECT_EQ(questionsOfRun(true), 0);
  engine.communications.resetMigrationNamesAsked();
  EXPECT_EQ(questionsOfRun(true), 1);
  for (const int panel : {2, 3}) EXPECT_TRUE(engine.database->find("DROVA", {1, panel})->boolean("DOWNLOADEDNAMES"));
}

}  // namespace
