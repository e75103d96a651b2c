#include "core/work/CommunicationsClaim.h"

#include <QPointer>
#include <ctime>

#include "core/records/Panels.h"
#include "core/records/UnseenRecords.h"
#include "core/site/PanelCommunications.h"
#include "core/site/TDataModule1.h"
#include "core/work/IpMapping.h"
#include "core/work/transfers/LostTimedCommands.h"
#include "core/work/transfers/Transfers.h"

namespace {

const QString kClaim = "claim";
const QString kRequest = "claim wanted";  // by a program that is nearer to the lines than the holder
const QString kActivation = "activated";  // its data is the system; it outlasts the program

// In seconds.
constexpr int kClaimRenewal = 3;
constexpr int kLease = 15;
constexpr int kSilence = Marks::kSilence / std::chrono::seconds(1);
constexpr int kReminder = 60;
constexpr int kRest = 60;  // after it, commands that waited before are asked about
static_assert(kLease < kSilence);

constexpr int kBusyLooks = 5;  // in a row, until the operator is told

const QString kStoresNothing = "!";  // the claim's data meanwhile: as short as it is, a full disk has room for it

const QString kUnwatched = "No computer talks to the panels.";

// Unlike Qt's stopwatches this goes on while the computer sleeps, as the time of the others does.
std::chrono::milliseconds sinceBoot() {
  timespec now{};
  clock_gettime(CLOCK_BOOTTIME, &now);
  return std::chrono::seconds(now.tv_sec) + std::chrono::milliseconds(now.tv_nsec / 1'000'000);
}

QString talksToPanels(const Mark& claim) {
  return QString("Computer %1 talks to the panels.").arg(claim.workplace.computer);
}

// For the other workplaces: nobody may sit at that one.
QString storesNothing(const Mark& claim) {
  return QString("Computer %1 can't store what the panels report, so no alarm is shown. Its screen tells why.")
      .arg(claim.workplace.computer);
}

}  // namespace

CommunicationsClaim::CommunicationsClaim(TDataModule1& site, PanelCommunications& communications, Workplace workplace,
                                         std::chrono::milliseconds second)
    : site_(site),
      communications_(communications),
      second_(second),
      marks_(site.database, std::move(workplace), kSilence * second) {
  site.session.mayDrive = [this] { return mayDrive(); };
  connect(&clock_, &QTimer::timeout, this, &CommunicationsClaim::look);
}

CommunicationsClaim::~CommunicationsClaim() {
  site_.session.mayDrive = [] { return false; };
}

void CommunicationsClaim::start() {
  clock_.start(second_);
  look();
}

void CommunicationsClaim::stop(std::function<void()> then) {
  clock_.stop();
  haltAtOnce([this, then = std::move(then)] {
    try {
      release();
    } catch (const DatabaseError&) {
      // The others will find that this program has ended.
    }
    then();
  });
}

bool CommunicationsClaim::isLeavingSystem() const {
  return halts_ > 0 && next_ != 0 && next_ != site_.system();
}

// The claim is kept meanwhile, so that nobody slips in.
void CommunicationsClaim::changeSystem(int system, std::function<void()> then) {
  next_ = system;
  halt([this, system, then = std::move(then)] {
    if (system != site_.system()) stopTransfers(site_, "The system was changed.");
    site_.session.GlobalSystemNo = system;
    site_.queue.showProgress();
    shown_ = {};
    look();
    then();
  });
}

void CommunicationsClaim::noteActivation(int system) try {
  const auto activation = marks_.find(kActivation);
  const bool isNoted = activation && activation->data.toInt() == system;
  const bool isLive = site_.database.find("ALRMSYS", {system}).value_or(Row()).boolean("LIVESYSTEM");
  // It gives them other users from now on. A copy may have been made since it was active before.
  if (isLive)
    for (const int other : systemsWithSamePanels(site_.database, system)) forgetUsersOfPanels(site_.database, other);
  if (isLive && !isNoted) {
    if (isDriving_) markRun(site_.database, site_.system());  // until now
    dropTimedCommandsToldElsewhere(site_, system);
    marks_.set(kActivation, {}, QString::number(system));
  }
  if (!isLive && isNoted) marks_.remove(kActivation);
} catch (const DatabaseError& error) {
  if (error.kind() == DatabaseError::Kind::Damaged) throw;
  site_.shell.showError("It could not be noted that this computer has the lines to the panels: " + error.message());
}

void CommunicationsClaim::forget(TMyDatabase& copy) {
  Marks marks(copy);
  for (const QString& kind : {kClaim, kRequest}) marks.remove(kind);
}

void CommunicationsClaim::look() try {
  if (!clock_.isActive()) return;
  if ((isDriving_ || halts_ > 0) && !mayDrive()) return haltAtOnce();
  if (halts_ > 0)
    renew();
  else
    decide();
  if (isDriving_ && std::exchange(hasRested_, false)) emit inherited();
} catch (const DatabaseError& error) {
  if (error.kind() == DatabaseError::Kind::Damaged) throw;
  failed(error);
}

void CommunicationsClaim::decide() {
  const int live = liveSystem();
  const bool isLive = site_.session.GlobalSystemLive = live != 0 && live == site_.system();
  if (isDriving_) return keepDriving(isLive);
  standBy(isLive);
  busyLooks_ = 0;
  follow(live);
}

int CommunicationsClaim::liveSystem() {
  int live = 0;
  for (const Row& system : site_.database.rows("ALRMSYS"))
    if (const int number = system.integer("SYSTEMNO"); system.boolean("LIVESYSTEM"))
      if (live == 0 || number == site_.system()) live = number;
  return live;
}

void CommunicationsClaim::keepDriving(bool isLive) {
  if (!renew()) return haltAtOnce();
  // A call or a firmware transfer is not broken off for the sake of handing back.
  if (!isLive || (isAskedBack() && !communications_.isEngaged())) halt();
}

void CommunicationsClaim::standBy(bool isLive) {
  const auto claim = marks_.find(kClaim);
  if (!found_) found_ = claim.value_or(Mark());
  isTaken_ = claim && !marks_.isOwn(*claim) && marks_.stillRuns(*claim);
  if (isTaken_) {
    wasDriving_ = false;
    show(talksToPanels(*claim));
    showFault(claim->data == kStoresNothing ? storesNothing(*claim) : QString());
    if (isLive) askBack(*claim);
    return;
  }
  if (isLive && !isAskedBack() && take()) {
    showFault({});
    drive();
    if (claim && claim->beat != 0 && claim->beat == found_->beat && claim->program == found_->program) emit inherited();
    return;
  }
  wasDriving_ = false;
  release();
  show(isLive ? kUnwatched : QString());
  showFault({});
}

// Who has chosen an inactive system stays there, until another is activated or somebody runs the live one.
void CommunicationsClaim::follow(int live) {
  if (!knownLive_ || live == 0 || live == site_.system()) knownLive_ = live;
  if (live == 0 || live == site_.system()) {
    nextReminder_ = {};
  } else if ((live != knownLive_ || !refusal_.isEmpty()) && nextReminder_.hasExpired()) {
    nextReminder_.setRemainingTime(kReminder * second_);
    emit liveSystemChanged(live);
  }
}

bool CommunicationsClaim::take() {
  const auto began = sinceBoot();
  const auto seen = marks_.find(kClaim);
  if (!seen || !marks_.isOwn(*seen) || marks_.needsRenewal()) {
    Transaction transaction(site_.database);
    const auto claim = marks_.find(kClaim);
    if (claim && !marks_.isOwn(*claim) && marks_.stillRuns(*claim)) return false;
    marks_.set(kClaim);
    marks_.remove(kRequest);
    transaction.commit();
  }
  hasRested_ = seen && marks_.isOwn(*seen) && began - renewed_ > kRest * second_;
  renewed_ = began;
  hasLapsed_ = false;
  return true;
}

void CommunicationsClaim::release() {
  const auto claim = marks_.find(kClaim);
  const auto request = marks_.find(kRequest);
  if (!(claim && marks_.isOwn(*claim)) && !(request && marks_.isOwn(*request))) return;
  Transaction transaction(site_.database);
  for (const QString& kind : {kClaim, kRequest})
    if (const auto mark = marks_.find(kind); mark && marks_.isOwn(*mark)) marks_.remove(kind);
  transaction.commit();
}

// 2: where the system was activated; 1: on that computer; 0: elsewhere.
int CommunicationsClaim::nearness(const Workplace& workplace) {
  const auto activation = marks_.find(kActivation);
  if (!activation || activation->data.toInt() != site_.system()) return 0;
  if (activation->workplace.computer != workplace.computer) return 0;
  return activation->workplace.settings == workplace.settings ? 2 : 1;
}

void CommunicationsClaim::askBack(const Mark& claim) {
  if (!nextRequest_.hasExpired() || nearness(marks_.workplace()) <= nearness(claim.workplace) || isAskedBack()) return;
  if (!marks_.renew(kRequest)) marks_.set(kRequest);
  nextRequest_.setRemainingTime(kClaimRenewal * second_);
}

bool CommunicationsClaim::isAskedBack() {
  const auto request = marks_.find(kRequest);
  return request && nearness(request->workplace) > nearness(marks_.workplace()) && marks_.stillRuns(*request);
}

// The lease counts from before the writing: nobody can have seen the new beat earlier.
bool CommunicationsClaim::renew() {
  const auto began = sinceBoot();
  if (began - renewed_ < kClaimRenewal * second_) return true;
  if (!marks_.renew(kClaim, {}, communications_.storesEvents() ? QString() : kStoresNothing)) return false;
  hasRested_ |= began - renewed_ > kRest * second_;
  renewed_ = began;
  return true;
}

// The engine leaves work undone after a "no", so only a new engine gets a "yes" again.
bool CommunicationsClaim::mayDrive() {
  hasLapsed_ |= marks_.needsRenewal() && sinceBoot() - renewed_ >= kLease * second_;
  return !hasLapsed_;
}

void CommunicationsClaim::drive() {
  const auto start = [self = QPointer(this), run = ++run_] {
    if (!self || self->run_ != run) return;
    self->isDriving_ = false;  // should the start fail, it is tried again
    self->communications_.start(self->site_.system());
    self->isDriving_ = true;
  };
  // While a system stays live here, the pass-through interface knows its panels.
  wasDriving_ ? start() : SetSystemRange(site_, start);
  isDriving_ = wasDriving_ = true;
  show({});
}

// Answers that are on their way are waited for: a command without its answer would be sent again.
void CommunicationsClaim::halt(std::function<void()> then) {
  isDriving_ = false;
  ++run_;
  ++halts_;
  communications_.whenIdle([this, then = std::move(then)] {
    --halts_;
    haltAtOnce(then);
  });
}

void CommunicationsClaim::haltAtOnce(std::function<void()> then) {
  if (std::exchange(isDriving_, false) && !then) show(kUnwatched);
  ++run_;
  ++halts_;
  communications_.stop([this, then = std::move(then)] {
    --halts_;
    if (then) then();
  });
}

// While the lease lasts the panels are watched all the same, and the engine tells of its own failures.
void CommunicationsClaim::failed(const DatabaseError& error) {
  if (isDriving_ || halts_ > 0) return;
  if (refusal_.isEmpty() || !isTaken_) show(site_.session.GlobalSystemLive ? kUnwatched : QString());
  if (error.kind() == DatabaseError::Kind::Busy && ++busyLooks_ < kBusyLooks) return;
  if (refusal_ == kUnwatched) showFault("The panels are not watched: " + error.message());
}

// The engine shows its own in the same place, but only while it runs here.
void CommunicationsClaim::showFault(const QString& fault) {
  if (std::exchange(fault_, fault) != fault) site_.shell.showSaveError(fault);
}

void CommunicationsClaim::show(const QString& refusal) {
  const std::pair system(site_.system(), site_.session.GlobalSystemLive);
  if (refusal == refusal_ && system == shown_) return;
  if (!system.second && shown_ == std::pair(system.first, true))  // not by changeSystem()
    site_.shell.LogToMessageWindow(
        QString("System %1 has been made inactive elsewhere: its Drovanteers are not watched.").arg(system.first));
  refusal_ = refusal;
  shown_ = system;
  emit changed();
}
