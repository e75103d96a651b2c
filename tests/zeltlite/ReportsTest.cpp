#include <QToolButton>

#include "reports/Tools.h"
#include "reports/windows/TQRStandardPreview.h"
#include "zeltlite/ShellFixture.h"
#include "zeltlite/shell/TReportFactory.h"

namespace {

struct ReportsTest : ShellFixture {
  ReportsTest() {
    addSystem(1, false);
    addGuard();
  }
  static QString dialogTitle() {
    EXPECT_TRUE(comesTrue([] { return qApp->activeModalWidget(); }));
    return qApp->activeModalWidget() ? qApp->activeModalWidget()->windowTitle() : QString();
  }
  QWidget* preview() { return form->findChild<TQRStandardPreview*>(); }
};

TEST_F(ReportsTest, TheMenuLeadsToThePreviewAndLoggingOffClosesIt) {
  open();
  form->site().preferences.PrintPreviewOn = true;
  item("InputsRptMenuItem").trigger();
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
  forbid("AreasRptMenuItem");
  open();
  const auto canPrint = [&](const char* editor) {
    const QList<QToolButton*> buttons = form->open(editor)->findChildren<QToolButton*>();
    return std::ranges::any_of(
        buttons, [](auto* button) { return button->toolTip().startsWith("Print") && button->isEnabled(); });
  };
  EXPECT_FALSE(item("AreasRptMenuItem").isEnabled());
  EXPECT_FALSE(canPrint("TE_AreaFrm"));
  EXPECT_TRUE(canPrint("TEd_InputFrm"));
  form->open("DoAreas_Report");
  EXPECT_FALSE(TReportFactory::of(*form)->isActive());
}

TEST_F(ReportsTest, WithoutTheLibraryNothingStartsAReport) {
  open();
  TReportFactory::of(*form)->UnloadReportLibrary();
  item("Logout1").trigger();
  logOn();
  ASSERT_TRUE(comesTrue([&] { return form->isEnabled(); }));
  EXPECT_FALSE(item("ReportsMenu").isEnabled());
  EXPECT_FALSE(form->allowed("DoAreas_Report"));
}

}  // namespace
