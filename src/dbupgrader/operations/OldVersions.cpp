#include "dbupgrader/operations/OldVersions.h"

#include <QFileInfo>
#include <QScopeGuard>

#include "core/records/UnseenRecords.h"
#include "core/work/transfers/LostTimedCommands.h"
#include "database/TMyDatabase.h"
#include "dbupgrader/operations/EachRow.h"
#include "dbupgrader/run/UpdateContext.h"
#include "machine/files/Folders.h"
#include "machine/files/UnnamedFile.h"

namespace {

constexpr int kSmallestPhoto = 900;  // bytes

// Says what begins and, also after a failure, that it has ended.
auto announced(UpdateContext& context, const QString& step) {
  context.ShowStatus(step);
  return qScopeGuard([&context, step] { context.ShowStatus("Finished " + step); });
}

}  // namespace

void FlushBlankUserImages(UpdateContext& context, TMyDatabase& database) {
  context.ShowStatus("Removing Blank Jpeg from Users.db");
  database.execute("USERS", R"(UPDATE "USERS" SET "PICTURE" = NULL WHERE LENGTH("PICTURE") < ?)", {kSmallestPhoto});
}

// These versions kept no note of what was never uploaded.
void makeUpForUploads(UpdateContext&, TMyDatabase& database) {
  forgetNeverUploaded(database);
}

// These versions queued no timed commands for what an upload brought, or noted in another way that some were lost.
// Where panels can't be told the dates, nobody would expire.
void lookForTimedCommands(UpdateContext&, TMyDatabase& database) {
  markTimedCommandsLost(database, QDateTime::currentDateTime());
}

// But for a PIN that somebody else's card has on the same panel: either would pass for the other.
void CopyPinCodesToCards(UpdateContext& context, TMyDatabase& database) {
  const auto step = announced(context, "Copying pincodes from Users to userscards");
  database.execute("USERSCARDS", R"(UPDATE "USERSCARDS" SET "PINCARDNO" =
                                      (SELECT "USERS"."PINCARDNO" FROM "USERS"
                                       WHERE "USERS"."SYSTEMNO" = "USERSCARDS"."SYSTEMNO"
                                       AND "USERS"."DEVICENO" = "USERSCARDS"."DEVICENO")
                                    WHERE COALESCE("PINCARDNO", '') = '' AND NOT EXISTS
                                      (SELECT 1 FROM "USERS" INNER JOIN "USERSCARDS" "OTHER"
                                       ON "OTHER"."SYSTEMNO" = "USERS"."SYSTEMNO"
                                       AND "OTHER"."DROVANTEERNO" = "USERSCARDS"."DROVANTEERNO"
                                       AND "OTHER"."PINCARDNO" = "USERS"."PINCARDNO"
                                       WHERE "USERS"."SYSTEMNO" = "USERSCARDS"."SYSTEMNO"
                                       AND "USERS"."DEVICENO" = "USERSCARDS"."DEVICENO"
                                       AND "OTHER"."DEVICENO" <> "USERS"."DEVICENO"))");
}

void LoadInputHelpDocs(UpdateContext& context, TMyDatabase& database) {
  const auto step = announced(context, "Copying Input help docs to Inputs Table");
  changeEachRow(context, database, Schema::instance().table("INPUTS"), "HELPFNAME", [](const QString& name) {
    const QString file = inputHelpFile(name);
    return QFileInfo(file).isFile() ? Row{{"HELPDOC", readFile(file)}} : Row();
  });
}
