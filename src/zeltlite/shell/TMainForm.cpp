#include "zeltlite/shell/TMainForm.h"

#include <QApplication>
#include <QCloseEvent>
#include <QComboBox>
#include <QLabel>
#include <QMdiSubWindow>
#include <QMenuBar>
#include <QShortcut>
#include <QStatusBar>
#include <QStatusTipEvent>
#include <QThread>
#include <QVBoxLayout>

#include "base/ByteWriter.h"
#include "base/PanelTime.h"
#include "core/records/Panels.h"
#include "core/site/queue/HeldControls.h"
#include "core/site/rights/Operators.h"
#include "core/systems/Leftovers.h"
#include "core/work/launchhistoryreport.h"
#include "core/work/transfers/LostTimedCommands.h"
#include "core/work/transfers/Transfers.h"
#include "machine/programs/InstanceLock.h"
#include "machine/programs/Programs.h"
#include "reports/windows/Delivery.h"
#include "windows/Listeners.h"
#include "windows/dialogs/Questions.h"
#include "windows/dialogs/TMessageForm.h"
#include "windows/program/Box.h"
#include "windows/program/BringToFront.h"
#include "windows/program/Help.h"
#include "windows/program/MorvaApplication.h"
#include "windows/widgets/Labels.h"
#include "zeltlite/control/ControlKinds.h"
#include "zeltlite/maps/MapWindows.h"
#include "zeltlite/shell/ChildWindows.h"
#include "zeltlite/shell/Menus.h"
#include "zeltlite/shell/PanelTransfers.h"
#include "zeltlite/shell/UsbPanelLink.h"
#include "zeltlite/shell/debug/TDebugForm.h"
#include "zeltlite/shell/debug/TDebugFrm.h"
#include "zeltlite/shell/dialogs/TFailDialog.h"
#include "zeltlite/shell/libraries/BadgeLibrary.h"
#include "zeltlite/shell/libraries/TReportFactory.h"
#include "zeltlite/shell/notices/AlarmNotice.h"
#include "zeltlite/shell/notices/Beeper.h"
#include "zeltlite/shell/notices/FaultBar.h"
#include "zeltlite/shell/notices/ReaderUpdates.h"
#include "zeltlite/shell/notices/StatusStrip.h"

namespace {

enum StatusPanel { Hint, Contact, Operator, Clock };
constexpr int kPanelWidths[] = {40, 30, 15, 15};  // per cent
constexpr int kLogLines = 200;
constexpr int kMessageWindows = 20;
constexpr int kRecordChanged = 255;  // event type
constexpr int kMainHelp = 11;
constexpr int kFirstPassingTextWord = 1000;
constexpr int kLeastThreshold = 500'000;
constexpr std::chrono::milliseconds kLookAgain{50};
constexpr std::chrono::seconds kPause{5};  // in typing

// Also dialogs with work in hand, which would refuse or ask if they were closed.
void endDialogs() {
  if (QWidget* menu = QApplication::activePopupWidget()) menu->close();
  closeBoxes();
  while (auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget())) {
    dialog->done(QDialog::Rejected);
    if (dialog == QApplication::activeModalWidget()) return;
  }
}

// By another dialog, in which nobody works.
bool isCovered(const QWidget& window) {
  if (!window.testAttribute(Qt::WA_Mapped)) return false;
  if (QApplication::activeModalWidget() || QApplication::activePopupWidget()) return false;
  const auto* inFront = qobject_cast<QDialog*>(QApplication::topLevelAt(window.geometry().center()));
  return inFront && inFront != &window && !inFront->isActiveWindow();
}

// A download can go to one panel alone, such as one that was exchanged.
QComboBox* panelChoice(TDataModule1& site) {
  const Rows inUse = panels(site.database, site.system(), 0, PanelUse::InUse);
  if (inUse.size() < 2) return nullptr;
  auto* choice = new QComboBox;
  choice->addItem("All Drovanteers", 0);
  for (const Row& panel : inUse) {
    const int number = panel.integer("DROVANTEERNO");
    choice->addItem(QString("Only Drovanteer %1  %2").arg(QString::number(number), panel.text("DESCRIPTION")), number);
  }
  return choice;
}

// A lowered threshold counts once the commands above it have been sent: they would be taken for timed ones. Held
// control commands stay above it.
int highestOrdinaryCommand(TMyDatabase& database) {
  const QString highest = R"(SELECT MAX("COMMANDID") AS "COMMANDID" FROM "CMDQUE"
                             WHERE "SYSTEMNO" = ? AND "SENDDATETIME" IS NULL AND COALESCE("REQTYPE", 0) NOT IN ()" +
                          controlRequests() + ')';
  int id = 0;
  for (const Row& system : database.rows("ALRMSYS"))
    id = std::max(id, database.select("CMDQUE", highest, {system.value("SYSTEMNO")}).front().integer("COMMANDID"));
  return id;
}

// What operators have ordered and some panels haven't got yet. They won't while the program is ended.
QString unsentOrders(TDataModule1& site) try {
  QStringList sentences;
  if (site.queue.isAnyUserWaiting(site.system()))
    sentences += "Some panels may still let in people whom you have shut out.";
  if (const int waiting = site.queue.waitingControls(site.system()); waiting > 0)
    sentences += QString("Control commands are waiting: %1.").arg(waiting);
  return sentences.isEmpty() ? QString() : sentences.join(' ') + "\n\n";
} catch (const DatabaseError&) {
  return {};  // nobody is kept from leaving
}

}  // namespace

TMainForm::TMainForm(TMyDatabase& database, WindowRegistry windows, const MakeCommunications& makeCommunications)
    : site_(database, *this),
      registry_(std::move(windows)),
      rights_(database, [this](const QString& line) { AddLine(line); }),
      login_(database),
      communications_(makeCommunications(site_)),
      claim_(site_, *communications_) {
  loopLevel_ = thread()->loopLevel();
  setWindowTitle("Morva");
  auto* centre = new QWidget(this);
  auto* layout = new QVBoxLayout(centre);
  layout->setContentsMargins({});
  layout->setSpacing(0);
  // Below the menus that it names, where no window can hide it.
  layout->addWidget(nextStep_ = boldLabel({}, 1.3));
  nextStep_->setMargin(6);
  layout->addWidget(windows_ = new ChildWindows(*this, centre), 1);
  layout->addWidget(saveError_ = new FaultBar(centre));
  layout->addWidget(strip_ = new StatusStrip(centre));
  setCentralWidget(centre);
  createStatusBar();
  createMenus();
  reports_ = new TReportFactory(*this, this);
  badges_ = new BadgeLibrary(*this, this);

  alarms_ = new AlarmNotice(site_, this);
  connect(alarms_, &AlarmNotice::blink, strip_, &StatusStrip::showAlarm);
  connect(alarms_, &AlarmNotice::blink, this, &TMainForm::tellAtLogin);
  connect(strip_, &StatusStrip::noticeChanged, this, &TMainForm::tellAtLogin);
  connect(alarms_, &AlarmNotice::beep, new Beeper(this), &Beeper::beep);
  connect(saveError_, &FaultBar::remind, this, [this](const QString& text, bool isNew) {
    QApplication::beep();
    if (isNew || !LogMessageForm) LogToMessageWindow(text);
  });
  Timer2.setSingleShot(true);
  Timer2.setInterval(2000);
  connect(&Timer2, &QTimer::timeout, this, &TMainForm::showNewEvents);
  const auto noteEvents = [this] {
    if (!Timer2.isActive()) Timer2.start();
  };
  connect(&site_.events, &EventLog::stored, this, noteEvents);
  connect(&site_.database, &TMyDatabase::changedElsewhere, this, noteEvents);
  connect(&site_.database, &TMyDatabase::answeringChanged, this, [this, noteEvents](bool isAnswering) {
    if (isAnswering) {
      noteEvents();
      site_.refresh.Send();  // others may have changed anything, and what failed here may still show
    } else {
      Timer2.stop();
      refreshShell();
    }
  });
  connect(&site_.refresh, &TStdRefreshMsgSender::refresh, this, &TMainForm::refreshShell);

  failedCommands_ = new TFailDialog("Failed Commands List", "Command/s Failed", this);
  readerUpdates_ = std::make_unique<ReaderUpdates>(site_, this);
  replies_.subscribe(this, RecordType::Reader,
                     [this](const QByteArray& reply) { readerUpdates_->RasLedUpdateReply(reply); });

  for (TFailDialog* list : findChildren<TFailDialog*>())
    connect(list, &TFailDialog::added, this, [this, list] { present(list); });

  new UsbPanelLink(*this, this);
  connect(&claim_, &CommunicationsClaim::changed, this, [this] {
    if (!lineRefusal().isEmpty()) windows_->closeThoseThatNeedLine();
    attempt(&TMainForm::refreshShell);
  });
  connect(&claim_, &CommunicationsClaim::inherited, this, [this] { attempt(&TMainForm::askForOldControls); });
  // Queued, since it may ask a question, and the claim must be looked after meanwhile.
  connect(&claim_, &CommunicationsClaim::liveSystemChanged, this, &TMainForm::followSystem, Qt::QueuedConnection);

  connect(qApp, &QGuiApplication::applicationStateChanged, this, [this] { elsewhere_.setRemainingTime(kPause); });
  connect(&login_, &OperatorLogin::loggedOn, this, &TMainForm::loggedOn);
  connect(&login_, &OperatorLogin::cancelled, this, &TMainForm::closed);
  setEnabled(false);  // until somebody has logged in
  setWindowState(Qt::WindowMaximized);
}

// The windows go first: they use everything else.
TMainForm::~TMainForm() {
  reports_->UnloadReportLibrary();
  badges_->UnloadBadgeLibrary();
  delete windows_;
}

void TMainForm::createStatusBar() {
  for (int width : kPanelWidths) {
    auto* panel = new QLabel(this);
    panel->setTextFormat(Qt::PlainText);
    panel->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    statusBar()->addWidget(panel, width);
    statusPanels_.push_back(panel);
  }
  statusPanels_[Clock]->setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Preferred);  // whole on any screen
  auto* DesktopTimeKeeper = new QTimer(this);
  DesktopTimeKeeper->start(1000);
  connect(DesktopTimeKeeper, &QTimer::timeout, this, [this] {
    statusPanels_[Clock]->setText(QLocale::c().toString(QDateTime::currentDateTime(), "ddd dd-MM-yyyy hh:mm:ss"));
  });
}

void TMainForm::createMenus() {
  menus_ = new Menus(menuBar());
  menus_->on("SystemCopy1", [this] {
    // The one that runs the schedules already shows itself when its name is wanted.
    if (InstanceLock::isOthers(kKeeperRuns) || InstanceLock(kKeeperRuns).isHeld())
      startOther("backupkeeper", {}, "Unable to launch System Maintenance Utility - ");
  });
  for (const PanelTransfer& transfer : panelTransfers())
    menus_->on(transfer.menuItem, [this, &transfer] {
      QComboBox* panel = transfer.direction == TransferDirection::Download ? panelChoice(site_) : nullptr;
      showBox(
          this, QMessageBox::Question, transfer.warnings(site_) + transfer.question,
          QMessageBox::Ok | QMessageBox::Cancel,
          [this, &transfer, panel](auto answer) {
            if (answer == QMessageBox::Ok) transfer.queue(site_, panel ? panel->currentData().toInt() : 0);
          },
          panel);
    });
  menus_->on(BadgeLibrary::kEditor, [this] { communications_->whenIdle([this] { badges_->DisplayCardEditor(); }); });
  menus_->on("Logout1", [this] { LogOff(); });
  menus_->on("FileExitItem", [this] { close(); });
  menus_->on("WindowCascadeItem", [this] { windows_->cascade(); });
  menus_->on("WindowTileItem", [this] { windows_->tile(); });
  menus_->on("WindowMinimizeItem", [this] { windows_->minimizeAll(); });
  if (hasProgram("histview")) menus_->on("Custom1", [this] { launchhistoryreport(site_); });
  menus_->on("Contents1", [this] { showHelp(kMainHelp); });
  menus_->on("ViewAll", [this] { ViewAllClick(); });
  menus_->on("ViewNone", [this] { ViewNoneClick(); });
  connect((*menus_)["Window1"].menu(), &QMenu::aboutToShow, this, &TMainForm::listWindows);
  connect(menus_, &Menus::chosen, this, &TMainForm::run);
  connect(windows_, &ChildWindows::openChanged, menus_, &Menus::CheckWindowMenuItem);

  // On the empty area, and on the strip, since a maximised window hides the area.
  for (QWidget* area : {static_cast<QWidget*>(windows_), static_cast<QWidget*>(strip_)}) {
    area->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(area, &QWidget::customContextMenuRequested, this, [this, area](QPoint place) {
      if (area == strip_ || !windows_->viewport()->childAt(place)) menus_->popup().popup(area->mapToGlobal(place));
    });
  }
  connect(strip_, &StatusStrip::queueDoubleClicked, &(*menus_)["CmdQue"], &QAction::trigger);
  connect(strip_, &StatusStrip::alarmDoubleClicked, this, [this] { open("TAlarmDlg"); });
  auto* logOff = new QShortcut(QKeySequence("Ctrl+L"), this);
  logOff->setContext(Qt::ApplicationShortcut);
  connect(logOff, &QShortcut::activated, this, [this] {
    if (allowed("Logout1") || !allowed("FileExitItem")) LogOff();  // nobody stays logged on for good
  });
}

bool TMainForm::event(QEvent* event) {
  if (event->type() != QEvent::StatusTip) return QMainWindow::event(event);
  statusPanels_[Hint]->setText(static_cast<QStatusTipEvent*>(event)->tip());
  return true;
}

// This window has the keyboard itself when an alarm has brought it forward. What is typed then is still meant for
// another program, until there is a pause or Alt leads to a menu: the space after a Tab would press something.
bool TMainForm::focusNextPrevChild(bool next) {
  return !(hasFocus() && !elsewhere_.hasExpired()) && QMainWindow::focusNextPrevChild(next);
}

// The windows inside have F1 for themselves.
void TMainForm::keyPressEvent(QKeyEvent* event) {
  if (event->key() == Qt::Key_Alt)
    elsewhere_ = {};
  else if (hasFocus() && elsewhere_ != QDeadlineTimer() && !event->text().isEmpty())
    elsewhere_.setRemainingTime(kPause);
  event->matches(QKeySequence::HelpContents) ? showHelp(kMainHelp) : QMainWindow::keyPressEvent(event);
}

// The open windows stand below the fixed items of the Window menu.
void TMainForm::listWindows() {
  QMenu* menu = (*menus_)["Window1"].menu();
  for (QAction* action : menu->actions())
    if (action->parent() == menu) delete action;
  const QList<QMdiSubWindow*> open = windows_->subWindowList();
  for (const char* item : {"WindowCascadeItem", "WindowTileItem", "WindowMinimizeItem"})
    (*menus_)[item].setEnabled(allowed(item) && !open.isEmpty());
  if (!open.isEmpty()) menu->addSeparator();
  int number = 0;
  for (QMdiSubWindow* window : open) {
    const QString title = window->windowTitle().replace('&', "&&");
    QAction* action = menu->addAction(QString("&%1 %2").arg(++number).arg(title));
    action->setCheckable(true);
    action->setChecked(window == windows_->activeSubWindow());
    connect(action, &QAction::triggered, window, [this, window] { windows_->BringFormForward(window); });
  }
}

void TMainForm::run(const MenuItem& item) {
  // Its ports take a while to close, and until then a window would belong to the system that is left.
  if (claim_.isLeavingSystem()) return QTimer::singleShot(kLookAgain, this, [this, &item] { run(item); });
  // The pop-up menu switches the monitoring windows on and off.
  const WindowSpec* window = registry_.find(item.opens);  // none for a report
  QWidget* monitoring = item.cmd == 0 && window && window->place != MonitorPlace::Anywhere ? find(item.opens) : nullptr;
  if (monitoring)
    monitoring->close();
  else
    menus_->CheckWindowMenuItem(item.opens, open(item.opens));  // it may refuse to open
}

void TMainForm::startOther(const QString& program, const QStringList& arguments, const QString& onFailure) {
  if (const auto why = startProgram(program, arguments)) showError(onFailure + *why);
}

void TMainForm::ViewAllClick() {
  const bool hasStates = site_.session.GlobalSystemLive && lineRefusal().isEmpty();
  for (const QString window : {"TCmdQueFrm", "TEventLogDlg", "TDrovaState", "TAlarmDlg"})
    if (!find(window) && (window != "TDrovaState" || hasStates)) open(window);
  (*menus_)["ViewDebug"].setChecked(true);  // it has a mark only in debug mode
}

void TMainForm::ViewNoneClick() {
  for (const char* window : {"TCmdQueFrm", "TCmdQueIdleFrm", "TEventLogDlg", "TDrovaState", "TAlarmDlg"})
    if (QWidget* open = find(window)) open->close();
  (*menus_)["ViewDebug"].setChecked(false);
}

void TMainForm::start() {
  try {
    site_.preferences.Load(site_.database);
  } catch (const DatabaseError& error) {
    if (error.kind() == DatabaseError::Kind::Damaged) throw;
    showError("Unable to load data from table. " + error.message());
  }
  site_.session.NonTimedCommandThreshold =
      std::max({kLeastThreshold, site_.preferences.CmdThreshold, highestOrdinaryCommand(site_.database)});
  chooseSystem();
  loadLibraries();
  if (site_.preferences.LogoutAtStartup) {
    state_ = State::LoggedOff;
    watch();
    attempt(&TMainForm::showPendingAlarms);
  }
  attempt(&TMainForm::refreshShell);
  login_.start(state_ == State::Starting);
}

void TMainForm::chooseSystem() {
  Session& session = site_.session;
  session.GlobalSystemNo = site_.preferences.DefaultSystem;
  const Rows systems = site_.database.rows("ALRMSYS");
  if (systems.empty() || site_.database.exists("ALRMSYS", {session.GlobalSystemNo})) return;
  session.GlobalSystemNo = 0;
  for (const char* mark : {"LIVESYSTEM", "DEFAULTSYSTEM"})
    for (const Row& system : systems)
      if (!session.GlobalSystemNo && system.boolean(mark)) session.GlobalSystemNo = system.integer("SYSTEMNO");
  if (!session.GlobalSystemNo) session.GlobalSystemNo = systems.front().integer("SYSTEMNO");
}

void TMainForm::loggedOn(const Row& user) {
  if (!rights_.load(user.integer("USERID"))) showBox(this, QMessageBox::Information, "Error in Menu permissions");
  site_.session.OperatorUserId = user.integer("USERID");
  site_.session.OperatorOptions = user.integer("OPTIONS");
  site_.session.OperatorName = user.text("NAME");
  const bool isWatched = std::exchange(state_, State::LoggedOn) == State::LoggedOff;
  attempt(&TMainForm::LogOperatorOn);
  attempt(&TMainForm::refreshShell);
  setEnabled(true);
  show();
  for (const QPointer<QWidget>& window : std::exchange(hiddenWindows_, {}))
    if (window) window->show();
  activateWindow();
  isWatched ? attempt(&TMainForm::askAboutHeldControls) : watch();
  attempt(&TMainForm::OpenStartupWindows);
  openNextBox();
}

// From the first login on; with "Poll before login" from the start of the program.
void TMainForm::watch() {
  for (const auto step : {&TMainForm::RemoveHighTextWords, &TMainForm::StartComms, &TMainForm::UpdateQueueGauge})
    attempt(step);
}

// A database that is busy or full keeps nobody from the other steps: the operator gets to the alarms, and can leave.
void TMainForm::attempt(void (TMainForm::*step)()) try { (this->*step)(); } catch (const DatabaseError& error) {
  if (error.kind() == DatabaseError::Kind::Damaged) throw;
  showError(error.message());
}

void TMainForm::RemoveHighTextWords() {
  site_.database.execute("TXTWRD", R"(DELETE FROM "TXTWRD" WHERE "DEVICENO" >= ?)", {kFirstPassingTextWord});
}

void TMainForm::UpdateQueueGauge() {
  if (const int waiting = site_.queue.count(site_.system())) showQueue(waiting, "ATTENTION :Pending Commands!  ");
}

void TMainForm::LogOperatorOn() {
  site_.events.AddSystemEvent("OPERATOR: " + site_.session.OperatorName + ", Logged onto PC");
  forgetRestore(site_.database);
}

void TMainForm::LogOperatorOff() try {
  site_.events.AddSystemEvent("OPERATOR: " + site_.session.OperatorName + ", Logged off PC");
} catch (const DatabaseError&) {
  // Who leaves reads no message, and the next operator would take it for news.
}

void TMainForm::loadLibraries() {
  badges_->LoadBadgeLibrary();
  if (const auto why = reports_->LoadReportLibrary())
    showBox(this, QMessageBox::Information, "Error Loading Reports DLL: " + *why);
}

void TMainForm::StartComms() {
  watchForBrokenTransfers(site_);
  watchForLeftovers(site_);
  claim_.start();
  askForOldControls();
  renewLostTimedCommands(site_);
}

// A control command holds for the moment in which it was given. One that is left over, such as to open a door, is
// carried out only after a question. While another computer talks to the panels, they are that one's.
void TMainForm::askForOldControls() {
  if (!site_.session.GlobalSystemLive || !lineRefusal().isEmpty()) return;
  holdControls(site_);
  askAboutHeldControls();
}

// They wait until somebody who may give them has answered.
void TMainForm::askAboutHeldControls() {
  if (state_ != State::LoggedOn || !site_.session.GlobalSystemLive || !lineRefusal().isEmpty()) return;
  const std::vector<QueuedCommand> controls = heldControls(site_);
  if (controls.empty()) return;
  const QString text = QString(
                           "Control commands from earlier that were not carried out: %1. The first is \"%2\" for "
                           "Drovanteer %3.")
                           .arg(controls.size())
                           .arg(controls.front().describe().trimmed())
                           .arg(controls.front().panel);
  const auto isAllowed = [this](const Command& control) { return mayControl(*this, control.record); };
  if (!std::ranges::all_of(controls, isAllowed)) return showBox(this, QMessageBox::Information, text);
  showBox(this, QMessageBox::Question, text + "\n\nCarry them out now?", QMessageBox::Yes | QMessageBox::No,
          [this, controls, system = site_.system()](auto answer) {
            const bool isAnswered = answer == QMessageBox::Yes || answer == QMessageBox::No;
            if (isAnswered && system == site_.system()) settleHeldControls(site_, controls, answer == QMessageBox::Yes);
          });
}

void TMainForm::stopCommunications() {
  claim_.stop([] {});
}

// While the server is silent, the rest stays as it was.
void TMainForm::refreshShell() {
  statusPanels_[Operator]->setText(site_.session.OperatorName);
  menus_->enable(*this, registry_);
  strip_->showWhyNoAlarms(whyNoAlarms());
  if (!site_.database.isAnswering()) return;
  QString caption = "Morva";
  if (const auto system = site_.database.find("ALRMSYS", {site_.system()}))
    caption += QString(" - System %1 (%2) current State %3")
                   .arg(site_.system())
                   .arg(system->text("DESCRIPTION"), site_.session.GlobalSystemLive ? "Active" : "Inactive");
  if (!lineRefusal().isEmpty()) caption += " - " + lineRefusal();
  setWindowTitle(caption);
  const QString step = nextStep();
  nextStep_->setText(step);
  nextStep_->setHidden(step.isEmpty());
}

// Why no alarm would be shown now; empty when they are.
QString TMainForm::whyNoAlarms() {
  if (!site_.database.isAnswering())
    return QString("No connection to the database on %1: no alarm can be stored or shown.")
        .arg(site_.database.alias().host);
  const Rows active = site_.remembered.select(
      "ALRMSYS", R"(SELECT "SYSTEMNO", "IGNOREEVENTS" FROM "ALRMSYS" WHERE "LIVESYSTEM" = 'T')", {});
  if (active.empty()) return hasPanels() ? "No system is active: nobody watches the Drovanteers." : "";
  const int number = active.front().integer("SYSTEMNO");
  if (number != site_.system())
    return lineRefusal().isEmpty()
               ? QString("System %1 is active, but not open: nobody watches its Drovanteers.").arg(number)
               : "";
  if (state_ == State::Starting) return "The Drovanteers are not watched from here until somebody logs in.";
  if (active.front().boolean("IGNOREEVENTS")) return "This system ignores its Drovanteers' events: no alarm is shown.";
  return hearsNoCalls() ? "Auto Answer is off: nobody hears the Drovanteers that call." : "";
}

bool TMainForm::hearsNoCalls() const {
  return std::ranges::any_of(communications_->SaveState(), [this](const PanelState& panel) {
    const auto modem = communications_->modemState(panel.port);
    return modem && !modem->answersCalls;
  });
}

bool TMainForm::hasPanels() {
  return !site_.remembered.select("DROVA", site_.database.limited(R"(SELECT "SYSTEMNO" FROM "DROVA")", 1), {}).empty();
}

// What a new site lacks until its panels answer.
QString TMainForm::nextStep() const {
  const int system = site_.system();
  if (!site_.database.exists("ALRMSYS", {system})) return "Next: make a system (File, Open / System).";
  if (!site_.database.exists("PORTS", {system})) return "Next: add a port (Admin, Ports).";
  const QString inUse = R"(SELECT "DROVANTEERNO" FROM "DROVA" WHERE "SYSTEMNO" = ? AND "MODE" > 0)";
  if (site_.database.select("DROVA", site_.database.limited(inUse, 1), {system}).empty())
    return "Next: add a Drovanteer, with its port and mode (Admin, Drovanteer).";
  if (!site_.session.GlobalSystemLive) return "Next: activate the system (File, Open / System).";
  if (!site_.database.exists("AREA", {system}) && !site_.queue.isUploadWaiting(system, RecordType::Area, 0))
    return "Next: fetch what the Drovanteers hold (File, Upload from Drovanteer(s)).";
  return {};
}

void TMainForm::OpenStartupWindows() {
  showPendingAlarms();
  if (site_.preferences.ViewAllWindows) ViewAllClick();
  if (find("TAlarmDlg")) open("TAlarmDlg");  // Enter opens the newest alarm
  windows_->forgetUse();
  if (site_.preferences.ShowMap) showDefaultMap(*this);
}

void TMainForm::ChangeSystem(int system) {
  if (QWidget* states = find("TDrovaState")) states->close();
  claim_.noteActivation(system);
  claim_.changeSystem(system, [this, system] {
    site_.preferences.DefaultSystem = system;
    enterSystem();
    savePreferences();
  });
}

// Another workplace has made it the live one. The open windows belong to the system that is left.
void TMainForm::followSystem(int system) {
  if (state_ == State::Closing || std::exchange(isAskingToFollow_, true)) return;
  const QPointer self(this);
  const UnexpectedQuestions questions;
  const bool areClosed = state_ != State::LoggedOn || CloseAllChildWindows(nullptr);
  if (!self) return;
  isAskingToFollow_ = false;
  if (!areClosed) return;
  claim_.changeSystem(system, [this, system] {
    site_.preferences.DefaultSystem = system;
    LogToMessageWindow(QString("System %1 is the active system now.").arg(system));
    enterSystem();
  });
}

void TMainForm::enterSystem() {
  showPendingAlarms();
  ResetAlarmNotify();
  site_.refresh.Send();
  askForOldControls();
  watchForLeftovers(site_);
  renewLostTimedCommands(site_);
}

// Another workplace may have set the others since they were loaded here.
void TMainForm::savePreferences() try {
  TMorvaPreferences stored = site_.preferences;
  stored.Load(site_.database);
  stored.DefaultSystem = site_.preferences.DefaultSystem;
  stored.Save(site_.database);
} catch (const DatabaseError& error) {
  if (error.kind() == DatabaseError::Kind::Damaged) throw;
  showError("Unable to save data to table. " + error.message());
}

// Those that came while nobody was there to see them.
void TMainForm::showPendingAlarms() {
  site_.alarms.refresh();
  if (!site_.alarms.isEmpty()) open("TAlarmDlg", Opening::WithoutKeyboard);
}

void TMainForm::showNewEvents() {
  // The list comes first, since it acts on what is new.
  if (site_.alarms.hasNew() && !find("TAlarmDlg")) open("TAlarmDlg", Opening::WithoutKeyboard);
  site_.alarms.refresh();
  refreshShell();  // another workplace may have changed the system
}

void TMainForm::LogOff() {
  if (state_ != State::LoggedOn || !CloseAllChildWindows(nullptr)) return;
  state_ = State::LoggedOff;
  rights_.clear();  // at once: what still waits for the panels' replies would open for the next operator
  // Their windows ask for no right, and the next operator may have none to them.
  endStartedPrograms("histview");
  InstanceLock::ask(kKeeperRuns, kForSchedules.toUtf8());
  setEnabled(false);
  communications_->whenIdle([this] {
    if (state_ != State::LoggedOff) return;
    LogOperatorOff();
    site_.session.OperatorName.clear();
    attempt(&TMainForm::refreshShell);
    hide();
    for (QWidget* window : findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
      if (window->isWindow() && window->isVisible()) {
        window->hide();
        hiddenWindows_ += window;
      }
    tellAtLogin();
    login_.start(false);
  });
}

// The login says what the red notices say to whoever is logged in, and that alarms are pending or commands have failed.
void TMainForm::tellAtLogin() {
  QStringList news{saveError_->text()};
  news += strip_->notices();
  if (alarms_->isPending()) news += "An alarm is pending. Log in to see it.";
  if (hiddenWindows_.contains(failedCommands_)) news += "Commands have failed. Log in to see them.";
  news.removeAll(QString());
  login_.warn(news.join('\n'));
}

void TMainForm::closeEvent(QCloseEvent* event) {
  event->ignore();
  if (state_ != State::LoggedOn) return;
  if (isStartedProgramRunning("histview"))
    return showBox(this, QMessageBox::Warning, "History query still in progress", QMessageBox::Ok,
                   [](auto) { showHistoryReports(); });
  if (!allowed("FileExitItem")) return showBox(this, QMessageBox::Warning, "Permission to exit Morva denied!");
  if (!windows_->mayCloseAll()) return;  // what is saved now may not be sent yet
  const bool isSending = site_.session.GlobalSystemLive && lineRefusal().isEmpty();
  const QString orders = isSending ? unsentOrders(site_) : QString();
  const QString printing = findChild<Delivery*>() ? "A report is still being printed.\n\n" : "";
  if (!confirmed(this, orders + printing + "Are you sure you want to quit?", Buttons::NoByDefault)) return;
  if (communications_->isModemBusy()) return showWarning(this, "Please hang up the modem first");
  if (CloseAllChildWindows(nullptr)) shutDown();
}

void TMainForm::endSession() {
  if (state_ == State::Closing) return;
  login_.stop();
  endDialogs();
  windows_->discardAll();
  reports_->CloseReportWindows();
  badges_->CloseAllWindows();
  endStartedPrograms("histview");  // it keeps the database open, which a purge or a restore needs for itself
  shutDown();
}

void TMainForm::shutDown() {
  login_.stop();
  Timer2.stop();
  if (state_ == State::LoggedOn) LogOperatorOff();
  state_ = State::Closing;
  hide();
  stopTransfers(site_, "Morva was ended.");
  site_.queue.finishClearing();
  communications_->whenIdle([this] { claim_.stop([this] { leave(); }); });
}

// Whoever waits for a dialog of this window must have returned before the window goes, and may open another on his way.
void TMainForm::leave() {
  if (thread()->loopLevel() <= loopLevel_) return emit closed();
  endDialogs();
  QTimer::singleShot(0, this, &TMainForm::leave);
}

void TMainForm::ShowAndRestore() {
  if (state_ == State::LoggedOn) bringToFront(this);
}

bool TMainForm::allowed(const QString& what) const {
  if (TReportFactory::isReport(what))
    return reports_->offers(what) && rights_.allowed(TReportFactory::permittedBy(what));
  if (what == "ReportsMenu" && !reports_->isLoaded()) return false;
  if (what == BadgeLibrary::kEditor) return badges_->isLoaded() && rights_.allowed(what);
  if (what == BadgeLibrary::kIssue) return badges_->isLoaded() && allowed("TE_UserFrm");
  const WindowSpec* window = registry_.find(what);
  return rights_.allowed(window && !window->permittedBy.isEmpty() ? window->permittedBy : what);
}

QWidget* TMainForm::open(const QString& key, Opening opening) {
  if (TReportFactory::isReport(key) && allowed(key))
    communications_->whenIdle([this, key] { reports_->StartSystemReport(key); });
  const WindowSpec* window = registry_.find(key);
  if (!window || !allowed(key)) return nullptr;
  QString refusal = window->needsLine ? lineRefusal() : QString();
  if (refusal.isEmpty() && window->refusal) refusal = window->refusal(*this);
  if (!refusal.isEmpty()) {
    showBox(this, QMessageBox::Information, refusal);
    return nullptr;
  }
  return windows_->open(*window, opening);
}

QWidget* TMainForm::find(const QString& key) const {
  return windows_->find(key);
}

bool TMainForm::CloseAllChildWindows(QWidget* keep) {
  if (!windows_->closeAll(keep)) return false;
  reports_->CloseReportWindows();
  badges_->CloseAllWindows();
  return true;
}

void TMainForm::LogRecordChange(int panel, int device, RecordType type) {
  if (!site_.session.GlobalSystemLive) return;
  if (type == RecordType::DoorGroup) type = RecordType::DoorGroupLow;  // the number of "Door Group Changed"
  ByteWriter notice;
  notice.number(stampOfOwnEvent(QDateTime::currentDateTime()), 4);
  notice.byte(kRecordChanged).byte(int(type)).low(device, 2);
  communications_->StoreEvent(panel, notice.data());
}

void TMainForm::showError(const QString& text) {
  showBox(this, QMessageBox::Critical, text);
}

void TMainForm::ask(const QString& question, std::function<void(bool)> answered) {
  showBox(this, QMessageBox::Question, question, QMessageBox::Yes | QMessageBox::No,
          [answered](auto answer) { answered(answer == QMessageBox::Yes); });
}

void TMainForm::showHelp(int topic, const QString& details) {
  ::showHelp(this, topic, details);
}

// News that comes while nobody is logged in waits for the next operator.
void TMainForm::present(QWidget* window) {
  if (!isEnabled()) {
    if (!hiddenWindows_.contains(window)) hiddenWindows_ += window;
    return tellAtLogin();
  }
  if (isCovered(*window)) window->hide();  // and comes anew: raised, it would get the keyboard under Xfce
  window->show();
  keepQuestionInFront();
}

// What fails at each of many panels would cover the alarms with windows, and use up the memory.
void TMainForm::ShowMessageWindow(const QString& text) {
  if (findChildren<TMessageForm*>(Qt::FindDirectChildrenOnly).size() >= kMessageWindows)
    return LogToMessageWindow(text);
  auto* window = new TMessageForm(this);
  window->SetText(text);
  present(window);
}

void TMainForm::LogToMessageWindow(const QString& text) {
  if (!LogMessageForm) LogMessageForm = new TMessageForm(this);
  if (LogMessageForm->lines() > kLogLines) LogMessageForm->SetText({});
  LogMessageForm->AddLine(QTime::currentTime().toString("hh:mm:ss") + " - " + text);
  present(LogMessageForm);
}

void TMainForm::AddFailedCommand(const QString& line) {
  failedCommands_->add(line);
}

void TMainForm::SetStatusText(const QString& text) {
  statusPanels_[Contact]->setText(text);
}

void TMainForm::showQueue(int waiting, const QString& sending) {
  strip_->showQueue(waiting, sending);
}

void TMainForm::setPortLamp(int port, PortLamp lamp) {
  strip_->setPortLamp(port, lamp);
}

void TMainForm::showSaveError(const QString& text) {
  strip_->setWatching(text.isEmpty());
  saveError_->showFault(text);
  tellAtLogin();
}

void TMainForm::DatabaseCorrupt(const QString& message) {
  QTimer::singleShot(0, this, [message] {
    if (auto* application = MorvaApplication::instance())
      application->AppException(DatabaseError(DatabaseError::Kind::Damaged, message));
  });
}

void TMainForm::showDebugWindows() {
  site_.session.DebugMode = true;
  menus_->on("ViewDebug", [] {});  // only shows its own check mark
  (*menus_)["ViewDebug"].setCheckable(true);
  (*menus_)["TestDebug1"].setVisible(true);
  trace_ = new TDebugForm;
  debug_ = new TDebugFrm;
  for (QWidget* window : {static_cast<QWidget*>(trace_), static_cast<QWidget*>(debug_)})
    windows_->addSubWindow(window)->showMinimized();
}

void TMainForm::DebugLog(int channel, int level, const QString& text) {
  if (debug_) debug_->WriteLine(channel, level, text);
}

void TMainForm::AddLine(const QString& text) {
  if (trace_) trace_->AddLine(text);
}

void TMainForm::CommsResponse(const QByteArray& statusReply) {
  const int code = statusReply.isEmpty() ? -1 : uchar(statusReply[0]);
  DebugLog(1, 3, QString::asprintf("Response Received: %d(%02x)", code, code));
  replies_.deliver(statusReply);
}

void TMainForm::ResetAlarmNotify() {
  alarms_->ResetAlarmNotify();
}

void TMainForm::SetModemStatus(const QString& text) {
  if (auto* display = dynamic_cast<ModemDisplay*>(find("TE_SystemFrm"))) display->ShowModemStatus(text);
}

void TMainForm::SetModemStatusDial(bool enableDial, const QString& text) {
  if (auto* display = dynamic_cast<ModemDisplay*>(find("TE_SystemFrm"))) display->SetModemState(enableDial, text);
}

void TMainForm::SetModemHangingUp(bool hangingUp) {
  if (auto* display = dynamic_cast<ModemDisplay*>(find("TE_SystemFrm"))) display->SetHangingUp(hangingUp);
}

bool TMainForm::isTeaching() const {
  const auto* teacher = dynamic_cast<CardTeacher*>(find("TE_UserFrm"));
  return teacher && teacher->isTeaching();
}

void TMainForm::AssignTeachCardData(const QString& card, int user, int panel, bool fromAccessEvent,
                                    const QString& panelName, const QString& userText) {
  if (auto* teacher = dynamic_cast<CardTeacher*>(find("TE_UserFrm")))
    teacher->AssignTeachCardData(card, user, panel, fromAccessEvent, panelName, userText);
}
