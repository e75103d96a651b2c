/*
 * Turns a script of SQL blocks, grouped by version, into statements and runs those newer than the
 * database. A block's statement and the mark that it has run are committed together, so a script
 * that broke off can be started again without repeating a finished block. The same marks show
 * later whether a script was begun.
 */
#include "dbupgrader/server/UpdateScript.h"

#include <QCryptographicHash>

#include "core/site/Marks.h"
#include "database/DatabaseVersion.h"
#include "database/TMyDatabase.h"
#include "dbupgrader/run/UpdateContext.h"

namespace {

const QString kBlockMark = "script block";
const QString kStatementLine = "SQL=";

double versionOfSection(const QString& line) {
  // For "[2.6]" the part after the first '[' is "2.6]", and what stands before the ']' in that is
  // "2.6".
  const auto version = versionFromText(line.section('[', 1).section(']', 0, 0));
  if (!version) throw UpdateError(QString("The section %1 names no version.").arg(line));
  return *version;
}

// The same statement may stand twice in a section.
void nameBlocks(std::vector<ScriptBlock>& blocks) {
  QHash<QString, int> seen;
  for (ScriptBlock& block : blocks) {
    // An edited statement gets another digest, so it counts as a new block and runs again.
    const QByteArray digest = QCryptographicHash::hash(block.statement.toUtf8(), QCryptographicHash::Sha256).toHex();
    const QString name = versionText(block.version) + ' ' + digest;
    // The count starts at 1 for each pair of version and statement, so a repeated statement gets a
    // second name and isn't mistaken for one that has run.
    block.name = name + ' ' + QString::number(++seen[name]);
  }
}

void run(TMyDatabase& database, const ScriptBlock& block) {
  Marks marks(database);
  Transaction transaction(database);
  if (marks.find(kBlockMark, block.name)) return;
  database.execute("CONFIG", block.statement);
  marks.set(kBlockMark, block.name);
  transaction.commit();
}

}  // namespace

std::vector<ScriptBlock> readScript(const QStringList& lines) {
  std::vector<ScriptBlock> blocks;
  std::optional<double> section;
  bool isCollecting = false;
  for (const QString& line : lines) {
    // Looked at before the brackets, so that an "SQL=" line with square brackets isn't read as a
    // section.
    const bool isStatement = line.trimmed().startsWith(kStatementLine, Qt::CaseInsensitive);
    if (!isStatement && line.contains('[') && line.contains(']')) {
      section = versionOfSection(line);
      isCollecting = false;
    } else if (!isStatement && line.contains("process=", Qt::CaseInsensitive)) {
      // A block that comes before the first section has no version to go by and is passed over.
      isCollecting = section && line.contains("process=false", Qt::CaseInsensitive);
      if (isCollecting) blocks.push_back({.version = *section});
    } else if (isCollecting && !line.trimmed().isEmpty()) {
      QString& statement = blocks.back().statement;
      if (!statement.isEmpty()) statement += '\n';
      // Only the first '=' is cut off: "SQL=UPDATE T SET A=1" gives "UPDATE T SET A=1".
      statement += isStatement ? line.section('=', 1) : line;
    }
  }
  std::erase_if(blocks, [](const ScriptBlock& block) { return block.statement.trimmed().isEmpty(); });
  nameBlocks(blocks);
  return blocks;
}

void RunScriptUpdate(UpdateContext& context, TMyDatabase& database) {
  context.progressLine("Started script update");
  context.attempt("Failed Script Update. ", [&] {
    const std::vector<ScriptBlock> blocks = readScript(readLines(context.shippedFile("umScript.txt")));
    for (qint64 done = 0; const ScriptBlock& block : blocks) {
      context.showStep(done++, qint64(blocks.size()));
      // At version 2.6 the blocks of [2.6] are passed over and those of [2.7] run.
      if (block.version <= context.currentVersion) continue;
      // What follows may rely on it, as one that drops the table whose rows this one copies.
      if (!context.attempt("Script Update Error. ", [&] { run(database, block); })) break;
      context.isPartlyNew = true;
    }
  });
  context.progressLine("Ending Script Update");
}

bool hasBegunScript(const UpdateContext& context, TMyDatabase& database) {
  return std::ranges::any_of(Marks(database).all(kBlockMark), [&](const Mark& block) {
    // A block's name begins with its version, which ends at the first space.
    return versionFromText(block.subject.section(' ', 0, 0)) > context.currentVersion;
  });
}
