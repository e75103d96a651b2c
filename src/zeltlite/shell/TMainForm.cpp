#include "zeltlite/shell/TMainForm.h"

#include <QAction>
#include <QLabel>
#include <QMenuBar>
#include <QMessageBox>
#include <QStatusBar>
#include <QStatusTipEvent>
#include <QTime>
#include <QVBoxLayout>

#include "base/ByteWriter.h"
#include "base/PanelTime.h"
#include "windows/Listeners.h"
#include "zeltlite/shell/AlarmNotice.h"
#include "zeltlite/shell/ChildWindows.h"
#include "zeltlite/shell/MainMenu.h"
#include "zeltlite/shell/StatusStrip.h"
#include "zeltlite/shell/TFailDialog.h"
#include "windows/TMessageForm.h"

namespace {

enum StatusPanel { Hint, Connection, Operator, Clock };
constexpr int kLogLines = 200;
constexpr int kRecordChanged = 255;               // event type
constexpr int kPanelWidths[] = {40, 30, 15, 15};  // per cent

}  // namespace

TMainForm::TMainForm(TMyDatabase& database, WindowRegistry windows, const MakeCommunications& makeCommunications)
    : site_(database, *this),
      registry_(std::move(windows)),
      rights_(database),
      communications_(makeCommunications(site_)) {
  auto* centre = new QWidget(this);
  auto* layout = new QVBoxLayout(centre);
  layout->setContentsMargins({});
  layout->setSpacing(0);
  layout->addWidget(windows_ = new ChildWindows(*this, centre), 1);
  layout->addWidget(strip_ = new StatusStrip(centre));
  setCentralWidget(centre);
  createStatusBar();
  createMenu(menuBar(), MainMenu::instance().items());
  createMenu(MainPopupMenu = new QMenu(this), MainMenu::instance().popup());
  for (QWidget* area : {static_cast<QWidget*>(windows_->viewport()), static_cast<QWidget*>(strip_)}) {
    area->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(area, &QWidget::customContextMenuRequested, this,
            [this, area](QPoint place) { MainPopupMenu->popup(area->mapToGlobal(place)); });
  }
  alarms_ = new AlarmNotice(site_, this);
  connect(alarms_, &AlarmNotice::blink, strip_, &StatusStrip::showAlarm);
  connect(strip_, &StatusStrip::alarmDoubleClicked, this, [this] { open("TAlarmDlg"); });
  connect(strip_, &StatusStrip::queueDoubleClicked, this, [this] { open("TCmdQueFrm"); });
  failedCommands_ = new TFailDialog("Failed Commands List", "Command/s Failed", this);
  enableMenus();
}

TMainForm::~TMainForm() = default;

void TMainForm::createStatusBar() {
  for (int width : kPanelWidths) {
    auto* panel = new QLabel(this);
    panel->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    statusBar()->addWidget(panel, width);
    statusPanels_.push_back(panel);
  }
}

void TMainForm::createMenu(QWidget* root, const MenuItems& items) {
  QList<QWidget*> path{root};  // the open sub-menus, by level
  for (size_t i = 0; i < items.size(); ++i) {
    const MenuItem& item = items[i];
    path.resize(item.level + 1);
    auto* action = new QAction(item.isSeparator() ? QString() : item.caption, this);
    action->setObjectName(item.name);
    action->setSeparator(item.isSeparator());
    action->setStatusTip(item.hint);
    action->setVisible(!item.hidden);
    path.last()->addAction(action);
    if (i + 1 < items.size() && items[i + 1].level > item.level) {
      auto* menu = new QMenu(path.last());
      action->setMenu(menu);
      path += menu;
    } else {
      connect(action, &QAction::triggered, this, [this, &item] { run(item); });
    }
    if (!item.isSeparator()) actions_.insert(item.name, action);
  }
}

// An item is there for those who may use it, as soon as there is something behind it.
void TMainForm::enableMenus() {
  const MainMenu& menu = MainMenu::instance();
  const auto leads = [this](const MenuItem& item) {
    return actions_[item.name]->menu() || handlers().contains(item.name) || registry_.find(item.opens);
  };
  for (const MenuItem& item : menu.items())
    if (item.cmd) actions_[item.name]->setEnabled(allowed(item.name) && leads(item));
  for (const MenuItem& item : menu.popup()) {
    if (item.isSeparator()) continue;
    const MenuItem* permitting = item.right.isEmpty() ? menu.permitting(item.opens) : menu.find(item.right);
    actions_[item.name]->setEnabled(leads(item) && (!permitting || allowed(permitting->name)));
  }
}

const QHash<QString, void (TMainForm::*)()>& TMainForm::handlers() {
  static const QHash<QString, void (TMainForm::*)()> handlers{
      {"FileExitItem", &TMainForm::FileExitItemClick},
      {"WindowCascadeItem", &TMainForm::WindowCascadeItemClick},
      {"WindowTileItem", &TMainForm::WindowTileItemClick},
      {"WindowMinimizeItem", &TMainForm::WindowMinimizeItemClick},
  };
  return handlers;
}

void TMainForm::run(const MenuItem& item) {
  if (const auto handler = handlers().value(item.name))
    (this->*handler)();
  else
    open(item.opens);
}

bool TMainForm::event(QEvent* event) {
  if (event->type() != QEvent::StatusTip) return QMainWindow::event(event);
  statusPanels_[Hint]->setText(static_cast<QStatusTipEvent*>(event)->tip());
  return true;
}

QWidget* TMainForm::open(const QString& key, Opening opening) {
  const WindowSpec* window = registry_.find(key);
  if (!window) return nullptr;
  const MenuItem* item = MainMenu::instance().permitting(key);
  const QString right = item ? item->name : window->permittedBy;
  if (!right.isEmpty() && !allowed(right)) return nullptr;
  if (const QString refusal = window->refusal ? window->refusal(*this) : QString(); !refusal.isEmpty()) {
    showError(refusal);
    return nullptr;
  }
  return windows_->open(*window, opening);
}

void TMainForm::ApplyMenuRights() {
  rights_.load(site_.session.OperatorUserId);
  enableMenus();
}

void TMainForm::ChangeSystem(int system) {
  communications_->whenIdle([this, system] {
    communications_->stop([this, system] {
      site_.session.GlobalSystemNo = system;
      StartComms();
    });
  });
}

void TMainForm::StartComms() {
  Session& session = site_.session;
  const Row system = site_.database.find("ALRMSYS", {session.GlobalSystemNo}).value_or(Row());
  session.GlobalSystemLive = system.boolean("LIVESYSTEM");
  setWindowTitle(QString("Morva - System %1 (%2) current State %3")
                     .arg(session.GlobalSystemNo)
                     .arg(system.text("DESCRIPTION"), session.GlobalSystemLive ? "Active" : "Inactive"));
  if (session.GlobalSystemLive) communications_->start(session.GlobalSystemNo);
}

void TMainForm::LogRecordChange(int panel, int device, RecordType type) {
  if (!communications_->isRunning()) return;
  ByteWriter notice;
  notice.number(EncodePanelTime1990(QDateTime::currentDateTime()), 4);
  notice.byte(kRecordChanged).byte(int(type)).low(device, 2);
  communications_->StoreEvent(panel, notice.data());
}

QWidget* TMainForm::find(const QString& key) const {
  return windows_->find(key);
}

QRect TMainForm::GetMonitorWindowBounds(MonitorPlace place) const {
  return windows_->GetMonitorWindowBounds(place);
}

bool TMainForm::CloseAllChildWindows(QWidget* keep) {
  return windows_->closeAll(keep);
}

void TMainForm::WindowCascadeItemClick() {
  windows_->cascade();
}

void TMainForm::WindowTileItemClick() {
  windows_->tile();
}

void TMainForm::WindowMinimizeItemClick() {
  windows_->minimizeAll();
}

void TMainForm::ShowMessageWindow(const QString& text) {
  auto* window = new TMessageForm(this);
  window->SetText(text);
  window->show();
}

void TMainForm::LogToMessageWindow(const QString& text) {
  if (!LogMessageForm) LogMessageForm = new TMessageForm(this);
  if (LogMessageForm->lines() > kLogLines) LogMessageForm->SetText({});
  LogMessageForm->AddLine(QTime::currentTime().toString("hh:mm:ss") + " - " + text);
  LogMessageForm->show();
}

void TMainForm::showError(const QString& text) {
  auto* box = new QMessageBox(QMessageBox::Critical, "Morva", text, QMessageBox::Ok, this);
  box->setAttribute(Qt::WA_DeleteOnClose);
  box->open();
}

void TMainForm::ask(const QString& question, std::function<void(bool)> answered) {
  auto* box = new QMessageBox(QMessageBox::Question, "Morva", question, QMessageBox::Yes | QMessageBox::No, this);
  box->setAttribute(Qt::WA_DeleteOnClose);
  connect(box, &QDialog::finished, this, [answered](int answer) { answered(answer == QMessageBox::Yes); });
  box->open();
}

void TMainForm::AddFailedCommand(const QString& line) {
  failedCommands_->add(line);
}

void TMainForm::SetStatusText(const QString& text) {
  statusPanels_[Connection]->setText(text);
}

void TMainForm::showQueue(int waiting, const QString& sending) {
  strip_->showQueue(waiting, sending);
}

void TMainForm::setPortLamp(int port, PortLamp lamp) {
  strip_->setPortLamp(port, lamp);
}

void TMainForm::UpdateAlarmNotify() {
  alarms_->UpdateAlarmNotify();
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
