#include "panel/engine/Conversation.h"

#include "base/ByteReader.h"
#include "base/PanelTime.h"
#include "panel/engine/Engine.h"

namespace {

constexpr int kSilentAfter = 4;   // unanswered frames
constexpr int kLoginsAtOnce = 3;  // refused ones; then the panel has a rest
constexpr int kLateAnswers = 4;

bool isOfLastDays(const QByteArray& event) {
  constexpr int kDays = 30;  // a panel may have been out of reach for so long
  const QDateTime time = DecodePanelTime1990(ByteReader(event).number(4).value_or(0));
  return std::abs(time.daysTo(QDateTime::currentDateTime())) <= kDays;
}

}  // namespace

Conversation::Conversation(Engine& engine, TPort& port) : engine_(engine), port_(port) {
  deadline_.setSingleShot(true);
  deadline_.setTimerType(Qt::PreciseTimer);
  connect(&deadline_, &QTimer::timeout, this,
          [this] { engine_.attempt([this] { port_.mayDrive() ? deadlinePassed() : port_.silenced(); }); });
}

void Conversation::enter(State state, Wait deadline) {
  state_ = state;
  deadline_.start(deadline);
}

Exchange Conversation::end() {
  Exchange ended = std::move(*exchange_);
  exchange_.reset();
  state_ = State::Free;
  deadline_.stop();
  return ended;
}

// Its answer may have been an event.
void Conversation::abandon() {
  if (exchange_) end().panel->mayHoldEvent = true;
  state_ = State::Free;
  deadline_.stop();
}

void Conversation::deadlinePassed() {
  switch (state_) {
    case State::Preparing:
      return write();
    case State::Awaiting:
      return timeIsUp();
    case State::ReSync:
      engine_.site.shell.SetStatusText("Ending Pause For Re-Sync");
      [[fallthrough]];
    case State::Hold:
      state_ = State::Free;
      return port_.goOn();
    case State::Free:
      return;
  }
}

// Sending.

void Conversation::begin(Exchange exchange) {
  exchange_ = std::move(exchange);
  state_ = State::Preparing;
  if (exchange_->kind != Exchange::Kind::Command) return send();
  const auto sendIt = [this] {
    if (state_ == State::Preparing) send();
  };
  engine_.commits.afterwards(sendIt, [this](const DatabaseError&) {
    if (state_ == State::Preparing) end();
  });
}

void Conversation::send() {
  const bool isTooSoon = engine_.site.isV8(exchange_->panel->number) && !gap_.hasExpired();
  isTooSoon ? deadline_.start(Wait(gap_.remainingTime())) : write();
}

void Conversation::write() {
  constexpr char kResync[] = "\x5E\x5E\x5E\x5E\x5E\x5E";
  TDrova& panel = *exchange_->panel;
  const bool isLogin = exchange_->kind == Exchange::Kind::Login;
  const bool isForTransfer = port_.loan_.covers(*exchange_);
  // Said once. If the frame gets lost, the event comes again; if the answer gets lost, saying it again would make the
  // panel drop an event that never arrived.
  bool acknowledge = std::exchange(panel.AckFlag, false);
  if (isLogin) panel.mayHoldEvent = true;
  if (isForTransfer) acknowledge |= port_.isUdp() || !panel.mayHoldEvent;
  enter(State::Awaiting, answerTime());  // first, so that a frame that can't be made ends like one that got lost
  const Timings& timings = engine_.options.timings;
  soon_.setRemainingTime(exchange_->kind == Exchange::Kind::Command ? timings.lineCommand : timings.lineAnswer);
  exchange_->frame.acknowledge = acknowledge && exchange_->frame.type != MessageType::Heartbeat;
  exchange_->sequence = exchange_->isRepetition ? quint8(sequence_ - 1) : sequence_++;
  if (isForTransfer) port_.loan_.sent(*exchange_);
  if (isLogin && !port_.isUdp()) port_.transport_->write(kResync);
  port_.log.sending(*exchange_, port_.isUdp());
  transmit(exchange_->frame, exchange_->sequence);
  panel.lastSent = QDateTime::currentDateTime();
  port_.setLamp(PortLamp::Sending);
}

void Conversation::transmit(const HostFrame& frame, quint8 sequence) {
  if (!port_.mayDrive()) return;  // the program may have stood still since it chose this frame
  const QByteArray wire = frame.toWire(port_.format_, sequence);
  port_.transport_->write(wire);
  gap_.setRemainingTime(engine_.options.timings.v8Gap);
  port_.log.sent(frame, wire);
}

// All others on the port wait as well. So only a panel that is known to be slow has its whole time, and a command at
// its last send. On the network nobody waits for a panel that has its port to itself.
Conversation::Wait Conversation::answerTime() const {
  const Timings& timings = engine_.options.timings;
  const bool isLogin = exchange_->kind == Exchange::Kind::Login;
  const Wait whole = port_.isUdp() || isLogin ? engine_.settings.commandTimeOut : engine_.settings.panelTimeOut;
  if (exchange_->isHurried) return std::min(whole, timings.lineAnswer / 2);
  // The panel that gets firmware may start anew with it, or have lost its power. Should it only be slow, the transfer
  // takes a later answer, too.
  const bool mayBeSilent = exchange_->isRepetition || isLogin;
  if (port_.loan_.covers(*exchange_))
    return port_.mode == CommsMode::Direct && mayBeSilent ? std::min(whole, timings.lineCommand) : whole;
  if (exchange_->panel->isSlow()) return whole;
  if (exchange_->kind == Exchange::Kind::Command)
    return port_.isSteady() && !TDrovaCmd::isLastSend(*exchange_->command) ? std::min(whole, timings.lineCommand)
                                                                           : whole;
  return port_.isUdp() && isAlone() ? whole : std::min(whole, timings.lineAnswer);
}

// Nobody on the line is polled meanwhile. So it lasts no longer than an answer may take.
void Conversation::StartReSyncPause(const TDrova& panel) {
  port_.log("DrovaNo %1 - PausingForReSync = true", panel.number);
  engine_.site.shell.SetStatusText("Starting Pause For Re-Sync");
  const Wait longest = port_.isUdp() ? engine_.settings.networkPause : engine_.settings.panelTimeOut;
  enter(State::ReSync, panel.isSlow() ? longest : std::min(longest, engine_.options.timings.lineCommand));
}

// Receiving.

TDrova* Conversation::panelAt(int address) const {
  if (awaited() && exchange_->panel->address == address) return exchange_->panel;
  const auto found = std::ranges::find(port_.panels(), address, [](const auto& panel) { return panel->address; });
  return found == port_.panels().end() ? port_.strangerAt(address) : found->get();
}

void Conversation::received(const PanelFrame& frame) {
  port_.log.received(frame);
  if (port_.isLent()) engine_.commits.endTurn();  // the transfer has a window, which may ask a question
  if (frame.fromComputer) return port_.echoCame(frame);
  TDrova* panel = panelAt(frame.panel);
  if (!frame.intact) return cameDamaged(panel);
  if (frame.isRouted() && frame.panel < 0) tellUnknownRoute(frame);
  if (!port_.isUdp()) return heardOnLine(panel, frame);
  if (panel) heardOnNetwork(*panel, frame);
}

// There an event is an answer like any other.
void Conversation::heardOnLine(TDrova* panel, const PanelFrame& frame) {
  const bool isAwaited = awaited() && panel == exchange_->panel;
  if (!isAwaited && panel && port_.loan_.isFor(*panel) && !isEvent(frame)) return takeUnawaited(*panel, frame);
  if (!isAwaited) return surprised(panel, frame);
  const bool bringsRecords = frame.code == RC_Data && !isEvent(frame);
  if (bringsRecords && exchange_->kind == Exchange::Kind::Poll) return;  // late ones; its answer follows
  if (isCopyOfConfirmed(*panel, frame))
    panel->mayHoldEvent = true;
  else if (isEvent(frame))
    takeEvent(*panel, frame);
  answered(frame);
}

// There events come by themselves, and whatever was asked still waits for its answer.
void Conversation::heardOnNetwork(TDrova& panel, const PanelFrame& frame) {
  if (isEvent(frame)) return takeEvent(panel, frame);
  if (awaited() && exchange_->panel == &panel && !isLate(frame, exchange_->sequence)) return answered(frame);
  if (port_.loan_.isFor(panel)) return takeUnawaited(panel, frame);
  if (panel.unanswered > 0) answeredLate(panel);  // its next answer is waited for
}

void Conversation::answered(const PanelFrame& frame) {
  TDrova& panel = *exchange_->panel;
  if (soon_.hasExpired()) answeredLate(panel);
  if (panel.unanswered == 0) panel.mayAnswerLate = false;
  const Exchange exchange = end();
  panel.unanswered = 0;
  port_.log.answered(exchange, frame);
  port_.answerCame(exchange, frame);
  engine_.attempt([&] { takeAnswer(exchange, frame); });
  if (port_.transport_->isOpen()) port_.setLamp(PortLamp::Receiving);
  port_.hasEnded(exchange);
}

// The panel won't send it again by itself.
void Conversation::cameDamaged(TDrova* panel) {
  if (panel) ++panel->errors;
  if (!awaited() || port_.isUdp()) return;
  exchange_->isGarbled = true;
  if (!deadline_.isActive()) return;  // its time is up, and it is given up at once
  deadline_.start(std::min(Wait(deadline_.remainingTime()), engine_.options.timings.brokenFrame));
}

void Conversation::tellUnknownRoute(const PanelFrame& frame) {
  const auto hex = [&](int from, int count) { return QString::fromLatin1(frame.bytes.mid(from, count).toHex(' ')); };
  const QString head = "Recv 5e " + hex(0, 4);
  if (frame.route.isEmpty()) {
    const QString text = head + " Invalid Route Address: " + hex(1, 3);
    port_.log("%1", text);
    engine_.tellOnce(text);
  }
  port_.log("Invalid computer address - %1", head);
  engine_.tellOnce(QString("Invalid computer address for route address %1, ").arg(frame.route) + head);
}

void Conversation::answeredLate(TDrova& panel) const {
  panel.slowUntil.setRemainingTime(engine_.options.timings.slowPanel);
}

// On a line nobody speaks unasked. What wasn't asked for any more comes again, if it is an event.
void Conversation::surprised(TDrova* panel, const PanelFrame& frame) {
  if (panel) panel->due = QDeadlineTimer(0);  // it needs no more time to answer
  if (panel && !panel->isLoggedIn && frame.code == RC_Ack) {
    answeredLate(*panel);
    port_.answerCame({.kind = Exchange::Kind::Login, .panel = panel}, frame);
    return takeLoginAnswer(*panel, frame);
  }
  const bool isCopy = panel && panel->AckFlag && panel->eventRecord == frame.data;
  if (panel && isEvent(frame) && !isCopy) {
    panel->mayHoldEvent = true;
    panel->AckFlag = false;  // it would confirm this one
  }
  if (panel && (panel->unanswered > 0 || panel->mayAnswerLate))
    return answeredLate(*panel);  // the others were too soon
  if (!awaited()) return;
  port_.log("ERROR IN SYNC");
  const TDrova& asked = *exchange_->panel;
  abandon();
  StartReSyncPause(asked);
  emit port_.answered();
}

// An acknowledgement bears the sequence byte of its request. Of other answers that isn't sure, but one with the byte of
// an earlier request is late.
bool Conversation::isLate(const PanelFrame& frame, quint8 sequence) const {
  if (!port_.isUdp()) return false;
  const quint8 age = quint8(sequence - frame.sequence.value_or(0));
  return frame.code == RC_Ack ? age != 0 : age >= 1 && age <= kLateAnswers;
}

// Events.

// Only what is on disk is confirmed. The panel keeps the event until then and sends it again.
void Conversation::takeEvent(TDrova& panel, const PanelFrame& frame) {
  const bool isUdp = port_.isUdp();
  if (isUdp && !panel.isLoggedIn && panel.refusedLogins == 0) panel.due = QDeadlineTimer(0);  // it is back
  if (isUdp && engine_.settings.ignoreEvents) {
    port_.log("Send NACK ");  // the panel hears nothing and keeps the event
    return port_.setLamp(PortLamp::Receiving);
  }
  panel.hasToldAll = false;
  if (panel.isSilent) engine_.events.panelReturned(panel.number);  // on the network it speaks before any login
  const bool isRepeated = isRepetition(panel, frame);
  if (!isRepeated && !engine_.events.StoreEvent(panel.number, frame.data)) {
    panel.mayHoldEvent = true;
    return port_.setLamp(PortLamp::Fault);
  }
  panel.mayHoldEvent = false;
  panel.eventRecord = frame.data;
  panel.nextRepetition.setRemainingTime(engine_.settings.panelTimeOut);
  if (!isUdp) {
    panel.AckFlag = true;
    panel.due = QDeadlineTimer(0);  // more may follow, and the last may be the alarm
    return;
  }
  panel.eventSequence = frame.sequence;
  const auto confirm = [this, &panel, sequence = *frame.sequence] {
    port_.log("Send ACK ");
    transmit({.type = MessageType::Poll, .panel = panel.address, .acknowledge = true}, sequence);
    port_.setLamp(PortLamp::Receiving);
  };
  engine_.commits.afterwards(confirm, [this, &panel, isRepeated](const DatabaseError&) {
    if (isRepeated) return;
    panel.eventSequence.reset();
    panel.mayHoldEvent = true;
    port_.setLamp(PortLamp::Fault);
  });
}

// The answer to the frame that confirmed an event shows that this won't come again. What still looks like it is a late
// copy, or another one, which does.
bool Conversation::isCopyOfConfirmed(TDrova& panel, const PanelFrame& frame) const {
  if (!exchange_->frame.acknowledge) return false;
  return std::exchange(panel.eventRecord, {}) == frame.data && isEvent(frame);
}

// After a loss of power the clock and the sequence byte may begin anew: what looks the same later is another event.
bool Conversation::isRepetition(const TDrova& panel, const PanelFrame& frame) const {
  if (panel.eventRecord != frame.data || (port_.isUdp() && panel.eventSequence != frame.sequence)) return false;
  return !panel.nextRepetition.hasExpired() || isOfLastDays(frame.data);
}

// Answers.

void Conversation::takeAnswer(const Exchange& exchange, const PanelFrame& frame) {
  TDrova& panel = *exchange.panel;
  if (port_.loan_.covers(exchange)) return takeLentAnswer(exchange, frame);
  if (exchange.kind == Exchange::Kind::Login) return takeLoginAnswer(panel, frame);
  if (frame.code == RC_Reconnect) {
    panel.isLoggedIn = false;
    panel.due = QDeadlineTimer(0);
  }
  if (exchange.kind == Exchange::Kind::Command) return takeCommandAnswer(exchange, frame);
  takePollAnswer(exchange, frame);
}

void Conversation::takeLoginAnswer(TDrova& panel, const PanelFrame& frame) {
  if (frame.code == RC_ImmediateRetry || frame.code == RC_Reconnect) {
    if (++panel.refusedLogins == kLoginsAtOnce) engine_.contact.refusesLogin(panel);
    if (panel.refusedLogins % kLoginsAtOnce == 0) panel.due.setRemainingTime(engine_.settings.panelTimeOut);
    if (panel.refusedLogins >= kLoginsAtOnce && !port_.isLent()) loginFailed(panel);
    return;
  }
  panel.due = QDeadlineTimer(0);
  engine_.contact.loggedIn(panel);
  panel.refusedLogins = 0;
}

void Conversation::takePollAnswer(const Exchange& exchange, const PanelFrame& frame) {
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

void Conversation::takeCommandAnswer(const Exchange& exchange, const PanelFrame& frame) {
  TDrova& panel = *exchange.panel;
  if (isEvent(frame)) return engine_.commands.sendAgainUncounted(exchange);
  if (frame.code == RC_Ack) return engine_.commands.acknowledged(exchange);
  if (frame.code == RC_Data) {
    engine_.commands.replied(exchange, frame);
    panel.AckFlag = !port_.isUdp() && !panel.mayHoldEvent;
    if (exchange.command->record != RecordType::Node) return;
    engine_.contact.storeType(panel);
    return engine_.commits.afterwards([this, &panel] { engine_.contact.check(panel); });
  }
  if (frame.code == RC_BufferFull) enter(State::Hold, engine_.options.timings.bufferFull);
  if (frame.code == RC_NoData && !port_.isUdp() && !TDrovaCmd::mayFindNothing(*exchange.command))
    StartReSyncPause(panel);
  engine_.commands.refused(exchange, frame.code);
}

void Conversation::takeLentAnswer(const Exchange& exchange, const PanelFrame& frame) {
  if (isEvent(frame)) return port_.sendLent({.kind = exchange.kind, .panel = exchange.panel, .frame = exchange.frame});
  if (exchange.kind == Exchange::Kind::Login) takeLoginAnswer(*exchange.panel, frame);
  port_.loan_.answered(frame, false);
}

// The transfer waits longer than the port, and what it asked for may follow the acknowledgement in a frame of its own.
void Conversation::takeUnawaited(TDrova& panel, const PanelFrame& frame) {
  const auto& last = port_.loan_.sent();
  const bool isOfLast = last && !isLate(frame, last->sequence);
  if (frame.code == RC_Data) return port_.loan_.answered(frame, !isOfLast);
  if (isOfLast) takeLentAnswer({.kind = last->kind, .panel = &panel}, frame);
}

// Silence.

void Conversation::timeIsUp() {
  port_.transport_->afterReceiving([this, sequence = sequence_] {
    const bool stillWaits = awaited() && sequence == sequence_ && !deadline_.isActive();
    if (stillWaits && port_.mayDrive()) engine_.attempt([this] { unanswered(); });
  });
}

void Conversation::unanswered() {
  const Exchange exchange = end();
  TDrova& panel = *exchange.panel;
  port_.log.timedOut(exchange);
  if (port_.isStranger(panel)) return port_.hasEnded(exchange);  // it has its turns at its own modem
  ++panel.timeOuts;
  panel.mayHoldEvent = true;
  if (port_.loan_.covers(exchange)) return port_.hasEnded(exchange);  // it sends again when it wants to
  panel.slowUntil = QDeadlineTimer(0);
  panel.mayAnswerLate = !port_.isUdp();
  if (++panel.unanswered >= kSilentAfter) engine_.contact.lost(panel);
  if (!exchange.isGarbled || !panel.isLoggedIn)
    port_.turns_.wasSilent(std::min(deadline_.intervalAsDuration(), engine_.options.timings.lineAnswer));
  panel.due.setRemainingTime(exchange.kind == Exchange::Kind::Login ? pauseAfterLogin(panel) : pauseAfter(exchange));
  port_.hasEnded(exchange);
}

// Until a silent panel is tried again. One that is alone on its line is tried at once, one on the network while the
// operator wants something of it.
Conversation::Wait Conversation::pauseAfterLogin(TDrova& panel) {
  const bool isWanted = loginFailed(panel);
  if (port_.isUdp() ? isWanted : isAlone()) return Wait(0);
  const bool isGone = port_.isSteady() ? panel.isMissed : panel.isSilent;
  return isGone ? engine_.settings.panelTimeOut : whileExpected();
}

// Until a panel in contact is asked again. A single frame may have got lost. Should the panel only be slow, its answer
// comes before the next poll on a line.
Conversation::Wait Conversation::pauseAfter(const Exchange& unanswered) const {
  const TDrova& panel = *unanswered.panel;
  const bool isFirst = panel.unanswered == 1;
  if (unanswered.isGarbled || !panel.isLoggedIn) return Wait(0);
  if (port_.isUdp()) return isFirst ? Wait(0) : whileExpected();
  return isFirst ? 2 * engine_.options.timings.lineAnswer : engine_.settings.panelTimeOut;
}

bool Conversation::isAlone() const {
  return port_.panels().size() == 1;
}

Conversation::Wait Conversation::whileExpected() const {
  return isAlone() ? Wait(0) : engine_.settings.commandTimeOut;
}

// Whether a command waits for the panel. Those for a panel behind a modem wait until a call reaches it.
bool Conversation::loginFailed(TDrova& panel) {
  bool isWanted = false;
  if (port_.mode != CommsMode::Modem) engine_.attempt([&] { isWanted = engine_.commands.loginUnanswered(panel); });
  return isWanted;
}
