/*
 * Turns what is entered on a tab into a job, queues it, decides which queued jobs may run and
 * tells how they ended. Execute leads through attempt() to execute(), which asks what must be
 * asked and then adds the job, directly or by way of a ClientWizard. mayRun() is the worker's
 * filter, and jobEnded() hears its results. Trouble of the site arrives with the refreshed signal
 * and locks the task tabs but for DB Restore. Closing the window may end the program or merely
 * hide it while schedules go on.
 */
#include "backupkeeper/window/Backupkeeper_frm.h"

#include <QApplication>
#include <QBoxLayout>
#include <QCloseEvent>
#include <QLabel>
#include <QPushButton>
#include <QShortcut>
#include <QStackedWidget>
#include <QSystemTrayIcon>
#include <QTabWidget>

#include "backupkeeper/jobs/JobChecks.h"
#include "backupkeeper/jobs/JobFiles.h"
#include "backupkeeper/jobs/JobKinds.h"
#include "backupkeeper/jobs/OtherPrograms.h"
#include "backupkeeper/window/ClientWizard.h"
#include "backupkeeper/window/JobTab.h"
#include "backupkeeper/window/JobViews.h"
#include "backupkeeper/window/StatusLine.h"
#include "core/site/ShutDownRequests.h"
#include "machine/programs/InstanceLock.h"
#include "windows/dialogs/Questions.h"
#include "windows/dialogs/TPasswordDlg.h"
#include "windows/program/Box.h"
#include "windows/program/BringToFront.h"
#include "windows/program/Help.h"
#include "windows/widgets/Labels.h"

namespace {

const QString kCaption = "System Maintenance Utility";
const QString kSystem = "System";  // in events, for what no operator has put his name to
constexpr int kHelpTopic = 1400;

QLabel* makeTroubleBar() {
  auto* bar = warningBar();
  bar->setObjectName("Trouble");
  // Hidden explicitly, so that it stays so when the window is shown. showTrouble takes a hidden
  // bar to mean that there was no trouble until now.
  bar->hide();
  return bar;
}

// A list that has the keyboard would take these keys for a search.
void offerTabKeys(QTabWidget* tabs) {
  for (const auto& [key, step] : {std::pair{"Ctrl+Tab", 1}, {"Ctrl+Shift+Tab", -1}})
    QObject::connect(new QShortcut(QKeySequence(key), tabs), &QShortcut::activated, tabs, [tabs, step = step] {
      int index = tabs->currentIndex();
      // Adding count() keeps the sum from going negative: with 8 tabs, a step of -1 from tab 0
      // gives (0 - 1 + 8) % 8 = 7. Disabled tabs are passed over, and the loop ends because
      // showTrouble never disables DB Restore, the queue or the log.
      do index = (index + step + tabs->count()) % tabs->count();
      while (!tabs->isTabEnabled(index));
      tabs->setCurrentIndex(index);
    });
}

}  // namespace

// worker_ is built from queue_, so queue_ must stay declared before it in the class; it then also
// outlives the worker. The order of the steps below matters too: widgets, then connections, then
// the filter, and the loading of the queue and the site last.
TBackupkeeper_Form::TBackupkeeper_Form(const DatabaseAlias& alias)
    : site_(alias),
      queue_(dataFolder(), alias.isEmbedded() ? alias.database : QString()),
      worker_(queue_, alias),
      tabs_(new QTabWidget),
      trouble_(makeTroubleBar()) {
  setWindowTitle(kCaption);
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(trouble_);
  layout->addWidget(tabs_, 1);
  // The task tabs come before the queue and the log, so that a tab's index is also its index in
  // tasks_. shownTask relies on this.
  for (const TabSpec& spec : tabSpecs()) addTask(spec);
  tabs_->addTab(queuePage_ = makeQueueView(queue_), "Job Queue");
  tabs_->addTab(makeLogView(queue_), "Job Log");
  tabs_->setUsesScrollButtons(false);
  offerTabKeys(tabs_);
  layout->addLayout(makeFoot());
  offerHelp(this, kHelpTopic);

  const auto tellError = [this](const QString& text) { tell(QMessageBox::Critical, text); };
  // Not before the window is there: its box would lie below it, and lock it.
  connect(&queue_, &TQueue::troubled, this, tellError, Qt::QueuedConnection);
  connect(&site_, &SiteLink::troubled, this, tellError);
  connect(&site_, &SiteLink::refreshed, this, &TBackupkeeper_Form::showTrouble);
  connect(&worker_, &TJobThread::progressed, status_, &StatusLine::showProgress);
  connect(&worker_, &TJobThread::ended, this, &TBackupkeeper_Form::jobEnded);
  connect(&worker_, &TJobThread::stuck, this, [tellError] {
    tellError(
        "A backup or other maintenance job has been running for a day, and all others wait.\n"
        "Is its disk or network share there?");
  });
  // Connected after the tabs are added and the foot is made: the first tab added already changes
  // the current one, and tabChanged needs bStart.
  connect(tabs_, &QTabWidget::currentChanged, this, &TBackupkeeper_Form::tabChanged);
  // Set before the queue is loaded, so that the loaded jobs too have to pass mayRun.
  worker_.setFilter([this](const TJob& job) { return mayRun(job); });

  queue_.load(WallTime::now());
  if (!queue_.IsEmpty()) tabs_->setCurrentWidget(queuePage_);
  // Comes after the choice of the queue tab, because trouble must be able to bring DB Restore to
  // the front instead.
  site_.refresh();
  if (auto* systems = tabs_->currentWidget()->findChild<QWidget*>("CB_BSystemNo")) systems->setFocus();
  // At least 860 wide, with the height left to the layout: a hint of 700 x 500 becomes 860 x 500,
  // and one of 1000 x 500 stays.
  resize(sizeHint().expandedTo({860, 0}));
}

// The tabs go first: they use everything else.
TBackupkeeper_Form::~TBackupkeeper_Form() {
  // Deleting the tabs can change the current one, and tabChanged would then go through pages that
  // are already gone. Left to the QWidget base, the tabs would be deleted only after site_, queue_
  // and the other members.
  tabs_->disconnect(this);
  delete tabs_;
}

// A task's page is a stack: the JobTab, and above it a ClientWizard for the kinds that need the
// other computers stopped. The wizard's signals come back here, and what they set off runs inside
// attempt(), as a click on Execute does.
void TBackupkeeper_Form::addTask(const TabSpec& spec) {
  Task task{new JobTab(spec, site_, folders_), new QStackedWidget};
  task.page->addWidget(task.tab);
  if (specOf(spec.kind).needsOthersStopped) {
    ClientWizard* wizard = task.wizard = new ClientWizard(site_, spec.clients);
    task.page->addWidget(wizard);
    connect(wizard, &ClientWizard::cancelled, this, &TBackupkeeper_Form::tabChanged);
    connect(wizard, &ClientWizard::passed, this, [this](const TJob& job) { attempt([&] { queueGuarded(job); }); });
    connect(wizard, &ClientWizard::disconnectAsked, this,
            [=, this](const QString& computer) { attempt([&] { disconnectClient(*wizard, computer); }); });
  }
  tasks_.push_back(task);
  tabs_->addTab(task.page, spec.caption);
}

QLayout* TBackupkeeper_Form::makeFoot() {
  using State = StatusLine::State;
  // The first condition that holds wins. An error box still open outranks a running job, and a
  // running job outranks trouble of the site, so a restore of a damaged database shows as
  // performing.
  status_ = new StatusLine([this] {
    return !errors_.isEmpty()          ? State::Error
           : worker_.Busy()            ? State::Performing
           : site_.trouble().isEmpty() ? State::Ready
                                       : State::Error;
  });
  auto* foot = new QHBoxLayout;
  foot->addWidget(status_, 1);
  const auto addButton = [&](const QString& text, auto click) {
    auto* button = new QPushButton(text);
    connect(button, &QPushButton::clicked, this, click);
    foot->addWidget(button);
    return button;
  };
  bStart = addButton("&Execute", &TBackupkeeper_Form::bStartClick);
  bStart->setObjectName("bStart");
  addButton("&Close", &QWidget::close);
  addButton("&Help", [this] { showHelp(this, kHelpTopic); });
  return foot;
}

void TBackupkeeper_Form::makeTrayIcon() {
  trayIcon_ = new QSystemTrayIcon(QApplication::windowIcon(), this);
  trayIcon_->setToolTip(QApplication::applicationName());
  // A right click puts the window away, and the other kinds of click bring it back.
  connect(trayIcon_, &QSystemTrayIcon::activated, this,
          [this](auto reason) { reason == QSystemTrayIcon::Context ? putAway() : showAndRaise(); });
  trayIcon_->show();
}

void TBackupkeeper_Form::showAndRaise() {
  site_.refresh();
  bringToFront(this);
  // What was told while the window was hidden may lie below those of other programs, and locks this one.
  if (QWidget* box = QApplication::activeModalWidget()) bringToFront(box);
}

void TBackupkeeper_Form::putAway() {
  mayHide() ? hide() : showMinimized();
}

void TBackupkeeper_Form::leaveTheScreen() {
  // The pointer is null before the icon is deleted, so hasTrayIcon() and mayHide() no longer count
  // on it.
  delete std::exchange(trayIcon_, nullptr);
  hide();
}

// Without an icon Morva's menu brings the window back.
bool TBackupkeeper_Form::mayHide() const {
  return !trayIcon_ || QSystemTrayIcon::isSystemTrayAvailable();
}

void TBackupkeeper_Form::changeEvent(QEvent* event) {
  QWidget::changeEvent(event);
  // Hidden from the event loop, when the change of state has been dealt with. Where mayHide() says
  // no, the window just stays minimised, which is what putAway relies on.
  if (event->type() == QEvent::WindowStateChange && isMinimized() && mayHide())
    QTimer::singleShot(0, this, &QWidget::hide);
}

// The kind must have a tab, for the result of the search isn't checked. The reference stays good
// while dialogs are open, since tasks_ grows in the constructor alone.
TBackupkeeper_Form::Task& TBackupkeeper_Form::task(JobKind kind) {
  return *std::ranges::find(tasks_, kind, [](const Task& task) { return task.tab->spec().kind; });
}

// Null for the queue and the log. With 6 tasks, indexes 0 to 5 are tasks, and 6 and 7 are those
// two.
TBackupkeeper_Form::Task* TBackupkeeper_Form::shownTask() {
  return tabs_->currentIndex() < int(tasks_.size()) ? &tasks_[tabs_->currentIndex()] : nullptr;
}

JobTab& TBackupkeeper_Form::showTab(JobKind kind) {
  tabs_->setCurrentWidget(task(kind).page);
  return *task(kind).tab;
}

// Puts the JobTab back in front on all pages, so that a wizard is given up when its tab is left. A
// cancelled wizard takes the same way.
void TBackupkeeper_Form::tabChanged() {
  for (const Task& task : tasks_) task.page->setCurrentWidget(task.tab);
  enableExecute();
}

void TBackupkeeper_Form::enableExecute() {
  const Task* task = shownTask();
  // Off while a wizard, the queue or the log is shown. bStartClick depends on this when it uses
  // shownTask() without a test for null.
  bStart->setEnabled(task && task->page->currentWidget() == task->tab);
}

void TBackupkeeper_Form::showTrouble() {
  const bool isSound = site_.trouble().isEmpty();
  // Must be read before setVisible below. isHidden() tells whether the bar itself was hidden,
  // whereas isVisible() would also be false with the window in the tray, and each refresh would
  // then count as new trouble.
  const bool isNew = !isSound && trouble_->isHidden();
  trouble_->setText(site_.trouble() + "\nOnly DB Restore can be used. All other jobs wait.");
  trouble_->setVisible(!isSound);
  // Goes to DB Restore before the other tabs are disabled; otherwise the tab widget would choose a
  // neighbour by itself when the current one is locked.
  if (isNew) showTab(JobKind::Restore);
  for (const Task& task : tasks_)
    tabs_->setTabEnabled(tabs_->indexOf(task.page), isSound || task.tab->spec().kind == JobKind::Restore);
  enableExecute();
  if (!isNew) return;
  // Backups that stand still must not go unnoticed in the tray.
  QTimer::singleShot(0, this, [this] {
    // Tested from the event loop, since the first refresh runs in the constructor, when the window
    // is hidden even if it is about to be shown. On screen the bar is enough.
    if (isHidden() || isMinimized()) tell(QMessageBox::Critical, trouble_->text());
  });
}

void TBackupkeeper_Form::bStartClick() {
  attempt([this] { execute(*shownTask()); });
}

// A step refuses by throwing, and the text of the exception is shown to the operator. What it did
// before that stays done, such as an event already logged.
void TBackupkeeper_Form::attempt(const std::function<void()>& step) try {
  step();
} catch (const std::runtime_error& error) {
  showWarning(this, QString::fromUtf8(error.what()));
}

void TBackupkeeper_Form::execute(Task& task) {
  // The wish for a copy of the data is noted even when nothing comes of it.
  const bool takesData = specOf(task.tab->spec().kind).onlyReads;
  if (takesData) logCreation(task.tab->draft(), kSystem);
  TJob job = task.tab->job();
  // A job with ForceExit passes by the wizard, but not by the operator's password.
  if (job.ForceExit) return queueGuarded(job);
  // The job isn't queued here: the wizard hands it on with its passed signal, and queueGuarded
  // then asks for the operator and logs under his name.
  if (task.wizard) {
    task.page->setCurrentWidget(task.wizard);
    enableExecute();
    return task.wizard->open(job);
  }
  if (takesData && !mayOverwrite(job)) return;
  if (job.kind == JobKind::Restore && !mayReplaceDatabase()) return;
  // Jobs that change something are logged here, after the questions, so that one refused leaves no
  // event.
  if (!takesData) logCreation(job, kSystem);
  add(job);
}

// CheckOperator has to come first, as it fills in the operatorName_ that goes into the event.
void TBackupkeeper_Form::queueGuarded(const TJob& job) {
  if (!CheckOperator()) return;
  logCreation(job, operatorName_);
  add(job);
}

// Taken by reference, because what confirmReplacing notes in the job must still be there when
// execute queues it. Nothing noted means that there is nothing to ask.
bool TBackupkeeper_Form::mayOverwrite(TJob& job) {
  confirmReplacing(job);
  return job.confirmed.isEmpty() ||
         confirmed(this, "File Already exists. Are you sure you want to overwrite file ?", Buttons::OkCancel);
}

// Read from the Backup tab whatever the kind of job, so that the event of its creation and the job
// itself name the same system.
int TBackupkeeper_Form::eventSystem() {
  return task(JobKind::Backup).tab->draft().SystemNo;
}

void TBackupkeeper_Form::logCreation(const TJob& job, const QString& name) {
  // The period is passed only where the text has a place for it, for QString::arg warns of an
  // argument too many. Given together, the arguments are put in at one go, and a "%2" within a
  // name stays as it is.
  const QString& text = specOf(job.kind).created;
  site_.LogEvent(
      eventSystem(), name,
      text.contains("%3") ? text.arg(name, computerName(), nameOf(job.Period)) : text.arg(name, computerName()));
}

void TBackupkeeper_Form::add(TJob job) {
  job.eventSystem = eventSystem();
  // If the queue refuses by throwing, the tab isn't changed and the operator still has his entries
  // before him.
  queue_.AddJob(std::move(job));
  tabs_->setCurrentWidget(queuePage_);
}

bool TBackupkeeper_Form::CheckOperator() {
  TPasswordDlg dialog(kCaption, kCaption, this);
  if (dialog.exec() != QDialog::Accepted) return false;
  // Set before the right is checked, so the name may be used only after a return of true, as
  // queueGuarded and disconnectClient do.
  operatorName_ = dialog.name();
  if (site_.mayMaintain(dialog.name(), dialog.password())) return true;
  showWarning(this, "To perform this operation you must be a valid Morva operator with System Maintenance Privileges.");
  return false;
}

bool TBackupkeeper_Form::mayReplaceDatabase() {
  return !site_.hasOperators() || CheckOperator();
}

void TBackupkeeper_Form::disconnectClient(ClientWizard& wizard, const QString& computer) {
  if (!CheckOperator()) return;
  // If this throws, the attempt() around the call shows the error, and the message below, which
  // promises the shutdown, doesn't appear.
  site_.use([&](TMyDatabase& database) { requestShutDown(database, computer, operatorName_); });
  showInformation(this, QString("Morva on %1 has been asked to shut down, and will in %2 seconds.")
                            .arg(computer)
                            .arg(ShutDownRequests::kNotice.count()));
  wizard.refreshclientlist();
}

bool TBackupkeeper_Form::mayRun(const TJob& job) const {
  // Tests whether there is a reservation, not its value: 0 is one too, and holds back the jobs
  // with any other Id. While it lasts, trouble of the site isn't considered.
  if (reserved_) return job.Id == *reserved_;
  return site_.trouble().isEmpty() || job.kind == JobKind::Restore;
}

void TBackupkeeper_Form::jobEnded(const TJob& job, const JobResult& result) {
  // A short job is gone from the queue before anybody has seen it there.
  const QString what = result.written.isEmpty() ? job.Description : QFileInfo(result.written).fileName();
  status_->showProgress({.text = nameOf(result.status) + ": " + what});
  JobResult told = result;
  if (!told.error.isEmpty() && job.Period != RunPeriod::Once)  // nobody has just asked for it
    told.error.prepend(job.Description + " has failed.\n");
  // This slot was connected before AutoRestore's and so runs first, with the reservation still in
  // place. The other way round, a failed restore could already have lifted it and would be told
  // twice.
  if (reserved_ != job.Id) report(told);
  // Such a job may have mended or changed the database. The refresh leads to showTrouble, which
  // frees the tabs again after a good restore.
  if (!specOf(job.kind).onlyReads) site_.refresh();
}

void TBackupkeeper_Form::report(const JobResult& result) {
  if (!result.error.isEmpty())
    tell(QMessageBox::Critical, (QStringList(result.error) + result.told).join("\n\n"));
  else if (!result.told.isEmpty())
    tell(QMessageBox::Information, result.told.join("\n\n"));
}

// A critical text whose box is still open isn't shown again: a backup that fails three nights
// running with the same words leaves one box, not three. Its text stays in errors_ until the box
// is closed, and keeps the status line on Error meanwhile.
void TBackupkeeper_Form::tell(QMessageBox::Icon icon, const QString& text) {
  if (icon != QMessageBox::Critical) return showBox(this, icon, text);
  if (errors_.contains(text)) return;
  errors_ += text;
  showBox(this, icon, text, QMessageBox::Ok, [this, text](auto) { errors_.removeAll(text); });
}

// A running job forbids closing outright, an empty queue allows it without a question, and waiting
// jobs need the operator's consent.
bool TBackupkeeper_Form::mayClose() {
  const auto isIdle = [this] {
    const bool isBusy = worker_.Busy();
    if (isBusy) showWarning(this, "Cannot Close, job in progress");
    return !isBusy;
  };
  if (!isIdle()) return false;
  if (queue_.IsEmpty()) return true;
  return confirmed(this,
                   "There are jobs waiting to be processed, exiting will mean these jobs will not be executed until "
                   "you run this application again.  Are you sure you want to exit?",
                   Buttons::NoByDefault) &&
         isIdle();  // one may have begun meanwhile
}

void TBackupkeeper_Form::closeEvent(QCloseEvent* event) {
  // The schedules go on, as after a start by Morva, whose menu brings the window back.
  const bool goesOn = !queue_.IsEmpty() && !worker_.Busy() && InstanceLock::isTaken(kMainProgramRuns);
  // When the schedules go on, mayClose isn't called and so asks nothing; the event is refused and
  // the window merely leaves the screen.
  event->setAccepted(!goesOn && mayClose());
  if (goesOn) return leaveTheScreen();
  if (!event->isAccepted()) return;
  // Stopped before closed() goes out, so that no job begins while others act on the signal.
  worker_.stop();
  emit closed();
}
