/*
 * Gives time zone 0 to the panels of a system that lack it, all by one INSERT that takes them from
 * their own table.
 */
#include "core/work/defaults/DefaultTimeZone.h"

#include "database/TMyDatabase.h"

void CreateDefaultTimeZone(TMyDatabase& database, int system) {
  // The check and the INSERT share this condition, so they pick the same panels and each takes the
  // system as its one parameter.
  const QString lacking = R"(FROM "DROVA" WHERE "SYSTEMNO" = ? AND NOT EXISTS
                             (SELECT 1 FROM "TIMEZONE" "T" WHERE "T"."SYSTEMNO" = "DROVA"."SYSTEMNO" AND
                              "T"."DROVANTEERNO" = "DROVA"."DROVANTEERNO" AND "T"."DEVICENO" = 0))";
  // A complete system ends here, without a write.
  if (database.select("DROVA", R"(SELECT "DROVANTEERNO" )" + lacking, {system}).empty()) return;

  QString columns = R"("SYSTEMNO", "DROVANTEERNO", "DEVICENO", "DESCRIPTION")";
  QString values = R"("SYSTEMNO", "DROVANTEERNO", 0, '24 Hour Time Zone')";
  for (int period = 1; period <= 8; ++period) {
    columns += QString(R"(, "STARTTIME%1", "ENDTIME%1", "DAYS%1")").arg(period);
    values += ", '00:00:00', '23:59:59', 32767";
  }
  database.execute("TIMEZONE", QString(R"(INSERT INTO "TIMEZONE" (%1) SELECT %2 %3)").arg(columns, values, lacking),
                   {system});
}
