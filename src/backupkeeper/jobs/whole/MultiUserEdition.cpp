/*
 * Backs up, checks, restores and shrinks a database on a Firebird server, mostly through the
 * engine's own tools. A copy is proved by restoring it into a scratch database in the work folder
 * and putting questions to that; a backup and a restore share this path through prove() and
 * check(). For a restore, requireReplaceable() makes the swap_ that the later steps need, verify()
 * leaves the scratch database whose size prepare() reads, and swap() puts the new database in
 * place.
 */
#include "backupkeeper/jobs/whole/MultiUserEdition.h"

#include <QRegularExpression>

#include "core/archives/WriteArchive.h"
#include "core/work/CommunicationsClaim.h"
#include "database/TMyDatabase.h"
#include "database/server/Attachments.h"
#include "database/server/ServerTools.h"
#include "database/server/TDM_IndexRepair.h"
#include "machine/ServerPlace.h"
#include "machine/files/RemoveInPieces.h"
#include "machine/files/WriteBehind.h"
#include "machine/programs/InstanceLock.h"

namespace {

// A question whose every answer is a line "word:text<".
QString question(const QString& word, const QString& text, const QString& from) {
  // The closing mark shows where the text ends, so spaces at the end of a name survive the padding
  // of the output. A null text makes the whole line null, and ask() passes over it.
  return QString("SELECT DISTINCT '%1:' || %2 || '<' FROM %3;").arg(word, text, from);
}

QString foreign(const QString& what, const QString& name, const QString& from) {
  return question("foreign", QString("'%1 ' || TRIM(%2)").arg(what, name), from);
}

// The flag of the engine's own objects is 1, and 3 that of the triggers which it makes of our CHECKs.
const QStringList kOfStructure{
    question("table", "TRIM(RDB$RELATION_NAME)", "RDB$RELATIONS"),
    question("field", "TRIM(RDB$RELATION_NAME) || '.' || TRIM(RDB$FIELD_NAME)", "RDB$RELATION_FIELDS"),
    foreign("trigger", "RDB$TRIGGER_NAME", "RDB$TRIGGERS WHERE COALESCE(RDB$SYSTEM_FLAG, 0) NOT IN (1, 3)"),
    foreign("view", "RDB$RELATION_NAME", "RDB$RELATIONS WHERE RDB$VIEW_BLR IS NOT NULL"),
    foreign("external table", "RDB$RELATION_NAME", "RDB$RELATIONS WHERE RDB$EXTERNAL_FILE IS NOT NULL"),
    foreign("procedure", "RDB$PROCEDURE_NAME", "RDB$PROCEDURES"),
    foreign("function", "RDB$FUNCTION_NAME", "RDB$FUNCTIONS WHERE COALESCE(RDB$SYSTEM_FLAG, 0) <> 1"),
};

// Names a table once, however many of its fields are missing. A table that is missing altogether
// shows as one without fields.
QStringList missingFields(const QSet<QString>& fields) {
  QStringList faults;
  for (const TableSchema& table : Schema::instance().tables())
    if (!std::ranges::all_of(table.fields,
                             [&](const FieldSchema& field) { return fields.contains(table.name + '.' + field.name); }))
      faults += table.name + " is missing, or lacks fields.";
  if (!fields.contains("WRITERS.TURN")) faults += "WRITERS is missing.";
  return faults;
}

// Our own main program doesn't count as a stranger, since it is ended before the swap. The same
// program on another computer does count.
bool isThisSitesMainProgram(const Attachment& attachment) {
  return attachment.program == "Zeltlite" && attachment.host.toLower() == computerName() &&
         InstanceLock::isTaken(kMainProgramRuns);
}

}  // namespace

// For tools that run long: the job looks for a cancel while it waits for them.
ToolOptions MultiUserEdition::cancellable() const {
  return {.meanwhile = [this] { run_.worker().stopIfCancelled(); }};
}

// The engine's usual folder for its locks belongs to the server's account.
ToolOptions MultiUserEdition::local() const {
  ToolOptions options = cancellable();
  options.environment = {{"FIREBIRD_LOCK", run_.folder().path()}, {"ISC_USER", "SYSDBA"}};
  return options;
}

void MultiUserEdition::makeCopy(const QString& copy, const QStringList& switches) {
  const WriteBehind writeBehind(copy);
  const ToolResult gbak = runGbakBackup(run_.alias(), copy, switches, cancellable());
  if (!gbak.succeeded()) throw JobError("Failed to Backup MORVA database.\n" + gbak.output);
}

DatabaseVersion MultiUserEdition::backUp(const QString& copy, LeavingFiles& looseFiles) {
  // Leaves out the rows of these two tables but not the tables, so requireTables() still finds
  // them.
  makeCopy(copy, {"-skip_data", "CMDQUE|USERCMDS"});
  const Answers structure = prove(copy);
  requireTables(structure["table"]);
  const Contents contents = check(structure);
  // Not earlier, since check() puts its second questions to this database.
  removeInPieces(proof());
  for (const auto& [kind, name] : contents.looseNames) looseFiles.take(*kind, name);
  return contents.version;
}

// Checking a large backup takes many minutes: what would stop the restore anyway is told before.
void MultiUserEdition::requireReplaceable() {
  // Must come before prepare(), complete() and swap(), which use it without a test.
  swap_.emplace(run_.worker(), run_.alias());
  refuseWhileOthersAreConnected();
}

Edition::Contents MultiUserEdition::verify(const QString& copy) {
  return check(prove(copy));
}

MultiUserEdition::Answers MultiUserEdition::prove(const QString& copy) {
  run_.worker().report("Checking the backup");
  run_.worker().report(0, 0);  // the tool doesn't tell how far it is
  // Creating a database from the copy reads the whole of it, so a damaged part shows here and not
  // in the midst of a restore.
  const WriteBehind writeBehind(proof());
  const ToolResult gbak =
      runGbakCreate(copy, {.engine = DatabaseAlias::Engine::Firebird, .database = proof()}, local());
  // Looked for before the general failure, or a full disk would be told as a damaged backup.
  if (gbak.output.contains("No space left"))
    throw FileError("There is no room to check the backup", run_.folder().path());
  if (!gbak.succeeded()) refuseAsDamaged(gbak.output.split('\n'));
  return ask(kOfStructure);
}

// Through the engine's own tool: this program's engine can't be given another folder for its locks, nor be kept from
// running the triggers of a file.
MultiUserEdition::Answers MultiUserEdition::ask(const QStringList& questions) {
  const QString script = run_.folder().file("questions.sql"), output = run_.folder().file("answers.txt");
  // The question "end" goes last: its answer shows that the ones before it were written too.
  writeDescription(script,
                   QStringList{"SET HEADING OFF;"} + questions + QStringList{question("end", "''", "RDB$DATABASE")});
  // Both rounds of questions use the same file names, and the answers of the first mustn't be read
  // as those of the second.
  QFile::remove(output);
  const ToolResult isql = RunCaptured(
      "isql-fb", {"-quiet", "-bail", "-nodbtriggers", "-charset", "UTF8", "-input", script, "-output", output, proof()},
      local());
  if (!isql.succeeded()) refuseAsDamaged(isql.output.split('\n'));

  // "field:USERS.TAG<" with spaces after it gives the word "field" and the text "USERS.TAG". The
  // text runs to the last mark, so a name may hold one itself.
  static const QRegularExpression answer(R"(^(\w+):(.*)<\s*$)");
  Answers answers;
  QFile lines(output);
  // A file that can't be opened counts as being at its end, so there are no answers and the test
  // for "end" fails.
  for (lines.open(QFile::ReadOnly); !lines.atEnd();)
    if (const auto match = answer.match(QString::fromUtf8(lines.readLine())); match.hasMatch())
      answers[match.captured(1)] += match.captured(2);
  if (!answers.contains("end")) throw FileError("There is no room to check the backup", run_.folder().path());
  return answers;
}

Edition::Contents MultiUserEdition::check(const Answers& structure) {
  // So far only the engine's own tables have been read. What is foreign is refused before the next
  // questions read the data.
  if (structure.contains("foreign")) refuseAsForeign(structure["foreign"]);
  const QStringList listed = structure["field"];
  const QSet<QString> fields(listed.begin(), listed.end());
  // A row whose value is null still gives an answer here. Only a missing row gives none, and the
  // database then counts as older.
  QStringList questions{
      question("version", R"(COALESCE("DATA", ''))", QString(R"("CONFIG" WHERE "ID" = %1)").arg(kVersionRow))};
  for (const LooseKind& kind : looseKinds())
    if (fields.contains(kind.table + '.' + kind.nameField))  // an older database may lack it
      questions += question(kind.table, '"' + kind.nameField + '"', '"' + kind.table + '"');
  const Answers answers = ask(questions);

  Contents contents{answers.contains("version") ? databaseVersionOf(answers["version"].first())
                                                : DatabaseVersion{DatabaseVersion::Age::Older}};
  // Comes before the look at the fields, so that a newer database is refused as newer and not as
  // damaged.
  requireKnownVersion(contents.version);
  // An older database may lack tables and fields; with the same version that is damage.
  if (const QStringList faults = missingFields(fields);
      contents.version.age == DatabaseVersion::Age::Same && !faults.isEmpty())
    refuseAsDamaged(faults);
  for (const LooseKind& kind : looseKinds())
    for (const QString& name : answers[kind.table]) contents.looseNames.emplace_back(&kind, name);
  return contents;
}

// When the database can't be asked, its shutdown tells: that fails while anybody is connected.
void MultiUserEdition::refuseWhileOthersAreConnected() const {
  // Gathers all of them, so that the operator can shut them down in one go.
  QStringList others;
  try {
    for (const Attachment& other : otherAttachments(run_.database()))
      if (!isThisSitesMainProgram(other)) others += other.text();
  } catch (const DatabaseError&) {
  }
  if (!others.isEmpty())
    throw JobError("These programs are connected to the database. They must be shut down before a restore:\n" +
                   others.join('\n'));
}

void MultiUserEdition::prepare(const QString& copy, const QString&, RoomNeeded& room) {
  // The scratch database was made from the same copy, so its size tells what the new one will
  // need. It is read before the file goes, and the file goes before the room is measured, as both
  // may lie on one disk.
  const qint64 size = QFileInfo(proof()).size();
  removeInPieces(proof());
  room.add(swap_->folder(), size);
  // Asked again, since the check may have taken long, and once more below after the new database
  // has been made.
  refuseWhileOthersAreConnected();
  swap_->create(copy);
  // These changes are made to the new database while the old one is still in use, so they add
  // nothing to the time of the swap.
  complete(copy, [](TMyDatabase& fresh) {
    makeRestoredFit(fresh);
    if (checkDatabaseVersion(fresh).age == DatabaseVersion::Age::Same) CommunicationsClaim::forget(fresh);
  });
  refuseWhileOthersAreConnected();
}

// Opens the database that prepare() has created, so it can't come before that. It may be called
// again for later changes.
void MultiUserEdition::complete(const QString&, const Change& change) {
  TMyDatabase fresh(swap_->fresh());
  change(fresh);
}

// What the swap has to say reaches the operator and doesn't fail the job.
void MultiUserEdition::swap(const QString&) {
  for (const QString& text : swap_->replaceAny()) run_.tell(text);
}

// Damage is no reason to stop here: the copy fails if there is anything that it can't read.
void MultiUserEdition::reduceSize() {
  ServerSwap swap(run_.worker(), run_.alias());
  run_.takeDatabase();
  // Being in use is the one verdict that stops the work.
  if (checkServerDatabase(run_.alias(), cancellable()).verdict == ServerCheck::Verdict::InUse) throw DatabaseInUse();
  const QString copy = run_.folder().file(entry());
  // No switches here: the commands stay, as this is the same database made smaller and not a
  // backup.
  makeCopy(copy, {});
  swap.create(copy);
  swap.replaceUnchanged();
}

// Rebuilding an index waits for the programs that use it, and they wait for it. So it ends when another one connects.
void MultiUserEdition::repairIndexes() {
  run_.takeDatabase();
  run_.worker().report("Rebuilding the indexes");
  // The callback ends the rebuilding by throwing, on a cancel or on a new connection. Indexes that
  // fail don't throw; they are told at the end.
  const QStringList failures = TDM_IndexRepair(run_.database()).RebuildIndexes([this](qsizetype done, qsizetype total) {
    run_.worker().report(done, total);
    run_.worker().stopIfCancelled();
    if (!otherAttachments(run_.database()).empty())
      throw JobError("Not all indexes were rebuilt, since another program has connected to the database.");
  });
  if (!failures.isEmpty()) run_.tell(failures.join('\n'));
}
