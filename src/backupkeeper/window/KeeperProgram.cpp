#include "backupkeeper/window/KeeperProgram.h"

#include "backupkeeper/jobs/OtherPrograms.h"
#include "backupkeeper/jobs/whole/ServerSwap.h"
#include "backupkeeper/window/AutoRestore.h"
#include "core/systems/SystemWork.h"
#include "database/DatabaseVersion.h"
#include "database/engines/FirebirdDialect.h"
#include "machine/DatabaseAliases.h"
#include "machine/ServerPlace.h"
#include "machine/Settings.h"
#include "machine/programs/InstanceLock.h"
#include "machine/programs/Programs.h"
#include "windows/program/Box.h"
#include "windows/program/MorvaApplication.h"

namespace {

const QString kAutoRestore = "AutoRestore";
const QByteArray kGiveWayToNewer = "GiveWayToNewer";
constexpr std::chrono::seconds kServerPatience{10};
constexpr std::chrono::seconds kLookForTheSite{5};

bool isAutoRestore(const QString& wish) {
  return wish == kAutoRestore || wish == kRestoreDamaged;
}

// A swap that was killed leaves the database shut down.
JobResult putOnline(const DatabaseAlias& alias) try {
  finishInterruptedSwap(alias);
  return {};
} catch (const std::exception& error) {
  return {.error = QString::fromUtf8(error.what())};
}

}  // namespace

KeeperProgram::KeeperProgram(MorvaApplication& application)
    : application_(application), argument_(application.arguments().value(1)) {
  connect(&application, &MorvaApplication::sessionEnds, this, &KeeperProgram::end);
}

KeeperProgram::~KeeperProgram() = default;

void KeeperProgram::start() {
  if (const QString place = argument_ == kRestoreDamaged ? otherPlaceOfRestore() : QString(); !place.isEmpty())
    return application_.fail("The database is NOT restored: that can only be done " + place +
                             ".\nStart Morva there, and answer Yes.\n\n" + kUnwatchedUntilRestored);
  // At login the desktop may start it as well as Morva, and nobody has asked for a window.
  const bool isUnasked = argument_ == "hide" || argument_ == kForSchedules;
  if (isUnasked && InstanceLock::isTaken(kKeeperRuns)) {
    InstanceLock::ask(kKeeperRuns, kGiveWayToNewer);
    return application_.end();
  }
  backupkeeperApp = std::make_unique<InstanceLock>(kKeeperRuns);
  if (!backupkeeperApp->isHeld()) return leaveItToTheFirst();
  if (!isServerComputer()) return application_.fail("System Maintenance Manager can only be run on the Morva server.");
  const DatabaseAlias alias = siteDatabase();
  // After a restart of the computer the server may come later, and the schedules are to go on by themselves.
  if (!isUnasked && !alias.isEmbedded() && !FirebirdDialect::answers(alias, kServerPatience))
    return application_.fail(
        "Could not connect to Morva database. Please check database connection before trying again.");
  RemoveLockFiles();
  const JobResult swap = putOnline(alias);
  if (const DatabaseVersion version = checkDatabaseVersion(alias); version.age == DatabaseVersion::Age::Newer)
    return application_.fail(version.refusal());
  open(alias);
  form_->report(swap);
}

void KeeperProgram::leaveItToTheFirst() {
  if (isAutoRestore(argument_) && InstanceLock::ask(kKeeperRuns, argument_.toUtf8())) return application_.end();
  showBox(nullptr, QMessageBox::Information,
          "backupkeeper is already running. If hidden, please left-click the icon in the System Tray.", QMessageBox::Ok,
          [this](auto) { application_.end(); });
}

void KeeperProgram::open(const DatabaseAlias& alias) {
  form_ = std::make_unique<TBackupkeeper_Form>(alias);
  if (argument_ != kForSchedules) form_->makeTrayIcon();
  autoRestore_ = std::make_unique<AutoRestore>(*form_);
  connect(form_.get(), &TBackupkeeper_Form::closed, this, &KeeperProgram::end);
  connect(backupkeeperApp.get(), &InstanceLock::startedAgain, form_.get(), &TBackupkeeper_Form::showAndRaise);
  connect(
      backupkeeperApp.get(), &InstanceLock::asked, this,
      [this](const QByteArray& wish) {
        if (isAutoRestore(wish)) autoRestore_->start(wish == kRestoreDamaged);
        if (wish == kGiveWayToNewer) giveWayToNewer();
        if (wish == kForSchedules.toUtf8()) form_->queue().IsEmpty() ? end() : form_->leaveTheScreen();
      },
      Qt::QueuedConnection);
  if (isAutoRestore(argument_)) {
    // One that was running before stays, for the sake of its schedules.
    connect(autoRestore_.get(), &AutoRestore::over, this, &KeeperProgram::end);
    return autoRestore_->start(argument_ == kRestoreDamaged);
  }
  if (argument_ == "hide")
    form_->putAway();
  else if (argument_ != kForSchedules)
    form_->show();
  clearAway();
  connect(&nextLook_, &QTimer::timeout, this, &KeeperProgram::followTheSite);
  nextLook_.start(kLookForTheSite);
}

// This program may run for months. When the site moves to a server or back, or the server gets another password, it
// starts anew; else it would never back the site up again.
void KeeperProgram::followTheSite() try {
  const DatabaseAlias site = siteDatabase(), &known = form_->site().alias();
  const bool isSame = placeOf(site) == placeOf(known) && site.password == known.password;
  if (!isSame) startAnew();
} catch (const SettingsError&) {
  // Somebody is editing them.
}

// Morva has been updated since this program started, and the database with it.
void KeeperProgram::giveWayToNewer() {
  if (checkDatabaseVersion(form_->site().alias()).age == DatabaseVersion::Age::Newer) startAnew();
}

void KeeperProgram::startAnew() {
  if (form_->worker().Busy()) return;
  nextLook_.stop();
  const bool isShown = form_->isVisible() && !form_->isMinimized();
  const QString unseen = form_->hasTrayIcon() ? "hide" : kForSchedules;
  end();
  backupkeeperApp.reset();
  startProgram("backupkeeper", isShown ? QStringList() : QStringList(unseen));
}

// What a job that was killed has left.
void KeeperProgram::clearAway() {
  const auto report = [this](const JobResult& result) { form_->report(result); };
  form_->worker().perform([](JobRun&) { StartLauncherService(); }, report);
  if (form_->site().trouble().isEmpty())
    form_->worker().perform([](JobRun& run) { SystemWork::eraseLeftovers(run.worker()); }, report);
}

void KeeperProgram::end() {
  if (form_) form_->worker().stop();
  application_.end();
}
