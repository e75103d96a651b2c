/*
 * Lets a test call the library's exported functions as a host program would. The constructor
 * installs the library and turns the preview off; a test then calls an entry point, works the open
 * dialog through control() and reads messages with nextBox(). The destructor deinstalls it and
 * waits for the running jobs.
 */
#pragma once

#include "reportlib/Library.h"
#include "reportlib/dialogs/SelectionDialog.h"
#include "reports/ReportExports.h"
#include "reports/Tools.h"
#include "windows/TestWorkspace.h"

extern "C" {
ReportExports::InstallDLL InstallDLL;
ReportExports::DeinstallDLL DeinstallDLL;
ReportExports::SetPrintPreview SetPrintPreview;
ReportExports::GetVersionNumber GetVersionNumber;
}

// The library in a test's workspace. It prints at once, on the test's printers.
struct InstalledLibrary : testing::Test {
  TestPrinters printers;
  TestWorkspace workspace;
  BoxAnswers boxes;

  InstalledLibrary() {
    InstallDLL(&workspace);
    SetPrintPreview(false);
  }
  ~InstalledLibrary() override {
    DeinstallDLL();
    bool hasEnded = false;
    // The callback writes to a local variable, so the destructor must not return before it has
    // run.
    LongJob::stopAll(&boxes, [&] { hasEnded = true; });
    EXPECT_TRUE(comesTrue([&] { return hasEnded; }));
  }

  // Null while no dialog is open or another kind of window is in front, so control() needs an open
  // selection dialog.
  static SelectionDialog* dialog() { return qobject_cast<SelectionDialog*>(qApp->activeModalWidget()); }
  template <class Control = QLineEdit>
  static Control& control(const char* name) {
    return *dialog()->findChild<Control*>(name);
  }
  // Takes the texts away, so the next call waits for a new box. Several boxes at once come joined
  // by "|".
  QString nextBox() {
    EXPECT_TRUE(comesTrue([&] { return !boxes.texts.isEmpty(); }));
    return boxes.takeTexts().join('|');
  }
};
