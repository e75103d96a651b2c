/*
 * Tests the packer on a database file that is mostly free space, both as a program and through its
 * window and worker in this process. The fixture fills and thins the ALARM table, closes the
 * database and notes the file's size, against which the tests then measure. A test that opens the
 * database again has to close it before a pack can get at the file.
 */
#include <QStatusBar>

#include "support/SmashPages.h"
#include "tools/ToolTest.h"
#include "tools/dbpacker/PackWindow.h"
#include "tools/dbpacker/TableList.h"

using testing::HasSubstr;

namespace {

class PackTest : public ToolTest {
 protected:
  PackTest() {
    addEvents(5000);
    // One event in ten stays, so 500 of 5000, and the freed space remains in the file until it is
    // packed.
    database->execute("ALARM", R"(DELETE FROM "ALARM" WHERE "ALARMNUMBER" % 10 <> 0)");
    database->execute("ALARM", R"(CREATE TABLE "_ASIDE" ("A" INTEGER))");
    // Closing first brings pending writes into the file, so the size is final.
    database.close();
    sizeBefore = size();
  }

  qint64 size() const { return QFileInfo(file).size(); }
  static qint64 figure(const PackWindow& window, int panel) {
    // The figure is the third word of the label: "a b 1234 c" gives 1234, and a word that isn't a
    // number gives 0.
    return window.statusBar()->findChildren<QLabel*>()[panel]->text().section(' ', 2, 2).toLongLong();
  }
  static bool says(const PackWindow& window, const QString& text) {
    return std::ranges::any_of(window.findChildren<QLabel*>(),
                               [&](QLabel* each) { return each->text().contains(text); });
  }

  qint64 sizeBefore = 0;
};

TEST_F(PackTest, TheProgramMakesTheFileSmaller) {
  program.start("dbpacker");
  EXPECT_TRUE(comesTrue([&] {
    press("MORVA Pack Tables", "alt+s");  // grey until the sizes are read
    return size() < sizeBefore;
  }));
  press("MORVA Pack Tables", "alt+c");
  EXPECT_EQ(program.awaitExitCode(), 0);
  EXPECT_EQ(filesIn(QFileInfo(file).path()), QStringList{"site.db"});
  database.reopen();
  EXPECT_EQ(database->rows("ALARM").size(), 500);
}

TEST_F(PackTest, TheChecksChooseWhatIsCounted) {
  PackWindow window;
  auto* list = window.findChild<TableList*>();
  ASSERT_TRUE(comesTrue([&] { return !list->checked().isEmpty(); }));
  EXPECT_EQ(list->checked().size(), Schema::instance().tables().size());
  const qint64 ofAll = figure(window, 0);
  // The last action unchecks every table, so the figure falls to 0.
  list->actions().last()->trigger();
  EXPECT_EQ(figure(window, 0), 0);
  auto* tables = static_cast<QStandardItemModel*>(list->findChild<QAbstractItemView*>()->model());
  tables->findItems("ALARM").first()->setCheckState(Qt::Checked);
  EXPECT_TRUE(says(window, "1 Files Selected"));

  work(window, "Start");
  EXPECT_LT(figure(window, 0), ofAll);
  EXPECT_LT(figure(window, 1), figure(window, 0));
  EXPECT_GT(figure(window, 1), 0);
  EXPECT_THAT(logOf(window),
              HasSubstr(QString("had %1 bytes, and has %2 bytes now").arg(sizeBefore).arg(size()).toStdString()));
}

TEST_F(PackTest, AStoppedPackLeavesNothingBehind) {
  const QByteArray before = fileContent(file);
  LongJob job;
  bool wasCancelled = false;
  QObject::connect(&job, &LongJob::finished, [&](const LongJob::Outcome& end) { wasCancelled = end.cancelled; });
  job.start(database.alias(), [&](LongJob::Worker& worker) {
    TPack::Execute(worker, database.alias(), [&](const QString&) {
      // The worker waits here until this thread has run cancel, so the pack can't get ahead of it.
      // The wait below handles the events that deliver the call; without them the worker would be
      // stuck.
      QMetaObject::invokeMethod(&job, &LongJob::cancel, Qt::BlockingQueuedConnection);
    });
  });
  ASSERT_TRUE(comesTrue([&] { return !job.isRunning(); }));
  EXPECT_TRUE(wasCancelled);
  EXPECT_EQ(fileContent(file).mid(100), before.mid(100));  // the header tells the journal's mode
  EXPECT_EQ(filesIn(QFileInfo(file).path()), QStringList{"site.db"});
}

TEST_F(PackTest, AFileInUseOrDamagedIsAnError) {
  PackWindow window;
  database.reopen();
  work(window, "Start");
  EXPECT_THAT(logOf(window), HasSubstr("End it, and try again. : site.db"));
  EXPECT_TRUE(says(window, "Errors : 1"));
  smashPages(database, "ALARM_ByDate");
  // smashPages opens the database again; left open, it would bring the error for a file in use
  // once more.
  database.close();
  work(window, "Start");
  EXPECT_THAT(logOf(window), HasSubstr("Run tablerepair first"));
  EXPECT_EQ(size(), sizeBefore);
}

TEST_F(PackTest, SaysWhyADatabaseCantBePacked) {
  const auto refuses = [](const QString& reason) {
    PackWindow window;
    return comesTrue([&] { return says(window, reason); }) && !findButton(&window, "Start")->isEnabled();
  };
  database.reopen();
  setVersion("99");
  database.close();
  EXPECT_TRUE(refuses("is newer"));
  QFile::remove(file);
  EXPECT_TRUE(refuses("There is no database"));
  // Opening the window mustn't create an empty database in place of the missing one.
  EXPECT_FALSE(QFile::exists(file));
  putOnServer();
  EXPECT_TRUE(refuses("can't be packed here"));
}

}  // namespace
