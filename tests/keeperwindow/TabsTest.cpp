/*
 * Works the window's tabs through their controls and checks which job a click on bStart puts into
 * the queue, or which refusal it shows instead. SetUp reserves the worker, so that a job stays in
 * the queue, where takeJob() inspects and removes it; refusal() is its counterpart for input that
 * must not get that far. Tests that need jobs to run release the worker or open a new form.
 * Besides the tabs, the tests cover closing and reopening the window, error boxes, the status
 * line, a missing database and clients on a server.
 */
#include <QLabel>
#include <QListWidget>
#include <QSignalSpy>
#include <QTreeWidget>

#include "backupkeeper/jobs/JobChecks.h"
#include "backupkeeper/jobs/OtherPrograms.h"
#include "backupkeeper/window/StatusLine.h"
#include "core/site/Marks.h"
#include "core/work/transfers/LostTimedCommands.h"
#include "keeperwindow/KeeperFixture.h"
#include "machine/programs/InstanceLock.h"
#include "machine/zip/Zip.h"
#include "support/Files.h"
#include "support/OtherClient.h"
#include "support/TestServer.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// No job runs: what is queued can be looked at.
struct TabsTest : KeeperFixture {
  void SetUp() override {
    KeeperFixture::SetUp();
    open(database.alias());
    // Holds all jobs back until a test calls reserveWorker({}). It counts for this form only, not
    // for one that a test opens later.
    form->reserveWorker(0);
    // A fixed start date makes the proposed archive names predictable.
    the<QDateEdit>("cSDate").setDate({2025, 1, 5});
  }

  // Expects exactly one job and no box left unread, so a test has to take expected texts first.
  // With an empty queue it returns a default job, as front() would have nothing to refer to. The
  // queue is empty afterwards, ready for the next click.
  TJob takeJob() {
    EXPECT_THAT(boxes.takeTexts(), IsEmpty());
    EXPECT_EQ(form->queue().jobs().size(), 1);
    const TJob job = form->queue().IsEmpty() ? TJob() : form->queue().jobs().front();
    form->queue().ClearAll();
    return job;
  }

  // Clicks bStart, which must queue nothing, and returns the texts of the boxes, joined by "|". An
  // empty result means that no box came, as after a cancelled log-in.
  QString refusal() {
    click("bStart");
    EXPECT_TRUE(form->queue().IsEmpty());
    return boxes.takeTexts().join('|');
  }

  // Looks at system 2, the live one, whichever system the job is for. The computer's name is
  // replaced, so that the expected texts hold on any machine.
  QString newestEvent() {
    const Row event = database->rows("ALARM", {2}).at(0);
    return event.text("USERNAME") + ": " + event.text("ALARMDETAILS").replace(" on " + computerName(), " on HERE");
  }

  QString write(const QString& name, const QByteArray& bytes) {
    putFile(folder.filePath(name), bytes);
    return folder.filePath(name);
  }

  // The entry is first written as a file into the test's folder and stays there, so a later call
  // with the same entry name overwrites it.
  QString archive(const QString& name, const QString& entry, const QByteArray& bytes) {
    zipFiles(folder.filePath(name), {write(entry, bytes)});
    return folder.filePath(name);
  }
};

TEST_F(TabsTest, ARepeatingBackupTakesThePeriodBeforeItsRun) {
  EXPECT_EQ(the<QComboBox>("CB_BSystemNo").currentText(), "2  (Works)");
  the<QDateEdit>("cEDate").setDate({2025, 1, 6});
  // The name is made of both dates as day, month and year: 5 and 6 January 2025 give 050125 and
  // 060125.
  EXPECT_EQ(text("L_FileName"), folder.filePath("bck_050125060125.zip"));
  the<QDateEdit>("dtpExecDate").setDate({2025, 3, 31});
  the<QTimeEdit>("dtpExecTime").setTime({2, 30});
  pick("CB_BRun", "Monthly");
  click("RB_BckBoth");
  the<QComboBox>("CB_VolumeSize").setEditText("1,44");
  // With a repeating run the period follows from the time of the run, so the dates can't be
  // chosen.
  EXPECT_FALSE(the("cSDate").isEnabled() || the("CB_All").isEnabled());
  click("bStart");

  EXPECT_EQ(shownTab(), "Job Queue");
  EXPECT_FALSE(the("bStart").isEnabled());
  const TJob job = takeJob();
  // One month before 31/03/2025 would be 31 February, so the period begins on the 28th, at the
  // same time of day. The archive's name follows these dates and no longer the ones in the grey
  // fields.
  EXPECT_EQ(job.Description,
            "Backup Event History and User Journals 31/03/2025 02:30:00 -> 28/02/2025 02:30:00 for system 2");
  EXPECT_EQ(job.Folder + job.ArchiveName, folder.filePath("bck_280225310325"));
  // The comma that was typed counts as a decimal point.
  EXPECT_EQ(job.VolumeSize, 1.44);
  EXPECT_EQ(newestEvent(), "System: Morva data backup created by System on HERE. Run Monthly");
}

TEST_F(TabsTest, ABackupTakesChosenDaysWhole) {
  the<QDateEdit>("cEDate").setDate({2025, 1, 5});
  click("bStart");
  // The same day as start and end isn't an empty period: it goes from 00:00:00 to 23:59:59.
  const TJob job = takeJob();
  EXPECT_EQ(job.FromTime.time, QTime(0, 0));
  EXPECT_EQ(job.ToTime.time, QTime(23, 59, 59));
}

TEST_F(TabsTest, WhatWouldSpoilABackupIsRefused) {
  // Being a number isn't enough: 0.05 and 0 are refused, and so is "inf", which some conversions
  // accept as a number.
  for (const char* size : {"big", "0.05", "0", "inf"}) {
    the<QComboBox>("CB_VolumeSize").setEditText(size);
    EXPECT_EQ(refusal(), kBadVolumeSize) << size;
  }
  JobTab& tab = form->showTab(JobKind::Backup);
  // Bad file names are refused at the choice already, by an exception instead of a box.
  for (const char* name : {"1st", "Site v1.2", "Site v1.2.zip"})
    EXPECT_THROW(tab.choose(folder.filePath(name)), JobRefusal) << name;
  // The semicolon separates the fields of a line in the queue file. A folder with one can be
  // chosen, but the start is refused.
  QDir(folder.path()).mkdir("a;b");
  tab.choose(folder.filePath("a;b/My_1.ZIP"));
  EXPECT_EQ(text("L_FileName"), folder.filePath("a;b/My_1.zip"));
  click("cbCompress");
  EXPECT_EQ(text("L_FileName"), folder.filePath("a;b/My_1.db"));
  EXPECT_TRUE(refusal().contains("can't hold a \";\""));
  // The end is now a day before the start. This complaint comes ahead of the one about the
  // semicolon, which is still in the path.
  the<QDateEdit>("cEDate").setDate({2025, 1, 4});
  EXPECT_EQ(refusal(), "Start date and time must be earlier than the end date and time to perform this action.");
  click("CB_All");
  EXPECT_TRUE(refusal().contains("can't hold a \";\"")) << "the dates are grey";
}

TEST_F(TabsTest, AnOldArchiveIsAskedAboutAndStaysUntilTheJobRuns) {
  form->showTab(JobKind::FullBackup).choose(folder.filePath("Night"));
  const QString old = write("Night.zip", "old");
  // Cancel is for the click within refusal(), Ok for the one after it.
  boxes.answers = {QMessageBox::Cancel, QMessageBox::Ok};
  EXPECT_EQ(refusal(), "File Already exists. Are you sure you want to overwrite file ?");
  click("bStart");
  // The question has been answered, but its text must be taken away, or takeJob() would report it.
  boxes.takeTexts();
  // The job carries the consent for this very file, as the overwriting happens only when it runs.
  EXPECT_THAT(takeJob().confirmed.keys(), ElementsAre(old));
  EXPECT_TRUE(QFile::exists(old));
}

TEST_F(TabsTest, AJsonExportKeepsItsFormatAndFileAndRunsAtOnce) {
  form->showTab(JobKind::Export);
  pick("CB_ESysNo", "1");
  pick("CB_EDrovaNo", "4");
  pick("CB_ERun", "Weekly");
  // Weekly and 2099 are set while their fields can still be seen. Choosing JSON hides them, and
  // the job must then ignore them.
  the<QDateEdit>("DTP_EStartDate").setDate({2099, 1, 1});
  pick("CB_ETo", "JSON");
  EXPECT_FALSE(the("CB_ERun").isVisible() || the("DTP_EStartDate").isVisible() || the("TB_E_Compress").isVisible());
  click("bStart");
  const TJob job = takeJob();
  EXPECT_EQ(job.format, ExportFormat::Json);
  EXPECT_EQ(job.OutFile, "exp_JSON_" + job.RunTime.text("ddMMyy") + ".panel");
  EXPECT_EQ(job.Description, "Export system no 1 drovanteer no 4");
  // Neither the weekly period nor the start in 2099 has reached the job.
  EXPECT_TRUE(job.Period == RunPeriod::Once && job.RunTime <= WallTime::now());
}

TEST_F(TabsTest, ADeleteNeedsTheWizardAndAnOperatorWithTheRight) {
  form->showTab(JobKind::Delete);
  // This site is a file. The option to force clients out belongs to a server, as in the last test.
  EXPECT_FALSE(form->findChild<QWidget*>("cbDForceExit"));
  pick("CB_DSysNo", "1");
  pick("CB_DDrovaNo", "3");
  click("bStart");
  // The first is no operator of the site, the second has no right to maintain it, and the third
  // has. Each click on Next uses up one name.
  logins.names = QStringList{"nobody", "porter", "guard"};
  for (int refused = 0; refused < 2; ++refused) {
    click("Next");
    EXPECT_THAT(boxes.takeTexts(), ElementsAre("To perform this operation you must be a valid Morva operator with "
                                               "System Maintenance Privileges."));
    EXPECT_TRUE(form->queue().IsEmpty());
  }
  pick("CB_DSysNo", "2");  // as a refresh might, behind the wizard
  click("Next");
  // The job still has system 1 and drovanteer 3, as they were when the wizard opened, not what the
  // boxes behind it show now.
  EXPECT_EQ(takeJob().Description, "Deleting drovanteer no 3 from system no 1 ");
  EXPECT_EQ(newestEvent(), "GUARD: Morva delete system created by GUARD on HERE.");
  EXPECT_TRUE(form->showTab(JobKind::Delete).isVisible()) << "the wizard is closed";
}

TEST_F(TabsTest, EscapeLeavesTheWizard) {
  const JobTab& tab = form->showTab(JobKind::Delete);
  click("bStart");
  // The wizard takes the place of the tab, so a hidden tab shows that it is open.
  ASSERT_FALSE(tab.isVisible());
  press(Qt::Key_Escape);
  EXPECT_TRUE(tab.isVisible());
  EXPECT_TRUE(form->queue().IsEmpty());
}

TEST_F(TabsTest, EnterOverwritesNoArchive) {
  form->showTab(JobKind::FullBackup).choose(folder.filePath("Night"));
  write("Night.zip", "old");
  // Without the filter the question stays open until a real key answers it.
  qApp->removeEventFilter(&boxes);
  // Has to be set up before the click, which doesn't return while the question is open. The timer
  // fires inside the question's own event loop.
  QTimer::singleShot(0, [] { press(Qt::Key_Return); });
  form->reserveWorker(0);
  click("bStart");
  // Return presses the default button, so that button must not be the one that overwrites.
  EXPECT_TRUE(form->queue().IsEmpty());
}

TEST_F(TabsTest, WhatWasChosenAndIsGoneTurnsIntoNothingElse) {
  form->showTab(JobKind::Delete);
  pick("CB_DSysNo", "1");
  pick("CB_DDrovaNo", "3");
  database->remove("DROVA", {1, 3});
  // Drovanteer 4 is still in the list, but must not slip into the place of the deleted 3. The same
  // holds below for system 2 when system 1 goes.
  trigger(the("CB_DSysNo"), "&Refresh");
  EXPECT_EQ(refusal(), "You must select a drovanteer, or ALL!");
  database->remove("ALRMSYS", {1});
  trigger(the("CB_DSysNo"), "&Refresh");
  EXPECT_EQ(refusal(), "You must select a system number!");
}

TEST_F(TabsTest, ACopyIsCheckedInOrder) {
  form->showTab(JobKind::Copy);
  pick("CB_CSysNo", "1");
  // The table follows the order of the checks: the system number comes before the drovanteer
  // number, so with 7 and "x" the complaint is about the system. System 1 with its panels 3 and 4,
  // and the live system 2, come from the fixture.
  const struct {
    const char *source, *system, *panel, *refusal;
  } cases[] = {{"ALL", "", "", "You must enter a new system number!"},
               {"ALL", "x", "", "New system number must be an integer value!"},
               {"ALL", "0", "", "New system number must be in the range 1 to 99999!"},
               {"ALL", "2", "", "New system number already exists!"},
               {"3", "", "5", "You must enter a new system number!\nIt can be the drovanteer's own system."},
               {"3", "1", "", "You must enter a new drovanteer number!"},
               {"3", "7", "x", "New system number does not Exist!"},
               {"3", "2", "x", "New drovanteer number must be an integer value!"},
               {"3", "1", "0", "New drovanteer number must be in the range 1 to 1024!"},
               {"3", "2", "5", "Cannot import into active system.\nChange or De-Activate system first."},
               {"3", "1", "4", "New drovanteer number already exists!"}};
  for (const auto& typed : cases) {
    pick("CB_CDrovaNo", typed.source);
    the<QLineEdit>("E_CNewSysNo").setText(typed.system);
    the<QLineEdit>("E_CNewDrovaNo").setText(typed.panel);
    EXPECT_EQ(refusal(), typed.refusal);
  }
  EXPECT_EQ(form->focusWidget(), &the("E_CNewDrovaNo"));
  // The refusal has put the focus on the field at fault and selected its content, so typing 5
  // replaces the 4 instead of making it 45.
  QTest::keyClicks(form->focusWidget(), "5");
  EXPECT_EQ(the<QLineEdit>("E_CNewDrovaNo").text(), "5");
  the<QLineEdit>("E_CDrovaDesc").setText("a;b");
  EXPECT_TRUE(refusal().contains("can't hold a \";\""));

  pick("CB_CDrovaNo", "ALL");
  the<QLineEdit>("E_CNewSysNo").setText("7");
  the<QLineEdit>("E_CSysDesc").setText("Annex");
  click("bStart");
  const TJob job = takeJob();
  EXPECT_EQ(job.Description, "Copy system no 1 as system no 7");
  // Joined, the two descriptions show that only one is filled: the "a;b" still typed for a
  // drovanteer isn't taken along when ALL is copied. Nor is its number, as the next line shows.
  EXPECT_EQ(job.NewSystemDescription + job.NewPanelDescription, "Annex");
  EXPECT_EQ(job.NewPanelNo, 0);
}

TEST_F(TabsTest, AnImportTakesItsSourceFromTheArchive) {
  JobTab& tab = form->showTab(JobKind::Import);
  EXPECT_EQ(refusal(), "Please select an IMPORT Zip file!");
  // A proper archive, but without the Export.cfg that marks an export.
  EXPECT_THROW(tab.choose(archive("other.zip", "FullBackup.cfg", "x")), JobRefusal);
  EXPECT_THROW(tab.choose(write("none.zip", "no archive")), JobRefusal);
  // This one can be chosen, since the entry exists. The start then fails, because the line below
  // SYSTEM has to be a number as a whole.
  tab.choose(archive("bad.zip", "Export.cfg", "SYSTEM\r\n1 or 1=1\r\n\r\n"));
  EXPECT_EQ(refusal(), "Export file does not contain system information!");

  // The first line says what was exported, then come the system number 8 and the drovanteer number
  // 9. So a new drovanteer number can be given, but no description for a system.
  tab.choose(archive("exp.zip", "Export.cfg", "DROVANTEER\r\n8\r\n9\r\n"));
  EXPECT_TRUE(the("E_INewDrovaNo").isEnabled() && !the("E_ISysDesc").isEnabled());
  the<QLineEdit>("E_INewSysNo").setText("1");
  the<QLineEdit>("E_INewDrovaNo").setText("5");
  click("bStart");
  const TJob job = takeJob();
  EXPECT_EQ(job.Description, "Import system no 8 drovanteer no 9 as system no 1 drovanteer no 5");
  EXPECT_EQ(job.archiveToRead(), folder.filePath("exp.zip"));
}

TEST_F(TabsTest, ARestoreAsksForAnOperatorWhileThereIsOne) {
  form->showTab(JobKind::Restore).choose(archive("full.zip", "FullBackup.cfg", "x"));
  // No text, because the log-in was cancelled without a box; that it was asked for shows in the
  // count.
  EXPECT_EQ(refusal(), "");
  EXPECT_EQ(logins.asked, 1);
  markTimedCommandsLost(*database, QDateTime::currentDateTime());
  EXPECT_EQ(refusal(), "");
  EXPECT_EQ(logins.asked, 2) << "a repair does so, too";
  // From here on a restore starts without a log-in: the count is still 2 at the end.
  noteRestore(*database);
  click("bStart");
  EXPECT_EQ(takeJob().Description, "Restore") << "the one before may have been of another site";
  database->remove("CONFIG", {-100});
  // An empty key removes all operators, so nobody is left who could log in.
  database->remove("ALUSER", {});
  form->showTab(JobKind::Restore);
  click("bStart");
  EXPECT_EQ(takeJob().Description, "Restore");
  EXPECT_EQ(logins.asked, 2);
}

TEST_F(TabsTest, TheQueueIsManagedByItsMenuAndComesBackAtTheNextStart) {
  click("bStart");
  auto& view = the<QTreeWidget>("LV_JobQueue");
  // Without a selected row the item must do nothing, not fall back on the first job.
  trigger(view, "Suspend");
  EXPECT_EQ(view.topLevelItem(0)->text(2), "Waiting") << "no row is selected";
  view.setCurrentItem(view.topLevelItem(0));
  trigger(view, "Suspend");
  boxes.answers = {QMessageBox::No, QMessageBox::Yes};
  // With a job waiting the window asks before it closes. No keeps it open, and the second close()
  // gets the Yes.
  EXPECT_FALSE(form->close());
  EXPECT_TRUE(form->close());

  // Stands for the next start: a new form reads the queue that the old one has left. The old
  // form's controls are gone, so the list is looked up again.
  open(database.alias());
  EXPECT_EQ(shownTab(), "Job Queue");
  auto& again = the<QTreeWidget>("LV_JobQueue");
  EXPECT_EQ(again.topLevelItem(0)->text(2), "Suspended");
  again.setCurrentItem(again.topLevelItem(0));
  trigger(again, "Delete");
  // A deleted job doesn't vanish without a trace, but goes to the log as Cancelled.
  EXPECT_EQ(the<QTreeWidget>("LV_JobLog").topLevelItem(0)->text(2), "Cancelled");
  EXPECT_FALSE(again.actions().first()->isEnabled());
}

TEST_F(TabsTest, WhileMorvaRunsTheWindowClosesWithoutAQuestionAndTheScheduleGoesOn) {
  click("bStart");
  // Holding this lock makes the test pass for the running main program.
  const InstanceLock morva(kMainProgramRuns);
  const QSignalSpy ended(&*form, &TBackupkeeper_Form::closed);
  form->close();
  EXPECT_TRUE(form->isHidden());
  EXPECT_THAT(boxes.texts, IsEmpty());
  // The window is only hidden. The signal would mean the end of the keeper, and with it of the
  // schedule.
  EXPECT_EQ(ended.size(), 0);
  form->reserveWorker({});
  // The job runs although the window is hidden.
  EXPECT_TRUE(comesTrue([&] { return form->queue().history().size() == 1; }));
}

TEST_F(TabsTest, AnOpenErrorBoxStopsNoJobAndStandsOnce) {
  qApp->removeEventFilter(&boxes);
  // System 9 doesn't exist, so all three jobs fail.
  for (int i = 0; i < 3; ++i)
    form->queue().AddJob({.kind = JobKind::Export, .Description = "Export", .Period = RunPeriod::Daily, .SystemNo = 9});
  form->reserveWorker({});
  // All three get their turn while the first box still waits for an answer, since the test accepts
  // it only further down.
  ASSERT_TRUE(comesTrue([&] { return form->queue().history().size() == 3; }));
  const auto open = form->findChildren<QMessageBox*>();
  ASSERT_EQ(open.size(), 1);
  EXPECT_EQ(open[0]->text(), "Export has failed.\nSystem number 9 does not exist.");
  // The status shows the error for as long as the box is open, and turns to ready once it is
  // accepted.
  EXPECT_TRUE(comesTrue([&] { return the<QLabel>("lblStatus").text() == "Error performing task."; }));
  open[0]->accept();
  EXPECT_TRUE(comesTrue([&] { return the<QLabel>("lblStatus").text() == "Ready for next task."; }));
}

TEST(StatusLineTest, ALongTextKeepsItsEnd) {
  StatusLine line([] { return StatusLine::State::Ready; });
  // Too narrow for the text below, so the line has to shorten it.
  line.resize(500, line.sizeHint().height());
  line.show();
  line.showProgress({.text = "Failed: Purge Event History up to 27/12/2026 00:23:01 for system 99999"});
  const QList<QLabel*> labels = line.findChildren<QLabel*>();
  const auto step =
      std::ranges::find_if(labels, [](const QLabel* label) { return label->text().startsWith("Failed"); });
  ASSERT_NE(step, labels.end());
  EXPECT_TRUE((*step)->text().endsWith("99999"));
  // The text begins with "Failed", ends with the system number and still fits its label, so what
  // is left out lies in between.
  EXPECT_LE((*step)->fontMetrics().horizontalAdvance((*step)->text()), (*step)->width());
}

TEST_F(TabsTest, WithoutADatabaseOnlyRestoreWorksAndNoneIsMade) {
  // Goes into the queue of the first form; the one opened next on the missing file finds it there.
  form->queue().AddJob({.kind = JobKind::FullBackup, .Folder = folder.path(), .ArchiveName = "n"});
  const DatabaseAlias missing{.database = folder.filePath("morva.db")};
  open(missing);
  EXPECT_EQ(shownTab(), "DB Restore");
  EXPECT_TRUE(the<QLabel>("Trouble").isVisible() && the<QLabel>("Trouble").text().contains(missing.database));
  EXPECT_FALSE(the("CB_FBRun").isEnabled());
  form->showTab(JobKind::Restore).choose(archive("full.zip", "FullBackup.cfg", "x"));
  click("bStart");
  ASSERT_TRUE(comesTrue([&] { return !form->queue().history().isEmpty(); }));
  // The new form's worker isn't reserved, so jobs may run. The restore passes the older backup,
  // which has no database to work on.
  EXPECT_TRUE(form->queue().history()[0][1].startsWith("Restore")) << "the backup before it still waits";
  // Neither the opening nor the unsuccessful restore may leave an empty database behind, which
  // would look like a site.
  EXPECT_FALSE(QFile::exists(missing.database));
}

TEST_F(TabsTest, OnAServerTheWizardWaitsForTheClientsAndCanAskThemToGo) {
  const TestServer server;
  TMyDatabase site(server.alias());
  fill(site);
  OtherClient client(server.alias());
  // The wizard lists the clients that it finds, so this one has to be registered before it opens.
  ASSERT_TRUE(comesTrue([&] { return !GetClientList(site).isEmpty(); }));
  open(server.alias());
  form->reserveWorker(0);
  form->showTab(JobKind::Delete);
  click("bStart");
  click("Next");
  // An empty name fits any list, so this finds the one of the wizard.
  auto& list = the<QListWidget>({});
  ASSERT_EQ(list.count(), 1);
  EXPECT_EQ(list.palette().color(QPalette::Text), Qt::red);
  // As long as a client is connected, Next doesn't get as far as the log-in.
  EXPECT_EQ(logins.asked, 0);

  logins.names = QStringList{"guard", "guard"};
  list.setCurrentRow(0);
  trigger(list, "Disconnect");
  // The client is asked to go by a mark in the database, under its computer's name and with the
  // operator who wanted it.
  EXPECT_EQ(Marks(site).find("shut down", computerName()).value_or(Mark()).data, "GUARD");
  boxes.takeTexts();

  form->showTab(JobKind::Purge);
  click("cbPForceExit");
  click("bStart");
  const TJob purge = takeJob();
  // With the force option the purge is queued although the client is still connected, and a backup
  // comes before it.
  EXPECT_TRUE(purge.BackupFirst && purge.ForceExit);
  client.leave();
  // The server and the site are local to this test and end before the fixture's members, so the
  // form that uses them has to go first.
  form.reset();
}

}  // namespace
