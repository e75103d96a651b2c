#include "core/work/RepairReport.h"

#include "core/records/UnseenRecords.h"
#include "core/site/events/EventLog.h"
#include "core/work/transfers/LostTimedCommands.h"
#include "database/DatabaseVersion.h"
#include "database/TMyDatabase.h"

namespace {

QString told(const LostRecords& loss) {
  if (!loss.count) return loss.table + " lost an unknown number of records";
  return QString("%1 lost %2 %3").arg(loss.table).arg(*loss.count).arg(loss.count == 1 ? "record" : "records");
}

}  // namespace

QString repairResult(const Renewed& renewed) {
  const QString kept = "The old database was kept as\n" + renewed.oldFile;
  if (renewed.losses.empty()) return "The database is repaired. No record was lost.\n\n" + kept;
  QStringList counted, uncounted;
  for (const LostRecords& loss : renewed.losses)
    if (loss.count)
      counted += QString("%1 (%2)").arg(loss.table).arg(*loss.count);
    else
      uncounted += loss.table;
  QStringList parts{"The database can be used again, but RECORDS WERE LOST."};
  if (!counted.isEmpty()) parts += "Records lost: " + counted.join(", ");
  if (!uncounted.isEmpty()) parts += "Not known how many: " + uncounted.join(", ");
  parts += "Restore a backup, or enter or upload these records again before you download to a Drovanteer.";
  return parts.join("\n\n") + "\n\n" + kept;
}

void logRepair(TMyDatabase& fresh, const Renewed& renewed) {
  Transaction transaction(fresh);
  if (renewed.losses.empty()) addOfflineEvent(fresh, "Database repair: no record was lost");
  for (const LostRecords& loss : renewed.losses) addOfflineEvent(fresh, "Database repair: " + told(loss));
  const bool isOlder =
      checkDatabaseVersion(fresh).age == DatabaseVersion::Age::Older;  // it has no field for the others
  for (const LostRecords& loss : renewed.losses)
    if (loss.table == "CMDQUE" || loss.table == "USERCMDS")
      markTimedCommandsLostAtRest(fresh);
    else if (!isOlder)
      forgetRecordsOfPanels(fresh, loss.table);
  transaction.commit();
}
