#include "panel/engine/TPort.h"

#include "core/records/Panels.h"
#include "panel/engine/Engine.h"
#include "panel/engine/links/ModemTransport.h"
#include "panel/engine/links/UdpTransport.h"

namespace {

constexpr int kMostPollsAlone = 4;  // in a row, without a command while any waits

std::unique_ptr<Transport> makeTransport(Engine& engine, const Row& row, const FrameFormat& format) {
  const auto mode = CommsMode(row.integer("COMMSMODE"));
  if (mode == CommsMode::Udp)
    return std::make_unique<UdpTransport>(format, engine.sockets, row.text("IP_ADDRESS"), row.text("IP_PORT"));
  const QString device = comNumber(row) > 0 ? engine.options.comDevice(comNumber(row)) : QString();
  if (mode == CommsMode::Modem) return std::make_unique<ModemTransport>(format, device, baudRate(row));
  return std::make_unique<TSerialPort>(format, device, baudRate(row));
}

// Ports are opened side by side, and told in one list.
void ReportUnopenedPorts(Engine& engine) {
  QString names;
  for (const auto& port : engine.ports())
    if (port->state() == TPort::State::Closed && !port->isUdp() && port->mode != CommsMode::Usb && port->com() > 0)
      names += QString("\ncom%1").arg(port->com());
  if (names.isEmpty()) return;
  engine.tellOnce("The following Comm Port(s) could not be initialised:" + names +
                  "\n\nAnother device (e.g. mouse) may be using the port.");
}

}  // namespace

TPort::TPort(Engine& engine, const Row& row, std::optional<int> zeroPanel)
    : number(row.integer("DEVICENO")),
      mode(CommsMode(row.integer("COMMSMODE"))),
      log(engine.site.shell, engine.site.session, number),
      engine_(engine),
      format_{.udp = isUdp(), .zeroPanel = zeroPanel, .routes = this},
      transport_(makeTransport(engine, row, format_)),
      record_(row),
      com_(comNumber(row)),
      talk_(engine, *this) {
  connect(transport_.get(), &Transport::received, this, [this](const PanelFrame& frame) {
    if (mayDrive()) engine_.attempt([&] { talk_.received(frame); });
  });
  connect(transport_.get(), &Transport::unsent, this,
          [this](const QString& why) { log("UDPSocket.SendBuf: %1", why); });
  connect(transport_.get(), &Transport::broken, this, &TPort::reopen);
  deadline_.setSingleShot(true);
  deadline_.setTimerType(Qt::PreciseTimer);
  connect(&deadline_, &QTimer::timeout, this, [this] {
    engine_.attempt([this] { state_ == State::Stopping || mayDrive() ? deadlinePassed() : silenced(); });
  });
  pause_.setSingleShot(true);
  pause_.setTimerType(Qt::PreciseTimer);
  connect(&pause_, &QTimer::timeout, this, [this] {
    if (!engine_.isToPause()) engine_.attempt([this] { step(QDateTime::currentDateTime()); });
  });
}

std::unique_ptr<TDrova> TPort::take(const TDrova& panel) {
  if (polled_ == &panel) polled_ = nullptr;
  return turns_.take(panel);
}

bool TPort::mayDrive() const {
  return engine_.site.session.mayDrive();
}

// The port's life: what it waits for, and what follows when the wait is over.

void TPort::enter(State state, Wait deadline) {
  enter(state);
  deadline_.start(deadline);
}

void TPort::enter(State state) {
  state_ = state;
  deadline_.stop();
  talk_.abandon();
}

// Once, however often it is tried.
void TPort::tellUnopened() {
  if (isUdp()) return engine_.tellOnce("Morva was unable to reach the network panels: " + transport_->error());
  engine_.tellOnce(
      "Morva was unable to open the required serial or USB port. Please check your hardware settings if you wish to "
      "connect using the serial or USB port.");
  if (com_ == 0) return;
  if (mode != CommsMode::Usb)
    return QTimer::singleShot(engine_.options.timings.second, this, [this] { ReportUnopenedPorts(engine_); });
  engine_.tellOnce(
      QString("Comm Port \"com%1\" could not be initialised. Port may be used by mouse or other device.").arg(com_));
}

void TPort::deadlinePassed() {
  switch (state_) {
    case State::Closed:
      endPluggingIn();
      if (transport_->open()) {
        log.opened(record_, com_);
        setLamp(PortLamp::Open);
        return opened();
      }
      log("can't be opened: %1", transport_->error());
      enter(State::Closed, engine_.options.timings.beforeReopening);
      isUnopened_ = true;
      return tellUnopened();
    case State::Stopping:
      enter(State::Stopped);
      emit stopped();
      return;
    default:
      return;
  }
}

void TPort::open() {
  enter(State::Closed, isUdp() ? Wait(0) : engine_.options.timings.beforeOpening);
}

void TPort::reopen() {
  if (!transport_->isOpen()) return;
  log("failed: %1", transport_->error());
  disconnected();
  enter(State::Closed, engine_.options.timings.beforeReopening);
  emit answered();
}

void TPort::disconnected() {
  const bool wasOpen = isOpen();
  transport_->close();
  setLamp(PortLamp::Fault);
  talk_.abandon();
  if (wasOpen) cutOffPanels();
}

void TPort::cutOffPanels() {
  for (const auto& panel : panels())
    if (isReachable(*panel)) engine_.attempt([&] { engine_.contact.cutOff(*panel); });
}

void TPort::plugIn(int com) {
  if (transport_->isOpen() && com == com_) return;
  unplug();
  com_ = com;
  static_cast<TSerialPort&>(*transport_).setDevice(engine_.options.comDevice(com));
  isPluggingIn_ = true;
  engine_.site.shell.SetStatusText("Morva is attempting to establish USB connection.");
  open();
}

void TPort::endPluggingIn() {
  if (std::exchange(isPluggingIn_, false)) engine_.site.shell.SetStatusText({});
}

void TPort::unplug() {
  endPluggingIn();
  disconnected();
  enter(State::Closed);
}

void TPort::stop() {
  endPluggingIn();
  const bool wasOpen = transport_->isOpen();
  transport_->close();
  setLamp(PortLamp::Off);
  enter(State::Stopping, isUdp() || !wasOpen ? Wait(0) : engine_.options.timings.afterClosing);
}

// Traffic doesn't turn it green while one of the panels isn't watched.
void TPort::setLamp(PortLamp lamp) const {
  const auto isUnwatched = [this](const auto& panel) { return (panel->isMissed && isSteady()) || !panel->fitsRecord; };
  if (lamp != PortLamp::Off && std::ranges::any_of(panels(), isUnwatched)) lamp = PortLamp::Fault;
  engine_.site.shell.setPortLamp(number, lamp);
}

// Whose turn it is.

void TPort::beginRound(const QDateTime& now) {
  if (!mayDrive()) return;
  // Each port in its turn, not all at once: a thousand of them have one socket, and each panel that is missed is an
  // event to be stored.
  if (std::exchange(isUnopened_, false))
    for (const auto& panel : panels()) engine_.contact.lost(*panel);
  turns_.beginRound();
  if (!pause_.isActive()) step(now);
}

void TPort::step(const QDateTime& now) {
  if (!isFree() || !mayDrive()) return;
  if (auto exchange = nextExchange(now)) talk_.begin(std::move(*exchange));
}

void TPort::hasEnded(const Exchange& exchange) {
  if (exchange.kind == Exchange::Kind::Poll) polled_ = exchange.panel;
  emit answered();
  goOn();
}

// After a pause: a late or second answer would pass for that to the next frame.
void TPort::goOn() {
  if (!isUdp() || loan_.isAsking()) pause_.start(engine_.options.timings.betweenPolls);
}

std::optional<Exchange> TPort::nextExchange(const QDateTime& now) {
  if (isLent() && mode != CommsMode::Direct) return loan_.takeRequest();
  if (const TDrova* panel = std::exchange(polled_, nullptr))
    if (auto command = commandAfterPoll(*panel, now)) return command;
  while (TDrova* panel = nextPanel()) {
    if (loan_.isFor(*panel)) return loan_.takeRequest();
    if (!panel->isLoggedIn) return loginOf(*panel);
    const bool reportsByItself = isUdp() && panel->unanswered == 0 && !panel->nextHeartbeat.hasExpired();
    if (!reportsByItself) return pollOf(*panel);
    if (auto command = commandFor(*panel, now)) return command;
  }
  return std::nullopt;
}

TDrova* TPort::nextPanel() {
  return turns_.next([this](const TDrova& panel) {
    return panel.fitsRecord && isReachable(panel) && (!loan_.isFor(panel) || loan_.isAsking());
  });
}

Exchange TPort::loginOf(TDrova& panel) {
  return {.kind = Exchange::Kind::Login,
          .panel = &panel,
          .frame = {.type = MessageType::Data, .panel = panel.address, .payload = engine_.contact.login(panel)}};
}

Exchange TPort::pollOf(TDrova& panel) const {
  ++panel.polls;
  panel.nextHeartbeat.setRemainingTime(engine_.settings.heartbeat);
  const bool fetchesEvents = !isUdp() && !engine_.settings.ignoreEvents;
  return {.kind = Exchange::Kind::Poll,
          .panel = &panel,
          .frame = {.type = fetchesEvents ? MessageType::Poll : MessageType::Heartbeat, .panel = panel.address}};
}

// Whether its next answer is sure to be that to the next frame.
bool TPort::isInStep(const TDrova& panel) {
  return panel.isInContact() && panel.unanswered == 0 && !panel.mayAnswerLate;
}

std::optional<Exchange> TPort::commandFor(const TDrova& panel, const QDateTime& now) {
  return isInStep(panel) && !isLent() ? engine_.commands.NextCommand({panel.number}, now) : std::nullopt;
}

// For the panel that was polled. On a line with many panels a download would be slow that way, so another command
// follows the fourth poll without any. It isn't for a panel that needs time to answer: the others would wait for that
// too often.
std::optional<Exchange> TPort::commandAfterPoll(const TDrova& polled, const QDateTime& now) {
  auto command = commandFor(polled, now);
  const bool isForAnother = !command && !isUdp() && !isLent() && ++pollsAlone_ >= kMostPollsAlone;
  if (command || isForAnother) pollsAlone_ = 0;
  if (!isForAnother) return command;
  std::vector<int> panels;
  for (const auto& panel : this->panels())
    if (isInStep(*panel) && !panel->isSlow() && !panel->isBufferFull) panels.push_back(panel->number);
  return engine_.commands.NextCommand(std::move(panels), now);
}

// One of another modem, which is asked whether it has called here.
bool TPort::isStranger(const TDrova& panel) const {
  return &engine_.portOf(panel) != this;
}

int TPort::GetComputerAddress(const QString& route) const {
  if (route.isEmpty()) return -1;  // which is what all panels have that are reached directly
  const auto found = std::ranges::find(panels(), route, [](const auto& panel) { return panel->route; });
  return found == panels().end() ? -1 : (*found)->address;
}

QString TPort::GetRouteAddress(int address) const {
  const TDrova* panel = talk_.panelAt(address);
  return panel ? panel->route : QString();
}

// Firmware transfers.

void TPort::lend(const TDrova& panel, FirmwareLoan::Borrower answered) {
  loan_.begin(panel, std::move(answered));
}

void TPort::sendLent(Exchange request) {
  TDrova& panel = *request.panel;
  const bool awaitsOwn = loan_.sent().has_value();
  loan_.ask(std::move(request));
  panel.due = QDeadlineTimer(0);
  if (mode == CommsMode::Direct) panel.hasToldAll = false;  // so that it has every second turn
  // On a line the answer to the port's own login, or to an earlier transfer, would pass for that to this request.
  if (talk_.awaited() && loan_.covers(*talk_.awaited()) && (awaitsOwn || isUdp())) talk_.abandon();
  step(QDateTime::currentDateTime());
}

void TPort::takeBack() {
  const bool isAwaited = talk_.awaited() && loan_.covers(*talk_.awaited());
  loan_.end();
  if (!isUdp() || !isAwaited) return;  // on a line the answer would pass for that to the next request
  talk_.abandon();
  emit answered();
}
