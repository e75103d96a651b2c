/*
 * Compares what a panel answered to an upload with the marks, waiting commands and records stored
 * here. leavesOutRecords only judges the answer, while keepWhatIsNewer and noteWhatIsFound edit
 * the list of changes before it is used. The sign they share is the TAG field: a change that
 * carries it confirms that the panel has the record. keepWhatIsNewer may cut a change down to that
 * sign, and noteWhatIsFound takes the sign away where it proves nothing.
 */
#include "panel/engine/commands/UploadAnswers.h"

#include "core/records/ArmingStationNumbers.h"
#include "core/site/TDataModule1.h"
#include "core/site/queue/UploadMarks.h"

namespace {

// Most often the panel is only read. Then one question serves for all records of an answer.
bool isAnythingToSend(TDataModule1& site, const QueuedCommand& upload) {
  const QString others = QString(R"(SELECT "COMMANDID" FROM "CMDQUE" WHERE "SYSTEMNO" = ? AND "DROVANO" = ?
                                    AND "REQTYPE" NOT IN (%1, %2, %3, %4)
                                    ORDER BY "SYSTEMNO", "DROVANO", "COMMANDID")")
                             .arg(int(RequestType::Upload))
                             .arg(int(RequestType::UploadDescription))
                             .arg(int(RequestType::UploadDoorTrigger))
                             .arg(int(RequestType::UploadComplete));
  return !site.database.select("CMDQUE", site.database.limited(others, 1), {upload.system, upload.panel}).empty();
}

// The second event flags of arming stations and doors come in one reply.
RecordType typeOf(const Command& command, int device) {
  if (command.request != RequestType::UploadDoorTrigger) return command.record;
  return isArmingStation(device) ? RecordType::ArmingStation : RecordType::Door;
}

// Names, and the event flags of doors, come behind their records. Where nothing of them is known here yet, nobody can
// have changed it, and a download without them would take them from the panel.
bool completesRecord(TMyDatabase& database, const QueuedCommand& command, const RecordChange& change) {
  const bool comesBehind =
      command.request == RequestType::UploadDescription || command.request == RequestType::UploadDoorTrigger;
  if (!comesBehind) return false;
  const QStringList& key = Schema::instance().table(change.table).key;
  // The values must stand in the order of the schema's key, since find gets them without field
  // names.
  QVariantList values;
  for (const QString& field : key) values += change.row.value(field);
  const auto stored = database.find(change.table, values);
  // Key fields and TAG don't count. One other field that already has a value here is enough to
  // refuse the change, and without a stored record there is nothing to complete.
  return stored && std::ranges::all_of(change.row, [&](const Row::Field& field) {
           return key.contains(field.first) || field.first == "TAG" || stored->isNothing(field.first);
         });
}

// Whether it changes a record of this table, or what belongs to one.
bool isAbout(const TableSchema& table, const RecordChange& change) {
  const QStringList& key = Schema::instance().table(change.table).key;
  // A table belongs to a record when its key begins with the whole key of the record's table, as
  // with (A, B, C, D) under (A, B, C). Added rows of such a table don't count as being about the
  // record, so keepWhatIsNewer lets them through.
  const bool belongsToOne = key.size() >= table.key.size() && key.first(table.key.size()) == table.key;
  return (change.table == table.name || (belongsToOne && change.kind != RecordChange::Add)) &&
         change.row.has(table.key.back());
}

// That the panel has the record, and nothing else of what it says.
std::optional<RecordChange> confirmationIn(const RecordChange& change) {
  // Without a TAG the answer confirms nothing, and the caller drops the change altogether.
  if (change.kind != RecordChange::Store || !change.row.has("TAG")) return std::nullopt;
  Row confirmed{{"TAG", change.row.value("TAG")}};
  for (const QString& field : Schema::instance().table(change.table).key) confirmed.set(field, change.row.value(field));
  return RecordChange{.kind = RecordChange::Update, .table = change.table, .row = confirmed};
}

}  // namespace

bool leavesOutRecords(TMyDatabase& database, const QueuedCommand& command, const CodecOutcome& outcome) {
  if (!isUpload(command.request)) return false;
  // The first of the types uploaded together gives the main table; records are counted by the last
  // field of its key.
  const QString table = recordType(uploadedWith(command.record).front()).table;
  QSet<int> brought;
  for (const RecordChange& change : outcome.changes)
    if (change.table == table) brought += change.row.integer(Schema::instance().table(table).key.back());
  // A deletion for a device that the answer also brings is part of replacing it. One for a device
  // that it doesn't bring means that the record is missing there.
  const bool removesFromOthers = std::ranges::any_of(outcome.changes, [&](const RecordChange& change) {
    return change.kind == RecordChange::Delete && !brought.contains(change.row.integer("DEVICENO"));
  });
  if (removesFromOthers) return true;
  // Marks beyond the point the answer reached prove nothing yet: asked up to 200 and answered up
  // to 50, a mark at 60 isn't missed.
  const int last = std::min(outcome.lastDevice, command.last);
  const QList<int> marked = markedRecords(database, command, last);
  return !std::ranges::all_of(marked, [&](int device) { return brought.contains(device); });
}

void keepWhatIsNewer(TDataModule1& site, const QueuedCommand& command, std::vector<RecordChange>& changes) {
  if (!isUpload(command.request) && command.request != RequestType::UploadDoorTrigger) return;
  QString name = recordType(uploadedWith(command.record).front()).table;
  if (name.isEmpty() && !changes.empty()) name = changes.back().table;  // it shares the row of another type
  if (name.isEmpty() || !isAnythingToSend(site, command)) return;
  const TableSchema& table = Schema::instance().table(name);
  const QString& number = table.key.back();
  // The master belongs to the question only where the key has more than three fields; elsewhere 0
  // stands for none.
  const int master = table.key.size() > 3 ? command.master : 0;
  // An answer can hold several changes for one device, so the queue is asked once per device and
  // the result kept for the rest.
  QHash<int, bool> isNewer;  // by device
  std::erase_if(changes, [&](RecordChange& change) {
    if (!isAbout(table, change)) return false;
    // Where the key ends with the panel's own number there is a single record per panel, and it is
    // asked for as device 0.
    const int device = number == "DROVANTEERNO" ? 0 : change.row.integer(number);
    if (!isNewer.contains(device))
      isNewer[device] =
          site.queue.isChangeWaiting(command.system, typeOf(command, device), command.panel, device, master);
    if (!isNewer[device] || completesRecord(site.database, command, change)) return false;
    // A change with a TAG is replaced in place and stays in the list; returning true erases the
    // others.
    const auto confirmation = confirmationIn(change);
    if (confirmation) change = *confirmation;
    return !confirmation;
  });
}

void noteWhatIsFound(TMyDatabase& database, const QueuedCommand& command, std::vector<RecordChange>& changes) {
  const QString table = recordType(uploadedWith(command.record).front()).table;
  if (table.isEmpty()) return;
  const QString& number = Schema::instance().table(table).key.back();
  const auto isConfirmed = [&](const RecordChange& change) { return change.table == table && change.row.has("TAG"); };
  QStringList confirmed;
  for (const RecordChange& change : changes)
    if (isConfirmed(change)) confirmed += change.row.text(number);
  // The numbers are collected first so that one call can settle them all; the second pass then
  // removes the TAG from those it returns.
  const QSet<int> others = takenOutOfUpload(database, command, confirmed);
  for (RecordChange& change : changes)
    if (isConfirmed(change) && others.contains(change.row.integer(number))) change.row.remove("TAG");
  // isConfirmed looks at the TAG, so this must follow the removal: users whose confirmation was
  // just taken away don't count as found.
  if (command.record == RecordType::User && std::ranges::any_of(changes, isConfirmed))
    noteUsersFound(database, command.system, command.panel);
}
