#include "panel/engine/links/ModemPort.h"

#include <QRegularExpression>

#include "panel/engine/Engine.h"

namespace {

constexpr int kInitialisations = 3;  // unanswered ones; then the modem has a rest
constexpr int kEchoes = 2;
constexpr int kShowNumberFor = 5;  // seconds
constexpr int kSlowest = 300;      // bits a second, and what "CONNECT" alone means
const QByteArray kReset = "ATZ";
const QByteArray kAnswersInWords = "ATE1Q0V1\r";
const QByteArray kHangUpRequest = QByteArray::fromHex("0104");

// What modems add to their "CONNECT".
const QRegularExpression kErrorCorrection(R"(ARQ|REL|LAP-?M|MNP|V\.?42)");
const QRegularExpression kCompression(R"(V\.?42B|V\.?44|MNP ?5|CLASS ?5)", QRegularExpression::CaseInsensitiveOption);

using enum ModemPort::Word;

// What modems say, what the operator reads, and what the log does.
const struct {
  ModemPort::Word word;
  const char* line;  // how it begins
  const char* text;
  const char* logged = line;
} kWords[] = {
    {Ok, "OK", "MODEM OK"},
    {Connect, "CONNECT", "MODEM Connect", ">> MODEM is connected <<"},
    {Busy, "BUSY", "Dialled number is busy", "Line Busy"},
    {Voice, "VOICE", "Got voice line", "Voice Answered"},
    {NoCarrier, "NO CARRIER", "No Carrier"},
    {NoDialTone, "NO DIAL", "No dialtone", "No Dial Tone"},
    {Error, "ERROR", "MODEM Error"},
    {Ring, "RING", "Incomming Ring... ", "Ring"},
};

}  // namespace

ModemPort::ModemPort(Engine& engine, const Row& row, std::optional<int> zeroPanel)
    : TPort(engine, row, zeroPanel),
      modem_(static_cast<ModemTransport&>(*transport_)),
      initialisation_(row.text("MODEMINIT").toLatin1()),
      status_("MODEM UNINITIALISED") {
  connect(&modem_, &ModemTransport::said, this, [this](const QString& line) { engine_.attempt([&] { said(line); }); });
  connect(this, &TPort::answered, this, [this] {
    if (hangUp_.isActive() && !isWaiting()) beginHangUp();
  });
  connect(&modem_, &Transport::broken, this, &ModemPort::lineBroke);
  hangUp_.setSingleShot(true);
  connect(&hangUp_, &QTimer::timeout, this, &ModemPort::beginHangUp);
  connect(&seconds_, &QTimer::timeout, this, &ModemPort::countDown);
  connect(&silence_, &QTimer::timeout, this, &ModemPort::askWhetherItHears);
  silence_.start(engine.options.timings.modemSilent);
  for (QTimer* timer : {&idle_, &quiet_}) connect(timer, &QTimer::timeout, this, &ModemPort::endIdleCall);
}

// The modem itself is gone, and with it any call.
void ModemPort::lineBroke() {
  isInCall_ = false;
  sendStrangersHome();
  hangUp_.stop();
  engine_.site.shell.SetModemHangingUp(false);
  tell("Not initialised", false);
  if (std::exchange(isStopWanted_, false)) TPort::stop();
}

ModemState::Readiness ModemPort::readiness() const {
  if (!transport_->isOpen()) return ModemState::NotInitialised;
  if (state() != State::Initialising) return ModemState::Ready;
  return unanswered_ < kInitialisations ? ModemState::Initialising : ModemState::TimedOut;
}

void ModemPort::SetModemStatus(const QString& text) {
  log("%1", text);
  engine_.site.shell.SetModemStatus(status_ = text);
}

void ModemPort::tell(const QString& text) {
  engine_.site.shell.SetStatusText(text);
  SetModemStatus(text);
}

void ModemPort::tell(const QString& text, bool canDial) {
  log("%1", text);
  engine_.site.shell.SetStatusText(text);
  engine_.site.shell.SetModemStatusDial(canDial, status_ = text);
}

// Whoever has the port, the modem wants its settings first.
void ModemPort::opened() {
  modem_.setInCall(false);
  isInCall_ = false;
  unanswered_ = 0;
  InitModem(engine_.options.timings.beforeModem);
  tell("Initialising MODEM ...", false);
}

void ModemPort::InitModem(Wait pause) {
  const Timings& timings = engine_.options.timings;
  script_ = {{(initialisation_.isEmpty() ? kReset : initialisation_) + '\r', timings.modemReset},
             {kAnswersInWords, timings.modemAnswer}};
  isAsked_ = false;
  enter(State::Initialising, pause);
}

// A modem that has lost its power hears no panel that calls, and has forgotten its settings. So one that has long been
// silent is given them anew. In a call it is silent, too, but its panels aren't: if they are, the call ends.
void ModemPort::askWhetherItHears() {
  if (!answersCalls() || !mayDrive()) return;
  if (state() == State::Listening) InitModem(Wait(0));
  if (isInCall_ && isHeard_ && !isLent()) HangupModem();
}

// Nobody keeps the line busy for nothing: panels may want to call, or another computer to have the lines back. What the
// panel at the other end has to tell later it calls for, and is heard if calls are answered here.
void ModemPort::endIdleCall() {
  const bool isTelling = std::ranges::any_of(panels(), [](const auto& panel) { return panel->hasMoreToTell(); });
  if (isInCall_ && !isTelling && mayDrive() && !isLent()) HangupModem();
}

void ModemPort::tellDeaf() {
  if (!answersCalls() || std::exchange(isDeaf_, true)) return;
  setLamp(PortLamp::Fault);
  engine_.site.events.AddInternalAlarm(
      QString("The modem of port %1 doesn't answer. Drovanteers that call are not heard.").arg(number));
}

// It may have had an alarm to tell.
void ModemPort::tellUnknownCaller() {
  engine_.site.events.AddInternalAlarm(
      QString("Somebody called the modem of port %1, and none of its Drovanteers answered.").arg(number));
}

void ModemPort::stop() {
  if (!isInCall_ && state() != State::Dialling && state() != State::HangingUp) return TPort::stop();
  isStopWanted_ = true;
  mayDrive() ? HangupModem() : silenced();
}

// Closing the port ends the call, too.
void ModemPort::silenced() {
  if (isStopWanted_) lineBroke();
}

void ModemPort::deadlinePassed() {
  switch (state()) {
    case State::Closed:
      TPort::deadlinePassed();
      if (state() == State::Closed) tellDeaf();
      return;
    case State::Initialising:
      // Until it is told to answer in words, it may do so in numbers, or not at all.
      if (!std::exchange(isAsked_, true) || !script_.empty()) return nextLine();
      tell("MODEM ERROR - Command Timeout");
      InitModem(++unanswered_ % kInitialisations == 0 ? engine_.options.timings.modemRest : Wait(0));
      if (unanswered_ == kInitialisations) tellDeaf();
      return;
    case State::Listening:  // it has rung often enough
      modem_.write("ATA\r");
      return awaitConnection();
    case State::Dialling:
      tell(dialledPanel_ != 0 ? "Connection attempt timed out" : "MODEM Answer Timeout");
      log(dialledPanel_ != 0 ? "Error -- Dial Timeout" : "Answer Timed Out");
      return callFailed(TimedOut);
    case State::Settling:
      setLamp(PortLamp::Open);
      enter(State::Ready);
      dialledPanel_ != 0 ? log("Connected Drova No %1 ", dialledPanel_) : log("Incoming Call");
      tell("Connection successful");
      return emit connected();
    case State::HangingUp:
      return nextLine();
    default:
      return TPort::deadlinePassed();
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
  const auto found = std::ranges::find_if(kWords, [&](const auto& word) { return line.startsWith(word.line); });
  if (found == std::end(kWords)) return;
  const Word word = found->word;
  log(found->logged);
  silence_.start();
  if (isInCall_ && word == NoCarrier) return carrierLost();
  switch (state()) {
    case State::Initialising:
      if (isAsked_ && (word == Ok || word == Error)) settingsTaken(word);
      return;
    case State::Listening:
      if (word == Ring) return rang();
      if (word != Connect) return;
      expectAnyPanel();  // the modem has answered by itself: its initialisation may say so
      break;
    case State::Dialling:
      if (word == Ok || word == Ring) return;
      break;
    case State::HangingUp:
      if (word != Connect) return;
      isInCall_ = true;  // it came through in the last moment
      modem_.setInCall(true);
      return beginHangUp();
    default:
      return;
  }
  tell(found->text);
  word == Connect ? carrierCame(line) : callFailed(word);
}

// Many modems don't know all settings, and do well without them.
void ModemPort::settingsTaken(Word answer) {
  if (answer == Error)
    engine_.tellOnce(QString("The modem of port %1 refuses \"%2\", and is used without it.")
                         .arg(number)
                         .arg(QString(script_.empty() ? kAnswersInWords : initialisation_).trimmed()));
  if (!script_.empty()) return nextLine();
  unanswered_ = 0;
  isDeaf_ = false;
  setLamp(PortLamp::Open);
  enter(State::Listening);
  tell("MODEM OK", true);
}

void ModemPort::carrierLost() {
  tell("No Carrier");
  modem_.setInCall(false);
  if (state() == State::HangingUp) return script_.clear();  // the panel was quicker
  isOver_ |= dialledPanel_ == 0;
  endCall();
}

void ModemPort::awaitConnection() {
  const Timings& timings = engine_.options.timings;
  enter(State::Dialling, timings.modemConnect);
  connection_.setRemainingTime(timings.modemConnect);
  seconds_.start(timings.second);
}

// The seconds that are left. The number that is dialled stays on show for the first ones.
void ModemPort::countDown() {
  if (state() != State::Dialling) return seconds_.stop();
  const Timings& timings = engine_.options.timings;
  const auto left = Wait(connection_.remainingTime()) / timings.second;
  if (dialledPanel_ == 0)
    tell(QString("Answer Count = %1").arg(left));
  else if (left < timings.modemConnect / timings.second - kShowNumberFor)
    tell(QString("Waiting To Connect: %1").arg(left));
}

// "CONNECT 9600/ARQ"
void ModemPort::carrierCame(const QString& line) {
  const int speed = line.section(' ', 1, 1).section('/', 0, 0).toInt();
  isSlow_ = speed <= kSlowest;
  if (speed != 0) {
    log("Connect Speed : %1 ", speed);
    tell(QString("Got Line Speed: %1").arg(speed));
  }
  if (line.contains(kErrorCorrection)) tell("Got error correction");
  if (line.contains(kCompression)) tell("Got data compression");
  isInCall_ = true;
  isHeard_ = isOver_ = false;
  lookForCaller();
  for (QTimer* timer : {&idle_, &quiet_}) timer->start(engine_.options.timings.modemIdle);
  modem_.setInCall(true);
  enter(State::Settling, engine_.options.timings.settling);
}

void ModemPort::SetAutoAnsRingCount(int rings) {
  answerAfter_ = rings;
  callBackAfter_ = 0;
}

void ModemPort::rang() {
  if (!answersCalls() && callBackAfter_ == 0) return tell("Incomming Ring... ");
  ringing_.setRemainingTime(engine_.options.timings.ringStopped);
  const bool answers = ++rings_ >= (callBackAfter_ > 0 ? callBackAfter_ : answerAfter_);
  tell(QString("Rings = %1").arg(rings_) + (answers ? " >>>> Answering..." : ""));
  if (!answers) return;
  expectAnyPanel();
  enter(State::Listening, engine_.options.timings.modemPause);
}

void ModemPort::expectAnyPanel() {
  rings_ = 0;
  dialledPanel_ = 0;
  place_.clear();
  emit answering();
}

void ModemPort::DialPanel(int panel) {
  if (!CanDial()) return SetModemStatus(isInCall_ ? "Please hang up the modem first" : "MODEM not Initialised !!!");
  TDrova& called = *engine_.panel(panel);
  called.dialTime = QDateTime::currentDateTime();
  dialledPanel_ = panel;
  place_ = called.place;
  echoes_ = 0;
  tell("Dialling " + called.phone);
  modem_.write("ATDT" + called.phone.toLatin1() + '\r');
  awaitConnection();
  log("PortNo %1 - Waiting for modem to connect", number);
  emit dialled();
  UpdateNextPollTime(called);
}

void ModemPort::UpdateNextPollTime(const TDrova& panel) {
  engine_.site.database.update("DROVA", {engine_.system, panel.number}, {{"DIALTIME", panel.dialTime}});
}

void ModemPort::callFailed(Word why) {
  log("DrovaNo %1 Fail to Connect", dialledPanel_);
  // The status bar keeps the modem's own word for it.
  if (why == NoCarrier || why == Error) SetModemStatus("Connection Failed");
  if (why == TimedOut || why == Voice) {
    const QString text = status_;
    HangupModem();
    tell(text);
  } else {
    enter(State::Listening);
  }
  if (dialledPanel_ != 0) emit failed(why);  // who has called may call again
}

// A call reaches the panels of one place. Who calls by himself is found out by asking all. One without a number may be
// at any place: it is the second at another's.
bool ModemPort::isReachable(const TDrova& panel) const {
  return panel.isOnModem() && (place_.isEmpty() || panel.place.isEmpty() || panel.place == place_);
}

// Nobody says who calls, so all are asked in turn: first who was in a call last, for one that was cut off calls again.
// But a caller hangs up before many have been asked. So whoever was asked in vain comes last when he calls again.
// The panels of other modems are asked, too, for a busy line may hand on their calls.
void ModemPort::lookForCaller() {
  asked_ = 0;
  callers_.clear();
  for (const auto& panel : panels())
    if (panel->fitsRecord && isReachable(*panel)) callers_.push_back(panel.get());
  if (dialledPanel_ == 0) std::ranges::copy(engine_.strangers(*this), std::back_inserter(callers_));
  std::ranges::stable_sort(callers_, std::greater(), [this](const TDrova* panel) {
    return std::tuple(panel->number == dialledPanel_, -panel->askedInVain.time_since_epoch(), panel->served);
  });
}

// Until somebody has answered. One that is in contact is in a call to its own modem.
TDrova* ModemPort::nextPanel() {
  if (isHeard_) return TPort::nextPanel();
  const auto next = std::ranges::find(callers_, false, &TDrova::isLoggedIn);
  if (next == callers_.end()) return nullptr;
  (*next)->askedInVain = std::chrono::steady_clock::now();
  std::rotate(next, next + 1, callers_.end());
  return callers_.back();
}

// Its answer may come when the next one has been asked.
TDrova* ModemPort::strangerAt(int address) const {
  const auto isThere = [&](const TDrova* panel) { return panel->address == address; };
  const auto found = std::find_if(callers_.rbegin(), callers_.rend(), isThere);
  return isHeard_ || found == callers_.rend() ? nullptr : *found;
}

// The first round is as quick as the line allows: the caller hangs up when nobody talks to it.
Exchange ModemPort::loginOf(TDrova& panel) {
  Exchange login = TPort::loginOf(panel);
  const bool isSearch = !isHeard_ && dialledPanel_ == 0 && callers_.size() > 1;
  login.isHurried = isSearch && !isSlow_ && ++asked_ <= callers_.size();
  return login;
}

// With all that are at its place.
void ModemPort::welcome(const TDrova& caller) {
  for (const TDrova* panel : engine_.strangers(*this))
    if (panel == &caller || (!panel->place.isEmpty() && panel->place == caller.place)) engine_.move(*panel, *this);
}

void ModemPort::sendStrangersHome() {
  std::vector<const TDrova*> strangers;
  for (const auto& panel : panels())
    if (panel->port != number) strangers.push_back(panel.get());
  for (const TDrova* panel : strangers) engine_.move(*panel, *engine_.FindPort(panel->port));
}

void ModemPort::answerCame(const Exchange& exchange, const PanelFrame& frame) {
  TDrova& panel = *exchange.panel;
  const bool isUsed = exchange.kind != Exchange::Kind::Poll;
  if (!std::exchange(isHeard_, true)) {
    for (TDrova* asked : callers_) asked->askedInVain = {};
    if (!engine_.isOperatorsCall(*this)) quiet_.setInterval(engine_.options.timings.modemTold);
    for (const auto& other : panels()) other->due = QDeadlineTimer(0);  // a bad line may have lost their answers
  }
  if (isUsed) idle_.start();
  if (isUsed || isEvent(frame)) quiet_.start();
  echoes_ = 0;
  silence_.start();
  if (!place_.isEmpty()) return;
  welcome(panel);
  place_ = panel.place;
}

// A modem that has lost the line without a word sends back what it gets.
void ModemPort::echoCame(const PanelFrame& /*frame*/) {
  if (++echoes_ < kEchoes) return;
  log("ERROR: RX = TX ==> HANGUP");
  echoes_ = 0;
  cutOffPanels();
  HangupModem();
  if (answersCalls())
    engine_.site.events.AddInternalAlarm(QString("Drovanteer %1 Offline").arg(dialledPanel_));
  else
    emit garbled();
}

// The exchange under way may end first, but a silent panel would hold it up for long.
void ModemPort::HangupModem() {
  if (hangUp_.isActive() || state() == State::HangingUp || !(isInCall_ || state() == State::Dialling)) return;
  isOver_ = true;
  engine_.site.shell.SetModemHangingUp(true);
  tell("MODEM Hangup");
  isWaiting() ? hangUp_.start(engine_.options.timings.lineAnswer) : beginHangUp();
}

void ModemPort::beginHangUp() {
  const Timings& timings = engine_.options.timings;
  hangUp_.stop();
  log("Start Hangup");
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
  const bool wasInCall = std::exchange(isInCall_, false);
  if (state() == State::HangingUp) log("End Hangup");
  hangUp_.stop();
  modem_.setInCall(false);
  engine_.site.shell.SetModemHangingUp(false);
  setLamp(PortLamp::Open);
  enter(State::Listening);
  if (isOver_)
    for (const auto& panel : panels()) engine_.contact.hungUp(*panel);
  if (wasInCall) cutOffPanels();
  engine_.site.queue.showProgress();  // what is left waits for the next call
  sendStrangersHome();
  if (wasInCall && !isHeard_ && dialledPanel_ == 0) tellUnknownCaller();
  if (std::exchange(isStopWanted_, false)) TPort::stop();
}
