#include "core/CommandQueue.h"

#include <QTimer>
#include <map>

#include "core/Session.h"
#include "core/ShellServices.h"
#include "database/TMyDatabase.h"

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

IdRange idRange(const Command& command, int threshold) {
  const auto request = command.request;
  const bool isControl = (request >= RequestType::Arm && request <= RequestType::Deisolate) ||
                         (request >= RequestType::Open && request <= RequestType::Secure) ||
                         request == RequestType::DrovanteerVersion || command.record == RecordType::Time ||
                         command.record == RecordType::SecurityPassword;
  if (isControl) return kControl;
  if (request == RequestType::HangupConnection || request == RequestType::GetNodeType) return kUrgent;
  if (request == RequestType::Status) return kStatus;
  return {kFirstOther, threshold - 1};
}

const QString kInsert =
    R"(INSERT INTO "CMDQUE" ("SYSTEMNO", "COMMANDID", "DESCRIPTION", "DEVTYPE", "REQTYPE", "DROVANO",
    "MASTERDEVNO", "DEVSTRTNO", "DEVFNSHNO", "DATASTR") VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?))";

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
  command.due = row.dateTime("SENDDATETIME");
  return command;
}

}  // namespace

QString Command::describe() const {
  return description.isEmpty() ? ReqTypeNames(request) + ' ' + DevTypeNames(record) + ' ' + extra : description;
}

CommandQueue::CommandQueue(TMyDatabase& database, ShellServices& shell, const Session& session)
    : database_(database), shell_(shell), session_(session) {
  connect(&database, &TMyDatabase::rolledBack, this, &CommandQueue::forget);
  connect(&database, &TMyDatabase::changedElsewhere, this, &CommandQueue::forget);
}

void CommandQueue::forget() {
  systems_.clear();
  tellChange();
}

void CommandQueue::tellChange() {
  if (telling_) return;
  telling_ = true;
  QTimer::singleShot(0, this, [this] {
    telling_ = false;
    emit changed();
  });
}

CommandQueue::Panels& CommandQueue::panels(int system) const {
  if (const auto known = systems_.find(system); known != systems_.end()) return *known;
  Panels waiting;
  for (const Row& row :
       database_.select("CMDQUE",
                        R"(SELECT "DROVANO", COUNT(*) AS "HOWMANY", MIN("COMMANDID") AS "COMMANDID" FROM "CMDQUE"
              WHERE "SYSTEMNO" = ? AND "COMMANDID" <= ? GROUP BY "DROVANO")",
                        {system, session_.NonTimedCommandThreshold})) {
    Waiting& panel = waiting[row.integer("DROVANO")];
    panel.count = row.integer("HOWMANY");
    panel.lowest = row.integer("COMMANDID");
  }
  for (const Row& row :
       database_.select("CMDQUE",
                        R"(SELECT "DROVANO", COUNT(*) AS "HOWMANY", MIN("SENDDATETIME") AS "SENDDATETIME" FROM "CMDQUE"
              WHERE "SYSTEMNO" = ? AND "COMMANDID" > ? GROUP BY "DROVANO")",
                        {system, session_.NonTimedCommandThreshold})) {
    Waiting& panel = waiting[row.integer("DROVANO")];
    panel.timed = row.integer("HOWMANY");
    panel.due = row.dateTime("SENDDATETIME");
  }
  return *systems_.insert(system, waiting);
}

void CommandQueue::look(int system, int panel) {
  const int threshold = session_.NonTimedCommandThreshold;
  Waiting& waiting = panels(system)[panel];
  const Rows lowest = database_.select(
      "CMDQUE", R"(SELECT MIN("COMMANDID") AS "COMMANDID" FROM "CMDQUE" WHERE "SYSTEMNO" = ? AND "DROVANO" = ?)",
      {system, panel});
  const int id = lowest.front().integer("COMMANDID");
  waiting.lowest = id <= threshold ? id : 0;
  if (waiting.timed == 0) {
    waiting.due = {};
    return;
  }
  waiting.due = database_
                    .select("CMDQUE",
                            R"(SELECT MIN("SENDDATETIME") AS "SENDDATETIME" FROM "CMDQUE"
                               WHERE "SYSTEMNO" = ? AND "DROVANO" = ? AND "COMMANDID" > ?)",
                            {system, panel, threshold})
                    .front()
                    .dateTime("SENDDATETIME");
}

std::optional<int> CommandQueue::NextCommandId(const Command& command, int howMany) {
  const IdRange range = idRange(command, session_.NonTimedCommandThreshold);
  const Rows highest = database_.select("CMDQUE",
                                        R"(SELECT MAX("COMMANDID") AS "COMMANDID" FROM "CMDQUE"
                                           WHERE "SYSTEMNO" = ? AND "COMMANDID" BETWEEN ? AND ?)",
                                        {session_.GlobalSystemNo, range.first, range.last});
  const int next = highest.front().isNothing("COMMANDID") ? range.first : highest.front().integer("COMMANDID") + 1;
  if (next + howMany - 1 > range.last) return std::nullopt;
  return next;
}

bool CommandQueue::AddCommands(const std::vector<Command>& commands) {
  if (commands.empty()) return true;
  const int system = session_.GlobalSystemNo;
  const int threshold = session_.NonTimedCommandThreshold;
  std::map<IdRange, int> howMany;
  for (const Command& command : commands) ++howMany[idRange(command, threshold)];

  Transaction transaction(database_);
  std::map<IdRange, int> next;
  for (const Command& command : commands) {
    const IdRange range = idRange(command, threshold);
    if (!next.contains(range)) {
      const auto id = NextCommandId(command, howMany[range]);
      if (!id) {
        shell_.AddFailedCommand(
            QString("Non-Timed command threshold exceeded %1.%2.%3->%4 :%5")
                .arg(system)
                .arg(command.panel)
                .arg(command.first)
                .arg(command.last)
                .arg(command.describe()) +
            QString(" (%1 commands refused; the preference CmdThreshold sets how many fit)").arg(commands.size()));
        return false;
      }
      next[range] = *id;
    }
    database_.execute("CMDQUE", kInsert,
                      {system, next[range]++, command.describe().left(60), int(command.record), int(command.request),
                       command.panel, command.master, command.first, command.last, command.data.left(20)});
  }
  transaction.commit();
  systems_.remove(system);
  tellChange();
  return true;
}

int CommandQueue::AddTimedCommand(const Command& command, const QDateTime& due) {
  const int system = session_.GlobalSystemNo;
  Transaction transaction(database_);
  const Rows same = database_.select("CMDQUE",
                                     R"(SELECT "COMMANDID" FROM "CMDQUE" WHERE "SYSTEMNO" = ? AND "DROVANO" = ?
                                        AND "DEVSTRTNO" = ? AND "DEVFNSHNO" = ? AND "DEVTYPE" = ? AND "REQTYPE" = ?
                                        AND "COMMANDID" > ?)",
                                     {system, command.panel, command.first, command.last, int(command.record),
                                      int(command.request), session_.NonTimedCommandThreshold});
  int id = 0;
  if (!same.empty()) {
    id = same.front().integer("COMMANDID");
    database_.update("CMDQUE", {system, id}, {{"SENDDATETIME", due}});
  } else {
    const Rows highest = database_.select(
        "CMDQUE", R"(SELECT MAX("COMMANDID") AS "COMMANDID" FROM "CMDQUE" WHERE "SYSTEMNO" = ? AND "COMMANDID" > ?)",
        {system, session_.NonTimedCommandThreshold});
    id = std::max(session_.TimedCommandBase(), highest.front().integer("COMMANDID") + 1);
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
  systems_.remove(system);
  tellChange();
  return id;
}

std::optional<QueuedCommand> CommandQueue::next(int system, const std::vector<int>& wanted, const QDateTime& now) {
  const Panels& waiting = panels(system);
  int lowest = 0;
  for (int panel : wanted)
    if (const int id = waiting.value(panel).lowest; id != 0 && (lowest == 0 || id < lowest)) lowest = id;
  if (lowest != 0) return find(system, lowest);

  for (int panel : wanted) {
    const QDateTime due = waiting.value(panel).due;
    if (!due.isValid() || due > now) continue;
    const Rows found = database_.select(
        "CMDQUE",
        database_.limited(R"(SELECT * FROM "CMDQUE" WHERE "SYSTEMNO" = ? AND "DROVANO" = ? AND "COMMANDID" > ?
                             AND "SENDDATETIME" <= ? ORDER BY "SENDDATETIME", "COMMANDID")",
                          1),
        {system, panel, session_.NonTimedCommandThreshold, now});
    if (!found.empty()) return queued(found.front());
  }
  return std::nullopt;
}

std::optional<QueuedCommand> CommandQueue::find(int system, int id) {
  const auto row = database_.find("CMDQUE", {system, id});
  return row ? std::optional(queued(*row)) : std::nullopt;
}

int CommandQueue::countSend(const QueuedCommand& command) {
  const int sends = command.sends + 1;
  database_.update("CMDQUE", {command.system, command.id}, {{"TRANSCOUNT", sends}});
  return sends;
}

void CommandQueue::advance(const QueuedCommand& command, int first) {
  database_.update("CMDQUE", {command.system, command.id}, {{"DEVSTRTNO", first}, {"TRANSCOUNT", 0}});
}

void CommandQueue::remove(int system, int id) {
  Transaction transaction(database_);
  const auto command = find(system, id);
  if (!command) return;
  const bool isTimed = id > session_.NonTimedCommandThreshold;
  database_.remove("CMDQUE", {system, id});
  if (isTimed) {
    for (const char* field : {"START_CMD_ID", "END_CMD_ID"})
      database_.execute("USERCMDS",
                        QString(R"(UPDATE "USERCMDS" SET "%1" = NULL WHERE "SYSTEMNO" = ? AND "%1" = ?)").arg(field),
                        {system, id});
    database_.execute("USERCMDS", R"(DELETE FROM "USERCMDS" WHERE "SYSTEMNO" = ? AND "START_CMD_ID" IS NULL
                                     AND "END_CMD_ID" IS NULL)",
                      {system});
  }
  transaction.commit();
  Waiting& waiting = panels(system)[command->panel];
  --(isTimed ? waiting.timed : waiting.count);
  look(system, command->panel);
  tellChange();
}

void CommandQueue::removeAll(int system, int panel) {
  Transaction transaction(database_);
  if (panel == 0)
    database_.remove("CMDQUE", {system});
  else
    database_.execute("CMDQUE", R"(DELETE FROM "CMDQUE" WHERE "SYSTEMNO" = ? AND "DROVANO" = ?)", {system, panel});
  if (panel == 0)
    database_.remove("USERCMDS", {system});
  else
    database_.remove("USERCMDS", {system, panel});
  transaction.commit();
  systems_.remove(system);
  tellChange();
}

bool CommandQueue::isUploadWaiting(int system, RecordType type, int panel) {
  const QString ofPanel = panel == 0 ? "" : R"( AND "DROVANO" = ?)";
  QVariantList values{system, int(type), int(RequestType::Upload), int(RequestType::UploadDescription)};
  if (panel != 0) values += panel;
  return !database_
              .select("CMDQUE",
                      database_.limited(R"(SELECT "COMMANDID" FROM "CMDQUE" WHERE "SYSTEMNO" = ? AND "DEVTYPE" = ?
                                           AND "REQTYPE" IN (?, ?))" +
                                            ofPanel,
                                        1),
                      values)
              .empty();
}

int CommandQueue::count(int system) const {
  int sum = 0;
  for (const Waiting& panel : panels(system)) sum += panel.count;
  return sum;
}

int CommandQueue::count(int system, int panel) const {
  return panels(system).value(panel).count;
}

int CommandQueue::timedCount(int system) const {
  int sum = 0;
  for (const Waiting& panel : panels(system)) sum += panel.timed;
  return sum;
}
