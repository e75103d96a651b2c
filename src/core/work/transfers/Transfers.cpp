/*
 * Puts transfers into the command queue in small steps, one transfer after the other. They wait in
 * a deque. A timer starts the front one, which goes through its pieces in read steps to count the
 * commands and, if they fit, once more in write steps to queue them. Both runs end in
 * stepsEnded(), which goes on to the writing or ends the course and has the next one started.
 * While commands go in, a mark in the database says how far they came, and a second timer looks
 * for marks that were left behind.
 */
#include "core/work/transfers/Transfers.h"

#include <QTimer>
#include <QUuid>
#include <deque>

#include "core/records/Panels.h"
#include "core/site/Marks.h"
#include "core/site/TDataModule1.h"
#include "core/site/queue/UploadMarks.h"
#include "core/work/transfers/UserDownloads.h"

namespace {

constexpr int kBetweenTransfers = 60;  // milliseconds; other writers get their turn
constexpr std::chrono::seconds kLookEvery{3};
constexpr const char* kName = "Transfers";
const QString kTransferMark = "transfer";  // while one is queued in part; its data says how far
const QString kHalfDone = " Repeat it: until then a Drovanteer may lack records or users.";

bool isOfUsers(const Transfer::Part& part, TransferDirection direction) {
  return part.type == RecordType::User && part.direction == direction;
}

// One transfer on its way into the queue. It goes twice through its pieces, a record type for a panel each: to count
// their commands, and to queue them.
class TransferCourse {
 public:
  TransferCourse(TDataModule1& site, Transfer transfer)
      : site_(site), system_(site.system()), transfer_(std::move(transfer)) {}

  bool countMore();
  bool fits() { return site_.queue.checkRoom(count_, CommandQueue::kLeftToOthers); }
  void begin() { isBegun_ = true; }
  bool queueMore();

  // Takes effect at the next change of panel, so that a stop leaves no panel with only some of its
  // pieces.
  void endWithPanelInHand() { endsWithPanel_ = true; }
  bool isWhole() const { return isWhole_; }
  QString howFar() const;
  // -1 past the last piece, 0 while the users of all panels are to be uploaded.
  int panelInHand() const { return next_ < pieces_.size() ? pieces_[next_].panel : -1; }
  // Rounded down: 3 of 8 pieces give 37.
  int percent() const { return pieces_.empty() ? 0 : int(next_ * 100 / pieces_.size()); }

 private:
  struct Piece {
    int panel;
    // Points into transfer_.parts, so the pieces may only be planned once the course has its final
    // place in the deque.
    const Transfer::Part* part;
  };

  void plan();
  CommandBatch batch(const Piece& piece) const;
  UserDownload usersOf(const Piece& piece) const { return {site_, piece.panel, piece.part->first, piece.part->last}; }
  bool queuePiece(const Piece& piece);
  // A download of users takes several steps within its piece, so an open one is never between
  // panels. Not to be called past the last piece.
  bool isBetweenPanels() const { return !users_ && (next_ == 0 || pieces_[next_ - 1].panel != pieces_[next_].panel); }

  TDataModule1& site_;
  const int system_;
  const Transfer transfer_;
  std::vector<Piece> pieces_;
  size_t next_ = 0;
  CommandCount count_;
  int userCount_ = 0;
  int nextUser_ = 1;    // to be counted; 0: all are
  int nextMarked_ = 1;  // user; 0: no more
  std::optional<UserDownload> users_;
  bool isPlanned_ = false, isBegun_ = false, endsWithPanel_ = false, isWhole_ = false;
};

// An upload of users is one piece for all panels. Their marks are the system's: the first panel to finish would find
// no other upload waiting, and make the users of all others Void.
void TransferCourse::plan() {
  // Panels outside, parts inside: panels 2 and 5 with parts A and B give 2A, 2B, 5A, 5B. A stop
  // after 2B leaves panel 2 complete.
  for (const Row& panel : panels(site_.database, system_, transfer_.panel, PanelUse::InUse)) {
    const int number = panel.integer("DROVANTEERNO");
    for (const Transfer::Part& part : transfer_.parts)
      if (!isOfUsers(part, TransferDirection::Upload)) pieces_.push_back({number, &part});
  }
  // With transfer_.panel 0 this piece has panel 0, by which howFar() knows it. With panel 3 it
  // counts as one more piece of panel 3.
  for (const Transfer::Part& part : transfer_.parts)
    if (isOfUsers(part, TransferDirection::Upload)) pieces_.push_back({transfer_.panel, &part});
  isPlanned_ = true;
}

CommandBatch TransferCourse::batch(const Piece& piece) const {
  TCommand request(site_, piece.part->type);
  // Can only switch it off; otherwise the default of the record type holds.
  if (!piece.part->deleteFirst) request.SetDeleteFirst(false);
  return request.all(piece.part->direction, piece.panel);
}

bool TransferCourse::countMore() {
  if (!isPlanned_) plan();
  // Back to the first piece, as queueMore() goes through the same list with the same index.
  if (next_ == pieces_.size()) {
    next_ = 0;
    return false;
  }
  const Piece& piece = pieces_[next_];
  // Counting users may take several calls. Once nextUser_ is 0, the pieces of further panels go
  // straight to countCommands() with the same userCount_.
  if (!isOfUsers(*piece.part, TransferDirection::Download))
    for (const Command& command : batch(piece).commands) count_.add(command);
  else if (nextUser_ != 0 && usersOf(piece).countUsers(nextUser_, userCount_))
    return true;
  else
    usersOf(piece).countCommands(userCount_, count_);
  ++next_;
  return true;
}

// Whether it is done.
bool TransferCourse::queuePiece(const Piece& piece) {
  // The room was checked before the first command. A refusal now must not pass for a finished
  // piece, so it ends the transfer with an error.
  const std::runtime_error noRoom("The command queue is full.");
  // The marking has steps of its own before the upload is queued; false keeps the piece in hand
  // until nextMarked_ is 0.
  if (isOfUsers(*piece.part, TransferDirection::Upload) && nextMarked_ != 0) {
    nextMarked_ = markUsersAhead(site_.database, system_, nextMarked_);
    return false;
  }
  if (!isOfUsers(*piece.part, TransferDirection::Download)) {
    if (!batch(piece).queue(site_)) throw noRoom;
    return true;
  }
  // Keeps its place between the calls, so it is made once for a piece and dropped when that is
  // done.
  if (!users_) users_.emplace(usersOf(piece));
  const UserDownload::Result result = users_->queueMore();
  if (result == UserDownload::Result::Refused) throw noRoom;
  if (result == UserDownload::Result::Done) users_.reset();
  return !users_;
}

bool TransferCourse::queueMore() {
  // TCommand and UserDownload are given the site but no system, while the pieces were planned for
  // system_.
  if (site_.system() != system_) throw std::runtime_error("The system was changed.");
  // Comes before the question about stopping: a transfer whose last panel is done still becomes
  // whole, and isBetweenPanels() would read past the end of pieces_.
  if (next_ == pieces_.size()) {
    if (transfer_.queued) transfer_.queued();
    isWhole_ = true;
    return false;
  }
  if (endsWithPanel_ && isBetweenPanels()) return false;
  if (queuePiece(pieces_[next_])) ++next_;
  return true;
}

QString TransferCourse::howFar() const {
  const QString text = QString("A transfer of system %1 ").arg(system_);
  if (!isBegun_) return text + "was not queued.";
  if (next_ == pieces_.size()) return text + "may not have been queued to its end.";
  if (panelInHand() == 0) return text + (next_ == 0 ? "was not queued." : "was queued without the users.");
  // Names the panel in hand even if some of its pieces are queued: after 2A, 2B and 5A it says
  // "from Drovanteer 5 on".
  return text + QString("was not queued from Drovanteer %1 on.").arg(panelInHand());
}

// The transfers of a site, one after the other.
class Transfers : public QObject {
 public:
  // The queue owns the object as its child, which is found by name. The class has no Q_OBJECT, so
  // findChild() looks for a plain QObject and the cast does the rest.
  static Transfers& of(TDataModule1& site) {
    auto* found = static_cast<Transfers*>(site.queue.findChild<QObject*>(kName));
    return found ? *found : *new Transfers(site);
  }

  void add(const Transfer& transfer);
  void stop(const QString& why);
  void watch() { look_.start(kLookEvery); }
  bool isIdle() const { return courses_.empty(); }

 private:
  explicit Transfers(TDataModule1& site);
  void begin();
  bool queueMore();
  void stepsEnded(const LongJob::Outcome& outcome);
  void endCourse();
  void dropAll();
  void tell(const QString& text);
  void removeMark();
  void lookForBrokenOnes();

  TDataModule1& site_;
  std::deque<TransferCourse> courses_;
  Steps steps_{site_.database};
  QTimer turn_;
  Marks marks_{site_.database};
  const QString subject_ = QUuid::createUuid().toString(QUuid::WithoutBraces);
  std::optional<int> markedPanel_;  // nothing: there is no mark
  QDeadlineTimer renewal_;
  QString stored_;  // how far the last step came that is surely stored
  QTimer look_;
  bool isQueuing_ = false;
  QString stopsBecause_;
};

Transfers::Transfers(TDataModule1& site) : QObject(&site.queue), site_(site) {
  setObjectName(kName);
  turn_.setSingleShot(true);
  connect(&turn_, &QTimer::timeout, this, &Transfers::begin);
  connect(&look_, &QTimer::timeout, this, &Transfers::lookForBrokenOnes);
  connect(&steps_, &Steps::finished, this, &Transfers::stepsEnded);
  connect(&steps_, &Steps::progressed, this, [this] {
    stored_ = courses_.front().howFar();
    if (isQueuing_) return;  // then the queue shows how it grows
    site_.shell.showQueue(site_.queue.count(site_.system()),
                          QString("Preparing the transfer: %1%").arg(courses_.front().percent()));
  });
  connect(&site.queue, &CommandQueue::clearingBegins, this, [this](CommandQueue::Which which) {
    // Any clearing but that of Which::Timed drops the waiting transfers too.
    if (which != CommandQueue::Which::Timed) dropAll();
  });
}

void Transfers::add(const Transfer& transfer) {
  courses_.emplace_back(site_, transfer);
  // Later ones are started by endCourse(). The timer lets the work begin from the event loop and
  // not within the caller.
  if (courses_.size() == 1) turn_.start(0);
}

void Transfers::begin() {
  if (site_.queue.isClearing()) return turn_.start(kBetweenTransfers);  // that makes room
  isQueuing_ = false;
  // Set before the first step, as an error during the counting is told with this text.
  stored_ = courses_.front().howFar();
  steps_.read([this] { return courses_.front().countMore(); });
}

// The mark is stored with the commands, so that a kill can't leave "Delete Users" without its users in silence.
bool Transfers::queueMore() {
  TransferCourse& course = courses_.front();
  course.begin();
  // An empty markedPanel_ differs from any number, so the first step always sets the mark. Within
  // one panel the same text is stored again whenever renewal_ has run out.
  if (markedPanel_ != course.panelInHand() || renewal_.hasExpired()) {
    marks_.set(kTransferMark, subject_, course.howFar());
    markedPanel_ = course.panelInHand();
    renewal_.setRemainingTime(kLookEvery);
  }
  if (course.queueMore()) return true;
  // The course is whole or was stopped between panels. Neither leaves a panel half done, so
  // nothing remains to be warned of.
  marks_.remove(kTransferMark, subject_);
  markedPanel_.reset();
  return false;
}

void Transfers::stepsEnded(const LongJob::Outcome& outcome) {
  // dropAll() cancels the steps and empties courses_ itself, so front() must not be touched here.
  if (outcome.cancelled) return;
  TransferCourse& course = courses_.front();
  std::optional<DatabaseError> error = outcome.error;
  try {
    // After the counting, isQueuing_ turns from false to true and the writing starts. After the
    // writing it is true already, and the course ends below, as it does on an error or for lack of
    // room.
    if (!error && !std::exchange(isQueuing_, true) && course.fits())
      return steps_.write([this] { return queueMore(); });
  } catch (const DatabaseError& thrown) {
    error = thrown;
  }
  // Uses stored_ and not howFar(), because the course may be ahead of what was stored when its
  // step failed.
  if (error)
    tell(stored_ + ' ' + error->message() + (markedPanel_ ? kHalfDone : QString()));
  else if (!course.isWhole() && !stopsBecause_.isEmpty())
    tell(course.howFar() + ' ' + stopsBecause_);
  removeMark();
  endCourse();
  // Thrown last, when the mark is dealt with and the next course has its turn. Not during stop(),
  // which still has to drop the others.
  if (error && error->kind() == DatabaseError::Kind::Damaged && stopsBecause_.isEmpty()) throw *error;
}

void Transfers::endCourse() {
  courses_.pop_front();
  if (!courses_.empty()) turn_.start(kBetweenTransfers);
  site_.queue.showProgress();
}

void Transfers::stop(const QString& why) {
  // During the counting nothing is queued yet, so there is no panel to complete.
  if (isQueuing_ && steps_.isRunning()) {
    stopsBecause_ = why;
    courses_.front().endWithPanelInHand();
    // stepsEnded() reads stopsBecause_, so it is set only around this call.
    steps_.finish();
    stopsBecause_.clear();
  }
  if (!courses_.empty()) tell(courses_.front().howFar() + ' ' + why);
  dropAll();
}

void Transfers::dropAll() {
  turn_.stop();
  // Before the deque is emptied, since the steps work on courses_.front().
  steps_.cancel();
  courses_.clear();
  removeMark();
  site_.queue.showProgress();
}

// The event is for whoever comes after the program's end.
void Transfers::tell(const QString& text) {
  site_.shell.AddFailedCommand(text);
  try {
    site_.events.AddSystemEvent(text);
  } catch (const DatabaseError&) {
    // It may be the database that failed.
  }
}

void Transfers::removeMark() try {
  if (std::exchange(markedPanel_, std::nullopt)) marks_.remove(kTransferMark, subject_);
} catch (const DatabaseError&) {
  // It is found later, and gets into the event log then.
}

void Transfers::lookForBrokenOnes() try {
  for (const Mark& mark : marks_.all(kTransferMark)) {
    // An own mark without a markedPanel_ is one whose removal failed earlier; another's is broken
    // when its program no longer runs.
    if (marks_.isOwn(mark) ? markedPanel_.has_value() : marks_.stillRuns(mark)) continue;
    const QString text = mark.data + " It was broken off." + kHalfDone;
    Transaction transaction(site_.database);
    // Asked again within the transaction, as another workplace may have told and removed it since.
    // The shell hears of it only after the commit, so a failed attempt shows nothing.
    const bool isUntold = marks_.find(kTransferMark, mark.subject).has_value();
    if (isUntold) site_.events.AddSystemEvent(text);
    marks_.remove(kTransferMark, mark.subject);
    transaction.commit();
    if (isUntold) site_.shell.AddFailedCommand(text);
  }
} catch (const DatabaseError& error) {
  if (error.kind() == DatabaseError::Kind::Damaged) throw;  // anything else is tried again
}

}  // namespace

void queueTransfer(TDataModule1& site, const Transfer& transfer) {
  Transfers::of(site).add(transfer);
}

void queueTransfer(const TCommand& request, TransferDirection direction, int panel) {
  // The range stays 0, so a download of users takes all of them.
  queueTransfer(request.site_, {.parts = {{direction, request.info_.type, request.deleteFirst_}}, .panel = panel});
}

void stopTransfers(TDataModule1& site, const QString& why) {
  if (isQueuingTransfer(site)) Transfers::of(site).stop(why);
}

void watchForBrokenTransfers(TDataModule1& site) {
  Transfers::of(site).watch();
}

// True from add() until the course ends, so also while it waits or counts.
bool isQueuingTransfer(TDataModule1& site) {
  return !Transfers::of(site).isIdle();
}
