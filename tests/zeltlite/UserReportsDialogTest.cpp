#include <QLineEdit>
#include <QTableView>

#include "windows/TestWorkspace.h"
#include "zeltlite/monitoring/TUserReportsDialog.h"

TEST(UserReportsDialog, ListsTheMovementsOfTheUserThatWasTyped) {
  TestWorkspace workspace;
  const QDateTime time(QDate(2020, 1, 2), QTime(8, 0));
  workspace.database->insert("ALARM", {{"SYSTEMNO", workspace.data.system()},
                                       {"ALARMNUMBER", 9},
                                       {"ALARMDATE", time},
                                       {"DATA1", 147},
                                       {"DATA5", 7},
                                       {"DATA6", 0},
                                       {"ALARMDETAILS", "Front door"}});
  auto* window = workspace.show(new TUserReportsDialog(workspace));
  QTest::keyClicks(window->findChild<QLineEdit*>("EUserFrom"), "7\r");
  const QAbstractItemModel* lines = window->findChild<QTableView*>("Memo1")->model();
  ASSERT_TRUE(comesTrue([&] { return lines->rowCount() == 1; }));
  EXPECT_EQ(lines->index(0, 0).data().toString(), "02/01/2020 08:00:00      Front door");
  bool hasEnded = false;
  LongJob::stopAll(window, [&] { hasEnded = true; });
  EXPECT_TRUE(comesTrue([&] { return hasEnded; }));
}
