#include "zeltlite/shell/Program.h"

#include <QFileInfo>
#include <QLabel>
#include <QProgressDialog>
#include <QThread>
#include <QTimer>

#include "core/site/PanelCommunications.h"
#include "core/work/RepairReport.h"
#include "database/CreateDatabase.h"
#include "database/DatabaseVersion.h"
#include "database/engines/FirebirdDialect.h"
#include "database/repair/ReplaceDatabase.h"
#include "database/server/ServerTools.h"
#include "machine/DatabaseAliases.h"
#include "machine/ServerPlace.h"
#include "machine/Settings.h"
#include "machine/files/Folders.h"
#include "machine/programs/InstanceLock.h"
#include "machine/programs/Programs.h"
#include "machine/secrets/AccessCode.h"
#include "machine/secrets/MasterPwd.h"
#include "panel/engine/PanelEngine.h"
#include "windows/dialogs/TPwd_Form.h"
#include "windows/program/Box.h"
#include "windows/program/MorvaApplication.h"
#include "zeltlite/shell/EngineSettings.h"
#include "zeltlite/shell/dialogs/TCheckIndicies_Form.h"

namespace {

const QString kRepairQuestion =
    "\n\n\nDo you want to repair it now?\nEverything that can still be read is copied into a new database; the old one "
    "is "
    "kept beside it.";
const QString kRestoreQuestion =
    "\n\n\nDo you want to run Auto-Restore?\nNote:\n1. The old database will be moved to a folder called "
    "\"OldDBBackup\" "
    "in the same location as where the last backup is retrieved.\n2. Auto-Restore may take a while to complete "
    "(depending "
    "on the size of the database).";

constexpr std::chrono::milliseconds kLookForLast{200}, kLookForServer{5000};

}  // namespace

Program::Program(MorvaApplication& application, WindowRegistry windows)
    : application_(application), windows_(std::move(windows)) {
  connect(&application, &MorvaApplication::DatabaseCorrupt, this, &Program::DatabaseCorrupt);
  connect(&application, &MorvaApplication::sessionEnds, this, &Program::endSession);
}

Program::~Program() = default;

void Program::start() {
  MorvaMainApp = std::make_unique<InstanceLock>(kMainProgramRuns);
  if (!MorvaMainApp->isHeld() && InstanceLock::isTaken(kRestoreRuns))
    return fail("Morva can't start while its database is being restored.\nStart it again when the restore has ended.");
  if (!MorvaMainApp->isHeld()) return waitForLast();
  RemoveLockFiles();
  const bool isFirst = isVeryFirstStart();
  if (CheckBDESettings()) return;
  alias_ = siteDatabase();
  alias_.blockSize = GetBdeConfigEntry(R"(\DRIVERS\PARADOX\TABLE CREATE\;BLOCK SIZE)").toInt();
  alias_.bufferKilobytes = GetBdeConfigEntry(R"(\SYSTEM\INIT\;MAXBUFSIZE)").toInt();
  if (isFirst && alias_.isEmbedded()) return create();
  findDatabase();
}

void Program::findDatabase() try {
  const bool isThere = databaseExists(alias_);
  if (!alias_.isEmbedded() && alias_.password != ReadMasterPassword()) WriteMasterPassword(alias_.password);
  if (isThere) return create();
  // It may only be away, or its place mistyped; and in a new one anybody can make himself the master.
  const QString missing = alias_.isEmbedded()
                              ? QString("There is no database %1.\nIs its disk there?").arg(alias_.database)
                              : QString("There is no database %1 on the server %2.").arg(alias_.database, alias_.host);
  showBox(nullptr, QMessageBox::Question, missing + "\n\nDo you want to create a new, empty one?",
          QMessageBox::Yes | QMessageBox::No,
          [this](QMessageBox::StandardButton answer) { answer == QMessageBox::Yes ? create() : application_.end(); });
} catch (const std::exception& error) {
  const auto* fault = dynamic_cast<const DatabaseError*>(&error);
  if (fault && fault->kind() == DatabaseError::Kind::NoAnswer) return waitForServer(fault->message());
  if (!isRefusedLogin(error)) return fail(QString::fromUtf8(error.what()));
  askServerPassword("The database server refuses the login: it wants the password of its user SYSDBA.");
}

// After a power cut it may come later than this computer.
void Program::waitForServer(const QString& why) {
  auto* box = new QMessageBox(QMessageBox::Warning, "Warning", why + "\n\nMorva goes on by itself as soon as it does.",
                              QMessageBox::Cancel);
  box->setAttribute(Qt::WA_DeleteOnClose);
  connect(box, &QDialog::rejected, this, [this] { application_.end(1); });
  auto* wait = new LongJob(box);
  connect(wait, &LongJob::finished, box, [this, box](const LongJob::Outcome& outcome) {
    if (!outcome.succeeded()) return;
    box->accept();
    findDatabase();
  });
  wait->start([alias = alias_](LongJob::Worker& worker) {
    while (!FirebirdDialect::answers(alias, kLookForServer)) {
      worker.stopIfCancelled();
      QThread::sleep(1);
    }
  });
  box->open();
}

// On a new workplace, and when the server has another password now.
void Program::askServerPassword(const QString& why) {
  auto* form = new TPwd_Form(why, nullptr);
  form->setAttribute(Qt::WA_DeleteOnClose);
  connect(form, &QDialog::rejected, this, [this] { application_.end(1); });
  connect(form, &QDialog::accepted, this, [this, form] {
    alias_.password = form->password();
    const QString refusal = whyNotKept(alias_.password);
    refusal.isEmpty() ? findDatabase() : askServerPassword(refusal);
  });
  form->open();
}

// Whoever ends the program and starts it again at once finds the last one still ending, and would be left with none.
void Program::waitForLast() {
  if (!InstanceLock::isTaken(kMainProgramRuns)) return start();
  if (lastMayEnd_.hasExpired()) return leaveItToTheFirst();
  QTimer::singleShot(kLookForLast, this, &Program::waitForLast);
}

// That one comes to the front, but on another account's desktop nobody here sees it, nor any alarm.
void Program::leaveItToTheFirst() {
  if (!InstanceLock::isOthers(kMainProgramRuns)) return application_.end();
  showBox(nullptr, QMessageBox::Information,
          "Morva is running already, under another account of this computer.\nEnd it there to work with it here.",
          QMessageBox::Ok, [this](auto) { application_.end(); });
}

void Program::create() try {
  createDatabase(alias_);
  if (const QString file = unwritablePart(alias_); !file.isEmpty())
    return fail(
        QString("The database %1 can't be written: this account may not change %2.").arg(alias_.database, file));
  checkVersion();
} catch (const std::exception& error) {
  // The server may refuse even to open it.
  if (const auto* fault = dynamic_cast<const DatabaseError*>(&error);
      fault && fault->kind() == DatabaseError::Kind::Damaged)
    return DatabaseCorrupt("Morva database is corrupt.\n\n" + fault->message());
  fail(QString("The database %1 can't be made: %2").arg(alias_.database, error.what()));
}

// True when it had to correct settings: the program ends, and starts with the right ones.
bool Program::CheckBDESettings() {
  if (!VerifyBdeSettings()) return false;
  if (application_.arguments().value(1) == "InitBDE") {
    const auto notice = std::make_shared<QLabel>("Initialising BDE...");
    notice->setWindowTitle(notice->text());
    notice->setMargin(20);
    notice->setMinimumWidth(300);
    notice->show();
    QTimer::singleShot(std::chrono::seconds(2), this, [this, notice] { application_.end(); });
    return true;
  }
  showBox(
      nullptr, QMessageBox::Information,
      "Morva has detected some BDE settings are incorrectly set.\nThese settings should be set to prevent data "
      "loss.\nPress OK to automatically set these options and quit Morva,\nwhich is required for the settings to take "
      "effect.",
      QMessageBox::Ok, [this](auto) { application_.end(); });
  return true;
}

void Program::fail(const QString& text) {
  application_.fail(text);
}

void Program::failToOpen(const QString& why) {
  fail(QString("The database %1 can't be opened: %2").arg(alias_.database, why));
}

// Before the integrity check, which would take the tables of another version for damaged ones.
void Program::checkVersion() {
  const DatabaseVersion version = checkDatabaseVersion(alias_);
  if (!version.isRefused()) return checkDatabase();
  if (version.age == DatabaseVersion::Age::Newer || !hasProgram("dbupgrader")) return fail(version.refusal());
  showBox(nullptr, QMessageBox::Question,
          version.refusal() +
              "\n\nDo you want to update it now?\nMorva then ends. Start it again when the update has finished.",
          QMessageBox::Yes | QMessageBox::No,
          [this](auto answer) { answer == QMessageBox::Yes ? launchUpdate() : application_.end(1); });
}

// The database is closed, and the update is not to find this program still running.
void Program::launchUpdate() {
  MorvaMainApp.reset();
  const bool isMultiUser = siteAlias().compare(kMultiUserAlias, Qt::CaseInsensitive) == 0;
  if (const auto why = startProgram("dbupgrader", {isMultiUser ? "MULTI_USER" : "SINGLE_USER"}))
    return fail("Unable to launch the database update - " + *why);
  application_.end();
}

void Program::checkDatabase() {
  using Check = TCheckIndicies_Form;
  check_ = std::make_unique<Check>(alias_);
  connect(check_.get(), &Check::finished, this, [this](Check::Result result, const QString& problem) {
    check_->hide();  // a skipped check may still read its last table
    switch (result) {
      case Check::Result::Usable:
        return openSite();
      case Check::Result::Corrupt:
        return DatabaseCorrupt("Morva database is corrupt.\n\n" + problem);
      case Check::Result::Unreachable:
        return failToOpen(problem);
    }
  });
  check_->show();
  check_->RunCheck();
}

void Program::openSite() try {
  database_.emplace(alias_);
  if (alias_.isEmbedded()) removeUnfinished(alias_);
  form_ = std::make_unique<TMainForm>(*database_, windows_,
                                      [](TDataModule1& site) { return makePanelCommunications(site); });
  connect(form_.get(), &TMainForm::closed, this, &Program::end, Qt::QueuedConnection);
  connect(MorvaMainApp.get(), &InstanceLock::startedAgain, form_.get(), &TMainForm::ShowAndRestore);
  if (application_.arguments().value(1) == DebugAccessCode()) form_->showDebugWindows();
  if (isMultiUser(alias_)) obeyShutDownRequests();
  connect(&*database_, &TMyDatabase::answeringChanged, this, &Program::checkVersionAgain, Qt::QueuedConnection);
  form_->start();
  startSchedules();
  application_.setShowsSilentServer();
} catch (const DatabaseError& error) {
  if (error.kind() == DatabaseError::Kind::Damaged) throw;
  failToOpen(error.message());
}

// The maintenance program's jobs run only while it does, and after a restart nobody thinks of it.
void Program::startSchedules() {
  if (QFileInfo(dataFolder() + "/JobQueue.txt").size() == 0) return;
  askIfThisComputer(alias_.host, this, [](bool isHere) {
    if (isHere) startProgram("backupkeeper", {kForSchedules});
  });
}

// The others don't wait with an update or a restore for a workplace that is cut off or asleep. While nobody is there to
// read why, this one is not to hold up the next update.
void Program::checkVersionAgain(bool isAnswering) {
  if (!isAnswering || isEnding_ || !database_) return;
  const QString refusal = checkDatabaseVersion(*database_).refusal();
  if (refusal.isEmpty()) return;
  const QString text = "Morva has ended. No alarms are shown on this computer any more.\n\n" + refusal;
  afterClosing_ = [this, text] { fail(text); };
  endSession();
}

// The maintenance program's "Disconnect".
void Program::obeyShutDownRequests() {
  shutDownRequests_.emplace(*database_);
  connect(&*shutDownRequests_, &ShutDownRequests::announced, this,
          [this](const QString& text) { showBox(boxParent(), QMessageBox::Warning, text); });
  connect(&*shutDownRequests_, &ShutDownRequests::due, this, &Program::endSession, Qt::QueuedConnection);
}

void Program::LaunchAutoRestore() {
  if (const auto why = startProgram("backupkeeper", {kRestoreDamaged}))
    return fail("Unable to launch Auto-Restore - " + *why);
  application_.end();
}

void Program::endSession() {
  isEnding_ = true;
  if (form_)
    form_->endSession();
  else
    end();
}

void Program::end() {
  check_.reset();
  form_.reset();
  shutDownRequests_.reset();
  database_.reset();
  if (afterClosing_)
    LongJob::stopAll(this, std::exchange(afterClosing_, {}));
  else
    application_.end();
}

// Copies everything readable into a new database; the program is then to be started again.
void Program::repair() {
  auto* window = new QProgressDialog("Repairing the database...", "Cancel", 0, 100);
  window->setWindowTitle("Morva");
  window->setMinimumWidth(420);
  window->setAutoReset(false);
  window->show();
  connect(window, &QProgressDialog::canceled, &repair_, &LongJob::cancel);
  connect(&repair_, &LongJob::progressed, window, [window](const LongJob::Progress& progress) {
    window->setLabelText(progress.text);
    window->setValue(int(progress.done));
  });
  const auto renewed = std::make_shared<Renewed>();
  connect(&repair_, &LongJob::finished, this, [this, window, renewed](const LongJob::Outcome& outcome) {
    delete window;
    if (outcome.cancelled) return application_.end(1);
    if (outcome.error) return fail("The database can't be repaired.\n\n" + outcome.error->message());
    showBox(nullptr, renewed->losses.empty() ? QMessageBox::Information : QMessageBox::Warning,
            repairResult(*renewed) + "\n\nPlease start Morva again.", QMessageBox::Ok,
            [this](auto) { application_.end(); });
  });
  repair_.start([alias = alias_, renewed](LongJob::Worker& worker) {
    const auto progress = [&](const QString& table, int percent) {
      worker.stopIfCancelled();
      worker.report("Repairing the database: " + table);
      worker.report(percent, 100);
    };
    *renewed = renewDatabase(alias, {.progress = progress, .beforeSwap = logRepair});
  });
}

// Asks first and ends then, in any case: nothing may write into this database any more. One on a server can't be
// restored while a workplace is connected, so there the database is let go of before the question.
void Program::DatabaseCorrupt(const QString& reason) {
  if (std::exchange(isDamaged_, true)) return;
  if (form_) form_->stopCommunications();
  const QString text = reason + "\n\n\nThe comms have been disabled.";
  if (alias_.isEmbedded()) return offerRemedies(text);
  afterClosing_ = [this, text] {
    isEnding_ = false;
    offerRemedies(text);
    awaitRestore();
  };
  QTimer::singleShot(0, this, &Program::endSession);  // whoever has met the damage must return first
}

void Program::offerRemedies(const QString& text) {
  offer(text + kRestoreQuestion, &Program::LaunchAutoRestore, [this, text] {
    const auto giveUp = [this, text] {
      showBox(boxParent(), QMessageBox::Critical, text + "\n\n\nPlease use backupkeeper to restore the database.",
              QMessageBox::Ok, [this](auto) {
                if (isDamaged_) endSession();
              });
    };
    // One bad page may cost less than a backup that is a week old.
    alias_.engine == DatabaseAlias::Engine::SQLite ? offer(text + kRepairQuestion, &Program::repair, giveUp) : giveUp();
  });
}

// The answer may be given at another workplace, and nobody sit at this one.
void Program::awaitRestore() {
  auto* wait = new LongJob(this);
  connect(wait, &LongJob::finished, this, [this, wait](const LongJob::Outcome& outcome) {
    wait->deleteLater();
    if (!outcome.succeeded()) return;
    isDamaged_ = false;
    closeBoxes();
    findDatabase();
  });
  wait->start([alias = alias_](LongJob::Worker& worker) {
    const ToolOptions cancellable{.meanwhile = [&] { worker.stopIfCancelled(); }};
    const QString damaged = creationOf(alias, cancellable);
    for (QString now; now.isEmpty() || now == damaged; now = creationOf(alias, cancellable)) {
      worker.stopIfCancelled();
      QThread::sleep(1);
    }
  });
}

void Program::offer(const QString& question, void (Program::*remedy)(), std::function<void()> otherwise) {
  showBox(boxParent(), QMessageBox::Warning, question, QMessageBox::Yes | QMessageBox::No, [=, this](auto answer) {
    if (isEnding_ || !isDamaged_) return;
    if (answer != QMessageBox::Yes) return otherwise();
    afterClosing_ = [=, this] { (this->*remedy)(); };
    endSession();
  });
}

QWidget* Program::boxParent() const {
  return form_ && form_->isEnabled() ? form_.get() : nullptr;
}
