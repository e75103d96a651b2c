/*
 * Brings the contents of a database up to the script's version inside one outer transaction:
 * shipped rows first, then the due groups, the steps for old versions, and the new version number
 * last. Single steps run in attempts of their own, so one failure doesn't keep the others from
 * running and reporting. At the end a single error line is enough to leave everything uncommitted.
 */
#include "dbupgrader/run/UpdateContents.h"

#include "core/records/UnseenRecords.h"
#include "core/work/transfers/LostTimedCommands.h"
#include "database/CreateDatabase.h"
#include "database/TMyDatabase.h"
#include "dbupgrader/operations/OldVersions.h"
#include "dbupgrader/operations/Operations.h"
#include "dbupgrader/run/UpdateContext.h"
#include "dbupgrader/run/VersionRecords.h"

namespace {

// What a newer version ships with, and all rows of a table that has lost them: without its rows ALARMCD, no event is an
// alarm.
void addMissingShippedRows(TMyDatabase& database, bool isOlder) {
  // At the target version only empty tables are refilled; otherwise every table of the schema is
  // gone through.
  for (const TableSchema& table : Schema::instance().tables())
    if (isOlder || !database.exists(table.name, {})) insertShippedRows(database, table);
}

void runGroups(UpdateContext& context, TMyDatabase& database, const TConfig& config) {
  const auto& groups = context.updates.groups;
  for (size_t i = 0; i < groups.size(); ++i) {
    context.stopIfAsked();
    // The groups share the stretch from 50 to 90 percent: four of them show 50, 60, 70 and 80.
    context.showOverall(int(50 + 40 * i / groups.size()));
    if (groups[i].isDue(context.currentVersion)) ProcessUpdate({context, database, groups[i], config.EncryptionOn()});
  }
}

void runStepsForOldVersions(UpdateContext& context, TMyDatabase& database) {
  const auto step = [&](auto function) { context.attempt("ERROR(1) : ", [&] { function(context, database); }); };
  context.showOverall(90);
  if (context.flushesImages) step(FlushBlankUserImages);
  context.showOverall(95);
  if (context.currentVersion < kFirstWithUnseen) step(makeUpForUploads);
  if (context.currentVersion < kFirstWithMarkOfLostCommands) step(lookForTimedCommands);
  // Both steps below belong to the same limit.
  if (context.currentVersion >= kFirstWithCardPins) return;
  step(CopyPinCodesToCards);
  step(LoadInputHelpDocs);
}

void recordVersion(UpdateContext& context, TMyDatabase& database, TConfig& config) {
  WriteDefaultPreferences(database);
  context.attempt("Error Occured setting boolean item. ", [&] { config.SetEncryptionOn(true); });
  WriteConfigVersion(database, context.updates.target, context.machineName);
}

}  // namespace

void updateContents(UpdateContext& context, TMyDatabase& database) {
  context.showOverall(50);
  context.attempt("ERROR(1) : ", [&] {
    Transaction transaction(database);
    // The questions were asked before the database was ours alone.
    if (GetCurrentVersion(database) != context.currentVersion)
      throw UpdateError("Another program has updated the database meanwhile.");
    std::optional<TConfig> config;
    if (!context.attempt("Error Occured GetItemAsBoolean. ", [&] { config.emplace(database); })) return;

    addMissingShippedRows(database, ReadConfigVersion(database) != context.updates.target);
    // The groups must see the encryption setting as it was before this run. recordVersion switches
    // it on, so it has to come after them, or PINs still in plain text would be passed over as
    // encoded.
    runGroups(context, database, *config);
    runStepsForOldVersions(context, database);
    if (isJustRestored(database)) forgetUsersOfPanels(database);  // the backup had no field for that
    context.showOverall(98);
    recordVersion(context, database, *config);
    // The last chance to stop: until the commit, nothing done here is final.
    context.stopIfAsked();
    if (!context.hasErrors()) transaction.commit();
  });
}
