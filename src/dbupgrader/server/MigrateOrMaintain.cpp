#include "dbupgrader/server/MigrateOrMaintain.h"

#include "core/users/UserFunctions.h"
#include "database/TMyDatabase.h"
#include "database/server/ServerTools.h"
#include "database/server/TDM_IndexRepair.h"
#include "dbupgrader/migration/Migration.h"
#include "dbupgrader/run/UpdateContents.h"
#include "dbupgrader/run/UpdateContext.h"
#include "dbupgrader/server/Alone.h"
#include "dbupgrader/server/ServerStructure.h"
#include "dbupgrader/server/UpdateScript.h"
#include "machine/ServerPlace.h"

namespace {

bool VerifyServerDatabase(UpdateContext& context, const DatabaseAlias& site) {
  using Verdict = ServerCheck::Verdict;
  context.progressLine("Verifying database please wait...");
  ServerCheck check;
  const bool wasAlone = holdsSoon(context, [&] {
    check = checkServerDatabase(site, {.meanwhile = [&] { context.stopIfAsked(); }});
    return check.verdict != Verdict::InUse;
  });
  if (!wasAlone) context.refuseInUse("Another program has the database open. End it, and try again.");
  if (check.verdict == Verdict::NotChecked) throw UpdateError("The database could not be verified. " + check.output);
  if (check.verdict == Verdict::Sound) return true;
  context.errorLine(check.output);
  context.errorLine("Upgrade aborted: Possible database corruption. Please contact Calvermond technical support");
  return false;
}

void SetServerDatabaseOptions(UpdateContext& context, const DatabaseAlias& site) {
  const std::pair<QString, QStringList> options[] = {
      {"Forced Writes Enabled", {"-write", "sync"}},
      {"Sweep Disabled", {"-housekeeping", "0"}},
  };
  for (const auto& [effect, switches] : options) {
    const QString command = "gfix " + switches.join(' ') + ' ' + placeOf(site);
    context.ShowStatus(effect + ". Executing:  " + command);
    if (const ToolResult result = runGfix(site, switches); !result.succeeded())
      context.errorLine(command + " failed. " + result.output);
  }
}

void correctUserCards(UpdateContext& context, TMyDatabase& database) {
  context.progressLine("Started correcting user cards info");
  const auto showUsers = [&](int done, int total) { context.showStep(done, total); };
  context.attempt("Failed to correct user cards. ", [&] {
    for (const Row& row : database.rows("ALRMSYS")) {
      const int system = row.integer("SYSTEMNO");
      context.attempt(QString("Failed to add missing user cards for SystemNo: %1. ").arg(system),
                      [&] { AddMissingUserCards(database, system, showUsers); });
      context.attempt(QString("Failed to remove extra user cards for SystemNo: %1. ").arg(system),
                      [&] { MarkCardsOfRemovedPanels(database, system); });
    }
  });
  context.progressLine("Finished correcting user cards info");
}

void rebuildIndexes(UpdateContext& context, TMyDatabase& database) {
  context.progressLine("Started Index update");
  const auto progress = [&](qsizetype done, qsizetype total) { context.showStep(done, total); };
  for (const QString& error : TDM_IndexRepair(database).RebuildIndexes(progress)) context.errorLine(error);
  context.progressLine("Ending Index Update");
}

// The version is written last. What is committed before it harms no program of the old version, and a second run passes
// it over. The server keeps nobody out meanwhile. So before the version it is asked again who is connected: a program
// of the old version would go on working on the new one.
void update(UpdateContext& context, TMyDatabase& database) {
  ServerStructure structure(context, database);
  // The script needs the whole structure: each of its blocks runs once, and on half of it might find nothing to do.
  if (!context.attempt("Failed Structure Update. ", [&] { structure.complete(); })) return;
  context.showOverall(30);
  requireAlone(context, database);
  RunScriptUpdate(context, database);
  for (const QString& difference : structure.differences()) context.errorLine(difference);
  context.showOverall(35);
  correctUserCards(context, database);
  context.showOverall(40);
  rebuildIndexes(context, database);
  context.showOverall(47);
  if (context.attempt({}, [&] { requireAlone(context, database); })) updateContents(context, database);
}

void maintain(UpdateContext& context, const DatabaseAlias& site) {
  std::optional<TMyDatabase> database(site);
  finishMigration(context, *database);
  requireAlone(context, *database);
  database.reset();
  if (!VerifyServerDatabase(context, site)) return;
  context.showOverall(25);
  SetServerDatabaseOptions(context, site);
  update(context, database.emplace(site));
}

}  // namespace

void MigrateOrMaintain(UpdateContext& context, const DatabaseAlias& site) {
  const auto step = site.engine == DatabaseAlias::Engine::SQLite ? migrate : maintain;
  context.attempt({}, [&] { step(context, site); });
}
