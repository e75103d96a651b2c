/*
 * Tracks in the TAG field of the record tables what an upload has yet to confirm. Records are
 * marked 'T' beforehand; what still has the mark at the end wasn't confirmed. 'F' means confirmed
 * or no longer pending, and null that a command took the record out of the upload. Whether an
 * upload runs is read from its UploadComplete command in CMDQUE: once that carries kGivenUpUpload,
 * completions no longer matches it, though it stays in the queue. All this state is in the
 * database, none in memory.
 */
#include "core/site/queue/UploadMarks.h"

#include "core/records/UnseenRecords.h"
#include "core/site/queue/CommandQueue.h"
#include "database/TMyDatabase.h"

namespace {

constexpr int kMarkedAtOnce = 250;
constexpr int kMoreThanAnswerBrings = 256;  // records: it has fewer bytes
// In SQL a comparison with null isn't true, so without the first test records that have no tag
// would never be marked.
const QString kUnmarked = R"( AND ("TAG" IS NULL OR "TAG" <> 'T'))";

// The number of the record that no panel lacks; 0: there is none.
int inEveryPanel(RecordType type) {
  constexpr int kAllAreas = 1, kServiceZone = 25;
  if (type == RecordType::AreaGroup) return kAllAreas;
  return type == RecordType::TimeZone || type == RecordType::SoftTimeZone ? kServiceZone : 0;
}

// Of this type's uploads that aren't given up, as a condition on CMDQUE. Users are the system's; panel by panel, so
// that an index serves.
QString completions(int system, RecordType type, int panel) {
  const QString all = QString(R"(SELECT "DROVANTEERNO" FROM "DROVA" WHERE "SYSTEMNO" = %1)").arg(system);
  // The values are written into the text, so it has no placeholders and can be set into another
  // statement without disturbing the order of that one's values. The test for null keeps
  // completions without any DATASTR.
  return QString(R"(WHERE "SYSTEMNO" = %1 AND "DROVANO" IN (%2) AND "DEVSTRTNO" = 0 AND "DEVFNSHNO" = 0
                    AND "DEVTYPE" = %3 AND "REQTYPE" = %4 AND ("DATASTR" IS NULL OR "DATASTR" <> '%5'))")
      .arg(QString::number(system), type == RecordType::User ? all : QString::number(panel))
      .arg(int(wholeOf(type)))
      .arg(int(RequestType::UploadComplete))
      .arg(kGivenUpUpload);
}

// The marked records of one panel, or of the whole system when the table knows no panels.
struct Marked {
  // Builds where and values side by side: each "?" needs its value at the same place, and callers
  // append theirs behind. When the type has no table or the table no TAG, canBeMarked stays false
  // and where isn't to be used.
  Marked(int system, RecordType type, int panel) : table(recordType(wholeOf(type)).table) {
    const TableSchema* schema = table.isEmpty() ? nullptr : Schema::instance().find(table);
    canBeMarked = schema && schema->field("TAG");
    if (!canBeMarked) return;
    values = {system};
    if (schema->field("DROVANTEERNO")) {
      where += R"( AND "DROVANTEERNO" = ?)";
      values += panel;
    }
    hasNumbers = schema->field("DEVICENO");
    number = schema->key.back();
  }

  // Of those with a master only his.
  void ofMaster(int master) {
    // When the key ends in DEVICENO, that is the record's own number and there is no master to
    // filter by. Otherwise DEVICENO holds the master. Call this before further values are
    // appended.
    if (number == "DEVICENO") return;
    where += R"( AND "DEVICENO" = ?)";
    values += master;
  }

  QString table;
  QString number;
  QString where = R"( WHERE "SYSTEMNO" = ?)";
  QVariantList values;
  bool canBeMarked = false;
  bool hasNumbers = false;
};

}  // namespace

QList<RecordType> uploadedWith(RecordType type) {
  if (wholeOf(type) == RecordType::DoorGroup)
    return {RecordType::DoorGroup, RecordType::DoorGroupLow, RecordType::DoorGroupHigh};
  return {type};
}

// Settings without a TAG are mere defaults, and stay so if the panel doesn't answer.
void MarkPendingChanges(TMyDatabase& database, int system, RecordType type, int panel, int from, int master) {
  Marked records(system, type, panel);
  if (!records.canBeMarked) return;
  if (records.hasNumbers) {
    // A master replaces the lower limit: from 10 without a master marks numbers from 10 up, while
    // master 3 marks all that belongs to 3, whatever from is.
    records.where += master == 0 ? R"( AND "DEVICENO" >= ?)" : R"( AND "DEVICENO" = ?)";
    records.values += master == 0 ? from : master;
  }
  const QString unmarked = isFilledIn(type) ? R"( AND "TAG" = 'F')" : kUnmarked;
  database.execute(records.table, "UPDATE \"" + records.table + R"(" SET "TAG" = 'T')" + records.where + unmarked,
                   records.values);
}

bool isAnyConfirmed(TMyDatabase& database, const QueuedCommand& completion) {
  const RecordType type = wholeOf(completion.record);
  Marked records(completion.system, type, completion.panel);
  // Where confirmation can't be read from the table, the answer is yes.
  if (!records.canBeMarked || !records.hasNumbers) return true;
  // A record that no panel lacks proves nothing: if only area group 1 was confirmed, the answer is
  // no. One row is enough, hence the limit.
  const QString confirmed = QString(R"(SELECT "TAG" FROM "%1" %2 AND "DEVICENO" >= ? AND "DEVICENO" <> ?
                                       AND "TAG" = 'F')")
                                .arg(records.table, records.where);
  return !database
              .select(records.table, database.limited(confirmed, 1),
                      records.values + QVariantList{recordType(type).v8.first, inEveryPanel(type)})
              .empty();
}

QList<int> markedRecords(TMyDatabase& database, const QueuedCommand& upload, int last) {
  Marked records(upload.system, upload.record, upload.panel);
  QList<int> numbers;
  if (!records.canBeMarked || !records.hasNumbers) return numbers;
  records.ofMaster(upload.master);
  // Finds what the answer for upload.first to last should have brought but didn't confirm.
  const QString select = QString(R"(SELECT "%1" FROM "%2" %3 AND "TAG" = 'T' AND "%1" BETWEEN ? AND ?)")
                             .arg(records.number, records.table, records.where);
  for (const Row& row : database.select(records.table, database.limited(select, kMoreThanAnswerBrings),
                                        records.values + QVariantList{upload.first, last}))
    numbers += row.integer(records.number);
  return numbers;
}

void takeOutOfUpload(TMyDatabase& database, const QueuedCommand& sent) {
  Marked records(sent.system, sent.record, sent.panel);
  if (!records.canBeMarked || !records.hasNumbers || isFilledIn(sent.record)) return;
  records.ofMaster(sent.master);
  // Another panel may have confirmed a user already.
  const QString isInUpload = sent.record == RecordType::User ? R"("TAG" IS NOT NULL)" : R"("TAG" = 'T')";
  // Null puts the records out of reach of markedRecords and ClearPendingChanges, which look for
  // 'T'. Without the EXISTS, tags would also be lost when no upload runs.
  database.execute(records.table,
                   QString(R"(UPDATE "%1" SET "TAG" = NULL %2 AND "%3" BETWEEN ? AND ? AND %4
                              AND EXISTS (SELECT 1 FROM "CMDQUE" %5))")
                       .arg(records.table, records.where, records.number, isInUpload,
                            completions(sent.system, sent.record, sent.panel)),
                   records.values + QVariantList{sent.first, sent.last});
}

QSet<int> takenOutOfUpload(TMyDatabase& database, const QueuedCommand& upload, const QStringList& among) {
  Marked records(upload.system, upload.record, upload.panel);
  QSet<int> numbers;
  // An empty list must stop here, because "IN ()" isn't valid SQL.
  if (!records.canBeMarked || !records.hasNumbers || isFilledIn(upload.record) || among.isEmpty()) return numbers;
  records.ofMaster(upload.master);
  const QString select = QString(R"(SELECT "%1" FROM "%2" %3 AND "TAG" IS NULL AND "%1" IN (%4)
                                    AND EXISTS (SELECT 1 FROM "CMDQUE" %5))")
                             .arg(records.number, records.table, records.where, among.join(", "),
                                  completions(upload.system, upload.record, upload.panel));
  for (const Row& row : database.select(records.table, select, records.values)) numbers += row.integer(records.number);
  return numbers;
}

// Not while an earlier upload runs: its completion would take the users for gone that it has confirmed already.
int markUsersAhead(TMyDatabase& database, int system, int from) {
  // The result is where the next call is to start; 0 means that no users are left or that an
  // upload is running.
  if (!panelsAskedForUsers(database, system).isEmpty()) return 0;
  const QString users = R"( WHERE "SYSTEMNO" = ? AND "DEVICENO" )";
  const Row first =
      database.select("USERS", R"(SELECT MIN("DEVICENO") AS "DEVICENO" FROM "USERS")" + users + ">= ?", {system, from})
          .front();
  if (first.isNothing("DEVICENO")) return 0;
  // Starting at the first user that exists skips gaps in one go: from 1000 with the next user at
  // 5000, this call marks up to 5249 and returns 5250.
  const int next = first.integer("DEVICENO") + kMarkedAtOnce;
  database.execute("USERS", R"(UPDATE "USERS" SET "TAG" = 'T')" + users + "BETWEEN ? AND ?" + kUnmarked,
                   {system, from, next - 1});
  return next;
}

QString userCompletions(int system) {
  return completions(system, RecordType::User, 0);
}

QSet<int> panelsAskedForUsers(TMyDatabase& database, int system) {
  QSet<int> panels;
  for (const Row& row :
       database.select("CMDQUE", R"(SELECT DISTINCT "DROVANO" FROM "CMDQUE" )" + userCompletions(system)))
    panels += row.integer("DROVANO");
  return panels;
}

// What the panel didn't confirm may have come with an earlier upload, and must not pass for made here.
void ClearPendingChanges(TMyDatabase& database, int system, RecordType type, int panel) {
  const Marked records(system, type, panel);
  if (!records.canBeMarked) return;
  // Touches only 'T', so a record that was taken out of the upload keeps its null.
  database.execute(records.table,
                   "UPDATE \"" + records.table + R"(" SET "TAG" = 'F')" + records.where + R"( AND "TAG" = 'T')",
                   records.values);
}

bool isUpload(RequestType request) {
  return std::ranges::count(kUploads, request) > 0;
}

bool belongsToUpload(RequestType request) {
  return isUpload(request) || request == RequestType::UploadComplete;
}

void leaveEndToNextUpload(TMyDatabase& database, int system, RecordType type, int panel) {
  database.execute("CMDQUE", R"(UPDATE "CMDQUE" SET "DATASTR" = ? )" + completions(system, type, panel),
                   {kGivenUpUpload});
}

void noteUsersFound(TMyDatabase& database, int system, int panel) {
  // The shared condition spans the system's panels, so the panel is added here. Completions
  // already given up don't match and keep their note.
  database.execute("CMDQUE",
                   R"(UPDATE "CMDQUE" SET "DATASTR" = ? )" + userCompletions(system) + R"( AND "DROVANO" = ?)",
                   {kUsersFound, panel});
}

// To take the marks off all users would last seconds: they stay, without effect.
void abandonUpload(TMyDatabase& database, int system, RecordType type, int panel) {
  if (type != RecordType::User) ClearPendingChanges(database, system, type, panel);
  // For users the condition covers all panels of the system, so giving up one panel's upload gives
  // up the users' completions of the others too.
  leaveEndToNextUpload(database, system, type, panel);
  // Controllers become known through their doors and lifts, so their completion can't stand
  // without these.
  if (recordType(type).requests == RequestKind::DoorsAndLifts)
    leaveEndToNextUpload(database, system, RecordType::DoorController, panel);
}

void abandonUploadOfUsers(TMyDatabase& database, int system, int panel) {
  const Rows waiting = database.select(
      "CMDQUE", R"(SELECT DISTINCT "REQTYPE" FROM "CMDQUE" WHERE "SYSTEMNO" = ? AND "DROVANO" = ? AND "DEVTYPE" = ?)",
      {system, panel, int(RecordType::User)});
  // The check matters because abandoning reaches beyond this panel: one that has no part in an
  // upload of users must not end it for the others.
  if (std::ranges::any_of(waiting, [](const Row& row) { return belongsToUpload(RequestType(row.integer("REQTYPE"))); }))
    abandonUpload(database, system, RecordType::User, panel);
}
