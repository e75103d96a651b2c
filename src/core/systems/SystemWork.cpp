#include "core/systems/SystemWork.h"

#include <QThread>

#include "core/records/UserAccess.h"
#include "core/site/Marks.h"
#include "core/site/queue/UploadMarks.h"
#include "core/systems/CopiedRows.h"
#include "core/systems/KeyStretches.h"
#include "core/systems/LackingCards.h"
#include "core/users/UserFunctions.h"
#include "core/users/UserGroups.h"
#include "core/work/transfers/LostTimedCommands.h"
#include "database/TMyDatabase.h"
#include "database/longwork/PreparedSteps.h"
#include "machine/files/UnnamedFile.h"

namespace {

using enum AfterPiece;
using Stretch = KeyStretches::Stretch;

constexpr int kRenewal = 2000;            // milliseconds
constexpr int kLookAgain = 100;           // milliseconds
constexpr qint64 kKeptFree = 32'000'000;  // more than a step writes

[[noreturn]] void refuse(const QString& why) {
  throw DatabaseError(DatabaseError::Kind::Other, why);
}

const TableSchema& tableOf(const QString& name) {
  return Schema::instance().table(name);
}

// The work on one place, under its mark: a list of stages, each done in pieces.
class Course {
 public:
  Course(LongJob::Worker& worker, const UnfinishedPlace& unfinished)
      : worker_(worker), database_(worker.database()), unfinished_(unfinished), place_(unfinished.place) {}

  void copy(CopiedRows& rows, const Tables& tables, const SystemWork::Copy& copy);
  void remove();
  void takeOver(const Mark& ended);

 private:
  struct Stage {
    QString table = {};
    std::function<AfterPiece()> piece;
    std::function<void()> prepare = {};  // of those that write much
  };
  // The many stages before a copy's writing mostly find nothing to do, and would fill the bar at once.
  enum class Progress { ByStages, ByWrittenTables };

  void once(const std::function<void()>& work);
  void inStretches(const TableSchema& table, const Place& place, const std::function<void(const Stretch&)>& work,
                   int keyFields = INT_MAX);
  void eraseRows(const TableSchema& table);
  void eraseCopiedRows();
  void eraseAndUnmark();
  void ClearPanelGroups();
  void voidCards();
  void writeRows(CopiedRows& rows, const Tables& tables);
  void buildCards(const Row& ownRow);

  void run(Progress progress = Progress::ByStages);
  void runOrErase();
  void requireRoomOnDisk(qint64 toCome = 0);

  void mark();
  void keepMark();
  bool hasMark();
  void unmark() { marks_.remove(UnfinishedPlace::kKind, unfinished_.subject()); }

  LongJob::Worker& worker_;
  TMyDatabase& database_;
  const UnfinishedPlace unfinished_;
  const Place place_;
  const bool isEmbedded_ = database_.alias().engine == DatabaseAlias::Engine::SQLite;
  Marks marks_{database_};
  QDeadlineTimer renewal_;
  std::vector<Stage> stages_;
  std::function<bool()> isGivenUp_;
  std::function<void()> beforeErasing_ = [] {};
};

// --- the mark

void Course::mark() {
  for (const UnfinishedPlace& other : unfinishedPlaces(database_))
    if (other.place.contains(place_) || place_.contains(other.place)) refuse(other.refusal());
  marks_.set(UnfinishedPlace::kKind, unfinished_.subject(), unfinished_.data());
}

bool Course::hasMark() {
  const auto mark = marks_.find(UnfinishedPlace::kKind, unfinished_.subject());
  return mark && marks_.isOwn(*mark);
}

// On a server a program that stood still may have been taken for ended, and its number may be another's by now.
void Course::keepMark() {
  if (!hasMark()) refuse("The work stood still for so long that another program has undone it.");
  if (!marks_.needsRenewal() || !renewal_.hasExpired()) return;
  marks_.renew(UnfinishedPlace::kKind, unfinished_.subject());
  renewal_.setRemainingTime(kRenewal);
}

// --- stages

void Course::once(const std::function<void()>& work) {
  stages_.push_back({place_.table(), [work] {
                       work();
                       return Done;
                     }});
}

void Course::inStretches(const TableSchema& table, const Place& place, const std::function<void(const Stretch&)>& work,
                         int keyFields) {
  stages_.push_back({table.name, [work, stretches = KeyStretches(database_, table, place, keyFields)]() mutable {
                       const auto stretch = stretches.next();
                       if (!stretch) return Done;
                       work(*stretch);
                       stretches.pass(*stretch);
                       return More;
                     }});
}

// The void cards of a panel number are older than the panel.
void Course::eraseRows(const TableSchema& table) {
  const bool sparesVoidCards = place_.isPanel() && table.name == "USERSCARDS";
  const QString only = sparesVoidCards ? QString(R"( AND "RECTYPE" = %1)").arg(kActiveCard) : QString();
  inStretches(table, place_, [this, &table, only](const Stretch& rows) {
    database_.execute(table.name, QString(R"(DELETE FROM "%1" WHERE )").arg(table.name) + rows.where + only,
                      rows.values);
  });
}

// All that a copy writes before its last step, which is all that its mark stands for.
Tables tablesOfCopy(TMyDatabase& database, const Place& place) {
  Tables tables = copiedTables(database);
  std::erase_if(tables, [&](const TableSchema* table) {
    return table->name == place.table() || (place.isPanel() && !table->isKey("DROVANTEERNO"));
  });
  return tables;
}

void Course::eraseCopiedRows() {
  for (const TableSchema* table : tablesOfCopy(database_, place_)) eraseRows(*table);
}

// What refers to other records goes before them.
void Course::eraseAndUnmark() {
  if (unfinished_.isDeleted) {
    Tables tables =
        catalogue(database_, place_.isPanel() ? R"("SYSDELETE" = 'both')" : R"("SYSDELETE" IN ('system', 'both'))");
    std::ranges::reverse(tables);
    for (const TableSchema* table : tables) eraseRows(*table);
    if (place_.isPanel()) ClearPanelGroups();
    if (place_.isPanel()) voidCards();
  } else {
    eraseCopiedRows();
  }
  once([this] { unmark(); });
}

void Course::ClearPanelGroups() {
  inStretches(tableOf("USERS"), {place_.system}, [this](const Stretch& users) {
    for (const Row& user :
         database_.select("USERS", R"(SELECT "DEVICENO", "GROUPS" FROM "USERS" WHERE )" + users.where, users.values))
      if (const auto groups = groupsWithout(user.bytes("GROUPS"), place_.panel))
        database_.update("USERS", {place_.system, user.value("DEVICENO")}, {{"GROUPS", *groups}});
  });
}

void Course::voidCards() {
  constexpr int kWholeUsers = 2;  // fields of the key
  const auto work = [this, first = std::make_shared<qint64>(INT_MIN)](const Stretch& cards) {
    const int last = cards.lastKey.first().toInt();
    MarkCardsOfRemovedPanels(database_, place_.system, int(*first), last);
    *first = qint64(last) + 1;
  };
  inStretches(tableOf("USERSCARDS"), {place_.system}, work, kWholeUsers);
}

// The source is closed within a step: SQLite then catches up on its log at this connection's commit, and not at that
// of an alarm.
void Course::writeRows(CopiedRows& rows, const Tables& tables) {
  const auto piece = [this, &rows, &tables] {
    if (rows.hasReady()) {
      worker_.report("Table : " + rows.table()->name);
      worker_.report(std::ranges::find(tables, rows.table()) - tables.begin(), std::ssize(tables));
      rows.writeSome();
      return More;
    }
    if (!rows.isAllRead()) return NeedsPreparing;
    rows.closeSource();
    return Done;
  };
  stages_.push_back({.piece = piece, .prepare = [&rows] { rows.readAhead(); }});
}

void Course::buildCards(const Row& ownRow) {
  const auto cards = std::make_shared<LackingCards>(database_, place_, ownRow);
  stages_.push_back({.table = "USERSCARDS",
                     .piece = [cards] { return cards->buildSome(); },
                     .prepare = [cards] { cards->lookAhead(); }});
}

// --- running them

// On a full disk nobody could store an event, nor could the copy be undone. What it has written stays in the engine's
// log while the source is read, and then needs its room in the database's file once more.
void Course::requireRoomOnDisk(qint64 toCome) {
  const Rows size = database_.select(
      "CONFIG", R"(SELECT page_count * page_size AS "BYTES" FROM pragma_page_count, pragma_page_size)");
  const QFileInfo file(database_.alias().database);
  requireRoom(file.canonicalPath(), size.front().value("BYTES").toLongLong() - file.size() + toCome + kKeptFree);
}

// The first stage sets the mark, or finds it, and the last one takes it away. Within a step nobody else can.
void Course::run(Progress progress) {
  std::vector<Stage> stages = std::exchange(stages_, {});
  size_t done = 0;
  bool stepBegins = false;
  const auto prepare = [&] {
    if (stages[done].prepare) {
      stages[done].prepare();
      if (isEmbedded_) requireRoomOnDisk();
    }
    stepBegins = true;
  };
  writePreparedSteps(worker_, prepare, [&] {
    if (isGivenUp_ && isGivenUp_()) refuse("The copy was cancelled.");
    if (std::exchange(stepBegins, false) && done > 0) keepMark();
    if (!stages[done].table.isEmpty()) worker_.report("Table : " + stages[done].table);
    const AfterPiece after = stages[done].piece();
    if (after != Done) return after;
    ++done;
    if (progress == Progress::ByStages) worker_.report(qint64(done), std::ssize(stages));
    return done == stages.size() ? Done : More;
  });
}

// Nothing more is written to a damaged database.
void Course::runOrErase() try { run(Progress::ByWrittenTables); } catch (const std::exception& error) {
  const auto* failure = dynamic_cast<const DatabaseError*>(&error);
  if (failure && failure->kind() == DatabaseError::Kind::Damaged) throw;
  try {
    beforeErasing_();
    if (hasMark()) {
      isGivenUp_ = {};
      once([this] { keepMark(); });
      eraseAndUnmark();
      run();
    }
  } catch (const DatabaseError&) {
    // The mark stays, and what is to be told is the first failure.
  }
  throw;
}

// Rows that an earlier system or panel of the number has left behind go first.
void Course::copy(CopiedRows& rows, const Tables& tables, const SystemWork::Copy& copy) {
  if (isEmbedded_) requireRoomOnDisk(rows.room(worker_));
  isGivenUp_ = copy.isGivenUp;
  beforeErasing_ = [&rows] { rows.closeSource(); };
  once([this] {
    SystemWork::checkTarget(database_, place_);
    mark();
  });
  for (const TableSchema* table : tables) eraseRows(*table);
  writeRows(rows, tables);
  if (copy.buildsCards) buildCards(rows.ownRow());
  once([this, &rows, &copy] {
    unmark();
    SystemWork::checkTarget(database_, place_);
    database_.insert(place_.table(), rows.ownRow());
    if (place_.isPanel()) return;
    // A system of this number that has run since then was the same one, and has told what it told. An earlier one was
    // another, whose mark means nothing here.
    const auto run = lastRun(database_, place_.system);
    const bool goesOn = copy.isOld() && run && *run > copy.asOf;
    if (!goesOn) marks_.remove(kMarkOfClock, QString::number(place_.system));
    markTimedCommandsLost(database_, place_.system, goesOn ? *run : copy.asOf);
  });
  runOrErase();
}

void Course::remove() {
  once([this] {
    requirePlace(database_, place_);
    mark();
    if (place_.isPanel()) abandonUploadOfUsers(database_, place_.system, place_.panel);
    database_.remove(place_.table(), place_.key());
  });
  eraseAndUnmark();
  run();
}

void Course::takeOver(const Mark& ended) {
  bool isTaken = false;
  writePreparedSteps(
      worker_, [] {},
      [&] {
        const auto mark = marks_.find(ended.kind, ended.subject);
        isTaken = mark && mark->program == ended.program && mark->beat == ended.beat;
        if (isTaken) marks_.set(ended.kind, ended.subject, ended.data);
        return Done;
      });
  if (!isTaken) return;
  // What has come to exist in spite of its mark, as by a repair, keeps its rows.
  once([this] { keepMark(); });
  database_.exists(place_.table(), place_.key()) ? once([this] { unmark(); }) : eraseAndUnmark();
  run();
}

// Nothing when it has shown that it runs, or has removed the mark.
std::optional<Mark> waitForEnd(LongJob::Worker& worker, Marks& marks, const Mark& seen) {
  for (;; QThread::msleep(kLookAgain)) {
    worker.stopIfCancelled();
    const auto mark = marks.find(seen.kind, seen.subject);
    if (!mark || mark->program != seen.program || mark->beat != seen.beat) return std::nullopt;
    if (!marks.stillRuns(*mark)) return mark;
    if (mark->beat == 0 && !marks.needsRenewal()) return std::nullopt;
    worker.report("Waiting for the program that left unfinished work");
  }
}

}  // namespace

void SystemWork::checkTarget(TMyDatabase& database, const Place& target) {
  if (const QString why = whyUnfinished(database, target); !why.isEmpty()) refuse(why);
  if (!target.isPanel()) {
    if (database.exists("ALRMSYS", target.key()))
      refuse(QString("System number %1 already exists.").arg(target.system));
    return;
  }
  requirePlace(database, {target.system});
  if (database.exists("DROVA", target.key()))
    refuse(QString("Drovanteer number %1 already exists for system %2").arg(target.panel).arg(target.system));
  if (database.find("ALRMSYS", {target.system}).value_or(Row()).boolean("LIVESYSTEM"))
    refuse("Cannot import into active system.\nChange or De-Activate system first.");
}

SystemWork::LeftOut SystemWork::copy(LongJob::Worker& worker, std::unique_ptr<PlaceSource> source, const Copy& copy) {
  if (source->place().isPanel() != copy.target.isPanel())
    refuse("A system can only become a system, and a drovanteer only a drovanteer.");
  const Tables tables = tablesOfCopy(worker.database(), copy.target);
  CopiedRows rows(worker.database(), std::move(source), copy, tables);
  Course(worker, {copy.target}).copy(rows, tables, copy);
  return rows.leftOut();
}

void SystemWork::remove(LongJob::Worker& worker, const Place& place) {
  Course(worker, {place, true}).remove();
}

void SystemWork::eraseLeftovers(LongJob::Worker& worker) {
  eraseLeftovers(worker, Marks::kSilence);
}

void SystemWork::eraseLeftovers(LongJob::Worker& worker, std::chrono::milliseconds silence) {
  Marks marks(worker.database(), Workplace::here(), silence);
  const std::vector<Mark> found = marks.all(UnfinishedPlace::kKind);
  for (const Mark& mark : found) marks.stillRuns(mark);  // the time of silence begins for all of them
  for (const Mark& mark : found)
    if (const auto ended = waitForEnd(worker, marks, mark))
      Course(worker, UnfinishedPlace::of(ended->subject, ended->data)).takeOver(*ended);
}
