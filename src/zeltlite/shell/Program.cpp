#include "zeltlite/shell/Program.h"

#include "core/PanelCommunications.h"
#include "database/CreateDatabase.h"
#include "machine/DatabaseAliases.h"
#include "machine/Folders.h"
#include "machine/InstanceLock.h"
#include "machine/Programs.h"
#include "machine/SessionEnd.h"
#include "machine/Settings.h"
#include "machine/TRegistryKey.h"
#include "panel/engine/PanelEngine.h"
#include "zeltlite/AllWindows.h"
#include "zeltlite/shell/Box.h"
#include "zeltlite/shell/MorvaApplication.h"

namespace {

const QString kRestoreQuestion =
    "\n\n\nDo you want to run Auto-Restore?\nNote:\n1. The old database will be moved to a folder called "
    "\"OldDBBackup\" "
    "in the same location as where the last backup is retrieved.\n2. Auto-Restore may take a while to complete "
    "(depending "
    "on the size of the database).";

// The first word on the command line that opens the debug windows. The settings may name another.
bool isDebugCode(const QString& word) {
  const QString code = TRegistryKey().Value("DebugAccessCode");
  return !word.isEmpty() && word == (code.isEmpty() ? "RAZARUDUZEVOZE" : code);
}

}  // namespace

Program::Program(MorvaApplication& application) : application_(application) {
  connect(&application, &MorvaApplication::DatabaseCorrupt, this, &Program::DatabaseCorrupt);
  connect(&application, &MorvaApplication::sessionEnds, this, &Program::endSession);
  connect(new SessionEnd(this), &SessionEnd::asked, this, &Program::endSession);
}

Program::~Program() = default;

void Program::start() try {
  MorvaMainApp = std::make_unique<InstanceLock>("MorvaMainApp");
  if (!MorvaMainApp->isHeld()) return application_.exit();
  RemoveLockFiles();
  alias_ = siteDatabase();
  if (alias_.isEmbedded()) createDatabase(alias_);
  checkDatabase();
} catch (const std::exception& error) {
  showBox(nullptr, QMessageBox::Critical, error.what(), QMessageBox::Ok, [this](auto) { application_.exit(1); });
}

void Program::checkDatabase() {
  openSite();
}

void Program::openSite() {
  database_.emplace(alias_);
  form_ = std::make_unique<TMainForm>(*database_, allWindows(),
                                      [](TDataModule1& site) { return makePanelCommunications(site); });
  connect(form_.get(), &TMainForm::closed, this, &Program::end, Qt::QueuedConnection);
  connect(MorvaMainApp.get(), &InstanceLock::startedAgain, form_.get(), &TMainForm::ShowAndRestore);
  if (isDebugCode(application_.arguments().value(1))) form_->showDebugWindows();
  form_->start();
}

void Program::endSession() {
  if (form_)
    form_->endSession();
  else
    end();
}

void Program::end() {
  form_.reset();
  database_.reset();
  if (afterClosing_) afterClosing_();
  application_.exit();
}

// Asks first and ends then, in any case: nothing may write into this database any more.
void Program::DatabaseCorrupt(const QString& reason) {
  if (std::exchange(isDamaged_, true)) return;
  if (form_) form_->communications().stop([] {});
  const QString text = reason + "\n\n\nThe comms have been disabled.";
  const auto ask = [this](const QString& question, std::function<void(bool)> answered) {
    showBox(form_.get(), QMessageBox::Warning, question, QMessageBox::Yes | QMessageBox::No,
            [this, answered](auto answer) {
              answered(answer == QMessageBox::Yes);
              endSession();
            });
  };
  ask(text + kRestoreQuestion, [this](bool yes) {
    if (yes) afterClosing_ = [] { startProgram("backupkeeper", {"AutoRestore"}); };
  });
}
