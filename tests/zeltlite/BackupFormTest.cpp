/*
 * Drives the backup form with clicks and keys and judges it by the files in a temporary folder,
 * the events left in the database and the texts of the message boxes. open() has to come before
 * any use of form; after it a test prepares its answers, starts the work and waits until bStart is
 * enabled again. The work goes on beside the window, so a test can act while it runs. roomIn tells
 * the form how many bytes a disk has free, which lets a test fill a disk at will.
 */
#include <gmock/gmock.h>

#include <QCheckBox>
#include <QDateTimeEdit>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSemaphore>
#include <QSignalSpy>
#include <QTableView>

#include "support/Backups.h"
#include "windows/TestWorkspace.h"
#include "zeltlite/monitoring/MonitoringWindows.h"
#include "zeltlite/monitoring/TBackupForm.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// An operator who does something else before he answers.
struct SlowAnswers : BoxAnswers {
  // Runs once, while the next box is open and before it is answered.
  std::function<void()> beforeAnswer;

  bool eventFilter(QObject* object, QEvent* event) override {
    if (!beforeAnswer || event->type() != QEvent::Show || !qobject_cast<QMessageBox*>(object))
      return BoxAnswers::eventFilter(object, event);
    // Delayed until the box is really open. The timer belongs to the box and is dropped if the box
    // is gone by then.
    QTimer::singleShot(0, object, [this, object] {
      // Emptied before it is called, so that a box that opens in the meantime is answered in the
      // usual way.
      std::exchange(beforeAnswer, {})();
      // The first Show event is over by now, so the base class gets a new one to start its answer.
      QEvent shown(QEvent::Show);
      BoxAnswers::eventFilter(object, &shown);
    });
    return false;
  }
};

struct BackupFormTest : testing::Test {
  QTemporaryDir folder;
  TestWorkspace workspace;
  TDataModule1& site = workspace.data;
  SlowAnswers boxes;
  TBackupForm* form = nullptr;
  const QString today = "bak_" + QDate::currentDate().toString("ddMMyy");

  // May be called again within a test: old events are removed first, so the count is exact, and
  // form then points to the newly opened window.
  void open(int events) {
    site.database.remove("ALARM", {});
    addEvents(site.database, events);
    workspace.windows.add(monitoringWindows());
    form = static_cast<TBackupForm*>(workspace.open("TBackupForm"));
    enter("eFolder", folder.path());
  }
  QAbstractButton& button(const char* name) { return *form->findChild<QAbstractButton*>(name); }
  // Clicks near the left edge, where a check box or radio button has its mark; the middle of a
  // wide one may lie beside its text.
  void click(const char* name) { QTest::mouseClick(&button(name), Qt::LeftButton, {}, {8, button(name).height() / 2}); }
  // Replaces what is there, so an empty text leaves the field empty.
  void enter(const char* name, const QString& text) {
    form->findChild<QWidget*>(name)->setFocus();
    press(Qt::Key_A, Qt::ControlModifier);
    press(Qt::Key_Delete);
    type(text);
  }
  // The start button is enabled again only when the work is over, and the status is final only
  // then.
  QString statusAtTheEnd() {
    EXPECT_TRUE(comesTrue([&] { return button("bStart").isEnabled(); }));
    return form->findChild<QLabel*>("sbInfo")->text();
  }
  QString backUp() {
    click("bStart");
    return statusAtTheEnd();
  }
  QStringList files() { return QDir(folder.path()).entryList(QDir::Files); }
  qint64 eventsLeft() { return HistorySelection().count(site.database); }
};

TEST_F(BackupFormTest, BacksUpAsTableTextAndArchive) {
  open(30);
  EXPECT_EQ(backUp(), "Backup Successful!");
  EXPECT_EQ(readBackup(folder.filePath(today + ".db")).size(), 30);
  click("rbTextFile");
  EXPECT_EQ(backUp(), "Backup Successful!");
  EXPECT_EQ(eventsLeft(), 30);

  click("rbDBFile");
  click("rbCompress");
  click("cbDeleteRecords");
  enter("eFilename", "log");
  // The events lie one minute apart from 00:01 on, so a start at 00:11 takes numbers 11 to 30.
  // These 20 are saved and deleted, and 10 stay.
  form->findChild<QTimeEdit*>("cSTime")->setTime({0, 11});
  EXPECT_EQ(backUp(), "Backup Successful!");
  EXPECT_THAT(files(), ElementsAre(today + ".db", today + ".txt", "log.zip"));
  EXPECT_EQ(readBackup(folder.filePath("log.zip")).size(), 20);
  EXPECT_EQ(eventsLeft(), 10);
  EXPECT_THAT(boxes.texts, IsEmpty());

  // No answer is prepared, so Escape closes the question and the old archive stays as it was.
  EXPECT_EQ(backUp(), "Initialisation Failed!");
  EXPECT_EQ(readBackup(folder.filePath("log.zip")).size(), 20);
  // Now the archive is replaced. Its events were deleted by the first run, so the same period
  // gives an empty one.
  boxes.answers = {QMessageBox::Yes};
  EXPECT_EQ(backUp(), "Backup Successful!");
  EXPECT_THAT(readBackup(folder.filePath("log.zip")), IsEmpty());
  EXPECT_THAT(boxes.texts, ElementsAre("File Exists. Replace!", "File Exists. Replace!"));
}

TEST_F(BackupFormTest, RefusesBeforeAnythingIsWritten) {
  open(3);
  const auto refusal = [&] {
    EXPECT_EQ(backUp(), "Initialisation Failed!");
    return boxes.takeTexts().join('|');
  };
  // No name, a wildcard and a path that leads out of the chosen folder are refused alike.
  for (const QString name : {"", "*.db", "../log.db"}) {
    enter("eFilename", name);
    EXPECT_EQ(refusal(), "Please Specify a File Name!");
  }
  enter("eFilename", "log");
  // A pending alarm within the time of the events has to stop both a backup that deletes and the
  // plain removal.
  site.database.insert("ALARMAC", {{"SYSTEMNO", 1}, {"ALARMNUMBER", -1}, {"ALARMDATE", kBeforeTheEvents.addSecs(60)}});
  click("cbDeleteRecords");
  EXPECT_TRUE(refusal().contains("UnAcknowledged Alarms"));
  click("bRemove");
  EXPECT_TRUE(boxes.takeTexts().join('|').endsWith("Please acknowledge Alarms, to continue.."));
  // The alarm is still pending, so this also shows that the active system is reported first.
  site.database.insert("ALRMSYS", {{"SYSTEMNO", 7}, {"LIVESYSTEM", true}});
  EXPECT_TRUE(refusal().startsWith("Cannot backup while system is active"));
  EXPECT_THAT(files(), IsEmpty());
}

TEST_F(BackupFormTest, ErasingNeedsTheRightToMaintain) {
  workspace.forbidden = {"SystemCopy1"};
  open(3);
  EXPECT_EQ(backUp(), "Backup Successful!");
  EXPECT_FALSE(button("bRemove").isEnabled());
  EXPECT_FALSE(button("cbDeleteRecords").isEnabled());
  boxes.takeTexts();
  // The file exists from the first run. Without the right to maintain, the operator is asked for
  // another name and not offered to replace it.
  click("bStart");
  EXPECT_EQ(boxes.takeTexts(), QStringList{"File Exists. Please choose another name."});

  // On the next disk lies a volume of an older backup.
  open(1500);
  // Too little for the whole archive, so it is split into volumes and the second one, .z02, meets
  // the older file.
  form->roomIn = [](const QString&) { return 70'000; };
  click("rbCompress");
  const QString older = folder.filePath("old");
  QDir().mkpath(older);
  ASSERT_TRUE(QFile::copy(folder.filePath(today + ".db"), older + '/' + today + ".z02"));
  QTimer chooser;
  QObject::connect(&chooser, &QTimer::timeout, [&] {
    if (auto* dialog = qobject_cast<QFileDialog*>(qApp->activeModalWidget())) {
      EXPECT_TRUE(dialog->testOption(QFileDialog::ReadOnly));
      dialog->findChild<QLineEdit*>("fileNameEdit")->setText(older);
      // accept is protected in QFileDialog but public in QDialog.
      static_cast<QDialog*>(dialog)->accept();
    }
  });
  chooser.start(20);
  // Presses the button for another folder instead of giving an answer, which opens the chooser
  // that the timer fills in.
  boxes.beforeAnswer = [&] {
    for (QAbstractButton* each : qobject_cast<QMessageBox*>(qApp->activeModalWidget())->buttons())
      if (each->text().contains("Folder")) each->click();
  };
  EXPECT_EQ(backUp(), "Backup UnSuccessful!");
  EXPECT_THAT(boxes.takeTexts(), testing::Contains("File Exists. Please choose another folder."));
  EXPECT_TRUE(QFile::exists(older + '/' + today + ".z02"));
}

TEST_F(BackupFormTest, AFullDiskDeletesNothingUnlessTheBackupGoesOnElsewhere) {
  open(1500);
  form->roomIn = [](const QString&) { return 200'000; };
  click("cbDeleteRecords");
  boxes.answers = {QMessageBox::Abort};
  EXPECT_EQ(backUp(), "Backup UnSuccessful!");
  // The label names what is still to be written. At one event a minute, 08:21 is event 501 (8 x 60
  // + 21) and 01:00 on the next day is event 1500 (24 x 60 + 60).
  EXPECT_THAT(
      boxes.takeTexts(),
      ElementsAre("Disk Full!\r\nIf Spanned Backup, please INSERT next Disk! then OK\r\n\r\nLABEL DISK\r\nStart "
                  "Date -> 01/01/2020 08:21:00\r\nEnd Date -> 02/01/2020 01:00:00\r\n\r\nOtherwise ABORT!"));
  form->roomIn = [](const QString&) { return 70'000; };
  click("rbCompress");
  boxes.answers = {QMessageBox::Cancel};
  EXPECT_EQ(backUp(), "Backup UnSuccessful!");
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Please Insert Disk (2) of the Multi-disk Set."));
  // After a cancel between two disks the first volume is removed as well, and no event is deleted
  // although that was chosen.
  EXPECT_THAT(files(), IsEmpty());
  EXPECT_EQ(eventsLeft(), 1500);

  // The first disk is taken out, and its folder with it.
  const QString first = folder.filePath("first");
  QDir().mkpath(first);
  enter("eFolder", first);
  QTimer changeDisk;
  QObject::connect(&changeDisk, &QTimer::timeout, [&] {
    if (auto* chooser = qobject_cast<QFileDialog*>(qApp->activeModalWidget())) {
      chooser->findChild<QLineEdit*>("fileNameEdit")->setText(folder.path());
      static_cast<QDialog*>(chooser)->accept();
    }
  });
  changeDisk.start(20);
  const QString volume = today + ".z01";
  // Moves the first volume to the folder where the rest will go, so that the archive can be read
  // as a whole afterwards.
  boxes.beforeAnswer = [&] {
    EXPECT_TRUE(QFile::rename(first + '/' + volume, folder.filePath(volume)));
    EXPECT_TRUE(QDir().rmdir(first));
  };
  boxes.answers = {QMessageBox::Ok};
  // Only the first disk is small, so the second takes all the rest.
  form->roomIn = [first](const QString& disk) { return disk == first ? 70'000 : 1'000'000; };
  EXPECT_EQ(backUp(), "Backup Successful!");
  EXPECT_EQ(readBackup(folder.filePath(today + ".zip")).size(), 1500);
  EXPECT_EQ(eventsLeft(), 0);
}

TEST_F(BackupFormTest, ACancelDeletesNothingHoweverLongTheQuestionIsOpen) {
  open(30);
  click("cbDeleteRecords");
  // Holds the work at its question for free space until the test lets it go on. Shared, because
  // the form keeps roomIn longer than this test's locals live.
  const auto slowDisk = std::make_shared<QSemaphore>();
  form->roomIn = [slowDisk](const QString&) {
    slowDisk->acquire();
    return 1'000'000;
  };
  click("bStart");
  boxes.answers = {QMessageBox::Yes};
  // Returns only after the question is answered, so the cancel is certain to come before anything
  // is written.
  click("bCancel");
  slowDisk->release();
  EXPECT_EQ(statusAtTheEnd(), "Backup UnSuccessful!");
  EXPECT_THAT(files(), IsEmpty());

  click("bStart");
  boxes.answers = {QMessageBox::Yes};
  // Here the backup finishes while the question is still open. The file stays, but the Yes that
  // follows must still keep the events from being deleted.
  boxes.beforeAnswer = [&] {
    slowDisk->release();
    EXPECT_TRUE(comesTrue([&] { return files().contains(today + ".db"); }));
    QTest::qWait(200);  // time to do wrong
  };
  click("bCancel");
  EXPECT_EQ(statusAtTheEnd(), "Backup Successful! No events were deleted.");
  EXPECT_THAT(boxes.texts, ElementsAre("Cancel Backup?", "Cancel Backup?"));
  EXPECT_EQ(eventsLeft(), 30);
}

TEST_F(BackupFormTest, TakesChosenDaysWhole) {
  open(1);
  // Choosing a date also sets its time, to the first second of the day for the start and to the
  // last for the end.
  for (const auto& [date, time, limit] :
       {std::tuple("cSDate", "cSTime", QTime(0, 0)), {"cEDate", "cETime", QTime(23, 59, 59)}}) {
    form->findChild<QDateEdit*>(date)->setDate({2020, 1, 2});
    EXPECT_EQ(form->findChild<QTimeEdit*>(time)->time(), limit);
  }
}

TEST_F(BackupFormTest, TheNextAlarmShowsAfterTheNewestEventsWereRemoved) {
  open(30);
  auto* log = static_cast<QTableView*>(workspace.open("TEventLogDlg"));
  const int alarm = site.events.AddInternalAlarm("Old");
  site.alarms.refresh();
  site.alarms.acknowledge({alarm}, false);
  form->findChild<QTimeEdit*>("cSTime")->setTime({0, 11});
  // Far ahead, so that the alarm added today lies within the period.
  form->findChild<QDateEdit*>("cEDate")->setDate({2999, 1, 1});
  // The first click is declined and must remove nothing; the second removes 22: events 11 to 30
  // and the two that the alarm and its acknowledgement added.
  boxes.answers = {QMessageBox::No, QMessageBox::Yes};
  click("bRemove");
  EXPECT_THAT(boxes.texts, ElementsAre("Remove all Events between: \n01/01/2020 -> 01/01/2999\nAre You Sure?"));
  click("bRemove");
  EXPECT_EQ(statusAtTheEnd(), "Events removed: 22");
  EXPECT_TRUE(comesTrue([&] { return log->model()->rowCount() == 10; }));

  const QSignalSpy added(&site.alarms, &PendingAlarms::added);
  // Ten events are left, so numbering goes on at 11, below numbers that were already shown. A log
  // that only looked for higher numbers would miss this alarm.
  EXPECT_EQ(site.events.AddInternalAlarm("New"), -11);
  site.alarms.refresh();
  EXPECT_EQ(added.size(), 1);
  EXPECT_TRUE(comesTrue([&] { return log->model()->index(0, 1).data() == "New"; }));
}

}  // namespace
