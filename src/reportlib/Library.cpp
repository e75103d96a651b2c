/*
 * Each exported function runs its body through guarded(), which traces it and keeps errors from
 * the caller. InstallDLL creates the one TDM_Reports that the reports share; without it
 * installed() throws. A report's entry point goes to startReport(), which calls output() at once
 * or when the dialog is accepted. There the run becomes a PageJob for the page windows, whose
 * `make` composes the pages with the worker's database.
 */
#include "reportlib/Library.h"

#include "base/Export.h"
#include "core/site/TDataModule1.h"
#include "reportlib/Logger.h"
#include "reportlib/Runner.h"
#include "reportlib/dialogs/TReportSelDlg.h"
#include "reports/windows/PageWindows.h"
#include "windows/Workspace.h"
#include "windows/program/Box.h"

namespace {

// Where the reports' data are. Every run opens a connection of its own there.
struct TDM_Reports {
  // App must stay the first member: the two below are initialised from it, in the order of
  // declaration.
  Workspace& App;
  const DatabaseAlias VARUZIVIZU = App.site().database.alias();
  PageWindows windows{dynamic_cast<QWidget*>(&App)};
};

TDM_Reports* DM_Reports = nullptr;
bool PreviewMode = false;

TDM_Reports& installed() {
  if (!DM_Reports) throw std::runtime_error("The report library is not installed");
  return *DM_Reports;
}

QString procedure(const QString& traceName) {
  return "rprintfd - :" + traceName;
}

QString traceNameOf(const ReportSpec& spec) {
  return spec.trace.isEmpty() ? spec.entry.toLower() : spec.trace;
}

// PreviewMode is read here, so a change made while the dialog is open still counts for that
// report.
void output(const ReportSpec& spec, const ReportRun& run) {
  const PageJob job = pageJob(spec, run);
  PreviewMode ? pageWindows().preview(job) : pageWindows().printOrPreview(job);
}

SelectionDialog* dialogOf(const ReportSpec& spec, const ReportRun& preset) {
  if (spec.dialog) return spec.dialog(hostWorkspace(), preset);
  const Asks& asks = spec.asks;
  // `onePanel` and `sortedByName` don't count: alone they bring up no dialog.
  const bool isSilent = !asks.panel && !asks.range && !asks.sort && !asks.department;
  return isSilent ? nullptr : new TReportSelDlg(hostWorkspace(), spec, preset);
}

}  // namespace

Workspace& hostWorkspace() {
  return installed().App;
}

PageWindows& pageWindows() {
  return installed().windows;
}

void tellError(const QString& traceName, const QString& errorPrefix, const std::exception& error) {
  const QString message = QString::fromUtf8(error.what());
  const QString line = LogError(procedure(traceName), "Auto Generated Error:" + message);
  const auto* ofDatabase = dynamic_cast<const DatabaseError*>(&error);
  // A damaged database is the shell's to announce, so no box follows. Without an installed library
  // there is no shell, and the box has no parent window.
  if (DM_Reports && ofDatabase && ofDatabase->kind() == DatabaseError::Kind::Damaged)
    return DM_Reports->App.site().shell.DatabaseCorrupt(message);
  showBox(DM_Reports ? DM_Reports->windows.mainWindow() : nullptr, QMessageBox::Critical,
          errorPrefix.isEmpty() ? line + "\nPlease contact support." : errorPrefix + message);
}

// Only what derives from std::exception is caught; anything else ends the program, because of
// noexcept.
void guarded(const QString& traceName, const QString& errorPrefix, const std::function<void()>& body) noexcept {
  const Trace trace(procedure(traceName));
  try {
    body();
  } catch (const std::exception& error) {
    tellError(traceName, errorPrefix, error);
  }
}

PageJob pageJob(const ReportSpec& spec, const ReportRun& run) {
  const QString traceName = spec.runner.isEmpty() ? traceNameOf(spec) : spec.runner;
  // The job can outlive this call, so the run and the name are copied. The spec is held by
  // reference and must live as long as the job, as the global ones do.
  const auto make = [&spec, run, traceName](LongJob::Worker& worker, PageFile& pages) {
    const Trace trace(procedure(traceName));
    ReportData data(worker.database(), run, [&worker] { worker.stopIfCancelled(); });
    runReport(spec, data, pages);
  };
  return {
      .title = spec.title,
      .database = installed().VARUZIVIZU,
      .make = make,
      .failed = [&spec, traceName](const DatabaseError& error) { tellError(traceName, spec.errorPrefix(), error); }};
}

void startReport(const ReportSpec& spec, const ReportRun& preset) noexcept {
  guarded(traceNameOf(spec), spec.entry + ": ", [&] {
    SelectionDialog* dialog = dialogOf(spec, preset);
    if (!dialog) return output(spec, preset);
    pageWindows().adopt(dialog);
    QObject::connect(dialog, &QDialog::accepted, &pageWindows(), [&spec, dialog] { output(spec, dialog->run()); });
    dialog->open();
  });
}

MORVA_EXPORT void InstallDLL(Workspace* App) {
  guarded("installdll", "Error initialising the Report DB : ", [App] {
    TurnOnUDP();
    // The old instance goes first and leaves the pointer null: should the new one fail, the
    // library counts as not installed. With a null App it stays so.
    delete std::exchange(DM_Reports, nullptr);
    if (App) DM_Reports = new TDM_Reports{*App};
  });
}

MORVA_EXPORT void DeinstallDLL() {
  guarded("DeinstallDLL", {}, [] { delete std::exchange(DM_Reports, nullptr); });
}

MORVA_EXPORT void CloseAllWindows() {
  guarded("CloseAllWindows", {}, [] {
    if (DM_Reports) DM_Reports->windows.closeAll();
  });
}

MORVA_EXPORT void SetPrintPreview(bool Preview) {
  guarded("setprintpreview", {}, [Preview] { PreviewMode = Preview; });
}

MORVA_EXPORT void GetVersionNumber(unsigned char* Version) {
  guarded("getversionnumber", {}, [Version] {
    // A length byte and then the text, without a closing zero: the length is 17, so the caller's
    // buffer needs 18 bytes.
    constexpr std::string_view kVersion = "R02.00.02 QR3.6.2";
    *Version = kVersion.size();
    std::ranges::copy(kVersion, Version + 1);
  });
}

#define REPORT(entry, form)                  \
  extern const ReportSpec form;              \
  MORVA_EXPORT void entry(int SystemNo) {    \
    startReport(form, {.system = SystemNo}); \
  }
// These reports expand to nothing, so no function is exported for them here.
#define REPORT_WITH_OWN_ENTRY(form)
#include "reportlib/ReportList.inc"
