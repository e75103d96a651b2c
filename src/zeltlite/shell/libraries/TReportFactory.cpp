/*
 * Starts the reports of the report library by way of a single-shot timer. The Start methods wrap
 * the library call in a closure, request() keeps it with the name of its entry, and FireReport()
 * checks the right and runs it. There is room for one waiting request, shared by all kinds of
 * report.
 */
#include "zeltlite/shell/libraries/TReportFactory.h"

#include "core/site/TDataModule1.h"
#include "reports/ReportExports.h"
#include "windows/Workspace.h"

namespace {
const QString kUsers = "DoUser_Report", kAlbum = "DoUserMug_Report", kJournal = "DoUserJournal_Report";
// The album and the journal have no menu item of their own.
const QHash<QString, QString> kBorrowedRights{{kAlbum, kUsers}, {kJournal, kUsers}};
}  // namespace

TReportFactory::TReportFactory(Workspace& workspace, QObject* parent) : QTimer(parent), workspace_(workspace) {
  setInterval(100);
  setSingleShot(true);
  connect(this, &QTimer::timeout, this, &TReportFactory::FireReport);
}

TReportFactory* TReportFactory::of(Workspace& workspace) {
  const auto* window = dynamic_cast<QObject*>(&workspace);
  return window ? window->findChild<TReportFactory*>(QString(), Qt::FindDirectChildrenOnly) : nullptr;
}

QString TReportFactory::permittedBy(const QString& entry) {
  // The album's name gives that of the user report; a name that isn't in the table comes back
  // unchanged.
  return kBorrowedRights.value(entry, entry);
}

std::optional<QString> TReportFactory::LoadReportLibrary() {
  return library_.load("reportlib.so", workspace_);
}

void TReportFactory::UnloadReportLibrary() {
  stop();
  library_.unload();
}

void TReportFactory::CloseReportWindows() {
  // A report still waiting would otherwise open its window just after the others were closed.
  stop();
  library_.call<ReportExports::CloseAllWindows>("CloseAllWindows");
}

void TReportFactory::StartSystemReport(const QString& entry) {
  const int system = workspace_.site().system();
  if (entry == kUsers) return StartReportIntIntStr(system, false, {});
  if (entry == kAlbum) return StartReportIntStrStr(system, {}, {});
  if (entry == kJournal) return StartReportIntInt(system, 0);
  request(entry, [this, entry] { library_.call<ReportExports::SystemReport>(entry, workspace_.site().system()); });
}

void TReportFactory::StartReportIntIntStr(int system, bool useSql, const RowCondition& users) {
  // The arguments are captured by copy, because the caller's may no longer exist when the timer
  // fires.
  request(kUsers, [=, this] { library_.call<ReportExports::DoUser_Report>(kUsers, system, useSql, users); });
}

void TReportFactory::StartReportIntStrStr(int system, const RowCondition& users, const QString& criteria) {
  request(kAlbum, [=, this] { library_.call<ReportExports::DoUserMug_Report>(kAlbum, system, users, criteria); });
}

void TReportFactory::StartReportIntInt(int system, int user) {
  request(kJournal, [=, this] { library_.call<ReportExports::DoUserJournal_Report>(kJournal, system, user); });
}

void TReportFactory::request(const QString& entry, std::function<void()> report) {
  entry_ = entry;
  report_ = std::move(report);
  // On a running timer this begins the 100 milliseconds anew.
  start();
}

void TReportFactory::FireReport() {
  if (!workspace_.allowed(entry_)) return;
  library_.call<ReportExports::SetPrintPreview>("SetPrintPreview", workspace_.site().preferences.PrintPreviewOn);
  // report_ is emptied before the report runs. A request made meanwhile can then store its own
  // closure without destroying the one being executed.
  std::exchange(report_, {})();
}
