#include <gmock/gmock.h>

#include <QFileDialog>
#include <QLineEdit>
#include <QSpinBox>

#include "base/ByteWriter.h"
#include "engine/RunningEngine.h"
#include "support/Backups.h"
#include "support/Files.h"
#include "support/FindButton.h"
#include "windows/control/ResultLines.h"
#include "zeltlite/ShellFixture.h"
#include "zeltlite/monitoring/TCommand_AlarmBuffer.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(BufferHeaderTest, TellsWhichRecordsToFetch) {
  const struct {
    BufferHeader header;
    std::vector<BufferHeader::Range> requests;
  } cases[] = {
      {{0, 10, 60, 1000}, {{10, 60}}},
      {{0, 10, 500, 1000}, {{400, 500}}},
      {{0, 1010, 1060, 1000}, {{10, 60}}},
      {{1, 10, 0, 1000}, {{10, 109}}},
      {{1, 950, 0, 1000}, {{848, 948}}},
      {{0, 50, 20, 1000}, {{1, 48}, {948, 1000}}},
      {{0, 2, 1, 1000}, {{900, 1000}}},
      {{0, 9, 1, 50}, {{1, 7}}},
      {{2, 10, 60, 1000}, {}},
      {{3, 10, 60, 1000}, {{0, 0}}},
      {{0, 10, 60, 0}, {}},
  };
  for (const auto& [header, requests] : cases)
    EXPECT_TRUE(header.requests(100) == requests) << header.flag << ' ' << header.remove << ' ' << header.add;
}

TEST(FullLogTest, HeadersAreReadByModelAndShortRepliesDropped) {
  TestWorkspace workspace;
  workspace.database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 8}, {"NODETYPE", 1}});
  workspace.database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 10}, {"NODETYPE", 2}});
  auto* window = workspace.show(new TCommand_AlarmBuffer(workspace));
  window->findChild<QSpinBox*>()->setValue(5000);
  const auto requested = [&](const QByteArray& reply) {
    workspace.replies().deliver(reply);
    QStringList requests;
    for (const Row& row : workspace.database->rows("CMDQUE"))
      requests += QStringList{row.text("DESCRIPTION"), row.text("DROVANO"),   row.text("REQTYPE"),
                              row.text("DEVTYPE"),     row.text("DEVSTRTNO"), row.text("DEVFNSHNO")}
                      .join(' ');
    workspace.data.queue.removeAll(1);
    return requests;
  };
  const QByteArray newer = ByteWriter().byte(63).word(10).byte(7).byte(2).word(1).word(6000).word(9000).data();
  const QByteArray v8 = ByteWriter().byte(61).word(8).byte(13).byte(0xFC).word(1).word(6000).zeros(6).word(9000).data();
  EXPECT_THAT(requested(newer), ElementsAre("Access Buffer Record 10 42 64 1000 6000"));
  EXPECT_THAT(requested(v8), ElementsAre("Alarm Buffer Record 8 40 62 5000 6000"));
  EXPECT_THAT(requested(newer.chopped(1)), IsEmpty());
  EXPECT_THAT(requested(v8.chopped(1)), IsEmpty());
  workspace.replies().deliver(ByteWriter().byte(62).word(8).zeros(13).data());
  EXPECT_EQ(window->results().rowCount(), 0);
}

TEST(FullLogTest, OnlyMaintenanceReplacesABackup) {
  const QTemporaryDir folder;
  const QString backup = folder.filePath("night.zip");
  putFile(backup, "the whole site");
  TestWorkspace workspace;
  workspace.forbidden = {"SystemCopy1"};
  auto* window = workspace.show(new TCommand_AlarmBuffer(workspace));
  BoxAnswers boxes;
  boxes.answers = {QMessageBox::Yes};
  withDialog([&](QDialog&) {
    type(folder.filePath("night"));
    QTest::keyClick(qApp->activeModalWidget(), Qt::Key_Return);
  });
  click(window, "Zip DB");
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("File Exists. Please choose another name."));
  EXPECT_EQ(fileContent(backup), "the whole site");
}

struct FullLogOfPanels : ShellFixture {
  QTemporaryDir folder;
  sim::UdpLine line;

  ~FullLogOfPanels() override { form.reset(); }

  void startWith(int nodeType) {
    database->insert("ALRMSYS", {{"SYSTEMNO", 1}, {"LIVESYSTEM", true}, {"POLLRATE", 5}});
    database->insert("PORTS", udpPort());
    database->insert("DROVA", {{"SYSTEMNO", 1},
                               {"DROVANTEERNO", 1},
                               {"DESCRIPTION", "Quay"},
                               {"PORT", 1},
                               {"MODE", int(DialStyle::Udp)},
                               {"NODETYPE", nodeType}});
    addGuard();
    form = std::make_unique<TMainForm>(*database, windows, [](TDataModule1& site) {
      return makePanelCommunications(site, {.ownAddress = QHostAddress::LocalHost, .timings = inAHurry()});
    });
    form->start();
    logOn();
  }
  Rows saved(QWidget* window, const QString& button, const QString& file) {
    withDialog([&](QDialog&) {
      type(folder.filePath("events"));
      QTest::keyClick(qApp->activeModalWidget(), Qt::Key_Return);
    });
    click(window, button);
    EXPECT_TRUE(comesTrue([&] { return QFile::exists(folder.filePath(file)); }));
    return readBackup(folder.filePath(file));
  }
};

TEST_F(FullLogOfPanels, IsRecalledSavedAndZippedAndRaisesNoAlarm) {
  sim::SimulatedPanel& panel = line.add({.address = 1});
  for (char input = 1; input <= 25; ++input)  // alarms from before the computer's time
    panel.records().remember(QByteArray::fromHex("0000213A 00") + input + QByteArray(6, 0));
  panel.records().remember(QByteArray::fromHex("0000213A 4B 01020304050607"));
  startWith(2);
  ASSERT_TRUE(comesTrue([&] { return panel.isLoggedIn() && form->site().queue.count(1) == 0; }));
  item("mnuAlarmBuffer").trigger();
  auto* window = qobject_cast<TCommand_AlarmBuffer*>(form->find("TCommand_AlarmBuffer"));
  ASSERT_TRUE(window);
  boxes.takeTexts();
  click(window, "Re&call");
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("At least one Drovanteer must be selected"));

  click(window, "All");
  for (const int count : {10, 100}) {
    window->findChild<QSpinBox*>()->setValue(count);
    click(window, "Re&call");
    ASSERT_TRUE(comesTrue([&] { return form->site().queue.count(1) == 0; }));
    EXPECT_EQ(window->results().rowCount(), std::min(count, 25) + 1);
  }
  EXPECT_TRUE(form->site().alarms.isEmpty());
  EXPECT_THAT(database->select("ALARM", R"(SELECT * FROM "ALARM" WHERE "DATA1" IN (0, 75))"), IsEmpty());

  const Rows events = saved(window, "Save DB", "events.db");
  ASSERT_EQ(events.size(), 26);
  for (int line = 0; line < 26; ++line) {
    EXPECT_EQ(events[line].integer("ALARMNUMBER"), line + 1);
    EXPECT_EQ(events[line].text("ALARMDETAILS"), window->results().index(line, 1).data().toString());
  }
  EXPECT_EQ(events.back().integer("DEVNO"), 1);
  EXPECT_EQ(events.back().text("DROVANAME"), "Drova 1 (Quay)");
  EXPECT_TRUE(saved(window, "Zip DB", "events.zip") == events);
  EXPECT_THAT(QDir(folder.path()).entryList(QDir::Files), ElementsAre("events.db", "events.zip"));
  EXPECT_THAT(boxes.texts, IsEmpty());
}

}  // namespace
