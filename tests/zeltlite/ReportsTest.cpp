/*
 * Starts reports from the menus and from the editors' print buttons in a running main window and
 * follows each to its preview or to paper. A report may first ask in a modal dialog, then the
 * preview fills, and only when that is whole does a test go on. The tests prepare the database and
 * the rights before they open the main window, and set the print preference after that, because it
 * belongs to the open form's site.
 */
#include <QToolButton>

#include "reports/Tools.h"
#include "reports/windows/TQRStandardPreview.h"
#include "windows/editor/EditorSpec.h"
#include "zeltlite/ShellFixture.h"
#include "zeltlite/editors/Editors.h"
#include "zeltlite/shell/libraries/TReportFactory.h"

namespace {

// Nothing where it is grey.
QToolButton* printButtonOf(const QWidget& editor) {
  // The button is known by its tool tip. Null can mean that it is grey or that there is none.
  for (QToolButton* button : editor.findChildren<QToolButton*>())
    if (button->toolTip().startsWith("Print") && button->isEnabled()) return button;
  return nullptr;
}

// Opening the main window is left to each test, so that it can add panels or forbid something
// first.
struct ReportsTest : ShellFixture {
  ReportsTest() {
    addSystem(1, false);
    addGuard();
  }
  // Gives an empty title when no dialog comes, so the caller's comparison fails without a crash.
  static QString dialogTitle() {
    EXPECT_TRUE(comesTrue([] { return qApp->activeModalWidget(); }));
    return qApp->activeModalWidget() ? qApp->activeModalWidget()->windowTitle() : QString();
  }
  QWidget* preview() { return form->findChild<TQRStandardPreview*>(); }

  // Takes what the report's dialog offers, if there is one, and closes the preview when it is whole.
  void expectWholePreview() {
    // A failing ASSERT leaves only this function. Callers wrap it in ASSERT_NO_FATAL_FAILURE so
    // that their loops stop too.
    ASSERT_TRUE(comesTrue([&] { return preview() || qApp->activeModalWidget(); }));
    if (auto* dialog = qobject_cast<QDialog*>(qApp->activeModalWidget())) dialog->accept();
    // "Stop" is enabled while pages are still being made, so the preview is whole once it is grey.
    ASSERT_TRUE(comesTrue([&] { return preview() && !preview()->findChild<QAction*>("Stop")->isEnabled(); }));
    EXPECT_TRUE(preview()->findChild<QAction*>("Print")->isEnabled());
    preview()->findChild<QAction*>("Close")->trigger();
    // Without this wait the next report could find the old preview and take it for its own.
    ASSERT_TRUE(comesTrue([&] { return !preview(); }));
  }
  void openWithPanels() {
    addPanels();
    for (const char* table : {"REGION", "ALRMGRP"})
      database->insert(table, {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", 11}});
    open();
    form->site().preferences.PrintPreviewOn = true;
  }
};

TEST_F(ReportsTest, EveryReportItemLeadsToAPreview) {
  openWithPanels();
  for (const MenuItems& menu : {MainMenu::instance().items(), MainMenu::instance().popup()})
    for (const MenuItem& each : menu) {
      if (!each.opens.endsWith("_Report")) continue;
      SCOPED_TRACE(each.name.toStdString());
      item(each.name).trigger();
      ASSERT_NO_FATAL_FAILURE(expectWholePreview());
    }
}

TEST_F(ReportsTest, EveryEditorsPrintLeadsToAPreview) {
  openWithPanels();
  // Two windows are named by hand. The others are those whose editor specification names a report.
  QStringList editors{"TInstaller_Events", "TE_CrdJnlFrm"};
  for (const WindowSpec& window : editorWindows())
    if (window.editor && !window.editor->report.isEmpty()) editors += window.key;
  for (const QString& key : editors) {
    SCOPED_TRACE(key.toStdString());
    // Closing deletes the editor, which the QPointer shows. The loop waits for that before it
    // opens the next.
    const QPointer<QWidget> editor = form->open(key);
    ASSERT_TRUE(editor);
    ASSERT_TRUE(printButtonOf(*editor));
    printButtonOf(*editor)->click();
    ASSERT_NO_FATAL_FAILURE(expectWholePreview());
    editor->parentWidget()->close();
    ASSERT_TRUE(comesTrue([&] { return !editor; }));
  }
}

TEST_F(ReportsTest, TheUserReportsBeginAtTheUsersNumber) {
  open();
  item("UserReports1").trigger();
  EXPECT_TRUE(comesTrue([] { return qApp->focusWidget() && qApp->focusWidget()->objectName() == "EUserFrom"; }));
}

TEST_F(ReportsTest, TheMenuLeadsToThePreviewAndLoggingOffClosesIt) {
  open();
  form->site().preferences.PrintPreviewOn = true;
  item("InputsRptMenuItem").trigger();
  // Follows without waiting for the first report's dialog. Only the later choice may count.
  item("AreasRptMenuItem").trigger();
  ASSERT_EQ(dialogTitle(), "Area Report") << "the second of two in a hurry";
  press(Qt::Key_Return);
  ASSERT_TRUE(comesTrue([&] { return preview(); }));
  item("Logout1").trigger();
  EXPECT_TRUE(comesTrue([&] { return !preview(); }));
}

TEST_F(ReportsTest, WithoutThePreferenceAReportIsPrinted) {
  const TestPrinters printers;
  open();
  form->site().preferences.PrintPreviewOn = false;
  form->open("TE_AreaFrm");
  press(Qt::Key_P, Qt::ControlModifier);
  ASSERT_EQ(dialogTitle(), "Area Report");
  press(Qt::Key_Return);
  EXPECT_TRUE(comesTrue([&] { return printers.paper().contains("Area Details"); }));
}

TEST_F(ReportsTest, AForbiddenReportIsGreyInItsEditorToo) {
  // Comes before open(). One forbidden menu item must also grey the print button of the matching
  // editor, leave that of another editor alone and keep the report from starting by its key.
  forbid("AreasRptMenuItem");
  open();
  EXPECT_FALSE(item("AreasRptMenuItem").isEnabled());
  EXPECT_FALSE(printButtonOf(*form->open("TE_AreaFrm")));
  EXPECT_TRUE(printButtonOf(*form->open("TEd_InputFrm")));
  form->open("DoAreas_Report");
  EXPECT_FALSE(TReportFactory::of(*form)->isActive());
}

TEST_F(ReportsTest, WithoutTheLibraryNothingStartsAReport) {
  open();
  TReportFactory::of(*form)->UnloadReportLibrary();
  // Logging off and on again makes the menu be set up without the library.
  item("Logout1").trigger();
  logOn();
  ASSERT_TRUE(comesTrue([&] { return form->isEnabled(); }));
  EXPECT_FALSE(item("ReportsMenu").isEnabled());
  EXPECT_FALSE(form->allowed("DoAreas_Report"));
}

}  // namespace
