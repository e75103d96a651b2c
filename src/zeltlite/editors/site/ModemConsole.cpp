/*
 * Lets the operator dial, hang up and arm auto answer, and shows how the modem is doing.
 * showSystem finds the panel and port to work with and reads the modem's state; later changes
 * arrive through SetModemState and SetHangingUp. All of them end in enableButtons, which works out
 * the buttons from isReady_, hangingUp_ and the check box. Auto answer takes two steps: the check
 * box makes its button available, and the button arms the modem.
 */
#include "zeltlite/editors/site/ModemConsole.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>

#include "core/records/CommsModes.h"
#include "core/records/Panels.h"
#include "core/site/PanelCommunications.h"
#include "core/site/TDataModule1.h"
#include "windows/Workspace.h"

namespace {

// How long a ticked auto answer waits for a modem that isn't ready, before the tick is taken back.
constexpr std::chrono::seconds kInitialisationLimit{5};

QString statusText(const ModemState& modem) {
  switch (modem.readiness) {
    case ModemState::NotInitialised:
      return "Not initialised";
    case ModemState::Initialising:
      return "Initialising MODEM ...";
    case ModemState::TimedOut:
      return "Command Timeout";
    default:
      return modem.ModemStatusText;
  }
}

}  // namespace

ModemConsole::ModemConsole(Workspace& workspace)
    : QGroupBox("Modem"),
      workspace_(workspace),
      dial_(new QPushButton("D&ial")),
      hangUp_(new QPushButton("&Hang-Up")),
      enableAutoAnswer_(new QCheckBox("Enable Auto Answer")),
      autoAnswer_(new QPushButton("Auto Ans&wer")),
      status_(new QLabel) {
  autoAnswer_->setCheckable(true);
  status_->setFrameShape(QFrame::StyledPanel);
  status_->setTextFormat(Qt::PlainText);
  status_->setWordWrap(true);
  status_->setMinimumWidth(180);
  auto* grid = new QGridLayout(this);
  grid->addWidget(dial_, 0, 0);
  grid->addWidget(hangUp_, 0, 1);
  grid->addWidget(status_, 0, 2);
  grid->addWidget(enableAutoAnswer_, 1, 0, 1, 2);
  grid->addWidget(autoAnswer_, 1, 2, Qt::AlignLeft);
  grid->setColumnStretch(2, 1);
  // A click leaves the keyboard where it is: a stray space would press the button again.
  for (QWidget* control : std::initializer_list<QWidget*>{dial_, hangUp_, enableAutoAnswer_, autoAnswer_})
    control->setFocusPolicy(Qt::TabFocus);

  // The panel is chosen at the click, as the waiting commands may have changed since the system
  // was shown.
  connect(dial_, &QPushButton::clicked, this, [this] { workspace_.communications().Dial(panelToCall()); });
  connect(hangUp_, &QPushButton::clicked, this, &ModemConsole::HangUpClick);
  // Qt sends clicked only for the operator's own clicks, so the setChecked calls in this class
  // don't come back here.
  connect(enableAutoAnswer_, &QCheckBox::clicked, this, &ModemConsole::AutoAnsCbClick);
  connect(autoAnswer_, &QPushButton::clicked, this, &ModemConsole::ArmAutoAnswer);
  initialisation_.setSingleShot(true);
  // Nothing stops the timer when the modem gets ready or the box is cleared, so both are looked at
  // again when it runs out.
  connect(&initialisation_, &QTimer::timeout, this, [this] {
    if (!isReady_ && enableAutoAnswer_->isChecked()) refuseAutoAnswer("Unable to initialise MODEM.");
  });
}

void ModemConsole::showSystem(int system, bool live) {
  // With 0 left in panel_, as for a system that isn't live, the whole console is disabled below.
  panel_ = port_ = 0;
  PanelCommunications& communications = workspace_.communications();
  if (live)
    for (const Row& panel : panels(workspace_.site().database, system)) {
      // The first panel that fits is kept, and the rest are passed over.
      if (panel_ != 0 || !isDialled(DialStyle(panel.integer("MODE")))) continue;
      if (!communications.PortExists(panel.integer("PORT"))) continue;
      panel_ = panel.integer("DROVANTEERNO");
      port_ = panel.integer("PORT");
    }
  const ModemState modem = communications.modemState(port_).value_or(ModemState());
  isReady_ = isAnyModemReady();
  // A box that is ticked but not armed yet keeps its tick when the system is shown again; without
  // a panel to call it loses it.
  enableAutoAnswer_->setChecked(panel_ > 0 && (modem.answersCalls || enableAutoAnswer_->isChecked()));
  autoAnswer_->setChecked(modem.answersCalls);
  setEnabled(panel_ > 0);
  status_->setText(panel_ > 0 ? statusText(modem) : workspace_.lineRefusal());
  enableButtons();
}

// The modem can dial while it answers calls, so that nobody has to switch that off, and on again.
void ModemConsole::enableButtons() {
  // Readiness is that of any modem, and while one hangs up all three buttons are off. The auto
  // answer button also needs the tick.
  const bool answering = enableAutoAnswer_->isChecked();
  dial_->setEnabled(isReady_ && !hangingUp_);
  hangUp_->setEnabled(isReady_ && !hangingUp_);
  autoAnswer_->setEnabled(isReady_ && answering && !hangingUp_);
  autoAnswer_->setText(autoAnswer_->isChecked() ? "Auto Answer ON" : "Auto Ans&wer");
}

// One is enough: the others may be broken.
bool ModemConsole::isAnyModemReady() const {
  // A panel whose port has no modem gives an empty state and doesn't count.
  const PanelCommunications& communications = workspace_.communications();
  return std::ranges::any_of(communications.SaveState(), [&](const PanelState& panel) {
    const auto modem = communications.modemState(panel.port);
    return modem && modem->readiness == ModemState::Ready;
  });
}

// Only a call brings commands to a panel. Of the panels that some wait for, the one that was called longest ago; those
// whose modem can't dial now come last. When nothing waits, the first that is reached by modem.
int ModemConsole::panelToCall() const {
  TDataModule1& site = workspace_.site();
  const PanelCommunications& communications = workspace_.communications();
  std::vector<PanelState> waiting = communications.SaveState();
  // What remains has a modem on its port, which the sorting below relies on when it dereferences
  // the state.
  std::erase_if(waiting, [&](const PanelState& panel) {
    const bool wantsCall = isDialled(DialStyle(panel.mode)) && !panel.onLine && communications.modemState(panel.port);
    return !wantsCall || !site.queue.next(site.system(), {panel.panel}, QDateTime::currentDateTime());
  });
  // Pairs compare their first part first, and false comes before true. A panel last called at
  // 09:00 whose modem can dial goes before one called at 08:00 whose modem can't.
  const auto next = std::ranges::min_element(waiting, {}, [&](const PanelState& panel) {
    return std::pair(!communications.modemState(panel.port)->canDial, panel.dialTime);
  });
  return next == waiting.end() ? panel_ : next->panel;
}

void ModemConsole::AutoAnsCbClick(bool on) {
  // Clearing the box disarms the modem at once, also when it isn't ready.
  if (!on) return ArmAutoAnswer(false);
  if (!workspace_.communications().modemState(port_))
    return refuseAutoAnswer(QString("Port %1 has not been set up to use a MODEM").arg(port_));
  if (!isReady_) initialisation_.start(kInitialisationLimit);
  enableButtons();
}

// The box and the modem are put back first, so the console is already right when the message
// appears.
void ModemConsole::refuseAutoAnswer(const QString& why) {
  enableAutoAnswer_->setChecked(false);
  ArmAutoAnswer(false);
  workspace_.site().shell.showError(why);
}

void ModemConsole::ArmAutoAnswer(bool on) {
  // The rings are handed over only here: a number given to setRings while auto answer is on counts
  // from the next arming.
  workspace_.communications().setAutoAnswer(on, rings_);
  autoAnswer_->setChecked(on);
  enableButtons();
}

void ModemConsole::HangUpClick() {
  workspace_.communications().HangupModem();
}

void ModemConsole::ShowModemStatus(const QString& text) {
  status_->setText(text);
}

void ModemConsole::SetModemState(bool enableDial, const QString& text) {
  // One modem that can't dial doesn't switch the buttons off while another is ready.
  isReady_ = enableDial || isAnyModemReady();
  ShowModemStatus(text);
  enableButtons();
}

void ModemConsole::SetHangingUp(bool hangingUp) {
  hangingUp_ = hangingUp;
  enableButtons();
}
