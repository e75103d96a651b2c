/*
 * Checks that timers known only to the panel survive an editor that was opened and filled in
 * before the system was active. A simulated panel on a UDP line holds the timers while the
 * database has none. The save is refused first, then communications start, the form uploads, and a
 * second save may change one value and leave the rest.
 */
#include "core/records/UnseenRecords.h"
#include "engine/RunningEngine.h"
#include "zeltlite/editors/EditorsFixture.h"

namespace {

constexpr quint8 kTimersCode = 0x35;
const QByteArray kOwnTimers(21, 5);

// Panels can be added only while no system is active, and their editors stand open then. How it is reached may be
// entered last.
TEST_F(EditorsTest, APanelKeepsItsTimersWhenOneIsEnteredBeforeTheSystemIsActive) {
  sim::UdpLine line;
  sim::SimulatedPanel& panel = line.add({.address = kV8, .model = PanelModel::V8});
  panel.records().put(kTimersCode, 0, kOwnTimers);
  database.insert("PORTS", udpPort());
  database.update("DROVA", {1, kV8}, {{"PORT", 1}, {"UNSEEN", unseenAtFirst()}});

  TZeltForm* form = open("TE_TimersFrm");
  enter(form, "SIRENTIME", "9");
  boxes.answers = {QMessageBox::No};
  press(Qt::Key_F3);
  EXPECT_TRUE(boxes.takeTexts().join("").startsWith("Not all of Drovanteer 1 has been uploaded yet"));
  form->run(EditorCommand::Cancel);

  database.update("DROVA", {1, kV8}, {{"MODE", int(DialStyle::Udp)}});
  database.update("ALRMSYS", {1}, {{"LIVESYSTEM", true}, {"POLLRATE", 5}});
  workspace.data.session.GlobalSystemLive = true;
  TCommunications communications(workspace.data, {.ownAddress = QHostAddress::LocalHost, .timings = inAHurry()});
  communications.start(1);
  // The queue has to be empty before the panel's records are compared, or a transfer could still
  // be under way.
  const auto isDone = [&] { return comesTrue([&] { return workspace.data.queue.count(1) == 0; }); };
  EXPECT_TRUE(comesTrue([&] { return panel.isLoggedIn(); }) && isDone());
  // Logging in and working off the queue must not overwrite the panel's timers with empty ones.
  EXPECT_EQ(panel.records().find(kTimersCode), kOwnTimers);

  withDialog([](QDialog& dialog) { dialog.accept(); });
  form->run(EditorCommand::Upload);
  EXPECT_TRUE(comesTrue([&] { return form->pages().number("DOOROPENTIME") == 5; }) && isDone());
  enter(form, "SIRENTIME", "9");
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), testing::IsEmpty());
  EXPECT_TRUE(isDone());
  // Of the 21 bytes, 20 are still 5 and one is the 9 just typed.
  const QByteArray sent = panel.records().find(kTimersCode).value_or(QByteArray());
  EXPECT_EQ(sent.count(5), kOwnTimers.size() - 1);
  EXPECT_EQ(sent.count(9), 1);
  stop(communications);
}

}  // namespace
