/*
 * Tests the dialogs for reports about people: the muster, groups, the journal, the history and the
 * batch of many reports. Each test opens a dialog through its entry point, sets controls by name
 * and accepts; then it looks either at the paper or at the limits that the dialog has put into its
 * run. The fixture stores one user, one region and one group that the tests build on. Several
 * tests set the state of the panels or of the printer first, because the report's warnings and
 * paper size depend on it.
 */
#include <QCheckBox>
#include <QComboBox>
#include <QDateEdit>
#include <QListWidget>
#include <QRadioButton>

#include "reportlib/InstalledLibrary.h"
#include "reportlib/dialogs/TMusterDlg.h"
#include "support/InTimeZone.h"

extern "C" {
ReportExports::SystemReport DoMuster_Report, DoUsersByRegion_Report, DoUserGroup_Report, DoAll_Reports,
    DoHistoryByDepartment_Report;
ReportExports::DoUserJournal_Report DoUserJournal_Report;
}

namespace {

struct UserDialogsTest : InstalledLibrary {
  // User 25 was last seen in region 3, "Hall", and belongs to group 5, "Staff": the "\5" is a
  // single byte of value 5.
  UserDialogsTest() {
    workspace.database->insert("USERS", {{"SYSTEMNO", 1},
                                         {"DEVICENO", 25},
                                         {"LAST_NAME", "Okafor"},
                                         {"LSTDR_REGION", 3},
                                         {"GROUPS", QByteArray("\5")}});
    workspace.database->insert("REGION",
                               {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", 3}, {"DESCRIPTION", "Hall"}});
    workspace.database->insert("ALRMGRP",
                               {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", 5}, {"DESCRIPTION", "Staff"}});
  }
  // Waits only for the first job. A test that prints more than once must note the sizes before
  // each run, as the one about missing passages does.
  bool prints(const QString& text) {
    return comesTrue([&] { return !printers.jobs().isEmpty(); }) && printers.paper().contains(text);
  }
};

TEST_F(UserDialogsTest, TheMusterRefusesANegativeTimeAndNeedsNone) {
  DoMuster_Report(1);
  control("TimeEditBox").setText("-5");
  dialog()->accept();
  EXPECT_TRUE(nextBox().startsWith("Invalid time: \"-5\""));
  // The refused dialog is still open, so the same controls can be used again. An empty time sets
  // no limit.
  control("TimeEditBox").clear();
  dialog()->accept();
  EXPECT_TRUE(prints("25 Okafor 3"));
}

TEST_F(UserDialogsTest, TheMusterNamesTheRegionsOfAllPanelsWhosePeopleItLists) {
  // A user's record names the region by number without a panel, so region 3 stands for region 3 of
  // every panel. The heading lists their names with the chosen panel's first, "Hall" once although
  // panels 1 and 3 both have it, and nothing for the empty name. "Yard" is region 4 and stays out.
  for (const auto& [panel, region, name] : {std::tuple(2, 3, "Warehouse"), {2, 4, "Yard"}, {3, 3, "Hall"}, {4, 3, ""}})
    workspace.database->insert("REGION",
                               {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"DEVICENO", region}, {"DESCRIPTION", name}});
  DoMuster_Report(1);
  control<QComboBox>("RegionList").setCurrentText("2.3 : Warehouse");
  for (QRadioButton* side : dialog()->findChildren<QRadioButton*>())
    if (side->text() == "Inside Region") side->click();
  dialog()->accept();
  EXPECT_TRUE(prints("Inside Region 3 (Warehouse, Hall)"));
}

TEST_F(UserDialogsTest, TheMusterPrintsEverybodyInsideAtOnce) {
  // No region and region 0 both count as outside, so Winter and Ames are left out. Bell is in
  // region 7, which has no record, and must be listed all the same.
  for (const auto& [user, name, region] : {std::tuple(26, "Winter", QVariant()), {27, "Ames", 0}, {28, "Bell", 7}})
    workspace.database->insert("USERS",
                               {{"SYSTEMNO", 1}, {"DEVICENO", user}, {"LAST_NAME", name}, {"LSTDR_REGION", region}});
  DoMuster_Report(1);
  dialog()->accept();
  EXPECT_TRUE(prints("Everybody inside: Outside Region 0"));
  EXPECT_TRUE(prints("25 Okafor 3 28 Bell 7")) << "region 7 has no name";
  EXPECT_FALSE(printers.paper().contains("Winter") || printers.paper().contains("Ames"));
}

TEST_F(UserDialogsTest, TheMusterAsksNothingWhileItsRegionsCannotBeRead) {
  // Without the table the list of regions can't be filled, so a message has to come in place of
  // the dialog.
  workspace.database->execute("REGION", R"(DROP TABLE "REGION")");
  DoMuster_Report(1);
  EXPECT_TRUE(nextBox().startsWith("DoMuster_Report: "));
  EXPECT_FALSE(dialog());
}

TEST_F(UserDialogsTest, TheMusterSaysWhosePassagesAreMissing) {
  // Panel 6 gets mode 0, the others 1. Being out of use, it must not be reported as missing.
  for (const int panel : {1, 2, 3, 4, 5, 6, 7})
    workspace.database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"MODE", int(panel != 6)}});
  const auto state = [](int panel, bool onLine, bool responding, int mode = 4) {
    return PanelState{.panel = panel, .mode = mode, .onLine = onLine, .responding = responding};
  };
  const std::vector<PanelState> allAnswer{state(1, true, true), state(2, true, true), state(3, true, true),
                                          state(4, true, true), state(5, true, true), state(7, true, true)};
  // 3 is gone, 4 has just missed a poll, 5 doesn't fit its record, and the port of 7 isn't set up. 6 isn't in use.
  const std::vector<PanelState> someDoNot{state(1, true, true), state(2, true, true), state(3, false, false),
                                          state(4, true, false), state(5, true, true, 0)};
  std::vector<PanelState> twoAreLate = allAnswer;
  // Places 1 and 2 of the list are panels 2 and 3, hence "2-3" in the warning.
  for (const int place : {1, 2}) twoAreLate[place].catchingUp = true;
  // Each case holds whether the system is live, what is said about another computer, the panel
  // states and the expected warning. An empty warning means that none may be printed. In the third
  // case neighbouring numbers are drawn together, so 3, 4, 5 and 7 become "3-5, 7".
  const std::tuple<bool, QString, std::vector<PanelState>, QString> cases[] = {
      {true, "", allAnswer, ""},
      {true, "", twoAreLate, "Still telling what happened earlier: Drovanteer 2-3. People may be missing"},
      {true, "", someDoNot, "Not answering: Drovanteer 3-5, 7. People may be missing"},
      {true, "Computer GATE talks to the panels.", {}, "Computer GATE talks to the panels. Whether they all answer"},
      {false, "", {}, "This system is not active"}};
  for (const auto& report : {DoMuster_Report, DoUsersByRegion_Report})
    for (const auto& [isLive, elsewhere, states, told] : cases) {
      workspace.data.session.GlobalSystemLive = isLive;
      workspace.elsewhere = elsewhere;
      workspace.panels.states = states;
      // The paper of all turns adds up, so its length is noted first and only what is new gets
      // checked. Otherwise a warning from an earlier case would count for this one.
      const qsizetype jobs = printers.jobs().size(), read = printers.paper().size();
      report(1);
      dialog()->accept();
      ASSERT_TRUE(comesTrue([&] { return printers.jobs().size() > jobs; }));
      const QString paper = printers.paper().mid(read);
      EXPECT_TRUE(paper.contains("Okafor"));
      EXPECT_TRUE(told.isEmpty() ? !paper.contains("People may be missing") : paper.contains(told))
          << qPrintable(paper);
    }
}

TEST_F(UserDialogsTest, TheMusterSaysThatNoPassageIsStored) {
  workspace.data.session.GlobalSystemLive = true;
  // The panels may all answer, but passages that can't be stored never reach the list, so this
  // needs a warning of its own.
  workspace.panels.isDiskFull = true;
  DoMuster_Report(1);
  dialog()->accept();
  EXPECT_TRUE(prints("What the panels report can't be stored. People may be missing here"));
}

TEST(TMusterDlg, MissesNobodyWhenSummerTimeBeganOrEndedMeanwhile) {
  const InTimeZone zone("Europe/Berlin");
  // The earlier of two readings counts, so the list may hold too many people but not too few. In
  // October it is 2:05 in winter time; thirty minutes before was 2:35 in summer time, which looks
  // later than now, so the clock reading of 1:35 is used. In March it is 3:10 and the clock would
  // give 2:40, which didn't exist; thirty real minutes back is 1:40. In June both agree: 12:00
  // less 90 minutes is 10:30.
  const std::tuple<QDateTime, int, QTime> cases[] = {
      {{{2024, 10, 27}, {1, 5}, Qt::UTC}, 30, {1, 35}},  // five minutes after the clocks went back to 2:00
      {{{2024, 3, 31}, {1, 10}, Qt::UTC}, 30, {1, 40}},
      {{{2024, 6, 3}, {10, 0}, Qt::UTC}, 90, {10, 30}}};
  for (const auto& [now, minutes, since] : cases)
    EXPECT_EQ(TMusterDlg::seenSince(now.toLocalTime(), minutes).time(), since);
}

TEST_F(UserDialogsTest, TheMembersOfTheChosenGroupArePrinted) {
  // Lind is in the same group, but her status of 3 has to be printed behind her name. Okafor has
  // no status and gets no addition.
  workspace.database->insert(
      "USERS",
      {{"SYSTEMNO", 1}, {"DEVICENO", 26}, {"LAST_NAME", "Lind"}, {"STATUS", "3"}, {"GROUPS", QByteArray("\5")}});
  DoUserGroup_Report(1);
  dialog()->accept();
  ASSERT_FALSE(dialog());
  EXPECT_TRUE(prints("1 25 Okafor"));
  EXPECT_TRUE(prints("1 26 Lind (Lost)")) << "as if she were let in";
}

TEST_F(UserDialogsTest, TheJournalTakesWholeDays) {
  DoUserJournal_Report(1, 25);
  // Kept before accepting, because dialog() finds only the open dialog and the run is read after
  // it has closed.
  const SelectionDialog* asked = dialog();
  control("FDate").setText("19/12/2020");
  control("TDate").setText("20/12/2020");
  dialog()->accept();
  EXPECT_EQ(asked->run().from, QDateTime(QDate(2020, 12, 19), QTime(0, 0)));
  // The last day counts up to its final millisecond, so changes made on the 20th are included.
  EXPECT_EQ(asked->run().to, QDateTime(QDate(2020, 12, 20), QTime(23, 59, 59, 999)));
  // The user number given to the entry point becomes the limit of the run.
  EXPECT_EQ(asked->run().last, 25);
}

TEST_F(UserDialogsTest, TheHistoryKeepsToLimitsInAnHourThatTheClockSkips) {
  const InTimeZone berlin("Europe/Berlin");
  DoHistoryByDepartment_Report(1);
  const SelectionDialog* asked = dialog();
  for (const char* name : {"START", "END"}) control<QCheckBox>(name).setChecked(true);
  for (const char* name : {"START_DATE", "END_DATE"}) control<QDateEdit>(name).setDate({2024, 3, 31});
  // In Berlin the clocks went from 2:00 to 3:00 that night, so 2:30 never came. The limits must
  // still read 02:30 as entered and not move by an hour.
  for (const char* name : {"START_TIME", "END_TIME"}) control<QTimeEdit>(name).setTime({2, 30});
  dialog()->accept();
  for (const QDateTime& limit : {asked->run().from, asked->run().to})
    EXPECT_EQ(limit.toString("dd/MM/yyyy HH:mm"), "31/03/2024 02:30");
}

TEST_F(UserDialogsTest, TheJournalOfNoOneUserIsThatOfAll) {
  workspace.database->insert(
      "USRJRNL",
      {{"SYSTEMNO", 1}, {"DEVICENO", 25}, {"CHANGEDATE", QDate(2020, 1, 2).startOfDay()}, {"LAST_NAME", "Okafor"}});
  // User 0 means no particular user, so the record of user 25 must be printed.
  DoUserJournal_Report(1, 0);
  dialog()->accept();
  EXPECT_TRUE(prints("Okafor"));
}

TEST_F(UserDialogsTest, TheBatchOffersNoForbiddenReport) {
  workspace.forbidden += "DoUser_Report";
  DoAll_Reports(1);
  const auto* list = qApp->activeModalWidget()->findChild<QListWidget*>();
  // One fewer than the 42 that the next test counts with nothing forbidden.
  EXPECT_EQ(list->count(), 41);
  EXPECT_TRUE(list->findItems("Users", Qt::MatchExactly).isEmpty());
}

TEST_F(UserDialogsTest, TheBatchAsksAndPrintsWhatIsTickedOnThePrintersPaper) {
  // The star marks the paper in use, here Letter. The sizes checked at the end must follow it.
  printers.script("lpoptions", "echo 'PageSize/Media Size: A4 *Letter Legal'");
  DoAll_Reports(1);
  auto* list = qApp->activeModalWidget()->findChild<QListWidget*>();
  ASSERT_EQ(list->count(), 42);
  // This action has to leave nothing ticked, since the box below may name only the three reports
  // ticked next.
  list->actions().last()->trigger();
  for (const int report : {0, 1, 21}) list->item(report)->setCheckState(Qt::Checked);
  qApp->removeEventFilter(&boxes);  // this box is answered once it has the keyboard
  press(Qt::Key_Return);
  QMessageBox* box = nullptr;
  ASSERT_TRUE(comesTrue([&] { return (box = qobject_cast<QMessageBox*>(qApp->activeModalWidget())) != nullptr; }));
  keyboard();
  EXPECT_EQ(box->text(), "Print the following reports: \n\nUsers, Area Groups, Door - Regions\n\nat printer:\nOffice");
  // Back in place before the question is answered, because the box about empty reports is read
  // through it.
  qApp->installEventFilter(&boxes);
  press(Qt::Key_Return);
  EXPECT_EQ(nextBox(), "Nothing is stored for these reports:\n\nArea Groups");
  EXPECT_TRUE(printers.paper().contains("Okafor") && printers.paper().contains("Hall"));
  // Two sizes for three ticked reports: Area Groups has no records and uses no paper.
  EXPECT_EQ(printers.sizes(), "612 x 792 pts (letter) 612 x 792 pts (letter)");
}

}  // namespace
