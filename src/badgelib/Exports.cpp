/*
 * Gives the host program plain functions over one shared TmConnectionManager. An install call
 * creates it, the card calls reach it through withManager(), and DeinstallDLL drops it. Without a
 * manager the card calls do nothing, and those with a result return 0. SetConnectionType has to
 * come before InstallDLL2, which takes the client's name from the kind set by then.
 */
#include "badgelib/TmConnectionManager.h"
#include "base/Export.h"
#include "windows/program/Box.h"

namespace {

// Shared with the call that is running: the host may deinstall while that waits for an answer.
std::shared_ptr<TmConnectionManager>& manager() {
  static auto* const installed = new std::shared_ptr<TmConnectionManager>;  // windows can't be deleted at exit
  return *installed;
}

int connectionKind = BadgeExports::kMainProgram;

// A host with a bare QCoreApplication, or with none, gives a null cast: widgets can't be created
// there.
bool hasWindows() {
  return qobject_cast<QApplication*>(QCoreApplication::instance());
}

void lookForPrinters() {
  if (hasWindows()) askPrinters(qApp, [](const PrinterList&) {});
}

template <class Manager, class... Arguments>
void install(const Arguments&... arguments) noexcept try {
  // A second install is ignored until DeinstallDLL has been called.
  if (manager() || !hasWindows()) return;
  manager() = std::make_shared<Manager>(arguments...);
  lookForPrinters();
} catch (const std::exception& error) {
  showBox(nullptr, QMessageBox::Critical, error.what());
}

// The local copy keeps the manager alive if the host deinstalls in the middle of the operation.
// The result 1 says only that there was a manager: an operation that fails shows its error through
// guarded() and gives 1 as well.
int withManager(const std::function<void(TmConnectionManager&)>& operation) noexcept {
  const std::shared_ptr<TmConnectionManager> installed = manager();
  if (!installed) return 0;
  installed->guarded([&] { operation(*installed); });
  // Passes on waiting news before the host gets control back, instead of leaving it to the timer.
  installed->tellHost();
  return 1;
}

}  // namespace

MORVA_EXPORT void InstallDLL(Workspace* App) {
  install<TmMorvaConnectionManager>(App);
}

MORVA_EXPORT void InstallDLL1() {}

MORVA_EXPORT void InstallDLL2(Workspace* App) {
  install<TmZeltConnectionManager>(App, designerOf(connectionKind).client);
}

MORVA_EXPORT void DeinstallDLL() {
  manager().reset();
}

MORVA_EXPORT void GetVersionNo(char* Version) {
  qstrcpy(Version, "R02.00.01");
}

MORVA_EXPORT void SetConnectionType(int Kind) {
  connectionKind = Kind;
}

// Nobody waits for the print server: this is its latest answer, and it is asked for the next.
MORVA_EXPORT int DefaultPrinterAvailable() {
  lookForPrinters();
  return !latestPrinters().usual.isEmpty();
}

MORVA_EXPORT void DisplayCardEditor(int SystemNo, const char*, QWidget*) {
  withManager([=](auto& manager) { manager.DisplayCardEditor(SystemNo, designerOf(connectionKind)); });
}

MORVA_EXPORT void IssueCard(int SystemNo, int UserNo, const char*) {
  withManager([=](auto& manager) { manager.IssueCard(SystemNo, UserNo); });
}

MORVA_EXPORT int EditCard(const char* FileName) {
  return withManager([=](auto& manager) { manager.EditCard(FileName); });
}

MORVA_EXPORT int NewCard() {
  return withManager(&TmConnectionManager::NewCard);
}

MORVA_EXPORT int CloseAllWindows() {
  return withManager(&TmConnectionManager::CloseAllWindows);
}

MORVA_EXPORT int SetCardFile(const char* FileName) {
  return withManager([=](auto& manager) { manager.SetCardFile(FileName); });
}

MORVA_EXPORT int ReadyForEditPreview() {
  return withManager(&TmConnectionManager::ReadyForEditPreview);
}

MORVA_EXPORT int AddCallback(BadgeExports::Callback* Proc) {
  return withManager([=](auto& manager) { manager.AddCallback(Proc); });
}
