/*
 * Holds at most one engine and passes the calls of the rest of the program on to it. A start while
 * an engine exists first stops that one, and goes on once it has reported that it has stopped.
 * From the request to stop until then the engine still exists but no longer counts as running, so
 * most calls do nothing or return an empty answer. Events can be stored without an engine too,
 * through a store of its own. Marks in the database carry the answering of calls and the half
 * images over to the next start.
 */
#include "panel/engine/TCommunications.h"

#include "core/site/Marks.h"
#include "machine/Settings.h"
#include "panel/engine/firmware/FirmwareLine.h"

namespace {

// What is to be known after a restart, too: systems whose modems answer the calls of panels, and devices whose image is
// not whole, by panel and node.
const QString kAnswering = "answers calls", kHalfAnImage = "half an image";

// System 1, panel 2 and node 5 give "1.2.5"; without a node it is "1.2", the panel itself.
QString subjectOf(int system, int number, std::optional<quint8> node = {}) {
  return QString("%1.%2").arg(system).arg(number) + (node ? QString(".%1").arg(*node) : QString());
}

void note(TMyDatabase& database, const QString& mark, const QString& subject, bool isSo) {
  Marks marks(database);
  isSo ? marks.set(mark, subject) : marks.remove(mark, subject);
}

// Older versions noted each port, as "1.2".
std::vector<Mark> answeringMarks(TMyDatabase& database, int system) {
  // The part before the first point is the system, so both "1" and the older "1.2" belong to
  // system 1.
  std::vector<Mark> marks = Marks(database).all(kAnswering);
  std::erase_if(marks, [&](const Mark& mark) { return mark.subject.section('.', 0, 0).toInt() != system; });
  return marks;
}

}  // namespace

EngineOptions EngineOptions::fromSettings() {
  const QString kGroup = "Communications";
  Settings settings;
  EngineOptions options;
  // A text that isn't an address gives a null one, and then the default of the options stays. The
  // same goes for a limit that is no number, which reads as 0.
  const QHostAddress address(settings.text(kGroup, "OwnAddress"));
  const qint64 limit = settings.text(kGroup, "EventLogLimit").toLongLong();
  if (!address.isNull()) options.ownAddress = address;
  if (limit > 0) options.eventLogLimit = limit;
  return options;
}

std::unique_ptr<PanelCommunications> makePanelCommunications(TDataModule1& site, const EngineOptions& options) {
  return std::make_unique<TCommunications>(site, options);
}

TCommunications::TCommunications(TDataModule1& site, const EngineOptions& options)
    : site_(site), options_(options), withoutEngine_(site, withoutTurns_, options.eventLogLimit) {
  // Runs whether or not there is an engine, since the store without one has no turns that would
  // drive it.
  auto* again = new QTimer(this);
  connect(again, &QTimer::timeout, this, [this] { withoutEngine_.catchUp(); });
  again->start(std::chrono::seconds(1));
}

void TCommunications::start(int system) {
  // The engine is gone by the time this is called back, so the second call gets past this line.
  if (engine_) return stop([this, system] { start(system); });
  engine_ = std::make_unique<Engine>(site_, options_, system, answers_);
  site_.shell.DebugLog(1, PortLog::Steps, QString("Poll Interval = %1").arg(engine_->settings.pollRate.count()));
  connect(engine_.get(), &Engine::panelChanged, this, &TCommunications::panelChanged);
  // The signal comes from the engine itself, so it can't be deleted here, only later from the
  // event loop. engine_ has to be empty and isStopping_ false before the callbacks run, since one
  // of them may start the next system. The list is taken out first, so that callbacks may add to
  // it.
  connect(engine_.get(), &Engine::stopped, this, [this] {
    engine_.release()->deleteLater();
    isStopping_ = false;
    for (const auto& then : std::exchange(whenStopped_, {})) then();
  });
  engine_->attempt([this] {
    for (const Mark& mark : Marks(site_.database).all(kHalfAnImage)) halfImages_ += mark.subject;
  });
  // Takes up the answering again as it was before the restart. With a mark in either form it also
  // writes the one for the whole system.
  engine_->attempt([&] { setAutoAnswer(!answeringMarks(site_.database, system).empty(), engine_->settings.rings); });
  emit started(system);
}

void TCommunications::stop(std::function<void()> then) {
  if (!engine_) return then();
  whenStopped_.push_back(std::move(then));
  // Whoever asks while the engine is already stopping only joins the list; the engine is told
  // once.
  if (!std::exchange(isStopping_, true)) engine_->stop();
}

void TCommunications::whenIdle(std::function<void()> then, int limitMilliseconds) {
  if (!isRunning()) return then();
  if (std::ranges::any_of(engine_->ports(), &TPort::isWaiting))
    site_.shell.AddLine("~~~~~~Communications.WaitingForResponse--------------------");
  engine_->whenIdle(std::move(then), std::chrono::milliseconds(limitMilliseconds));
}

std::optional<RunningPanel> TCommunications::FindDrova(int panel) const {
  const TDrova* found = isRunning() ? engine_->panel(panel) : nullptr;
  if (!found) return std::nullopt;
  // A build that isn't known yet is -1 inside the engine and 0 to the outside.
  return RunningPanel{.onLine = found->isLoggedIn, .version = found->version, .build = std::max(0, found->build)};
}

bool TCommunications::PortExists(int port) const {
  return isRunning() && engine_->FindPort(port);
}

bool TCommunications::PortUsesCom(int port, int com) const {
  const TPort* found = isRunning() ? engine_->FindPort(port) : nullptr;
  return found && !found->isUdp() && found->com() == com;
}

std::vector<PanelState> TCommunications::SaveState() const {
  std::vector<PanelState> states;
  if (!isRunning()) return states;
  for (const auto& port : engine_->ports())
    for (const auto& panel : port->panels()) {
      states.push_back(panel->state(port->number, port->serves(*panel)));
      // The panel doesn't know these two: the one comes from the event store, the other from the
      // port.
      states.back().catchingUp = engine_->events.isCatchingUp(panel->number);
      states.back().portIsLent = port->isLent();
    }
  return states;
}

void TCommunications::StoreEvent(int panel, const QByteArray& record) {
  (isRunning() ? engine_->events : withoutEngine_).storeOwnEvent(panel, record);
}

std::unique_ptr<BorrowedLine> TCommunications::borrowLine(int panel) {
  TDrova* found = isRunning() ? engine_->panel(panel) : nullptr;
  if (!found) return nullptr;
  TPort& port = engine_->portOf(*found);
  // A line is lent to one borrower at a time, and only while its port is open. The caller has to
  // expect nullptr.
  if (port.isLent() || !port.isOpen()) return nullptr;
  return std::make_unique<FirmwareLine>(*engine_, port, *found);
}

bool TCommunications::hasHalfAnImage(int panel, std::optional<quint8> node) const {
  return isRunning() && halfImages_.contains(subjectOf(engine_->system, panel, node));
}

void TCommunications::setHalfAnImage(int panel, std::optional<quint8> node, bool isHalf) {
  if (!isRunning()) return;
  const QString subject = subjectOf(engine_->system, panel, node);
  if (isHalf)
    halfImages_ += subject;
  else
    halfImages_ -= subject;
  // The set has changed already, so this run knows the state even if the mark can't be written.
  engine_->attempt([&] { note(site_.database, kHalfAnImage, subject, isHalf); });
}

// Modems and USB.

void TCommunications::Dial(int panel) {
  if (!isRunning()) return site_.shell.SetModemStatus("MODEM not Initialised !!!");
  const TDrova* called = engine_->panel(panel);
  ModemPort* port = called ? engine_->modem(engine_->portOf(*called).number) : nullptr;
  // The engine knows the panel, but its port has no modem.
  if (called && !port)
    return site_.shell.showError(
        QString("Port %1 not been set up to use a MODEM").arg(engine_->portOf(*called).number));
  // Either the engine doesn't know the panel, or its record doesn't have it dialled. The port in
  // the message is read from the record, and is 0 if there is none.
  if (!port || !called->isOnModem()) {
    const auto record = site_.database.find("DROVA", {site_.system(), panel});
    return site_.shell.showError(QString("Port %1 does not exist\n-- Use Ports form to set up communications settings.")
                                     .arg(record ? record->integer("PORT") : 0));
  }
  // A panel that rings comes first, and a double click would end the redialling of the panel that is called.
  if (port->isRinging() || port->state() == TPort::State::Dialling) return;
  if (!port->CanDial()) return port->DialPanel(panel);  // says why
  const CallStyle& style = called->style == DialStyle::CallBack ? TCallBackConn : TVariableRingConn;
  auto& call = engine_->calls[port->number];
  call = std::make_unique<TModemConnection>(*engine_, *port, panel, style);
  engine_->attempt([&call] { call->Dial(); });
}

void TCommunications::HangupModem() {
  if (!isRunning()) return;
  std::vector<ModemPort*> modems = engine_->modems();
  // Panels that call have alarms to tell. So their calls end only when the operator has none of his own.
  const auto isOwn = [this](const ModemPort* modem) { return engine_->isOperatorsCall(*modem); };
  // With one modem on the operator's call and another on a panel's, only the first is hung up. If
  // no call is the operator's, all modems are.
  if (std::ranges::any_of(modems, isOwn)) std::erase_if(modems, std::not_fn(isOwn));
  for (ModemPort* modem : modems)
    engine_->attempt([&] {
      const auto call = engine_->calls.find(modem->number);
      // A modem without a connection object is hung up directly; otherwise the connection does it,
      // as it may have to end its redialling too.
      call == engine_->calls.end() ? modem->HangupModem() : call->second->Hangup();
    });
}

void TCommunications::setAutoAnswer(bool on, int rings) {
  if (!isRunning()) return;
  for (ModemPort* modem : engine_->modems()) {
    // The old connection goes before its modem is hung up and set anew, and this holds for the
    // operator's calls too.
    engine_->calls.erase(modem->number);
    modem->HangupModem();
    // At least 1 when on, because 0 is what switches the answering off.
    modem->SetAutoAnsRingCount(on ? std::max(1, rings) : 0);
    if (on) engine_->calls[modem->number] = std::make_unique<TModemConnection>(*engine_, *modem, 0, kAutoAnswer);
  }
  // Switching on writes a single mark for the system. Switching off has to remove each mark found,
  // or an older one for a port would bring the answering back at the next start.
  engine_->attempt([&] {
    if (on) return note(site_.database, kAnswering, QString::number(engine_->system), true);
    for (const Mark& mark : answeringMarks(site_.database, engine_->system))
      note(site_.database, kAnswering, mark.subject, false);
  });
  site_.refresh.Send();
}

std::optional<ModemState> TCommunications::modemState(int port) const {
  const ModemPort* modem = isRunning() ? engine_->modem(port) : nullptr;
  return modem ? std::optional(modem->modemState()) : std::nullopt;
}

bool TCommunications::isModemBusy() const {
  // Asks for the engine and not for isRunning(), so that a call still counts while the engine is
  // stopping.
  if (!engine_) return false;
  return std::ranges::any_of(engine_->ports(), [this](const auto& port) {
    const ModemPort* modem = engine_->modem(port->number);
    return modem && modem->isBusy();
  });
}

bool TCommunications::isEngaged() const {
  return isModemBusy() || (engine_ && std::ranges::any_of(engine_->ports(), &TPort::isLent));
}

// The answer is kept in memory and as a mark; both have to go before the question can come up
// again.
void TCommunications::resetMigrationNamesAsked() {
  answers_->MigrationNamesAsked = false;
  Marks(site_.database).remove(kNamesRefused, QString::number(site_.system()));
}

void TCommunications::usbArrived(int com) {
  if (!isRunning()) return;
  for (const auto& port : engine_->ports())
    if (port->mode == CommsMode::Usb) port->plugIn(com);
}

void TCommunications::usbRemoved(int com) {
  if (!isRunning()) return;
  // Unlike an arrival, which each USB port hears of, a removal concerns only a port that uses this
  // com.
  for (const auto& port : engine_->ports())
    if (port->mode == CommsMode::Usb && port->com() == com) port->unplug();
}
