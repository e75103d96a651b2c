#include "panel/engine/TPort.h"

#include "base/ByteReader.h"
#include "base/PanelTime.h"
#include "core/records/Panels.h"
#include "panel/engine/Engine.h"
#include "panel/engine/links/ModemTransport.h"
#include "panel/engine/links/UdpTransport.h"

namespace {

constexpr int kSilentAfter = 4;   // unanswered frames
constexpr int kLoginsAtOnce = 3;  // refused ones; then the panel has a rest
constexpr int kLateAnswers = 4;
constexpr int kCommandsAfterSilence = 3;  // to others on the port: a dozen silent panels would take all of its time
constexpr int kBlocksAfterSilence = 20;   // of firmware, likewise: there are thousands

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

bool isOfLastDays(const QByteArray& event) {
  constexpr int kDays = 30;  // a panel may have been out of reach for so long
  const QDateTime time = DecodePanelTime1990(ByteReader(event).number(4).value_or(0));
  return std::abs(time.daysTo(QDateTime::currentDateTime())) <= kDays;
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
      com_(comNumber(row)) {
  connect(transport_.get(), &Transport::received, this, [this](const PanelFrame& frame) {
    if (mayDrive()) engine_.attempt([&] { received(frame); });
  });
  connect(transport_.get(), &Transport::unsent, this,
          [this](const QString& why) { log("UDPSocket.SendBuf: %1", why); });
  connect(transport_.get(), &Transport::broken, this, &TPort::reopen);
  deadline_.setSingleShot(true);
  deadline_.setTimerType(Qt::PreciseTimer);
  connect(&deadline_, &QTimer::timeout, this, [this] {
    engine_.attempt([this] { state_ == State::Stopping || mayDrive() ? deadlinePassed() : silenced(); });
  });
  betweenPolls_.setSingleShot(true);
  connect(&betweenPolls_, &QTimer::timeout, this, [this] { engine_.attempt([this] { pollOn(); }); });
}

std::unique_ptr<TDrova> TPort::take(const TDrova& panel) {
  const auto place = std::ranges::find(panels_, &panel, &std::unique_ptr<TDrova>::get);
  auto taken = std::move(*place);
  panels_.erase(place);
  return taken;
}

bool TPort::mayDrive() const {
  return engine_.site.session.mayDrive();
}

// The port's life: what it waits for, and what follows when the wait is over.

void TPort::enter(State state, Wait deadline) {
  state_ = state;
  deadline_.start(deadline);
}

void TPort::enter(State state) {
  state_ = state;
  deadline_.stop();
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
    case State::Gap:
      return write();
    case State::Awaiting:
      return timeIsUp();
    case State::ReSync:
      engine_.site.shell.SetStatusText("Ending Pause For Re-Sync");
      enter(State::Ready);
      pollAllNext();  // the next command may end in a pause, too
      return poll();
    case State::Hold:
      return enter(State::Ready);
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
  abandonExchange();
  if (wasOpen) cutOffPanels();
}

void TPort::cutOffPanels() {
  for (const auto& panel : panels_)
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
  exchange_.reset();
  setLamp(PortLamp::Off);
  enter(State::Stopping, isUdp() || !wasOpen ? Wait(0) : engine_.options.timings.afterClosing);
}

// Nobody on the line is polled meanwhile. So it lasts no longer than an answer may take.
void TPort::StartReSyncPause(const TDrova& panel) {
  log("DrovaNo %1 - PausingForReSync = true", panel.number);
  engine_.site.shell.SetStatusText("Starting Pause For Re-Sync");
  const Wait longest = isUdp() ? engine_.settings.networkPause : engine_.settings.panelTimeOut;
  enter(State::ReSync, panel.isSlow() ? longest : std::min(longest, engine_.options.timings.lineCommand));
}

// Whose turn it is.

void TPort::step(const QDateTime& now) {
  if (!mayDrive()) return;
  // Here and not at the opening: a thousand ports have one socket, and an event for each by itself takes a server
  // longer than the others wait for this program.
  if (std::exchange(isUnopened_, false))
    for (const auto& panel : panels_) engine_.contact.lost(*panel);
  isTurnMissed_ = state_ != State::Ready;
  if (isTurnMissed_) return;
  exchange_ = lent_ && mode != CommsMode::Direct ? std::exchange(lentNext_, std::nullopt) : nextExchange(now);
  if (!exchange_) return;
  if (exchange_->kind != Exchange::Kind::Command) return send();
  enter(State::Gap);
  const auto sendIt = [this] {
    if (state_ == State::Gap) send();
  };
  engine_.commits.afterwards(sendIt, [this](const DatabaseError&) {
    exchange_.reset();
    if (state_ == State::Gap) enter(State::Ready);
  });
}

void TPort::poll() {
  if (state_ != State::Ready || lent_ || !mayDrive()) return;
  isPollTurn_ = true;
  if (owedPolls_ > 0) --owedPolls_;
  exchange_ = nextPoll();
  if (exchange_) send();
}

void TPort::pollAllNext() {
  if (state_ == State::Ready) owedPolls_ = std::ranges::count_if(panels_, &TDrova::isInContact);
}

// While events come without an end, there is still time for commands, and for those who wait for a pause.
void TPort::pollOn() {
  if (lentNext_) return step(QDateTime::currentDateTime());
  if (owedPolls_ == 0 || engine_.isToPause()) return;
  if (isTurnMissed_) step(QDateTime::currentDateTime());
  poll();
}

// Turns for polls and for commands alternate, as long as there is somebody to poll.
std::optional<Exchange> TPort::nextExchange(const QDateTime& now) {
  isPollTurn_ = !isPollTurn_;
  if (isPollTurn_)
    if (auto poll = nextPoll()) return poll;
  isPollTurn_ = false;
  if (owedCommands_ > 0) {
    auto command = nextCommand(now);
    owedCommands_ = command ? owedCommands_ - 1 : 0;
    if (command) return command;
  }
  if (auto login = nextLogin()) return login;
  return nextCommand(now);
}

std::optional<Exchange> TPort::nextCommand(const QDateTime& now) {
  if (lent_) return std::exchange(lentNext_, std::nullopt);
  // On a line a late answer would pass for that to the next command. So after a silence the panel has to answer a poll.
  std::vector<int> panels;
  for (const auto& panel : panels_)
    if (panel->isInContact() && panel->unanswered == 0 && (isUdp() || panel->lateUntil.hasExpired()))
      panels.push_back(panel->number);
  return panels.empty() ? std::nullopt : engine_.commands.NextCommand(std::move(panels), now);
}

// Nobody may answer, and that takes a while. So all panels in contact have their turn before the next one is tried.
std::optional<Exchange> TPort::nextLogin() {
  const auto inContact = std::ranges::count_if(panels_, [this](const auto& panel) { return isPolled(*panel); });
  if (!isUdp() && pollsSinceSilence_ < inContact) return std::nullopt;
  for (size_t i = 1; i <= panels_.size(); ++i) {
    const size_t place = (lastLogin_ + i) % panels_.size();
    TDrova& panel = *panels_[place];
    if (panel.isLoggedIn || !panel.fitsRecord || !isReachable(panel) || &panel == lentFor_) continue;
    if (!panel.nextLogin.hasExpired()) continue;
    lastLogin_ = place;
    return loginOf(panel);
  }
  return std::nullopt;
}

Exchange TPort::loginOf(TDrova& panel) const {
  return {.kind = Exchange::Kind::Login,
          .panel = &panel,
          .frame = {.type = MessageType::Data, .panel = panel.address, .payload = engine_.contact.login(panel)}};
}

// One of another modem, which is asked whether it has called here.
bool TPort::isStranger(const TDrova& panel) const {
  return &engine_.portOf(panel) != this;
}

// A panel that has started anew tells nothing until it is logged in again, and only its next answer shows that. On the
// network, where panels report by themselves, it is also asked at once after a frame that may have got lost.
bool TPort::isDue(const TDrova& panel) const {
  const bool wantsPoll = panel.unanswered == (isUdp() ? 1 : 0);
  return isPolled(panel) && (wantsPoll || panel.nextHeartbeat.hasExpired());
}

bool TPort::isPolled(const TDrova& panel) const {
  return panel.isInContact() && &panel != lentFor_;
}

// Who has told an event may have more to tell, and the last may be the alarm. So every second turn is for such panels:
// were all others asked in between, the events of a busy entrance would come more slowly than its people. But a late
// answer would pass for that to the next poll, if this came at once.
std::optional<Exchange> TPort::nextPoll() {
  isTellersTurn_ = !isTellersTurn_;
  TDrova* panel = isTellersTurn_ ? nextDue(lastTeller_, true) : nullptr;
  if (!panel) {
    panel = nextDue(lastPolled_, false);
    if (!panel) return std::nullopt;
    ++pollsSinceSilence_;
  }
  ++panel->polls;
  const bool isMissing = isUdp() && panel->unanswered > 0;
  panel->nextHeartbeat.setRemainingTime(isMissing ? engine_.settings.commandTimeOut : engine_.settings.heartbeat);
  const bool fetchesEvents = !isUdp() && !engine_.settings.ignoreEvents;
  return Exchange{
      .kind = Exchange::Kind::Poll,
      .panel = panel,
      .frame = {.type = fetchesEvents ? MessageType::Poll : MessageType::Heartbeat, .panel = panel->address}};
}

TDrova* TPort::nextDue(size_t& last, bool isToTell) const {
  for (size_t i = 1; i <= panels_.size(); ++i) {
    const size_t place = (last + i) % panels_.size();
    TDrova& panel = *panels_[place];
    if (!isDue(panel) || (isToTell && (panel.hasToldAll || !panel.lateUntil.hasExpired()))) continue;
    last = place;
    return &panel;
  }
  return nullptr;
}

// Sending.

void TPort::send() {
  if (engine_.site.isV8(exchange_->panel->number) && !gap_.hasExpired())
    enter(State::Gap, Wait(gap_.remainingTime()));
  else
    write();
}

void TPort::write() {
  constexpr char kResync[] = "\x5E\x5E\x5E\x5E\x5E\x5E";
  TDrova& panel = *exchange_->panel;
  // Said once. If the frame gets lost, the event comes again; if the answer gets lost, saying it again would make the
  // panel drop an event that never arrived.
  bool acknowledge = std::exchange(panel.AckFlag, false);
  if (exchange_->kind == Exchange::Kind::Login) panel.mayHoldEvent = true;
  if (isForTransfer(*exchange_)) acknowledge |= isUdp() || !panel.mayHoldEvent;
  enter(State::Awaiting, answerTime());  // first, so that a frame that can't be made ends like one that got lost
  const Timings& timings = engine_.options.timings;
  soon_.setRemainingTime(exchange_->kind == Exchange::Kind::Command ? timings.lineCommand : timings.lineAnswer);
  exchange_->frame.acknowledge = acknowledge && exchange_->frame.type != MessageType::Heartbeat;
  exchange_->sequence = exchange_->isRepetition ? quint8(sequence_ - 1) : sequence_++;
  if (isForTransfer(*exchange_)) lentLast_ = Exchange{.kind = exchange_->kind, .sequence = exchange_->sequence};
  if (exchange_->kind == Exchange::Kind::Login && !isUdp()) transport_->write(kResync);
  log.sending(*exchange_, isUdp());
  transmit(exchange_->frame, exchange_->sequence);
  panel.lastSent = QDateTime::currentDateTime();
  setLamp(PortLamp::Sending);
}

void TPort::transmit(const HostFrame& frame, quint8 sequence) {
  if (!mayDrive()) return;  // the program may have stood still since it chose this frame
  const QByteArray wire = frame.toWire(format_, sequence);
  transport_->write(wire);
  gap_.setRemainingTime(engine_.options.timings.v8Gap);
  log.sent(frame, wire);
}

TPort::Wait TPort::answerTime() const {
  const Timings& timings = engine_.options.timings;
  const bool isShort = isUdp() || exchange_->kind == Exchange::Kind::Login;
  const Wait longest = isShort ? engine_.settings.commandTimeOut : engine_.settings.panelTimeOut;
  if (exchange_->isHurried) return std::min(longest, timings.lineAnswer / 2);
  if (isGivenUpSoon(*exchange_)) return std::min(longest, timings.lineAnswer);
  // The panel that gets firmware may start anew with it, or have lost its power. Should it only be slow, the transfer
  // takes a later answer, too.
  const bool mayBeSilent = exchange_->isRepetition || exchange_->kind == Exchange::Kind::Login;
  if (mode == CommsMode::Direct && isForTransfer(*exchange_) && mayBeSilent)
    return std::min(longest, timings.lineCommand);
  // All others on the port wait as well. A panel that needs longer has its time at the last send, and from then on.
  const bool isCommand = isSteady() && exchange_->kind == Exchange::Kind::Command;
  const bool hasTime = !isCommand || exchange_->panel->isSlow() || TDrovaCmd::isLastSend(*exchange_->command);
  return hasTime ? longest : std::min(longest, timings.lineCommand);
}

// On a line alarms come only when their panel is polled, so a poll that may have got lost is soon repeated. And on
// every port the others have their turns while a panel without power is given its time to answer.
bool TPort::isGivenUpSoon(const Exchange& exchange) const {
  const bool isSearch = exchange.kind == Exchange::Kind::Login;  // nobody knows who has called, or has power again
  if (exchange.panel->isSlow() || exchange.kind == Exchange::Kind::Command || isForTransfer(exchange)) return false;
  const bool isFirst = !isUdp() && exchange.kind == Exchange::Kind::Poll && exchange.panel->unanswered == 0;
  const auto isOther = [&](const auto& panel) {
    return panel.get() != exchange.panel && (panel->isInContact() || (isSearch && isReachable(*panel)));
  };
  return isFirst || isStranger(*exchange.panel) || std::ranges::any_of(panels_, isOther);
}

// Receiving.

TDrova* TPort::panelAt(int address) const {
  if (state_ == State::Awaiting && exchange_ && exchange_->panel->address == address) return exchange_->panel;
  const auto found = std::ranges::find(panels_, address, [](const auto& panel) { return panel->address; });
  return found == panels_.end() ? nullptr : found->get();
}

int TPort::GetComputerAddress(const QString& route) const {
  if (route.isEmpty()) return -1;  // which is what all panels have that are reached directly
  const auto found = std::ranges::find(panels_, route, [](const auto& panel) { return panel->route; });
  return found == panels_.end() ? -1 : (*found)->address;
}

QString TPort::GetRouteAddress(int address) const {
  const TDrova* panel = panelAt(address);
  return panel ? panel->route : QString();
}

void TPort::received(const PanelFrame& frame) {
  log.received(frame);
  if (lent_) engine_.commits.endTurn();  // the transfer has a window, which may ask a question
  if (frame.fromComputer) return echoCame(frame);
  TDrova* panel = panelAt(frame.panel);
  if (!frame.intact) {
    if (panel) ++panel->errors;
    if (state_ != State::Awaiting || isUdp()) return;
    deadline_.start(std::min(Wait(deadline_.remainingTime()), engine_.options.timings.brokenFrame));
    exchange_->panel->nextHeartbeat = QDeadlineTimer(0);
    return;
  }
  if (frame.isRouted() && frame.panel < 0) tellUnknownRoute(frame);
  const bool isExpected = state_ == State::Awaiting && panel == exchange_->panel;
  if (isExpected && isCopyOfConfirmed(*panel, frame))
    panel->mayHoldEvent = true;
  else if (isEvent(frame) && panel && (isUdp() || isExpected))
    takeEvent(*panel, frame);
  const bool isAwaited = isExpected && !isLate(frame, exchange_->sequence);
  if (!isAwaited && panel && panel == lentFor_ && !isEvent(frame)) return takeUnawaited(*panel, frame);
  if (isUdp() && (!isAwaited || isEvent(frame))) {
    if (panel && panel->unanswered > 0 && !isEvent(frame)) answeredLate(*panel);  // its next answer is waited for
    return;
  }
  if (!isExpected) return surprised(panel, frame);
  const bool bringsRecords = frame.code == RC_Data && !isEvent(frame);
  if (bringsRecords && exchange_->kind == Exchange::Kind::Poll && !isUdp()) return;  // late ones; its answer follows

  if (soon_.hasExpired()) answeredLate(*panel);
  if (panel->unanswered == 0) panel->lateUntil = QDeadlineTimer(0);
  const Exchange exchange = std::move(*exchange_);
  exchange_.reset();
  enter(State::Ready);
  panel->unanswered = 0;
  log.answered(exchange, frame);
  answerCame(exchange, frame);
  engine_.attempt([&] { takeAnswer(exchange, frame); });
  if (transport_->isOpen()) setLamp(PortLamp::Receiving);
  emit answered();
  if (isEvent(frame) && panel->AckFlag) pollAllNext();  // more may follow, and the last may be the alarm
  if (owedPolls_ > 0 || lentNext_) betweenPolls_.start(engine_.options.timings.betweenPolls);
}

void TPort::tellUnknownRoute(const PanelFrame& frame) {
  const auto hex = [&](int from, int count) { return QString::fromLatin1(frame.bytes.mid(from, count).toHex(' ')); };
  const QString head = "Recv 5e " + hex(0, 4);
  if (frame.route.isEmpty()) {
    const QString text = head + " Invalid Route Address: " + hex(1, 3);
    log("%1", text);
    engine_.tellOnce(text);
  }
  log("Invalid computer address - %1", head);
  engine_.tellOnce(QString("Invalid computer address for route address %1, ").arg(frame.route) + head);
}

void TPort::answeredLate(TDrova& panel) const {
  panel.slowUntil.setRemainingTime(engine_.options.timings.slowPanel);
}

// On a line nobody speaks unasked. What wasn't asked for any more comes again, if it is an event.
void TPort::surprised(TDrova* panel, const PanelFrame& frame) {
  if (panel) panel->nextHeartbeat = QDeadlineTimer(0);  // it needs no more time to answer
  if (panel && !panel->isLoggedIn && frame.code == RC_Ack) {
    answeredLate(*panel);
    return takeLoginAnswer(*panel, frame);
  }
  const bool isCopy = panel && panel->AckFlag && panel->eventRecord == frame.data;
  if (panel && isEvent(frame) && !isCopy) {
    panel->mayHoldEvent = true;
    panel->AckFlag = false;  // it would confirm this one
  }
  if (panel && (panel->unanswered > 0 || !panel->lateUntil.hasExpired())) {  // the others had their turn too soon
    answeredLate(*panel);
    return;
  }
  if (state_ != State::Awaiting) return;
  log("ERROR IN SYNC");
  const TDrova& asked = *exchange_->panel;
  abandonExchange();
  StartReSyncPause(asked);
  emit answered();
}

// An acknowledgement bears the sequence byte of its request. Of other answers that isn't sure, but one with the byte of
// an earlier request is late.
bool TPort::isLate(const PanelFrame& frame, quint8 sequence) const {
  if (!isUdp()) return false;
  const quint8 age = quint8(sequence - frame.sequence.value_or(0));
  return frame.code == RC_Ack ? age != 0 : age >= 1 && age <= kLateAnswers;
}

// Only what is on disk is confirmed. The panel keeps the event until then and sends it again.
void TPort::takeEvent(TDrova& panel, const PanelFrame& frame) {
  if (isUdp() && !panel.isLoggedIn && panel.refusedLogins == 0) panel.nextLogin = QDeadlineTimer(0);  // it is back
  if (isUdp() && engine_.settings.ignoreEvents) {
    log("Send NACK ");  // the panel hears nothing and keeps the event
    return setLamp(PortLamp::Receiving);
  }
  panel.hasToldAll = false;
  if (panel.isSilent) engine_.events.panelReturned(panel.number);  // on the network it speaks before any login
  const bool isRepeated = isRepetition(panel, frame);
  if (!isRepeated && !engine_.events.StoreEvent(panel.number, frame.data)) {
    panel.mayHoldEvent = true;
    return setLamp(PortLamp::Fault);
  }
  panel.mayHoldEvent = false;
  panel.eventRecord = frame.data;
  panel.nextRepetition.setRemainingTime(engine_.settings.panelTimeOut);
  if (!isUdp()) {
    panel.AckFlag = true;
    return;
  }
  panel.eventSequence = frame.sequence;
  const auto confirm = [this, &panel, sequence = *frame.sequence] {
    log("Send ACK ");
    transmit({.type = MessageType::Poll, .panel = panel.address, .acknowledge = true}, sequence);
    setLamp(PortLamp::Receiving);
  };
  engine_.commits.afterwards(confirm, [this, &panel, isRepeated](const DatabaseError&) {
    if (isRepeated) return;
    panel.eventSequence.reset();
    panel.mayHoldEvent = true;
    setLamp(PortLamp::Fault);
  });
}

// On a line the answer to the frame that confirmed an event shows that this won't come again. What still looks like it
// is a late copy, or another one, which does.
bool TPort::isCopyOfConfirmed(TDrova& panel, const PanelFrame& frame) const {
  if (isUdp() || !exchange_->frame.acknowledge) return false;
  return std::exchange(panel.eventRecord, {}) == frame.data && isEvent(frame);
}

// After a loss of power the clock and the sequence byte may begin anew: what looks the same later is another event.
bool TPort::isRepetition(const TDrova& panel, const PanelFrame& frame) const {
  if (panel.eventRecord != frame.data || (isUdp() && panel.eventSequence != frame.sequence)) return false;
  return !panel.nextRepetition.hasExpired() || isOfLastDays(frame.data);
}

void TPort::takeAnswer(const Exchange& exchange, const PanelFrame& frame) {
  TDrova& panel = *exchange.panel;
  if (isForTransfer(exchange)) return takeLentAnswer(exchange, frame);
  if (exchange.kind == Exchange::Kind::Login) return takeLoginAnswer(panel, frame);
  if (frame.code == RC_Reconnect) {
    panel.isLoggedIn = false;
    panel.nextLogin = QDeadlineTimer(0);
  }
  if (exchange.kind == Exchange::Kind::Command) return takeCommandAnswer(exchange, frame);
  takePollAnswer(exchange, frame);
}

void TPort::takeLoginAnswer(TDrova& panel, const PanelFrame& frame) {
  if (frame.code == RC_ImmediateRetry || frame.code == RC_Reconnect) {
    if (++panel.refusedLogins == kLoginsAtOnce) engine_.contact.refusesLogin(panel);
    if (panel.refusedLogins % kLoginsAtOnce == 0) panel.nextLogin.setRemainingTime(engine_.settings.panelTimeOut);
    if (panel.refusedLogins >= kLoginsAtOnce && !lent_) loginFailed(panel);
    return;
  }
  engine_.contact.loggedIn(panel);
  panel.refusedLogins = 0;
}

void TPort::takePollAnswer(const Exchange& exchange, const PanelFrame& frame) {
  TDrova& panel = *exchange.panel;
  if (frame.code == RC_BufferFull) return enter(State::Hold, engine_.options.timings.bufferFull);
  const bool hasNothing = frame.code == RC_Ack || frame.code == RC_NoData;
  if (hasNothing && exchange.frame.type == MessageType::Poll) {  // a heartbeat doesn't ask
    panel.mayHoldEvent = false;
    panel.hasToldAll = true;
    panel.eventRecord.clear();  // it won't come again
  }
  if (frame.code == RC_Ack) engine_.commands.pollAcknowledged(panel);
}

void TPort::takeCommandAnswer(const Exchange& exchange, const PanelFrame& frame) {
  TDrova& panel = *exchange.panel;
  if (isEvent(frame)) return engine_.commands.sendAgainUncounted(exchange);
  if (frame.code == RC_Ack) return engine_.commands.acknowledged(exchange);
  if (frame.code == RC_Data) {
    engine_.commands.replied(exchange, frame);
    panel.AckFlag = !isUdp() && !panel.mayHoldEvent;
    if (exchange.command->record != RecordType::Node) return;
    engine_.contact.storeType(panel);
    return engine_.commits.afterwards([this, &panel] { engine_.contact.check(panel); });
  }
  if (frame.code == RC_BufferFull) enter(State::Hold, engine_.options.timings.bufferFull);
  if (frame.code == RC_NoData && !isUdp() && !TDrovaCmd::mayFindNothing(*exchange.command)) StartReSyncPause(panel);
  engine_.commands.refused(exchange, frame.code);
}

void TPort::timeIsUp() {
  transport_->afterReceiving([this, sequence = sequence_] {
    const bool stillWaits = state_ == State::Awaiting && sequence == sequence_ && !deadline_.isActive();
    if (stillWaits && mayDrive()) engine_.attempt([this] { unanswered(); });
  });
}

void TPort::unanswered() {
  const Exchange exchange = std::move(*exchange_);
  exchange_.reset();
  enter(State::Ready);
  TDrova& panel = *exchange.panel;
  log.timedOut(exchange);
  if (isStranger(panel)) return emit answered();  // it has its turns at its own modem
  ++panel.timeOuts;
  panel.mayHoldEvent = true;
  if (isForTransfer(exchange)) return emit answered();  // it sends again when it wants to
  panel.slowUntil = QDeadlineTimer(0);
  panel.lateUntil.setRemainingTime(engine_.settings.panelTimeOut);
  if (++panel.unanswered >= kSilentAfter) engine_.contact.lost(panel);
  // A single frame may have got lost. Should the panel only be slow, its answer comes before the next poll.
  if (panel.unanswered == 1 && !panel.nextHeartbeat.hasExpired())
    panel.nextHeartbeat.setRemainingTime(2 * engine_.options.timings.lineAnswer);
  if (exchange.kind == Exchange::Kind::Login) {
    pollsSinceSilence_ = 0;
    owedCommands_ = lent_ ? kBlocksAfterSilence : kCommandsAfterSilence;
    // A silent panel that is alone on its line is tried at once, one on the network while the operator wants something.
    const bool isWanted = loginFailed(panel);
    const bool rests = isSteady() ? panel.isMissed : panel.isSilent;
    if (rests && !(isUdp() ? isWanted : panels_.size() == 1))
      panel.nextLogin.setRemainingTime(engine_.settings.panelTimeOut);
    else if (isGivenUpSoon(exchange))
      panel.nextLogin.setRemainingTime(engine_.settings.commandTimeOut);
  }
  emit answered();
}

// Whether a command waits for the panel. Those for a panel behind a modem wait until a call reaches it.
bool TPort::loginFailed(TDrova& panel) {
  bool isWanted = false;
  if (mode != CommsMode::Modem) engine_.attempt([&] { isWanted = engine_.commands.loginUnanswered(panel); });
  return isWanted;
}

// Its answer may have been an event.
void TPort::abandonExchange() {
  if (exchange_) exchange_->panel->mayHoldEvent = true;
  exchange_.reset();
}

// Firmware transfers.

bool TPort::isForTransfer(const Exchange& exchange) const {
  const bool isOfItsKind = exchange.kind == Exchange::Kind::Firmware || exchange.kind == Exchange::Kind::Login;
  return isOfItsKind && exchange.panel == lentFor_;
}

void TPort::lend(const TDrova& panel, Borrower answered) {
  lent_ = std::move(answered);
  lentFor_ = &panel;
}

void TPort::sendLent(Exchange exchange) {
  const bool awaitsOwn = std::exchange(lentLast_, std::nullopt).has_value();
  lentNext_ = std::move(exchange);
  // On a line the answer to the port's own login, or to an earlier transfer, would pass for that to this request.
  if (state_ == State::Awaiting && isForTransfer(*exchange_) && (awaitsOwn || isUdp())) {
    abandonExchange();
    enter(State::Ready);
  }
  step(QDateTime::currentDateTime());
}

void TPort::takeLentAnswer(const Exchange& exchange, const PanelFrame& frame) {
  if (isEvent(frame)) return sendLent({.kind = exchange.kind, .panel = exchange.panel, .frame = exchange.frame});
  if (exchange.kind == Exchange::Kind::Login) takeLoginAnswer(*exchange.panel, frame);
  const auto tell = lent_;  // the answer may end the loan
  tell(frame, false);
}

// The transfer waits longer than the port, and what it asked for may follow the acknowledgement in a frame of its own.
void TPort::takeUnawaited(TDrova& panel, const PanelFrame& frame) {
  const auto tell = lent_;
  const bool isOfLast = lentLast_ && !isLate(frame, lentLast_->sequence);
  if (frame.code == RC_Data) return tell(frame, !isOfLast);
  if (isOfLast) takeLentAnswer({.kind = lentLast_->kind, .panel = &panel}, frame);
}

void TPort::takeBack() {
  const bool isAwaited = state_ == State::Awaiting && isForTransfer(*exchange_);
  lent_ = nullptr;
  lentFor_ = nullptr;
  lentLast_.reset();
  lentNext_.reset();
  if (!isUdp() || !isAwaited) return;  // on a line the answer would pass for that to the next request
  abandonExchange();
  enter(State::Ready);
  emit answered();
}

// Traffic doesn't turn it green while one of the panels isn't watched.
void TPort::setLamp(PortLamp lamp) const {
  const auto isUnwatched = [this](const auto& panel) { return (panel->isMissed && isSteady()) || !panel->fitsRecord; };
  if (lamp != PortLamp::Off && std::ranges::any_of(panels_, isUnwatched)) lamp = PortLamp::Fault;
  engine_.site.shell.setPortLamp(number, lamp);
}
