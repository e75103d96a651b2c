#include "panel/engine/links/ModemPort.h"

#include "panel/engine/Engine.h"

namespace {

constexpr int kInitialisations = 3;  // unanswered ones; then the modem has a rest
constexpr int kEchoes = 2;
const QByteArray kReset = "ATZ";
const QByteArray kAnswersInWords = "ATE1Q0X1V1\r";
const QByteArray kHangUpRequest = QByteArray::fromHex("0104");

enum class Event { Ok, Connect, Busy, Voice, NoCarrier, NoDialTone, Error, Ring };

// What modems say, and what the operator reads.
const struct ModemEvent {
  Event event;
  const char* line;  // how it begins
  const char* text;
} kModemEvents[] = {
    {Event::Ok, "OK", "MODEM OK"},
    {Event::Connect, "CONNECT", "MODEM Connect"},
    {Event::Busy, "BUSY", "Dialled number is busy"},
    {Event::Voice, "VOICE", "Got voice line"},
    {Event::NoCarrier, "NO CARRIER", "No Carrier"},
    {Event::NoDialTone, "NO DIAL", "No dialtone"},
    {Event::Error, "ERROR", "MODEM Error"},
    {Event::Ring, "RING", "Incomming Ring... "},
};

}  // namespace

ModemPort::ModemPort(Engine& engine, const Row& row, std::optional<int> zeroPanel)
    : Port(engine, row, zeroPanel),
      modem_(static_cast<ModemTransport&>(*transport_)),
      initialisation_(row.text("MODEMINIT").toLatin1()) {
  connect(&modem_, &ModemTransport::said, this, [this](const QString& line) { engine_.attempt([&] { said(line); }); });
  connect(this, &Port::answered, this, [this] {
    if (isHangUpWanted_ && !isWaiting()) beginHangUp();
  });
  connect(&modem_, &Transport::broken, this, [this] {
    if (std::exchange(isStopWanted_, false)) Port::stop();
  });
}

void ModemPort::tell(const QString& text) {
  engine_.site.shell.SetStatusText(text);
  engine_.site.shell.SetModemStatus(text);
}

void ModemPort::tell(const QString& text, bool canDial) {
  engine_.site.shell.SetStatusText(text);
  engine_.site.shell.SetModemStatusDial(canDial, text);
}

// Whoever has the port, the modem wants its settings first.
void ModemPort::opened() {
  modem_.setInCall(false);
  isInCall_ = false;
  unanswered_ = 0;
  tell("Initialising MODEM ...");
  initialise(engine_.options.timings.beforeModem);
}

void ModemPort::initialise(Wait pause) {
  const Wait answer = engine_.options.timings.modemAnswer;
  script_ = {{(initialisation_.isEmpty() ? kReset : initialisation_) + '\r', answer}, {kAnswersInWords, answer}};
  isAsked_ = false;
  enter(State::Initialising, pause);
}

void ModemPort::stop() {
  if (!isInCall_ && state() != State::Dialling && state() != State::HangingUp) return Port::stop();
  isStopWanted_ = true;
  hangUp();
}

void ModemPort::deadlinePassed() {
  switch (state()) {
    case State::Initialising:
      if (!std::exchange(isAsked_, true)) return nextLine();
      tell("MODEM ERROR - Command Timeout");
      return initialise(++unanswered_ % kInitialisations == 0 ? engine_.options.timings.modemRest : Wait(0));
    case State::Listening:  // it has rung often enough
      modem_.write("ATA\r");
      return enter(State::Dialling, engine_.options.timings.modemConnect);
    case State::Dialling:
      tell(dialledPanel_ != 0 ? "Connection attempt timed out" : "MODEM Answer Timeout");
      return callFailed(Failure::TimedOut);
    case State::Settling:
      setLamp(PortLamp::Open);
      for (const auto& panel : panels()) panel->nextLogin = QDeadlineTimer(0);
      enter(State::Ready);
      return emit connected();
    case State::HangingUp:
      return nextLine();
    default:
      return Port::deadlinePassed();
  }
}

void ModemPort::nextLine() {
  if (script_.empty()) return endCall();
  const Line line = script_.front();
  script_.pop_front();
  modem_.write(line.bytes);
  enter(state(), line.pause);
}

void ModemPort::said(const QString& line) {
  const auto found =
      std::ranges::find_if(kModemEvents, [&](const ModemEvent& event) { return line.startsWith(event.line); });
  if (found == std::end(kModemEvents)) return;
  log(line);
  if (isInCall_ && found->event == Event::NoCarrier) {
    tell("No Carrier");
    modem_.setInCall(false);
    if (state() != State::HangingUp) return endCall();
    return script_.clear();  // the panel was quicker
  }
  switch (state()) {
    case State::Initialising:
      if (found->event != Event::Ok || !isAsked_) return;
      if (!script_.empty()) return nextLine();
      tell(found->text, true);
      return enter(State::Listening);
    case State::Listening:
      if (found->event == Event::Ring) rang();
      return;
    case State::Dialling:
      break;
    default:
      return;
  }
  if (found->event == Event::Ok || found->event == Event::Ring) return;
  tell(found->text);
  switch (found->event) {
    case Event::Connect:
      isInCall_ = true;
      modem_.setInCall(true);
      return enter(State::Settling, engine_.options.timings.settling);
    case Event::Busy:
      return callFailed(Failure::Busy);
    case Event::Voice:
      return callFailed(Failure::Voice);
    case Event::NoDialTone:
      return callFailed(Failure::NoDialTone);
    case Event::NoCarrier:
      return callFailed(Failure::NoCarrier);
    default:
      return callFailed(Failure::Error);
  }
}

void ModemPort::rang() {
  if (answerAfter_ == 0) return;
  const bool answers = ++rings_ >= answerAfter_;
  tell(QString("Rings = %1").arg(rings_) + (answers ? " >>>> Answering..." : ""));
  if (!answers) return;
  rings_ = 0;
  dialledPanel_ = 0;
  phone_.clear();
  enter(State::Listening, engine_.options.timings.modemPause);
}

void ModemPort::dial(int panel) {
  if (!canDial()) return engine_.site.shell.SetModemStatus("MODEM not Initialised !!!");
  Panel& called = *engine_.panel(panel);
  called.dialTime = QDateTime::currentDateTime();
  dialledPanel_ = panel;
  phone_ = called.phone;
  echoes_ = 0;
  tell("Dialling " + phone_);
  modem_.write("ATDT" + phone_.toLatin1() + '\r');
  enter(State::Dialling, engine_.options.timings.modemConnect);
  emit dialled();
  UpdateNextPollTime(called);
}

void ModemPort::UpdateNextPollTime(const Panel& panel) {
  engine_.site.database.update("DROVA", {engine_.system, panel.number}, {{"DIALTIME", panel.dialTime}});
}

void ModemPort::callFailed(Failure failure) {
  log("Fail to Connect");
  if (failure == Failure::TimedOut || failure == Failure::Voice)
    hangUp();
  else
    enter(State::Listening);
  emit failed(failure);
}

// A call reaches the panels of one place. Who calls by himself is found out by asking all.
bool ModemPort::isReachable(const Panel& panel) const {
  return panel.isOnModem() && (phone_.isEmpty() || panel.phone == phone_);
}

void ModemPort::answerCame(const Panel& panel) {
  echoes_ = 0;
  if (phone_.isEmpty()) phone_ = panel.phone;
}

// A modem that has lost the line without a word sends back what it gets.
void ModemPort::echoCame(const PanelFrame& /*frame*/) {
  if (++echoes_ < kEchoes) return;
  log("ERROR: RX = TX ==> HANGUP");
  echoes_ = 0;
  hangUp();
  if (answersCalls())
    engine_.site.events.AddInternalAlarm(QString("Drovanteer %1 Offline").arg(dialledPanel_));
  else
    emit garbled();
}

void ModemPort::hangUp() {
  if (!isInCall_ && state() != State::Dialling) {
    if (state() == State::Listening) emit hungUp();
    return;
  }
  isHangUpWanted_ = true;
  if (!isWaiting()) beginHangUp();
}

void ModemPort::beginHangUp() {
  const Timings& timings = engine_.options.timings;
  isHangUpWanted_ = false;
  engine_.site.shell.SetModemHangingUp(true);
  tell("MODEM Hangup");
  if (isInCall_) {
    const auto inContact = std::ranges::find_if(panels(), [](const auto& panel) { return panel->isLoggedIn; });
    if (inContact != panels().end())
      transmit({.type = MessageType::Data, .panel = (*inContact)->address, .payload = kHangUpRequest});
    script_ = {{"+++", timings.modemSilence}, {"ATH0\r", timings.afterHangUp}};
    enter(State::HangingUp, timings.modemSilence);
  } else {  // any key ends a call that isn't through
    script_ = {{"\r", timings.modemPause}, {"ATH0\r", timings.afterHangUp}};
    enter(State::HangingUp, Wait(0));
  }
}

// Nobody is in contact any more.
void ModemPort::endCall() {
  isInCall_ = false;
  isHangUpWanted_ = false;
  modem_.setInCall(false);
  engine_.site.shell.SetModemHangingUp(false);
  setLamp(PortLamp::Open);
  enter(State::Listening);
  for (const auto& panel : panels())
    if (panel->isLoggedIn) engine_.contact.lost(*panel);
  emit hungUp();
  if (std::exchange(isStopWanted_, false)) Port::stop();
}
