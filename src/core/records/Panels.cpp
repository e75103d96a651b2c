/*
 * Reads panels from DROVA and finds systems that share panels. Both ask the database anew at each
 * call and keep nothing.
 */
#include "core/records/Panels.h"

#include "database/TMyDatabase.h"

Rows panels(TMyDatabase& database, int system, int panel, PanelUse use) {
  Rows found = panel == 0 ? database.rows("DROVA", {system}) : database.rows("DROVA", {system, panel});
  // A single panel that isn't in use therefore gives an empty result, just as a missing one does.
  if (use == PanelUse::InUse) std::erase_if(found, [](const Row& row) { return row.integer("MODE") <= 0; });
  return found;
}

QList<int> systemsWithSamePanels(TMyDatabase& database, int system) {
  // One matching panel is enough for a system to be listed, once. LEFT JOIN keeps panels whose
  // port has no record, and COALESCE lets a null equal a null or an empty text, which plain SQL
  // comparison would not.
  QString question = R"(SELECT DISTINCT "O"."SYSTEMNO" FROM "DROVA" "P" JOIN "DROVA" "O"
                        ON "O"."DROVANTEERNO" = "P"."DROVANTEERNO" AND "O"."SYSTEMNO" <> "P"."SYSTEMNO"
                        LEFT JOIN "PORTS" "PP" ON "PP"."SYSTEMNO" = "P"."SYSTEMNO" AND "PP"."DEVICENO" = "P"."PORT"
                        LEFT JOIN "PORTS" "OP" ON "OP"."SYSTEMNO" = "O"."SYSTEMNO" AND "OP"."DEVICENO" = "O"."PORT"
                        WHERE "P"."SYSTEMNO" = ? AND COALESCE("PP"."IP_ADDRESS", '') = COALESCE("OP"."IP_ADDRESS", ''))";
  for (const char* field : {"DESCRIPTION", "LOCATION", "PHONENO", "SECPASSWD"})
    question += QString(R"( AND COALESCE("O"."%1", '') = COALESCE("P"."%1", ''))").arg(field);
  QList<int> systems;
  for (const Row& row : database.select("DROVA", question, {system})) systems += row.integer("SYSTEMNO");
  return systems;
}
