/*
 * Drives the preview, printing and saving of pages through real windows, with keys, menu actions
 * and scripted answers to message boxes. A PageJob makes its pages while the test goes on, so
 * nearly each step is followed by a wait until a label, window, file or print job has appeared.
 * TestPrinters records what was sent to print and lets a test replace the lp and lpstat commands.
 * Answers to boxes are queued before the step that opens the box.
 */
#include <QCheckBox>
#include <QComboBox>
#include <QDirIterator>
#include <QFileDialog>
#include <QSemaphore>

#include "machine/files/Folders.h"
#include "reports/Tools.h"
#include "reports/pages/Band.h"
#include "reports/windows/Delivery.h"
#include "reports/windows/PageWindows.h"
#include "reports/windows/PrinterSetupDialog.h"
#include "reports/windows/TQRStandardPreview.h"
#include "windows/TestWorkspace.h"

namespace {

// What a job does once its pages are made: return, throw an error, or keep running until it is
// cancelled.
enum class Then { Ends, Fails, GoesOn };

// Pages that say "A1", "A2" and so on.
PageJob job(const QString& title, int count, Then then = Then::Ends) {
  // Captured by value, because the function runs after job has returned.
  return {.title = title, .make = [=](LongJob::Worker& worker, PageFile& pages) {
            for (int number = 1; number <= count; ++number) {
              Band band;
              band.addText({10, 10}, 100, title + QString::number(number));
              pages.append({Paper::A4, band.marks});
            }
            if (then == Then::Fails) throw std::runtime_error("No such table");
            // Nobody releases the semaphore, so each tryAcquire just waits 5 ms. The loop is left
            // through stopIfCancelled, and for the other two kinds it does not run at all.
            for (QSemaphore never; then == Then::GoesOn; never.tryAcquire(1, 5)) worker.stopIfCancelled();
          }};
}

// Members are destroyed in reverse order, so windows goes before the main window it points to.
struct PageWindowsTest : testing::Test {
  TestPrinters printers;
  BoxAnswers boxes;
  QTemporaryDir folder;
  QMainWindow main;
  PageWindows windows{&main};

  PageWindowsTest() {
    main.setCentralWidget(new QMdiArea);
    main.resize(1200, 700);
    main.show();
    // Keys go to the active window; the tests that press them depend on this wait.
    EXPECT_TRUE(QTest::qWaitForWindowActive(&main));
  }
  // Adds a check to each test: once the windows are closed, no temporary page file or PDF may be
  // left behind.
  ~PageWindowsTest() override {
    windows.closeAll();
    EXPECT_TRUE(comesTrue([] { return temporaryFiles() == 0; }));
  }

  static int temporaryFiles() {
    // Static, so GetFreeTempDir is asked once and later counts search the same parent folder.
    static const QString own = QFileInfo(GetFreeTempDir()).path();
    int count = 0;
    for (QDirIterator files(own, {"pages", "*.pdf"}, QDir::Files, QDirIterator::Subdirectories); files.hasNext();
         ++count)
      files.next();
    return count;
  }
  template <class Window>
  Window* await() {
    // Returns null if the window has not come in time; callers use the result directly.
    EXPECT_TRUE(comesTrue([&] { return main.findChild<Window*>(); }));
    return main.findChild<Window*>();
  }
  bool shows(const QString& start) {
    return comesTrue([&] {
      return std::ranges::any_of(main.findChildren<QLabel*>(),
                                 [&](QLabel* label) { return label->isVisible() && label->text().startsWith(start); });
    });
  }
  bool isEnabled(const char* command) { return main.findChild<QAction*>(command)->isEnabled(); }
  bool isDelivered() {
    // Waits until no Delivery is left under the main window, which is how the tests know that
    // sending is over.
    return comesTrue([&] { return !main.findChild<Delivery*>(); });
  }
  // Returns as soon as the name is entered. The file may be written later, so callers wait for it.
  QString nameFile(const QString& name) {
    await<QFileDialog>();
    type(folder.filePath(name));
    press(Qt::Key_Return);
    return folder.filePath(name);
  }
};

TEST_F(PageWindowsTest, ThePreviewShowsPagesAsTheyComeAndIsWorkedByKeys) {
  // The job does not end by itself, which keeps the page count at "so far" while the keys are
  // tried.
  windows.preview(job("A", 9, Then::GoesOn));
  ASSERT_TRUE(shows("Page 1 of 9 so far"));
  const std::pair<Qt::Key, int> moves[] = {
      {Qt::Key_PageDown, 2}, {Qt::Key_End, 9}, {Qt::Key_PageUp, 8}, {Qt::Key_Home, 1}};
  for (const auto& [key, page] : moves) {
    press(key);
    ASSERT_TRUE(shows(QString("Page %1 of").arg(page)));
  }
  press(Qt::Key_G, Qt::ControlModifier);
  type("5\r");
  EXPECT_TRUE(shows("Page 5 of"));

  // The first Escape stops the job but leaves the window with its pages, which then can be neither
  // printed nor saved. The second closes it.
  press(Qt::Key_Escape);
  EXPECT_TRUE(shows("This report is incomplete"));
  EXPECT_FALSE(isEnabled("Print") || isEnabled("Save"));
  press(Qt::Key_Escape);
  EXPECT_TRUE(comesTrue([&] { return !main.findChild<QMdiSubWindow*>(); }));
}

TEST_F(PageWindowsTest, AWindowThatStaysOnTopHidesNothingOfThePreview) {
  QMdiSubWindow* alarms = main.findChild<QMdiArea*>()->addSubWindow(new QWidget);
  alarms->setWindowFlag(Qt::WindowStaysOnTopHint);
  alarms->show();
  // The main window is 1200 wide. Beside a window of 400 there is room, so the new one starts at
  // the top; beside 800 there is not, and it goes below, at 120.
  for (const auto& [width, top] : {std::pair{400, 0}, {800, 120}}) {
    alarms->setGeometry(0, 0, width, 120);
    EXPECT_EQ(windows.show(new QWidget)->y(), top);
  }
}

TEST_F(PageWindowsTest, AFailedPreviewSaysSoAndCannotBePrinted) {
  windows.preview(job("A", 2, Then::Fails));
  EXPECT_TRUE(shows("This report is incomplete: No such table"));
  EXPECT_FALSE(isEnabled("Print") || isEnabled("Save"));
  EXPECT_TRUE(comesTrue([&] { return boxes.texts == QStringList{"No such table"}; }));
}

TEST_F(PageWindowsTest, ThePreviewPrintsAsSetUpAndSaves) {
  windows.preview(job("A", 3));
  ASSERT_TRUE(comesTrue([&] { return isEnabled("Print"); }));
  press(Qt::Key_P, Qt::ControlModifier | Qt::ShiftModifier);
  auto* printer = await<PrinterSetupDialog>()->findChild<QComboBox*>();
  // The printers are filled in after the dialog opens. Typing before the default is selected could
  // have the choice overwritten.
  ASSERT_TRUE(comesTrue([&] { return printer->currentText() == "Office"; }));
  // One entry for each control in tab order: H picks Hall, the first 2 is the number of copies,
  // the blanks toggle check boxes, and 2 and 3 are the first and last page.
  for (const char* keys : {"H", "2", " ", " ", "2", "3"}) {
    type(keys);
    press(Qt::Key_Tab);
  }
  press(Qt::Key_Return);
  press(Qt::Key_P, Qt::ControlModifier);
  ASSERT_TRUE(comesTrue([&] { return printers.jobs().size() == 1; }) && isDelivered());
  EXPECT_TRUE(printers.jobs()[0].startsWith("-d Hall -t A -n 2 -o collate=true -o sides=two-sided-long-edge --"));
  EXPECT_EQ(printers.paper(), "A2 A3");

  main.findChild<QAction*>("Save")->trigger();
  const QString path = nameFile("report.txt");
  // The page range holds for printing; the saved file has all three pages.
  EXPECT_TRUE(comesTrue([&] { return contentOf(path).simplified() == "A1 A2 A3"; }));
  EXPECT_FALSE(QFile::permissions(path).testFlag(QFile::ReadOther));

  windows.printOrPreview(job("B", 1));
  ASSERT_TRUE(comesTrue([&] { return printers.jobs().size() == 2; }));
  EXPECT_TRUE(printers.jobs()[1].startsWith("-d Hall -t B -n 1 ")) << "the printer stays, copies and pages don't";
}

TEST_F(PageWindowsTest, MetafilesReplaceNoneOfTheirNamesUnasked) {
  const QString old = folder.filePath("card-2.wmf");
  // Left empty, so that content found in it later proves it was replaced.
  ASSERT_TRUE(QFile(old).open(QFile::WriteOnly));
  windows.preview(job("A", 3));
  ASSERT_TRUE(comesTrue([&] { return isEnabled("Save"); }));
  main.findChild<QAction*>("Save")->trigger();
  // The first Return is answered with No, which keeps the file dialog and its name. The second
  // Return asks again and gets Yes.
  boxes.answers = {QMessageBox::No, QMessageBox::Yes};
  nameFile("card.wmf");
  EXPECT_EQ(boxes.takeTexts(), QStringList{"Already there: card-2.wmf\nDo you want to replace what is there?"});
  EXPECT_TRUE(main.findChild<QFileDialog*>()->isVisible());
  press(Qt::Key_Return);
  EXPECT_TRUE(comesTrue([&] { return !contentOf(old).isEmpty(); }) && isDelivered());
  EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList({"card-1.wmf", "card-2.wmf", "card-3.wmf"}));
}

TEST_F(PageWindowsTest, APreviewWithAWindowOfItsOwnAsksForTheFileInFrontOfThat) {
  QMainWindow list;
  PageWindows ofList(&list);
  ofList.preview(job("A", 1));
  const auto* preview = list.findChild<TQRStandardPreview*>();
  ASSERT_TRUE(comesTrue([&] { return preview->findChild<QAction*>("Save")->isEnabled(); }));
  preview->findChild<QAction*>("Save")->trigger();
  // The dialog must be a child of the preview and not merely of the list window behind it.
  EXPECT_TRUE(preview->findChild<QFileDialog*>());
}

TEST_F(PageWindowsTest, PrintingGoesOnAfterAFailedJobOfWhichNothingArrives) {
  // B fails after making both its pages, yet neither may reach the paper: a job is sent when it is
  // complete, not page by page.
  const QList<PageJob> jobs{job("A", 2), job("B", 2, Then::Fails), job("C", 1)};
  windows.print(jobs, {"Office"});
  ASSERT_TRUE(isDelivered());
  EXPECT_EQ(printers.paper(), "A1 A2 C1");
  // The error box has to be gone before the next part, or it would receive the file name typed
  // there.
  ASSERT_TRUE(comesTrue([&] { return boxes.texts.size() == 1 && !qApp->activeModalWidget(); }));

  // Without a printer name the jobs go to one PDF file, for which a name is asked.
  windows.print(jobs, {});
  const QString path = nameFile("all.pdf");
  ASSERT_TRUE(comesTrue([&] { return QFile::exists(path); }));
  EXPECT_EQ(textOfPdf(path).simplified(), "A1 A2 C1");
}

TEST_F(PageWindowsTest, PagesOrAFileChosenInAPreviewDoNotHoldForAnotherReport) {
  windows.preview(job("A", 3));
  for (const QString printer : {"Hall", PrinterSetup::kPdfFile}) {
    // Counted before each round, so the wait below is for a new job and not satisfied by the one
    // from the round before.
    const qsizetype before = printers.jobs().size();
    main.findChild<QAction*>("Setup")->trigger();
    auto* setup = await<PrinterSetupDialog>();
    auto* list = setup->findChild<QComboBox*>();
    ASSERT_TRUE(comesTrue([&] { return list->count() == 3; }));
    list->setCurrentText(printer);
    setup->findChildren<QCheckBox*>().last()->setChecked(false);  // only page 1
    setup->accept();
    windows.printOrPreview(job("B", 2));
    ASSERT_TRUE(comesTrue([&] { return printers.jobs().size() > before; }) && isDelivered());
    // In the second round a PDF file was chosen in the preview, but B still goes to Hall, the last
    // real printer.
    EXPECT_TRUE(printers.jobs().last().startsWith("-d Hall "));
  }
  EXPECT_EQ(printers.paper(), "B1 B2 B1 B2");
}

TEST_F(PageWindowsTest, ARefusedJobIsToldAndShownOnTheScreen) {
  // The script's error text and exit code 1 stand for a refusal; the message shown is made of the
  // title and that text.
  printers.script("lp", "echo 'lp: Destination is not accepting jobs.' >&2; exit 1");
  boxes.answers += QMessageBox::Ok;  // an Escape made by the test reaches the preview until the box is active
  windows.printOrPreview(job("A", 1));
  ASSERT_TRUE(comesTrue([&] { return !boxes.texts.isEmpty(); }));
  EXPECT_EQ(boxes.texts[0], "A was not printed: lp: Destination is not accepting jobs.");
  EXPECT_TRUE(shows("Page 1 of 1"));
}

TEST_F(PageWindowsTest, WhatASilentPrintServerHoldsUpIsShownOnTheScreen) {
  printers.script("lp", "exec sleep 600");
  windows.printOrPreview(job("A", 1));
  EXPECT_TRUE(shows("Page 1 of 1"));
  EXPECT_TRUE(main.findChild<Delivery*>()) << "it may still be printed";
  // The script would sleep for ten minutes. Removing the delivery here spares the fixture's
  // destructor from waiting for its files.
  delete main.findChild<Delivery*>();
}

TEST_F(PageWindowsTest, WhatAStoppedPrinterKeepsIsShownOnTheScreen) {
  printers.script("lpstat",
                  "case $1 in -d) echo 'system default destination: Office';;\n"
                  "-p) echo \"printer $2 disabled since Sat 26 Dec 2026 10:00:00 PM UTC -\"; echo '\tPaused';; esac");
  boxes.answers += QMessageBox::Ok;
  windows.printOrPreview(job("A", 1));
  EXPECT_TRUE(shows("Page 1 of 1"));
  const QString told = "Office is stopped. What was sent to it is printed when it is started again.";
  EXPECT_TRUE(comesTrue([&] { return boxes.texts == QStringList{told}; }));
  // lp still accepts the job, so it counts as sent although the printer is stopped.
  EXPECT_EQ(printers.paper(), "A1");

  boxes.answers = {QMessageBox::Ok, QMessageBox::Ok};
  windows.print({job("B", 1), job("C", 1, Then::Fails)}, {"Office"});
  // The first entry is left from the part above. The second print adds the failure of C and then a
  // single notice about the stopped printer.
  EXPECT_TRUE(comesTrue([&] { return boxes.texts == QStringList{told, "No such table", told}; }));
}

TEST_F(PageWindowsTest, WhatAFullDiskDoesNotTakeIsShownOnTheScreen) {
  const FullDisk full;
  boxes.answers += QMessageBox::Ok;
  // Sending fails, but the pages themselves survive the full disk and can be turned through to the
  // last.
  windows.printOrPreview(job("A", 3));
  ASSERT_TRUE(comesTrue([&] { return boxes.texts.size() == 1; }));
  EXPECT_TRUE(boxes.texts.front().startsWith("A was not printed: "));
  ASSERT_TRUE(shows("Page 1 of 3") && QTest::qWaitForWindowActive(&main));  // the box had the keyboard
  press(Qt::Key_End);
  EXPECT_TRUE(shows("Page 3 of 3"));
}

TEST_F(PageWindowsTest, WithoutAPrinterOrAnAnswerThePreviewOpens) {
  // The first script reports that no default printer exists; the second does not answer in any
  // useful time. Both must lead to the preview.
  for (const char* answer : {"[ $1 = -e ] || echo 'no system default destination'", "exec sleep 600"}) {
    printers.script("lpstat", answer);
    windows.printOrPreview(job("A", 1));
    // Deleted so that the next round cannot find this preview instead of its own.
    delete await<TQRStandardPreview>();
  }
}

TEST_F(PageWindowsTest, ClosingAllPrintsToItsEndWhatWasSent) {
  windows.preview(job("A", 1, Then::GoesOn));
  windows.print({job("B", 400), job("C", 1)}, {"Office"});
  // Waits until the page files of A and B both exist, so that closing happens while both jobs are
  // under way. B has 400 pages to keep it busy.
  ASSERT_TRUE(comesTrue([] { return temporaryFiles() == 2; }));
  windows.printOrPreview(job("D", 1));  // nobody would see its preview
  windows.closeAll();
  EXPECT_FALSE(main.findChild<TQRStandardPreview*>()->isVisible());
  EXPECT_TRUE(comesTrue([] { return temporaryFiles() == 0; }) && isDelivered());
  // B and C are finished in their order in spite of the closing, and D does not follow them.
  EXPECT_TRUE(printers.paper().endsWith("B399 B400 C1"));
}

TEST_F(PageWindowsTest, WhatWasSentIsPrintedAlsoWhenItsOwnerHasGone) {
  // The temporary PageWindows is destroyed at the end of this statement, so the deliveries have to
  // live on under the main window.
  std::make_unique<PageWindows>(&main)->print({job("A", 2), job("B", 1)}, {"Office"});
  EXPECT_TRUE(isDelivered());
  EXPECT_EQ(printers.paper(), "A1 A2 B1");
}

TEST_F(PageWindowsTest, JobsThatMakeNoPageAreNamedAtTheEnd) {
  windows.print({job("A", 0), job("B", 1), job("C", 0)}, {"Office"});
  ASSERT_TRUE(isDelivered());
  EXPECT_EQ(printers.paper(), "B1");
  // Both empty jobs are named in one box, and nothing is sent to the printer for them.
  EXPECT_TRUE(comesTrue([&] { return boxes.texts == QStringList{"Nothing is stored for these reports:\n\nA, C"}; }));
}

}  // namespace
