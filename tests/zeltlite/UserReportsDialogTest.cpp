/*
 * Checks which movements the user report lists for a given span of days, above all at the edges of
 * days and time zones. Each test stores movements as ALARM rows, shows the dialog and lets
 * expectLines type the user and compare the lines.
 */
#include <QLineEdit>
#include <QTableView>

#include "support/InTimeZone.h"
#include "windows/TestWorkspace.h"
#include "zeltlite/monitoring/TUserReportsDialog.h"

namespace {

class UserReportsDialog : public testing::Test {
 protected:
  // DATA5 holds user 7, the one that expectLines types, so each movement stored here belongs to
  // the user asked for.
  void addMovement(int number, const QDateTime& time) {
    workspace.database->insert("ALARM", {{"SYSTEMNO", workspace.data.system()},
                                         {"ALARMNUMBER", number},
                                         {"ALARMDATE", time},
                                         {"DATA1", 147},
                                         {"DATA5", 7},
                                         {"DATA6", 0},
                                         {"ALARMDETAILS", "Front door"}});
  }

  // Return after the 7 starts the search, which fills the table in the background.
  void expectLines(const QStringList& expected, TUserReportsDialog* window) {
    QTest::keyClicks(window->findChild<QLineEdit*>("EUserFrom"), "7\r");
    const QAbstractItemModel* lines = window->findChild<QTableView*>("Memo1")->model();
    ASSERT_TRUE(comesTrue([&] { return lines->rowCount() > 0; }));
    QStringList texts;
    for (int line = 0; line < lines->rowCount(); ++line) texts += lines->index(line, 0).data().toString();
    EXPECT_EQ(texts, expected);
    bool hasEnded = false;
    // The callback refers to a local variable, so the wait below must see the job end before this
    // function returns.
    LongJob::stopAll(window, [&] { hasEnded = true; });
    EXPECT_TRUE(comesTrue([&] { return hasEnded; }));
  }

  TestWorkspace workspace;
};

TEST_F(UserReportsDialog, ListsTheMovementsOfTheUserThatWasTypedLast) {
  addMovement(9, QDateTime(QDate(2020, 1, 2), QTime(8, 0)));
  auto* window = workspace.show(new TUserReportsDialog(workspace));
  // The second round must give the same single line: the 7 may not become 77, nor the lines pile
  // up.
  for (int i = 0; i < 2; ++i) expectLines({"02/01/2020 08:00:00      Front door"}, window);
}

// In Chile the clock goes from midnight of this day to 01:00.
TEST_F(UserReportsDialog, BeginsAtAMidnightThatSummerTimeLeavesOut) {
  const InTimeZone zone("America/Santiago");
  // The day before, so it must be left out even though the start typed below is a time that does
  // not exist.
  addMovement(9, QDateTime(QDate(2026, 9, 5), QTime(8, 0)));
  addMovement(8, QDateTime(QDate(2026, 9, 6), QTime(8, 0)));
  auto* window = workspace.show(new TUserReportsDialog(workspace));
  window->findChild<QLineEdit*>("EFromDate")->setText("06/09/2026");
  window->findChild<QLineEdit*>("EFromTime")->setText("00:00:00");
  expectLines({"06/09/2026 08:00:00      Front door"}, window);
}

TEST_F(UserReportsDialog, TakesDaysThatAreTypedWhole) {
  auto* window = workspace.show(new TUserReportsDialog(workspace));
  for (const char* name : {"EFromDate", "EToDate"}) {
    auto* day = window->findChild<QLineEdit*>(name);
    // Typing then replaces the preset date. "2/1/2020" is 2 January, without leading zeros.
    day->selectAll();
    QTest::keyClicks(day, "2/1/2020");
  }
  const QDate day(2020, 1, 2);
  // One second too early; the first and last seconds of the day must both be listed.
  addMovement(7, QDateTime(day.addDays(-1), QTime(23, 59, 59)));
  addMovement(8, QDateTime(day, QTime(0, 0)));
  addMovement(9, QDateTime(day, QTime(23, 59, 59)));
  expectLines({"02/01/2020 00:00:00      Front door", "02/01/2020 23:59:59      Front door"}, window);
}

TEST_F(UserReportsDialog, GoesOnToThePresentInAWindowOfTheEveningBefore) {
  TUserReportsDialog* window = nullptr;
  {
    // Kiritimati is 25 hours ahead of Pago Pago, so a movement one hour old is still 24 hours
    // ahead of the window's first clock and falls on the next date.
    const InTimeZone before("Pacific/Pago_Pago");
    window = workspace.show(new TUserReportsDialog(workspace));
  }
  const InTimeZone after("Pacific/Kiritimati");
  const QDateTime time = QDateTime::currentDateTime().addSecs(-3600);
  addMovement(9, time);
  expectLines({time.toString("dd/MM/yyyy HH:mm:ss") + "      Front door"}, window);
}

}  // namespace
