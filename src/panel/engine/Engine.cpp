#include "panel/engine/Engine.h"

#include "core/records/Panels.h"
#include "core/work/transfers/LostTimedCommands.h"

namespace {

constexpr int kSentAtOnce = 100;  // frames
constexpr std::chrono::milliseconds kPause{5};
constexpr std::chrono::milliseconds kTurn{10};  // then alarms and the rest of the program have theirs
constexpr std::chrono::seconds kTellAgain{30};
constexpr int kLongQueue = 500;  // commands
constexpr std::chrono::milliseconds kRefreshInLongQueue{1000};

// On a server every transaction prepares its statements anew: a short turn would be spent on that alone.
std::chrono::milliseconds turnOn(const TMyDatabase& database) {
  return database.alias().isEmbedded() ? kTurn : 6 * kTurn;
}

}  // namespace

Engine::Engine(TDataModule1& site, const EngineOptions& options, int system, std::shared_ptr<OperatorAnswers> answers)
    : site(site),
      options(options),
      system(system),
      settings(loadSystemSettings(site.database, system, options.timings)),
      commits(site.database, [this](const auto& work) { attempt(work); }),
      sockets(options.ownAddress, turnOn(site.database)),
      events(site, commits, options.eventLogLimit),
      commands(*this),
      contact(*this, std::move(answers)),
      timedUsers(site, system) {
  attempt([this] { events.RepairEventTables(); });
  attempt([this] { events.expectRepetitions(); });
  addPorts();
  addPanels();
  connect(&site.database, &TMyDatabase::written, this, [this](const QString& table) {
    if (table == "ALRMSYS") areSettingsOld_ = true;
  });
  connect(&site.database, &TMyDatabase::changedElsewhere, this, [this] { areSettingsOld_ = true; });
  connect(&site.queue, &CommandQueue::clearingBegins, this, [this](CommandQueue::Which which) {
    if (which != CommandQueue::Which::Timed) contact.queueIsCleared();
  });
  connect(&sockets, &UdpSockets::turnBegins, this, [this] { commits.beginTurn(); });
  connect(&sockets, &UdpSockets::turnEnds, this, [this] { commits.endTurn(); });
  connect(&clock_, &QTimer::timeout, this, &Engine::tick);
  for (const auto& port : ports_) port->open();
  clock_.start(std::min(kPause, settings.pollRate));  // the first tick comes as soon as the network is open
}

void Engine::addPorts() {
  const Rows panels = ::panels(site.database, system);
  const bool isZero = panels.size() < 2 && settings.zeroAddress;
  const Row only = panels.empty() ? Row() : panels.front();
  for (const Row& row : site.database.rows("PORTS", {system})) {
    const auto mode = CommsMode(row.integer("COMMSMODE"));
    if (mode == CommsMode::None || mode == CommsMode::CardProgrammer) continue;
    const auto zeroPanel = isZero ? std::optional(only.integer("ADDRESS", only.integer("DROVANTEERNO"))) : std::nullopt;
    if (mode == CommsMode::Modem)
      ports_.push_back(std::make_unique<ModemPort>(*this, row, zeroPanel));
    else
      ports_.push_back(std::make_unique<TPort>(*this, row, zeroPanel));
    (ports_.back()->isUdp() ? network_ : lines_).push_back(ports_.back().get());
    connect(ports_.back().get(), &TPort::answered, this, [this] {
      // Not from here: who waits may open a modal window, or stop the engine, while the turn has more to do.
      if (!waiting_.empty()) QTimer::singleShot(0, this, &Engine::lookForIdle);
    });
    connect(ports_.back().get(), &TPort::stopped, this, [this] {
      const auto isStopped = [](const auto& port) { return port->state() == TPort::State::Stopped; };
      if (std::ranges::all_of(ports_, isStopped)) emit stopped();
    });
  }
}

void Engine::addPanels() {
  for (const Row& row : ::panels(site.database, system, 0, PanelUse::InUse)) {
    TPort* port = FindPort(row.integer("PORT"));
    if (!port) {
      tellOnce(QString("Port %1 is not set up: its Drovanteers are not watched.").arg(row.integer("PORT")));
      continue;
    }
    auto panel = std::make_unique<TDrova>(row, options.defaultSecurityPassword);
    if (panel->address < 0 || panel->address > kHighestPanelAddress) {
      site.shell.LogToMessageWindow(QString("Drovanteer %1 can't be reached: the highest address is %2")
                                        .arg(panel->number)
                                        .arg(kHighestPanelAddress));
      continue;
    }
    if (port->mode == CommsMode::Modem && !panel->isOnModem())  // the port was changed, and the panel's record wasn't
      tellOnce(QString("Drovanteer %1 is not watched: its port has a modem now, so its Mode must be Multi-Ring or Call "
                       "Back (Admin, Drovanteer).")
                   .arg(panel->number));
    panels_.insert(panel->number, {port, panel.get()});
    port->log.added(*panel);
    port->add(std::move(panel));
  }
}

TPort* Engine::FindPort(int number) const {
  const auto found = std::ranges::find(ports_, number, [](const auto& port) { return port->number; });
  return found == ports_.end() ? nullptr : found->get();
}

ModemPort* Engine::modem(int port) const {
  return qobject_cast<ModemPort*>(FindPort(port));
}

std::vector<ModemPort*> Engine::modems() const {
  std::vector<ModemPort*> modems;
  for (const auto& port : ports_)
    if (ModemPort* found = modem(port->number)) modems.push_back(found);
  return modems;
}

bool Engine::isOperatorsCall(const ModemPort& modem) const {
  const auto call = calls.find(modem.number);
  return call != calls.end() && call->second->isOperators();
}

std::vector<TDrova*> Engine::strangers(const TPort& modem) const {
  std::vector<TDrova*> strangers;
  const auto isCalledAlike = [&](const TDrova& panel) {
    return std::ranges::any_of(modem.panels(), [&](const auto& own) { return own->address == panel.address; });
  };
  for (const ModemPort* other : modems())
    for (const auto& panel : other->panels())
      if (other != &modem && panel->isOnModem() && panel->fitsRecord && !panel->isLoggedIn && panel->route.isEmpty() &&
          !isCalledAlike(*panel))
        strangers.push_back(panel.get());
  return strangers;
}

void Engine::move(const TDrova& panel, TPort& port) {
  TPort*& place = panels_[panel.number].first;
  port.add(place->take(panel));
  place = &port;
}

TDrova* Engine::panel(int number) const {
  return panels_.value(number).second;
}

void Engine::tellOnce(const QString& text) {
  if (told_.contains(text)) return;
  told_ += text;
  site.shell.LogToMessageWindow(text);
}

// During a large transfer the windows reload once a second, not after each command.
void Engine::BroadcastRefresh() {
  TStdRefreshMsgSender* windows = &site.refresh;
  if (site.queue.count(system) < kLongQueue) return windows->Send();
  if (!refreshComes_.hasExpired()) return;
  refreshComes_.setRemainingTime(kRefreshInLongQueue);
  QTimer::singleShot(kRefreshInLongQueue, Qt::PreciseTimer, windows, [windows] { windows->Send(); });
}

void Engine::readSettings() {
  settings = loadSystemSettings(site.database, system, options.timings);
  areSettingsOld_ = false;
}

void Engine::tick() {
  if (areSettingsOld_) attempt([this] { readSettings(); });
  if (clock_.intervalAsDuration() != settings.pollRate) clock_.setInterval(settings.pollRate);
  events.catchUp();
  attempt([this] { contact.catchUp(); });
  attempt([this] { timedUsers.changeStatus(QDateTime::currentDateTime()); });
  attempt([this] { timedUsers.markHour(QDateTime::currentDateTime()); });
  if (!waiting_.empty()) return lookForIdle();
  const QDateTime now = QDateTime::currentDateTime();
  for (TPort* line : lines_) attempt([&] { line->beginRound(now); });
  next_ == 0 ? stepNetwork() : stepHeadOfQueue(now);
}

// The ports on the network take their step a hundred at a time: the answers of all panels at once would be more than
// the socket holds.
void Engine::stepNetwork() {
  const QDateTime now = QDateTime::currentDateTime();
  const QDeadlineTimer turn(turnOn(site.database));
  int sent = 0, logins = 0;
  commits.beginTurn();
  while (next_ < network_.size() && sent < kSentAtOnce && !turn.hasExpired()) {
    TPort& port = *network_[next_++];
    const bool wasWaiting = port.isWaiting();
    attempt([&] { port.beginRound(now); });
    sent += !wasWaiting && port.isWaiting();
    logins += !wasWaiting && port.isLoggingIn();
  }
  commits.endTurn();
  // A panel may keep its alarms until it has heard the computer, so all are called before the answers are written down.
  sockets.holdAnswers(next_ < network_.size() && logins > sent / 2);
  if (next_ < network_.size())
    return QTimer::singleShot(sent < kSentAtOnce ? kPause.zero() : kPause, this, &Engine::stepNetwork);
  next_ = 0;
}

// With a thousand ports a round can last many seconds. Each tick meanwhile sends the first command of the whole queue:
// there stand those that the operator waits for.
void Engine::stepHeadOfQueue(const QDateTime& now) {
  std::vector<int> ready;
  for (const TPort* port : network_)
    if (port->isFree())
      for (const auto& panel : port->panels())
        if (panel->isInContact()) ready.push_back(panel->number);
  commits.beginTurn();
  attempt([&] {
    if (const auto first = site.queue.next(system, ready, now)) portOf(*panel(first->panel)).beginRound(now);
  });
  commits.endTurn();
}

void Engine::whenIdle(std::function<void()> then, std::chrono::milliseconds limit) {
  waiting_.push_back({std::move(then), QDeadlineTimer(limit)});
  QTimer::singleShot(0, this, &Engine::lookForIdle);
}

// Polling pauses while somebody waits, so that no new frame leaves before the last one is answered.
void Engine::lookForIdle() {
  if (waiting_.empty()) return;
  const bool isIdle = std::ranges::none_of(ports_, [](const auto& port) { return port->isAnswerNear(); });
  std::vector<Waiting> ready;
  for (Waiting& waiting : std::exchange(waiting_, {}))
    (isIdle || waiting.limit.hasExpired() ? ready : waiting_).push_back(std::move(waiting));
  for (const Waiting& waiting : ready) attempt(waiting.then);
}

void Engine::stop() {
  clock_.stop();
  attempt([this] { markRun(site.database, system); });
  next_ = network_.size();
  calls.clear();
  events.stop();
  if (ports_.empty()) QTimer::singleShot(0, this, &Engine::stopped);
  for (const auto& port : ports_) port->stop();
  for (const Waiting& waiting : std::exchange(waiting_, {})) waiting.then();
}

// What goes on failing is told again from time to time.
void Engine::failed(const std::exception& error) {
  const QString message = QString::fromUtf8(error.what());
  site.shell.AddLine("Communications: " + message);
  if (const auto* refusal = dynamic_cast<const DatabaseError*>(&error)) {
    if (refusal->kind() == DatabaseError::Kind::Busy) return;
    if (refusal->kind() == DatabaseError::Kind::Damaged) return site.shell.DatabaseCorrupt(message);
  }
  toldFailures_.removeIf([](const auto& told) { return told.value().hasExpired(); });
  if (toldFailures_.contains(message)) return;
  toldFailures_.insert(message, QDeadlineTimer(kTellAgain));
  site.shell.LogToMessageWindow("ERROR in the communications : " + message);
}
