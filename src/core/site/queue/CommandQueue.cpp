#include "core/site/queue/CommandQueue.h"

#include <QTimer>
#include <algorithm>
#include <array>

#include "base/LocalTime.h"
#include "core/records/UnseenRecords.h"
#include "core/records/UserAccess.h"
#include "core/site/Failures.h"
#include "core/site/Session.h"
#include "core/site/ShellServices.h"
#include "core/site/queue/HeldControls.h"
#include "core/site/queue/UploadMarks.h"
#include "database/TMyDatabase.h"
#include "database/TableFields.h"
#include "database/server/BatchInsert.h"

namespace {

struct IdRange {
  int first;
  int last;
  auto operator<=>(const IdRange&) const = default;
};

constexpr IdRange kUrgent{1, 1'999};
constexpr IdRange kControl{2'000, 99'999};
constexpr IdRange kStatus{100'000, 139'999};
constexpr int kFirstOther = 140'000;

// Of timed commands that are due, those that go ahead of status requests and transfers, in this order: what a user has
// lost by an operator's save, then the ends of terms.
constexpr std::array kTakeRightsAway{RequestType::Download, RequestType::DownloadUserExpiry,
                                     RequestType::DownloadUserExpiryKvz};

const QDateTime kLongDue = QDate(2000, 1, 1).startOfDay();  // by the clock of whichever computer talks to the panels

constexpr size_t kInsertedTogether = 3;  // commands; for fewer the long statement isn't worth preparing
constexpr int kClearedAtOnce = 500;
constexpr int kMovedAtMost = 250'000;  // commands; that takes a second or two, on a server ten
constexpr int kLongQueue = 100;        // commands
constexpr int kTellInLongQueue = 200;  // milliseconds; showing each change would take longer than sending it

bool goesAhead(const Command& command) {
  return command.record == RecordType::User && command.data == kAhead;
}

IdRange idRange(const Command& command, int threshold) {
  const auto request = command.request;
  if (goesAhead(command)) return {threshold + 1, INT_MAX};
  const bool isControl = changesState(request) || request == RequestType::DrovanteerVersion ||
                         command.record == RecordType::Time || command.record == RecordType::SecurityPassword;
  if (isControl) return kControl;
  if (request == RequestType::HangupConnection || request == RequestType::GetNodeType) return kUrgent;
  if (request == RequestType::Status) return kStatus;
  return {kFirstOther, threshold - 1};
}

const QStringList kInserted{"SYSTEMNO",    "COMMANDID", "DESCRIPTION", "DEVTYPE", "REQTYPE",     "DROVANO",
                            "MASTERDEVNO", "DEVSTRTNO", "DEVFNSHNO",   "DATASTR", "SENDDATETIME"};

// One by one a server takes a second for the inputs of a panel, and they must be queued in one go.
void insertTogether(TMyDatabase& database, const std::vector<QVariantList>& commands) {
  const TableSchema& table = Schema::instance().table("CMDQUE");
  const QStringList fields = fieldNames(table);
  BatchInsert batch(database, table);
  for (const QVariantList& values : commands) {
    Row row;
    for (const QString& field : fields) row.append(field, values.value(kInserted.indexOf(field)));
    batch.add(std::move(row));
  }
  batch.finish();
}

void insertRows(TMyDatabase& database, const std::vector<QVariantList>& commands) {
  if (database.alias().engine == DatabaseAlias::Engine::Firebird && commands.size() >= kInsertedTogether)
    return insertTogether(database, commands);
  static const QString insert = QString(R"(INSERT INTO "CMDQUE" ("%1") VALUES (%2))")
                                    .arg(kInserted.join(R"(", ")"), QStringList(kInserted.size(), "?").join(", "));
  for (const QVariantList& values : commands) database.execute("CMDQUE", insert, values);
}

QueuedCommand queued(const Row& row) {
  QueuedCommand command;
  command.request = RequestType(row.integer("REQTYPE"));
  command.record = RecordType(row.integer("DEVTYPE"));
  command.panel = row.integer("DROVANO");
  command.master = row.integer("MASTERDEVNO");
  command.first = row.integer("DEVSTRTNO");
  command.last = row.integer("DEVFNSHNO");
  command.data = row.text("DATASTR");
  command.description = row.text("DESCRIPTION");
  command.system = row.integer("SYSTEMNO");
  command.id = row.integer("COMMANDID");
  command.sends = row.integer("TRANSCOUNT");
  command.due = localTime(row.dateTime("SENDDATETIME"));
  return command;
}

// Once it is done, all records of this type that the panel has are known here. An upload of all users is completed only
// when each panel has answered, which may take one that is away for months: each counts for itself.
bool tellsOfAll(TMyDatabase& database, const QueuedCommand& command) {
  if (command.record == RecordType::User && command.request == RequestType::Upload) {
    const QString completion = R"(SELECT "COMMANDID" FROM "CMDQUE" WHERE "SYSTEMNO" = ? AND "DROVANO" = ?
                                  AND "DEVTYPE" = ? AND "REQTYPE" = ?)";
    return !database
                .select("CMDQUE", database.limited(completion, 1),
                        {command.system, command.panel, int(command.record), int(RequestType::UploadComplete)})
                .empty();
  }
  if (command.request == RequestType::UploadComplete) return command.data != kGivenUpUpload;
  if (recordType(command.record).requests == RequestKind::Single) return command.request == RequestType::Download;
  return command.request == RequestType::Delete && command.first == 0 && command.last == 0;
}

// Where control commands stand, for the system and their range of ids. 0: any panel's.
QString controlsOf(int panel) {
  return R"("CMDQUE" WHERE "SYSTEMNO" = ? AND "COMMANDID" >= ? AND "COMMANDID" <= ?)" +
         (panel == 0 ? QString() : QString(R"( AND "DROVANO" = %1)").arg(panel));
}

// Timed commands have the ids above the threshold, and so do controls that are held.
bool belongsAbove(const Row& command) {
  const bool isHeld =
      command.integer("COMMANDID") >= kFirstOther && changesState(RequestType(command.integer("REQTYPE")));
  return isHeld || !command.isNothing("SENDDATETIME");
}

// Those from before the threshold was raised, or of a workplace that runs since then, get higher ids.
void keepTimedAbove(TMyDatabase& database, int system, int threshold, int highest) {
  const QString below = QString(R"( WHERE "SYSTEMNO" = ? AND "COMMANDID" <= ?
      AND ("SENDDATETIME" IS NOT NULL OR ("COMMANDID" >= %1 AND "REQTYPE" IN (%2))))")
                            .arg(kFirstOther)
                            .arg(controlRequests());
  const Row lowest =
      database.select("CMDQUE", R"(SELECT MIN("COMMANDID") AS "COMMANDID" FROM "CMDQUE")" + below, {system, threshold})
          .front();
  if (lowest.isNothing("COMMANDID")) return;
  const int further = std::max(threshold, highest) + 1 - lowest.integer("COMMANDID");
  database.execute("CMDQUE", R"(UPDATE "CMDQUE" SET "COMMANDID" = "COMMANDID" + ?)" + below,
                   {further, system, threshold});
  for (const QString field : {"START_CMD_ID", "END_CMD_ID"})
    database.execute("USERCMDS",
                     QString(R"(UPDATE "USERCMDS" SET "%1" = "%1" + ? WHERE "SYSTEMNO" = ? AND "%1" <= ?)").arg(field),
                     {further, system, threshold});
}

constexpr auto kMoveOnServer = R"(EXECUTE BLOCK ("SYSTEM" INTEGER = ?, "FIRST_ID" INTEGER = ?, "LAST_ID" INTEGER = ?,
                                                 "FREE_ID" INTEGER = ?) AS DECLARE "ID" INTEGER; BEGIN
    FOR SELECT "COMMANDID" FROM "CMDQUE"
        WHERE "SYSTEMNO" = :"SYSTEM" AND "COMMANDID" >= :"FIRST_ID" AND "COMMANDID" <= :"LAST_ID"
        ORDER BY "SYSTEMNO", "COMMANDID" INTO :"ID" DO BEGIN
      UPDATE "CMDQUE" SET "COMMANDID" = :"FREE_ID" WHERE "SYSTEMNO" = :"SYSTEM" AND "COMMANDID" = :"ID";
      "FREE_ID" = "FREE_ID" + 1;
    END
  END)";

// They get the ids from this one on. While that lasts no alarm is stored: a server that is asked for each command would
// take minutes, and one that took too long for all at once would pass for a silent one.
void moveDown(TMyDatabase& database, int system, const Rows& commands, int free) {
  constexpr size_t kPiece = 2000;
  const auto idAt = [&](size_t place) { return commands[std::min(place, commands.size() - 1)].integer("COMMANDID"); };
  size_t i = 0;
  while (i < commands.size() && idAt(i) == free + int(i)) ++i;  // no gap is below these
  const bool isOnServer = database.alias().engine == DatabaseAlias::Engine::Firebird;
  for (; isOnServer && i < commands.size(); i += kPiece)
    database.execute("CMDQUE", kMoveOnServer, {system, idAt(i), idAt(i + kPiece - 1), free + int(i)});
  for (; !isOnServer && i < commands.size(); ++i)
    database.execute("CMDQUE", R"(UPDATE "CMDQUE" SET "COMMANDID" = ? WHERE "SYSTEMNO" = ? AND "COMMANDID" = ?)",
                     {free + int(i), system, idAt(i)});
}

// What has a time is a timed command, whatever its id.
const QString kIsOrdinary = R"("SENDDATETIME" IS NULL AND "COMMANDID" <= ?)";

// Without it a server looks for a panel's ordinary commands among those of all panels.
const QString kInOrderOfPanel = R"( ORDER BY "SYSTEMNO", "DROVANO", "COMMANDID")";

// A panel out of use isn't told at all.
const QString kIsDue = R"("SENDDATETIME" <= ? AND EXISTS (SELECT 1 FROM "DROVA" WHERE
    "DROVA"."SYSTEMNO" = "CMDQUE"."SYSTEMNO" AND "DROVANTEERNO" = "DROVANO" AND "MODE" > 0))";

// One row, or none. Behind the ordinary commands come the starts and ends of users that are due: until his panel is
// told, somebody is let in there after his last day.
Rows firstToSend(TMyDatabase& database, const Session& session) {
  const auto first = [&](const QString& which, const QVariant& limit) {
    const QString commands = R"(SELECT "DESCRIPTION", "DROVANO" FROM "CMDQUE" WHERE "SYSTEMNO" = ? AND )";
    return database.select("CMDQUE", database.limited(commands + which, 1), {session.GlobalSystemNo, limit});
  };
  const Rows ordinary = first(kIsOrdinary + R"( ORDER BY "SYSTEMNO", "COMMANDID")", session.NonTimedCommandThreshold);
  if (!ordinary.empty()) return ordinary;
  return first(kIsDue + R"( ORDER BY "SYSTEMNO", "SENDDATETIME")", QDateTime::currentDateTime());
}

}  // namespace

QString Command::describe() const {
  return description.isEmpty() ? ReqTypeNames(request) + ' ' + DevTypeNames(record) + ' ' + extra : description;
}

void CommandCount::add(const Command& command, int howMany) {
  if (howMany == 0 || goesAhead(command)) return;  // for these there is always room
  OfRange& range = ranges_[idRange(command, INT_MAX).first];
  if (range.count == 0) range.first = command;
  range.count += howMany;
  total_ += howMany;
}

CommandQueue::CommandQueue(TMyDatabase& database, ShellServices& shell, const Session& session)
    : database_(database), shell_(shell), session_(session) {
  connect(&database, &TMyDatabase::rolledBack, this, &CommandQueue::forget);
  connect(&database, &TMyDatabase::changedElsewhere, this, &CommandQueue::forget);
  connect(&clearing_, &Steps::finished, this, [this](const LongJob::Outcome& outcome) {
    doomed_.clear();
    forget();
    if (outcome.error) tellFailure(shell_, *outcome.error, "The command queue could not be cleared.");
  });
}

void CommandQueue::forget() {
  heads_.reset();
  due_.reset();
  rowsChanged();
}

void CommandQueue::rowsChanged() {
  ++changes_;
  tellChange();
}

void CommandQueue::tellChange() {
  if (telling_) return;
  telling_ = true;
  QTimer::singleShot(shown_ < kLongQueue ? 0 : kTellInLongQueue, this, [this] {
    telling_ = false;
    showProgress();
    emit changed();
  });
}

void CommandQueue::showProgress() {
  try {
    const Rows first = firstToSend(database_, session_);
    shown_ = first.empty() ? 0 : count(session_.GlobalSystemNo);
    if (first.empty()) return shell_.showQueue(0, {});
    const QString description = first.front().text("DESCRIPTION");
    // Behind a modem it may take until somebody dials, and until then a lost card opens doors there.
    const auto panel = shell_.FindDrova(first.front().integer("DROVANO"));
    const QString state = panel && panel->onLine ? "Sending : " : "Waiting : ";
    shell_.showQueue(shown_, state + description +
                                 (description.contains("Download", Qt::CaseInsensitive) ? " to " : " from ") +
                                 "Drova (" + first.front().text("DROVANO") + ") ");
  } catch (const DatabaseError&) {
    // The strip shows the state after the next change.
  }
}

// 0 when none of these is taken. Those that are being cleared count as taken, or a new command would go with them.
// With BETWEEN a server, every other time, first collects all of the system's commands from another index.
int CommandQueue::highestId(int system, int first, int last) {
  const Rows highest = database_.select("CMDQUE",
                                        R"(SELECT MAX("COMMANDID") AS "COMMANDID" FROM "CMDQUE"
                                           WHERE "SYSTEMNO" = ? AND "COMMANDID" >= ? AND "COMMANDID" <= ?)",
                                        {system, first, last});
  return std::max(highest.front().integer("COMMANDID"), lastDoomed(system, first, last));
}

// The highest of these ids that is being cleared; 0 when none is.
int CommandQueue::lastDoomed(int system, int first, int last) const {
  int highest = 0;
  for (const Doomed& ids : doomed_)
    if (ids.system == system && ids.first <= last && ids.last >= first)
      highest = std::max(highest, std::min(ids.last, last));
  return highest;
}

std::optional<int> CommandQueue::NextCommandId(const Command& command, int howMany) {
  const auto [first, last] = idRange(command, session_.NonTimedCommandThreshold);
  const auto next = [&] { return std::max(first, highestId(session_.GlobalSystemNo, first, last) + 1); };
  int id = next();
  // A workplace with a lower threshold would take what comes behind its timed commands for such, and never send it.
  if (const auto highest =
          first == kFirstOther ? database_.find("CMDQUE", {session_.GlobalSystemNo, id - 1}) : std::nullopt;
      highest && belongsAbove(*highest)) {
    raiseTimed(session_.GlobalSystemNo);
    id = next();
  }
  if (id > last - howMany + 1 && closeGaps(first, last, howMany)) id = next();
  return id > last - howMany + 1 ? std::nullopt : std::optional(id);
}

bool CommandQueue::hasRoomForMany(RecordType record) {
  return NextCommandId({.request = RequestType::Download, .record = record}, kLeftToOthers).has_value();
}

// What waits for a panel that is away keeps its ids for weeks, while all that is sent to others comes above it. So once
// a quarter of the room above is used, some of the first move into the gaps for each command that is queued, in the
// order of sending, and the more the less room is left: the gaps are closed before the range ends.
void CommandQueue::closeSomeGaps(int first, int last, int highest, int added) {
  const int system = session_.GlobalSystemNo;
  Gaps& gaps = gaps_[first];
  if (gaps.system != system || highest < gaps.closedBelow) gaps = {system, first, first};
  const int end = first == kFirstOther ? last - kLeftToOthers : last;
  const int room = end - highest;
  if (isClearing() || room > (end - gaps.closedBelow) / 4 * 3) return;
  const qint64 pace = 2 + (highest - gaps.next) / std::max(1, room);
  gaps.toMove = int(std::min<qint64>(kMovedAtMost, gaps.toMove + pace * added));
  if (!std::exchange(isRoomMadeBetween_, false)) moveSome(first, last);
}

void CommandQueue::moveSome(int first, int last) {
  constexpr int kMovedAtOnce = 1000;  // on a server that takes half as long as queueing a change for as many panels
  const int system = session_.GlobalSystemNo;
  Gaps& gaps = gaps_[first];
  const int howMany = std::min(kMovedAtOnce, gaps.toMove);
  const Rows commands = commandsBetween(gaps.next, last, howMany);
  moveDown(database_, system, commands, gaps.next);
  gaps.toMove -= howMany;
  for (const Row& command : commands) {
    const int id = gaps.next++;
    if (!heads_ || served_ != system) continue;
    if (const auto head = heads_->find(command.integer("DROVANO")); head != heads_->end() && id < head->id)
      head->id = id;
  }
  if (int(commands.size()) < howMany) gaps = {system, first, gaps.next};
}

bool CommandQueue::makeRoom() {
  const Gaps& gaps = gaps_[kFirstOther];
  isRoomMadeBetween_ = true;
  if (isClearing() || gaps.system != session_.GlobalSystemNo || gaps.toMove == 0) return false;
  Transaction transaction(database_);
  moveSome(kFirstOther, session_.NonTimedCommandThreshold - 1);
  transaction.commit();
  rowsChanged();
  return true;
}

void CommandQueue::raiseTimed(int system) {
  const int threshold = session_.NonTimedCommandThreshold;
  Transaction transaction(database_);  // before it another workplace's last ones may be unseen
  keepTimedAbove(database_, system, threshold, highestId(system, threshold + 1, INT_MAX));
  transaction.commit();
  forget();
}

// In the order of sending. Timed ones aren't among them.
Rows CommandQueue::commandsBetween(int first, int last, int atMost) {
  const QString commands = R"(SELECT "COMMANDID", "DROVANO", "REQTYPE", "SENDDATETIME" FROM "CMDQUE"
                              WHERE "SYSTEMNO" = ? AND "COMMANDID" BETWEEN ? AND ? ORDER BY "SYSTEMNO", "COMMANDID")";
  const int system = session_.GlobalSystemNo;
  Rows found = database_.select("CMDQUE", database_.limited(commands, atMost), {system, first, last});
  if (std::ranges::none_of(found, belongsAbove)) return found;
  raiseTimed(system);
  return commandsBetween(first, last, atMost);
}

// At the end of the range, as where many commands are queued together, all gaps are closed at once if that makes room.
bool CommandQueue::closeGaps(int first, int last, int howMany) {
  const int system = session_.GlobalSystemNo;
  const int waiting = count(system, 0, kMovedAtMost + 1);
  if (isClearing() || waiting > kMovedAtMost || waiting > last - first + 1 - howMany) return false;
  Transaction transaction(database_);
  moveDown(database_, system, commandsBetween(first, last, kMovedAtMost), first);
  transaction.commit();
  forget();
  return true;
}

bool CommandQueue::checkRoom(const CommandCount& count, int left) {
  for (const auto& [firstId, needed] : count.ranges_) {
    const Command& command = needed.first;
    if (NextCommandId(command, needed.count + (firstId == kFirstOther ? left : 0))) continue;
    const IdRange range = idRange(command, session_.NonTimedCommandThreshold);
    const QString limit = firstId == kFirstOther
                              ? "the preference CmdThreshold sets how many fit"
                              : QString("at most %1 of this kind can wait").arg(range.last - range.first + 1);
    shell_.AddFailedCommand(QString("Non-Timed command threshold exceeded %1.%2.%3->%4 :%5")
                                .arg(session_.GlobalSystemNo)
                                .arg(command.panel)
                                .arg(command.first)
                                .arg(command.last)
                                .arg(command.describe()) +
                            QString(" (%1 commands refused; %2)").arg(count.total_).arg(limit));
    return false;
  }
  return true;
}

bool CommandQueue::AddCommands(const std::vector<Command>& commands) {
  if (commands.empty()) return true;
  if (database_.InTransaction()) return insert(commands);
  try {
    return insert(commands);
  } catch (const DatabaseError& error) {
    tellFailure(shell_, error);
    return false;
  }
}

bool CommandQueue::insert(const std::vector<Command>& commands) {
  const int system = session_.GlobalSystemNo;
  const int threshold = session_.NonTimedCommandThreshold;
  Transaction transaction(database_);  // before it another workplace's last commands may be unseen
  CommandCount count;
  for (const Command& command : commands) count.add(command);
  if (!checkRoom(count)) return false;
  std::map<IdRange, int> next;
  const auto takeId = [&](const Command& command) {
    const IdRange range = idRange(command, threshold);
    if (!next.contains(range)) next[range] = NextCommandId(command).value();
    return next[range]++;
  };
  std::vector<QVariantList> rows;
  QHash<int, int> firstIds;  // by panel
  for (const Command& command : commands) {
    const int id = takeId(command);
    rows.push_back({system, id, command.describe().left(60), int(command.record), int(command.request), command.panel,
                    command.master, command.first, command.last, command.data.left(20),
                    goesAhead(command) ? kLongDue : QVariant()});
    if (goesAhead(command)) {
      if (due_ && served_ == system) due_->add(command.panel, command.request);
    } else if (const int first = firstIds.value(command.panel); first == 0 || id < first) {
      firstIds[command.panel] = id;
    }
  }
  insertRows(database_, rows);
  if (heads_ && served_ == system)
    for (const auto& [panel, id] : firstIds.asKeyValueRange())
      if (Head& head = (*heads_)[panel]; head.id == 0 || id < head.id) head.id = id;
  for (const auto& [range, id] : next) closeSomeGaps(range.first, range.last, id - 1, int(commands.size()));
  transaction.commit();
  rowsChanged();
  return true;
}

int CommandQueue::AddTimedCommand(const Command& command, const QDateTime& due) {
  const int system = session_.GlobalSystemNo;
  const int threshold = session_.NonTimedCommandThreshold;
  Transaction transaction(database_);
  const Rows same =
      database_.select("CMDQUE",
                       R"(SELECT "COMMANDID" FROM "CMDQUE" WHERE "SYSTEMNO" = ? AND "DROVANO" = ?
                                        AND "DEVSTRTNO" = ? AND "DEVFNSHNO" = ? AND "DEVTYPE" = ? AND "REQTYPE" = ?
                                        AND "COMMANDID" > ?)",
                       {system, command.panel, command.first, command.last, int(command.record), int(command.request),
                        std::max(threshold, lastDoomed(system, threshold + 1, INT_MAX))});
  int id = 0;
  if (!same.empty()) {
    id = same.front().integer("COMMANDID");
    database_.update("CMDQUE", {system, id}, {{"SENDDATETIME", due}});
  } else {
    id = std::max(threshold, highestId(system, threshold + 1, INT_MAX)) + 1;
    database_.insert("CMDQUE", {{"SYSTEMNO", system},
                                {"COMMANDID", id},
                                {"DESCRIPTION", command.describe()},
                                {"DEVTYPE", int(command.record)},
                                {"REQTYPE", int(command.request)},
                                {"DROVANO", command.panel},
                                {"MASTERDEVNO", command.master},
                                {"DEVSTRTNO", command.first},
                                {"DEVFNSHNO", command.last},
                                {"DATASTR", command.data},
                                {"SENDDATETIME", due}});
  }
  transaction.commit();
  due_.reset();
  rowsChanged();
  return id;
}

std::optional<QueuedCommand> CommandQueue::next(int system, const std::vector<int>& wanted, const QDateTime& now) {
  if (std::exchange(served_, system) != system) {
    heads_.reset();
    due_.reset();
  }
  const auto ordinary = nextOrdinary(system, wanted);
  if (ordinary && ordinary->id < kStatus.first) return ordinary;
  for (const RequestType request : kTakeRightsAway)
    if (const auto urgent = nextTimed(system, wanted, now, request)) return urgent;
  return ordinary ? ordinary : nextTimed(system, wanted, now);
}

// One question for all panels: after another workplace's change a thousand would take a server longer than a tick.
CommandQueue::Heads& CommandQueue::heads(int system) {
  if (heads_) return *heads_;
  const QString first = database_.limited(R"(SELECT "COMMANDID" FROM "CMDQUE" "C" WHERE "C"."SYSTEMNO" = "P"."SYSTEMNO"
                                             AND "C"."DROVANO" = "P"."DROVANTEERNO"
                                             ORDER BY "C"."SYSTEMNO", "C"."DROVANO", "C"."COMMANDID")",
                                          1);
  Heads heads;
  for (const Row& row : database_.select(
           "CMDQUE",
           QString(R"(SELECT "DROVANTEERNO", (%1) AS "COMMANDID" FROM "DROVA" "P" WHERE "SYSTEMNO" = ?)").arg(first),
           {system}))
    if (const int id = row.integer("COMMANDID"); id != 0) heads[row.integer("DROVANTEERNO")].id = id;
  return heads_.emplace(std::move(heads));
}

std::optional<QueuedCommand> CommandQueue::nextOrdinary(int system, const std::vector<int>& wanted) {
  Heads& heads = this->heads(system);
  int panel = 0, lowest = 0;
  for (const int each : wanted)
    if (const auto head = heads.constFind(each); head != heads.constEnd() && head->heldBackAt != changes_ &&
                                                 !lastDoomed(system, head->id, head->id) &&
                                                 (lowest == 0 || head->id < lowest)) {
      lowest = head->id;
      panel = each;
    }
  if (lowest == 0) return std::nullopt;
  const auto command = first(system, panel);
  if (!command) {
    heads.remove(panel);
  } else if (command->due.isValid()) {
    raiseTimed(system);
  } else if (command->id != lowest) {
    heads[panel].id = command->id;
  } else if (!waitsForUploads(*command)) {
    return command;
  } else if (const auto other = firstThatNeedNotWait(system, panel)) {
    return other;
  } else {
    heads[panel].heldBackAt = changes_;
  }
  return nextOrdinary(system, wanted);
}

std::optional<QueuedCommand> CommandQueue::first(int system, int panel) {
  const Rows first = database_.select("CMDQUE",
                                      database_.limited(R"(SELECT * FROM "CMDQUE" WHERE "SYSTEMNO" = ?
                                                           AND "DROVANO" = ? AND "COMMANDID" <= ?
                                                           ORDER BY "SYSTEMNO", "DROVANO", "COMMANDID")",
                                                        1),
                                      {system, panel, session_.NonTimedCommandThreshold});
  return first.empty() ? std::nullopt : std::optional(queued(first.front()));
}

// The completion of users waits for those of all panels: each panel that has one asks the same.
bool CommandQueue::waitsForUploads(const QueuedCommand& command) {
  if (command.request != RequestType::UploadComplete) return false;
  if (command.record != RecordType::User) return isUploadWaiting(command.system, command.record, command.panel);
  if (userUploads_.first != changes_) userUploads_ = {changes_, isUploadWaiting(command.system, RecordType::User, 0)};
  return userUploads_.second;
}

// Controllers are known once their doors and lifts are, which are asked for behind everything else.
bool CommandQueue::isUploadWaiting(int system, RecordType type, int panel) const {
  QStringList types, requests;
  for (const RecordType each : uploadedWith(type)) types += QString::number(int(each));
  if (type == RecordType::DoorController)
    for (const RecordType each : {RecordType::Door, RecordType::Lift}) types += QString::number(int(each));
  for (const RequestType request : kUploads) requests += QString::number(int(request));
  QString uploads = QString(R"(SELECT "COMMANDID" FROM "CMDQUE" WHERE "SYSTEMNO" = ? AND "REQTYPE" IN (%1)
                               AND "DEVTYPE" IN (%2) AND EXISTS (SELECT 1 FROM "DROVA" "P"
                               WHERE "P"."SYSTEMNO" = "CMDQUE"."SYSTEMNO" AND "P"."DROVANTEERNO" = "DROVANO"
                               AND "P"."MODE" > 0))")
                        .arg(requests.join(", "), types.join(", "));
  if (panel != 0 && type != RecordType::User) uploads += QString(R"( AND "DROVANO" = %1)").arg(panel);
  return !database_.select("CMDQUE", database_.limited(uploads, 1), {system}).empty();
}

int CommandQueue::count(int system, int panel, int atMost) const {
  return countOf(system, kIsOrdinary, session_.NonTimedCommandThreshold, atMost, panel);
}

int CommandQueue::timedCount(int system) const {
  return countOf(system, R"("SENDDATETIME" >= ?)", QDate(1900, 1, 1).startOfDay(), kMostCounted + 1);
}

int CommandQueue::dueCount(int system, int panel) const {
  return countOf(system, R"("SENDDATETIME" <= ?)", QDateTime::currentDateTime(), kMostCounted + 1, panel);
}

int CommandQueue::countOf(int system, const QString& which, const QVariant& limit, int atMost, int panel) const {
  const QString commands = R"(SELECT "COMMANDID" FROM "CMDQUE" WHERE "SYSTEMNO" = ? AND )" + which +
                           (panel == 0 ? QString() : QString(R"( AND "DROVANO" = %1)").arg(panel) + kInOrderOfPanel);
  return database_
      .select("CMDQUE", R"(SELECT COUNT(*) AS "HOWMANY" FROM ()" + database_.limited(commands, atMost) + R"() "C")",
              {system, limit})
      .front()
      .integer("HOWMANY");
}

// Past a completion that has to wait: what is to be sent comes first, then other completions.
std::optional<QueuedCommand> CommandQueue::firstThatNeedNotWait(int system, int panel) {
  const QString select = R"(SELECT * FROM "CMDQUE" WHERE "SYSTEMNO" = ? AND "DROVANO" = ? AND )" + kIsOrdinary +
                         R"( AND "REQTYPE" %1 ?)" + kInOrderOfPanel;
  const QVariantList values{system, panel, session_.NonTimedCommandThreshold, int(RequestType::UploadComplete)};
  const Rows toSend = database_.select("CMDQUE", database_.limited(select.arg("<>"), 1), values);
  if (!toSend.empty()) return queued(toSend.front());
  for (const Row& row : database_.select("CMDQUE", select.arg("="), values))
    if (const QueuedCommand command = queued(row); !waitsForUploads(command)) return command;
  return std::nullopt;
}

std::optional<QueuedCommand> CommandQueue::nextTimed(int system, const std::vector<int>& wanted, const QDateTime& now,
                                                     std::optional<RequestType> request) {
  const int below =
      std::max(session_.NonTimedCommandThreshold, lastDoomed(system, session_.TimedCommandBase(), INT_MAX));
  std::set<int>& due = panelsWithDue(system, now)[request];
  const QString ofRequest = request ? QString(R"( AND "REQTYPE" = %1)").arg(int(*request)) : QString();
  for (const int panel : wanted) {
    if (!due.contains(panel)) continue;
    const Rows found = database_.select(
        "CMDQUE",
        database_.limited(R"(SELECT * FROM "CMDQUE" WHERE "SYSTEMNO" = ? AND "DROVANO" = ? AND "COMMANDID" > ?
                             AND "SENDDATETIME" <= ?)" +
                              ofRequest + R"( ORDER BY "SENDDATETIME", "COMMANDID")",
                          1),
        {system, panel, below, now});
    if (!found.empty()) return queued(found.front());
    due.erase(panel);
  }
  return std::nullopt;
}

CommandQueue::PanelsWithDue& CommandQueue::panelsWithDue(int system, const QDateTime& now) {
  // In autumn the clock is set back, and what was due before isn't for an hour.
  const bool isSetBack = due_ && onTheWall(now) < onTheWall(due_->since);
  if (due_ && due_->since <= now && !isSetBack && !(due_->until.isValid() && due_->until <= now)) return due_->panels;
  Due due{.panels = {}, .since = now, .until = {}};
  bool isAnyBelow = false;
  for (const Row& row : database_.select("CMDQUE",
                                         R"(SELECT "DROVANO", "REQTYPE", MIN("COMMANDID") AS "COMMANDID" FROM "CMDQUE"
                                            WHERE "SYSTEMNO" = ? AND "SENDDATETIME" <= ? GROUP BY "DROVANO", "REQTYPE")",
                                         {system, now})) {
    due.add(row.integer("DROVANO"), RequestType(row.integer("REQTYPE")));
    isAnyBelow |= row.integer("COMMANDID") <= session_.NonTimedCommandThreshold;
  }
  if (isAnyBelow) raiseTimed(system);
  const QString next = R"(SELECT "SENDDATETIME" FROM "CMDQUE" WHERE "SYSTEMNO" = ? AND "SENDDATETIME" > ?
                          ORDER BY "SYSTEMNO", "SENDDATETIME")";
  for (const Row& row : database_.select("CMDQUE", database_.limited(next, 1), {system, now}))
    due.until = localTime(row.dateTime("SENDDATETIME"));
  return due_.emplace(std::move(due)).panels;
}

std::optional<QueuedCommand> CommandQueue::find(int system, int id) {
  const auto row = database_.find("CMDQUE", {system, id});
  return row ? std::optional(queued(*row)) : std::nullopt;
}

int CommandQueue::idNow(const QueuedCommand& command) {
  const auto identity = [](const QueuedCommand& row) {
    return std::tie(row.request, row.record, row.panel, row.master, row.first, row.last, row.data, row.sends, row.due);
  };
  const auto isSame = [&](const QueuedCommand& row) { return identity(row) == identity(command); };
  if (const auto row = find(command.system, command.id); row && isSame(*row)) return command.id;
  const QString like = R"(SELECT * FROM "CMDQUE" WHERE "SYSTEMNO" = ? AND "DROVANO" = ? AND "DEVSTRTNO" = ?
                          AND "DEVFNSHNO" = ? AND "DEVTYPE" = ? AND "REQTYPE" = ? ORDER BY "COMMANDID")";
  const QVariantList values{command.system, command.panel,       command.first,
                            command.last,   int(command.record), int(command.request)};
  for (const Row& row : database_.select("CMDQUE", like, values))
    if (isSame(queued(row))) return row.integer("COMMANDID");
  return 0;
}

void CommandQueue::end(const QueuedCommand& command, bool isDone) {
  Transaction transaction(database_);
  if (const int id = idNow(command)) end(command.system, id, isDone);
  transaction.commit();
}

int CommandQueue::countSend(const QueuedCommand& command) {
  const int sends = command.sends + 1;
  database_.update("CMDQUE", {command.system, command.id}, {{"TRANSCOUNT", sends}});
  tellChange();
  return sends;
}

void CommandQueue::advance(int system, int id, int first) {
  database_.update("CMDQUE", {system, id}, {{"DEVSTRTNO", first}, {"TRANSCOUNT", 0}});
  tellChange();
}

void CommandQueue::end(int system, int id, bool isDone) {
  Transaction transaction(database_);
  const auto command = find(system, id);
  if (!command) return;
  if (isDone && tellsOfAll(database_, *command)) markSeen(database_, system, command->panel, command->record);
  if (!isDone && belongsToUpload(command->request)) abandonUpload(database_, system, command->record, command->panel);
  database_.remove("CMDQUE", {system, id});
  forgetUserCommand(*command);
  transaction.commit();
  rowsChanged();
}

void CommandQueue::forgetUserCommand(const QueuedCommand& command) {
  if (!command.due.isValid()) return;
  const QVariantList user{command.system, command.panel, command.first};
  for (const char* field : {"START_CMD_ID", "END_CMD_ID"})
    database_.execute("USERCMDS",
                      QString(R"(UPDATE "USERCMDS" SET "%1" = NULL WHERE "SYSTEMNO" = ? AND "DROVANO" = ?
                                 AND "DEVICENO" = ? AND "%1" = ?)")
                          .arg(field),
                      user + QVariantList{command.id});
  database_.execute("USERCMDS", R"(DELETE FROM "USERCMDS" WHERE "SYSTEMNO" = ? AND "DROVANO" = ? AND "DEVICENO" = ?
                                   AND "START_CMD_ID" IS NULL AND "END_CMD_ID" IS NULL)",
                    user);
}

void CommandQueue::removeAll(int system, int panel, Which which) {
  const QString place = panel == 0 ? R"( WHERE "SYSTEMNO" = ?)" : R"( WHERE "SYSTEMNO" = ? AND "DROVANO" = ?)";
  const QVariantList placeValues = panel == 0 ? QVariantList{system} : QVariantList{system, panel};
  QString where = place;
  QVariantList values = placeValues;
  if (which != Which::All) {
    where += which == Which::Timed ? R"( AND "COMMANDID" > ?)" : R"( AND "COMMANDID" <= ?)";
    values += session_.NonTimedCommandThreshold;
  }
  Transaction transaction(database_);
  for (const Row& row :
       database_.select("CMDQUE", R"(SELECT DISTINCT "DROVANO", "DEVTYPE", "REQTYPE" FROM "CMDQUE")" + where, values))
    if (belongsToUpload(RequestType(row.integer("REQTYPE"))))
      abandonUpload(database_, system, RecordType(row.integer("DEVTYPE")), row.integer("DROVANO"));
  database_.execute("CMDQUE", R"(DELETE FROM "CMDQUE")" + where, values);
  if (which != Which::Ordinary) database_.execute("USERCMDS", R"(DELETE FROM "USERCMDS")" + place, placeValues);
  transaction.commit();
  rowsChanged();
}

void CommandQueue::giveUpUploads(int system, int panel) {
  Transaction transaction(database_);
  for (const Row& row : database_.select("CMDQUE",
                                         R"(SELECT "COMMANDID", "REQTYPE" FROM "CMDQUE" WHERE "SYSTEMNO" = ?
                                            AND "DROVANO" = ? ORDER BY "SYSTEMNO", "DROVANO", "COMMANDID")",
                                         {system, panel}))
    if (belongsToUpload(RequestType(row.integer("REQTYPE")))) giveUp(system, row.integer("COMMANDID"));
  transaction.commit();
}

void CommandQueue::removeUserCompletions(int system) {
  database_.execute("CMDQUE", R"(DELETE FROM "CMDQUE" )" + userCompletions(system));
  rowsChanged();
}

void CommandQueue::removeDue(int system, int otherSystem, const QDateTime& after, const QDateTime& until) {
  const QString due = QString(R"("CMDQUE" WHERE "SYSTEMNO" = ? AND "SENDDATETIME" > ? AND "SENDDATETIME" <= ?
      AND COALESCE("DATASTR", '') <> '%1'
      AND EXISTS (SELECT 1 FROM "USRJRNL" "O" WHERE "O"."SYSTEMNO" = ? AND "O"."DEVICENO" = "CMDQUE"."DEVSTRTNO")
      AND EXISTS (SELECT 1 FROM "DROVA" "O" WHERE "O"."SYSTEMNO" = ? AND "O"."DROVANTEERNO" = "CMDQUE"."DROVANO"
                  AND "O"."MODE" > 0)
      AND NOT EXISTS (SELECT 1 FROM "CMDQUE" "O" WHERE "O"."SYSTEMNO" = ? AND "O"."DROVANO" = "CMDQUE"."DROVANO"
                      AND "O"."SENDDATETIME" <= ? AND COALESCE("O"."DATASTR", '') <> '%1'))")
                          .arg(kAhead);
  const QVariantList values{system, after, until, otherSystem, otherSystem, otherSystem, until};
  Transaction transaction(database_);
  for (const QString field : {"START_CMD_ID", "END_CMD_ID"})
    database_.execute(
        "USERCMDS",
        QString(R"(UPDATE "USERCMDS" SET "%1" = NULL WHERE "SYSTEMNO" = ? AND "%1" IN (SELECT "COMMANDID" FROM %2))")
            .arg(field, due),
        QVariantList{system} + values);
  database_.execute("USERCMDS", R"(DELETE FROM "USERCMDS" WHERE "SYSTEMNO" = ? AND "START_CMD_ID" IS NULL
                                   AND "END_CMD_ID" IS NULL)",
                    {system});
  database_.execute("CMDQUE", "DELETE FROM " + due, values);
  transaction.commit();
  rowsChanged();
}

void CommandQueue::clear(int system, Which which) {
  emit clearingBegins(which);
  if (which != Which::Ordinary) raiseTimed(system);  // those below the threshold are meant, too
  const int threshold = session_.NonTimedCommandThreshold;
  std::vector<IdRange> ranges;
  if (which != Which::Timed) ranges = {kUrgent, kControl, kStatus, {kFirstOther, threshold}};
  if (which != Which::Ordinary) ranges.push_back({threshold + 1, INT_MAX});
  std::vector<Doomed> doomed = doomed_;
  for (const auto& [first, last] : ranges)
    if (const int highest = highestId(system, first, last))
      doomed.push_back({system, first, highest, find(system, highest)});
  doomed_ = doomed;
  if (!doomed_.empty() && !isClearing()) clearing_.write([this] { return clearSome(); });
}

// From the end: what a killed program leaves is the queue as it would have been sent, only shorter. Another workplace
// may move some of them meanwhile, and queue others behind the last one. Of the ordinary commands only those go that
// have no time: after a start with a higher threshold timed ones can be among them. Held controls, which are among the
// timed commands and have no time, stay: somebody is being asked about them.
bool CommandQueue::clearSome() {
  Doomed& ids = doomed_.front();
  if (const int id = ids.highest ? idNow(*ids.highest) : 0) ids.last = id;
  const bool areTimed = ids.first > session_.NonTimedCommandThreshold;
  const QString where = QString(R"(WHERE "SYSTEMNO" = ? AND "COMMANDID" BETWEEN ? AND ? AND "SENDDATETIME" IS )") +
                        (areTimed ? "NOT NULL" : "NULL");
  std::vector<QueuedCommand> commands;
  for (const Row& row : database_.select(
           "CMDQUE",
           database_.limited(R"(SELECT * FROM "CMDQUE" )" + where + R"( ORDER BY "SYSTEMNO" DESC, "COMMANDID" DESC)",
                             kClearedAtOnce + 1),
           {ids.system, ids.first, ids.last}))
    commands.push_back(queued(row));
  std::optional<QueuedCommand> next;
  if (commands.size() > kClearedAtOnce) {
    next = commands.back();
    commands.pop_back();
  }

  std::set<std::pair<RecordType, int>> uploads;
  for (const QueuedCommand& command : commands) {
    if (belongsToUpload(command.request))
      uploads.insert({command.record, command.record == RecordType::User ? 0 : command.panel});
    forgetUserCommand(command);
  }
  for (const auto& [type, panel] : uploads) abandonUpload(database_, ids.system, type, panel);
  database_.execute("CMDQUE", R"(DELETE FROM "CMDQUE" )" + where,
                    {ids.system, next ? next->id + 1 : ids.first, ids.last});

  rowsChanged();
  if (next)
    ids = {ids.system, ids.first, next->id, next};
  else
    doomed_.erase(doomed_.begin());
  return !doomed_.empty();
}

int CommandQueue::waitingControls(int system, int panel) const {
  int waiting = 0;
  for (const Row& row : database_.select(
           "CMDQUE", R"(SELECT "REQTYPE", COUNT(*) AS "HOWMANY" FROM )" + controlsOf(panel) + R"( GROUP BY "REQTYPE")",
           {system, kControl.first, kControl.last}))
    if (changesState(RequestType(row.integer("REQTYPE")))) waiting += row.integer("HOWMANY");
  return waiting;
}

std::vector<QueuedCommand> CommandQueue::takeControls(int system, int panel) {
  std::vector<QueuedCommand> controls;
  std::set<int> requests;
  Transaction transaction(database_);
  const QString inRange = controlsOf(panel);
  const QVariantList range{system, kControl.first, kControl.last};
  for (const Row& row : database_.select("CMDQUE", "SELECT * FROM " + inRange + R"( ORDER BY "COMMANDID")", range))
    if (const QueuedCommand command = queued(row); changesState(command.request)) {
      controls.push_back(command);
      requests.insert(int(command.request));
    }
  for (const int request : requests)
    database_.execute("CMDQUE", "DELETE FROM " + inRange + R"( AND "REQTYPE" = ?)", range + QVariantList{request});
  transaction.commit();
  if (!controls.empty()) rowsChanged();
  return controls;
}

bool CommandQueue::isAnyUserWaiting(int system, Which which) const {
  const auto isAny = [&](const QString& where, const QVariantList& values) {
    const QString commands = R"(SELECT "COMMANDID" FROM "CMDQUE" WHERE "SYSTEMNO" = ? AND )" + where;
    return !database_.select("CMDQUE", database_.limited(commands, 1), QVariantList{system} + values).empty();
  };
  const auto& [download, expiry, expiryKvz] = kTakeRightsAway;
  return isAny(R"("COMMANDID" <= ? AND "DEVTYPE" = ? AND "REQTYPE" IN (?, ?))",
               {session_.NonTimedCommandThreshold, int(RecordType::User), int(RequestType::Download),
                int(RequestType::Delete)}) ||
         (which == Which::All && isAny(R"("REQTYPE" IN (?, ?, ?) AND )" + kIsDue,
                                       {int(download), int(expiry), int(expiryKvz), QDateTime::currentDateTime()}));
}

std::set<int> CommandQueue::panelsToProgram(int system) const {
  const QString changes = R"(SELECT DISTINCT "DROVANO" FROM "CMDQUE" WHERE "SYSTEMNO" = ? AND "COMMANDID" <= ?
                             AND "DEVTYPE" NOT IN (?, ?, ?) AND "REQTYPE" IN (?, ?))";
  std::set<int> panels;
  for (const Row& row :
       database_.select("CMDQUE", changes,
                        {system, session_.NonTimedCommandThreshold, int(RecordType::User), int(RecordType::Time),
                         int(RecordType::SecurityPassword), int(RequestType::Download), int(RequestType::Delete)}))
    panels.insert(row.integer("DROVANO"));
  return panels;
}

std::set<int> CommandQueue::usersToDelete(int system) const {
  const QString deletions =
      R"(SELECT DISTINCT "DEVSTRTNO" FROM "CMDQUE" WHERE "SYSTEMNO" = ? AND "DEVTYPE" = ? AND "REQTYPE" = ?)";
  std::set<int> users;
  for (const Row& row :
       database_.select("CMDQUE", deletions, {system, int(RecordType::User), int(RequestType::Delete)}))
    users.insert(row.integer("DEVSTRTNO"));
  return users;
}

// All records of a master's may go with one command.
bool CommandQueue::isChangeWaiting(int system, RecordType type, int panel, int device, int master) const {
  using enum RequestType;
  QStringList changes;
  for (const RequestType request :
       {Download, DownloadDescription, DownloadDoorTrigger, Delete, DeleteDescription, DeleteDoorTrigger})
    changes += QString::number(int(request));
  const QString whose = master != 0   ? R"("DEVSTRTNO" <= ? AND "DEVFNSHNO" >= ? AND "MASTERDEVNO" = ?)"
                        : device != 0 ? R"("DEVSTRTNO" = ?)"
                                      : R"("DEVSTRTNO" >= ?)";
  const QVariantList numbers = master == 0 ? QVariantList{device} : QVariantList{device, device, master};
  const QString sql = QString(R"(SELECT "COMMANDID" FROM "CMDQUE" WHERE "SYSTEMNO" = ? AND "DROVANO" = ? AND %1
                                 AND "DEVTYPE" = ? AND ("REQTYPE" IN (%2) OR "SENDDATETIME" <= ?))")
                          .arg(whose, changes.join(", "));
  return std::ranges::any_of(uploadedWith(type), [&](RecordType each) {
    return !database_
                .select("CMDQUE", database_.limited(sql, 1),
                        QVariantList{system, panel} + numbers + QVariantList{int(each), QDateTime::currentDateTime()})
                .empty();
  });
}
