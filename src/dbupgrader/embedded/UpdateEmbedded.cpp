/*
 * Updates an embedded database by way of a copy: the tables are examined in the old file, which is
 * then packed into a fresh one, and structure, contents and verification run on that. Failures
 * gather as error lines in the shared context, so each stage asks for them before the next goes
 * on. NoSwap is the way out that reports nothing itself: it passes through replaceDatabase and
 * ends in attemptOnFile. A site's update goes through replaceDatabase, while a migration hands in
 * a file of its own and swaps nothing.
 */
#include "dbupgrader/embedded/UpdateEmbedded.h"

#include <QDir>

#include "database/DatabaseVersion.h"
#include "database/engines/SqliteDialect.h"
#include "database/repair/LinksOff.h"
#include "database/repair/ReplaceDatabase.h"
#include "dbupgrader/embedded/Structure.h"
#include "dbupgrader/embedded/Verification.h"
#include "dbupgrader/run/UpdateContents.h"
#include "dbupgrader/run/UpdateContext.h"
#include "machine/files/UnnamedFile.h"

namespace {

// Leaves the database as it is.
struct NoSwap {};

// The first value of the first row. No row at all gives 0, and so does NULL, which is what SUM
// yields over no rows.
qint64 number(QSqlDatabase& database, const QString& sql, const QVariantList& values = {}) {
  return SqliteDialect::ask(database, sql, values).value(0).value(0).toLongLong();
}

// CONFIG is queried last, when the findings have already shown each table of the schema to be
// there as declared.
bool hasNothingToDo(const UpdateContext& context, QSqlDatabase& database, const Findings& findings) {
  const auto isDue = [&](const UpdateGroup& group) { return group.isDue(context.currentVersion); };
  const auto isRight = [](const TableFinding& finding) { return finding.SameStructure(); };
  return context.currentVersion == context.updates.target && std::ranges::none_of(context.updates.groups, isDue) &&
         std::ranges::all_of(findings, isRight) &&
         number(database, R"(SELECT COUNT(*) FROM "CONFIG" WHERE "ID" = ?)", {kVersionRow}) > 0;
}

// For the copy, and twice for each table that is made anew: the new one stands beside the old one, and the journal
// keeps the old one until the commit.
qint64 roomNeeded(QSqlDatabase& database, const Findings& findings) {
  // Free pages don't count: 1000 pages of 4096 bytes with 200 of them free need 3276800 bytes, and
  // a table of 100000 bytes that is made anew adds 200000.
  qint64 bytes = (number(database, "PRAGMA page_count") - number(database, "PRAGMA freelist_count")) *
                 number(database, "PRAGMA page_size");
  for (const TableFinding& finding : findings)
    if (finding.needsNewTable())
      bytes += 2 * number(database, R"(SELECT SUM("pgsize") FROM dbstat WHERE "name" = ?)", {finding.storedName});
  return bytes;
}

// Structure comes before contents, and the verification is left out once there is an error line,
// since the caller then drops the copy anyway.
void updateCopy(UpdateContext& context, TMyDatabase& copy, const Findings& findings) {
  // Nobody else sees the copy, and it is put on disk once, at the end.
  for (const char* setting : {"PRAGMA journal_mode = DELETE", "PRAGMA synchronous = OFF"})
    SqliteDialect::ask(copy.connection(), setting);
  // Stands until the function returns, so it covers the remaking of tables, the contents and the
  // final verification alike.
  const LinksOff linksOff(copy);
  UpdateSingleUserStructure(context, copy, findings);
  updateContents(context, copy);
  if (!context.hasErrors()) verifyUpdated(context, copy);
}

void bringUpdatedCopy(UpdateContext& context, QSqlDatabase& old, const DatabaseAlias& fresh, const Findings& findings) {
  // Asked before anything is written, so a full disk is found out before the long copying.
  requireRoom(QFileInfo(fresh.database).path(), roomNeeded(old, findings));
  context.ShowStatus("Copying the database...");
  context.showStep(0, 0);
  packInto(old, fresh.database);
  TMyDatabase copy(fresh);
  updateCopy(context, copy, findings);
  // The errors are lines of the context already. The throw only keeps the caller from going on to
  // the swap.
  if (context.hasErrors()) throw NoSwap();
  context.stopIfAsked();
}

// "Old/morva-2.5.db" beside "morva.db".
QString oldFileName(const QString& database, double version) {
  // The canonical path follows symbolic links, so the folder Old lies beside the real file and not
  // beside a link to it.
  const QFileInfo file(QFileInfo(database).canonicalFilePath());
  return file.dir().filePath(QString("Old/%1-%2.db").arg(file.completeBaseName(), versionText(version)));
}

// NoSwap counts as success for the attempt, as whatever led to it has been told already. Of the
// database errors, a damaged file gets the advice to repair it first, and the other kinds go on to
// the attempt as they are.
void attemptOnFile(UpdateContext& context, const std::function<void()>& work) {
  context.attempt("ERROR(1) : ", [&] {
    try {
      work();
    } catch (const NoSwap&) {
    } catch (const DatabaseError& error) {
      if (error.kind() == DatabaseError::Kind::Busy) context.refuseInUse(error.message());
      if (error.kind() != DatabaseError::Kind::Damaged) throw;
      throw UpdateError(error.message() + ' ' + kRepairFirst);
    }
  });
}

}  // namespace

// Doesn't ask whether there is anything to do, since a migration needs the copy even of a database
// that is up to date.
void updateWorkingCopy(UpdateContext& context, QSqlDatabase& old, const DatabaseAlias& copy) {
  attemptOnFile(context, [&] { bringUpdatedCopy(context, old, copy, examineTables(context, old)); });
}

void updateEmbeddedDatabase(UpdateContext& context, const DatabaseAlias& site) {
  const QString oldFile = oldFileName(site.database, context.currentVersion);
  attemptOnFile(context, [&] {
    replaceDatabase(site, {.keepAs = oldFile}, [&](QSqlDatabase& old, const DatabaseAlias& fresh) {
      const Findings findings = examineTables(context, old);
      if (hasNothingToDo(context, old, findings)) throw NoSwap();
      bringUpdatedCopy(context, old, fresh, findings);
      // An earlier update from the same version left its file under this name. It goes only now
      // that the new copy is finished, so a failed run doesn't cost it.
      QFile::remove(oldFile);
    });
    // Not reached after NoSwap, which leaves the whole work and not just the inner function.
    context.ShowStatus("The previous database is kept as " + oldFile);
  });
}
