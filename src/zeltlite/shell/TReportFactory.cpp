#include "zeltlite/shell/TReportFactory.h"

#include "core/site/TDataModule1.h"
#include "reports/ReportExports.h"
#include "windows/Workspace.h"

namespace {
const QString kUsers = "DoUser_Report", kAlbum = "DoUserMug_Report", kJournal = "DoUserJournal_Report";
const QStringList kOnlyInBatch{"DoCommunications_Report", "DoDrovanteer_Report", "DoPorts_Report"};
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

// The album and the journal have no menu item of their own, nor have the reports that only the batch prints.
QString TReportFactory::permittedBy(const QString& entry) {
  if (kOnlyInBatch.contains(entry)) return "ReportsMenu";
  return entry == kAlbum || entry == kJournal ? kUsers : entry;
}

// Never unmapped: its threads and its windows' last events may outlast it.
std::optional<QString> TReportFactory::LoadReportLibrary() {
  library_.setLoadHints(QLibrary::ResolveAllSymbolsHint | QLibrary::PreventUnloadHint);
  const QString path = QCoreApplication::applicationDirPath() + "/reportlib.so";
  if (!QFile::exists(path)) return path + " is missing.";  // the loader would go on to other names
  library_.setFileName(path);
  isLoaded_ = library_.load();
  if (!isLoaded_) return library_.errorString();
  call<ReportExports::InstallDLL>("InstallDLL", &workspace_);
  return {};
}

void TReportFactory::UnloadReportLibrary() {
  stop();
  call<ReportExports::DeinstallDLL>("DeinstallDLL");
  isLoaded_ = false;
}

void TReportFactory::CloseReportWindows() {
  stop();
  call<ReportExports::CloseAllWindows>("CloseAllWindows");
}

void TReportFactory::StartSystemReport(const QString& entry) {
  const int system = workspace_.site().system();
  if (entry == kUsers) return StartReportIntIntStr(system, false, {});
  if (entry == kAlbum) return StartReportIntStrStr(system, {}, {});
  if (entry == kJournal) return StartReportIntInt(system, 0);
  request(entry, [this, entry] { call<ReportExports::SystemReport>(entry, workspace_.site().system()); });
}

void TReportFactory::StartReportIntIntStr(int system, bool useSql, const RowCondition& users) {
  request(kUsers, [=, this] { call<ReportExports::DoUser_Report>(kUsers, system, useSql, users); });
}

void TReportFactory::StartReportIntStrStr(int system, const RowCondition& users, const QString& criteria) {
  request(kAlbum, [=, this] { call<ReportExports::DoUserMug_Report>(kAlbum, system, users, criteria); });
}

void TReportFactory::StartReportIntInt(int system, int user) {
  request(kJournal, [=, this] { call<ReportExports::DoUserJournal_Report>(kJournal, system, user); });
}

void TReportFactory::request(const QString& entry, std::function<void()> report) {
  entry_ = entry;
  report_ = std::move(report);
  start();
}

void TReportFactory::FireReport() {
  if (!workspace_.allowed(entry_)) return;
  call<ReportExports::SetPrintPreview>("SetPrintPreview", workspace_.site().preferences.PrintPreviewOn);
  std::exchange(report_, {})();
}
