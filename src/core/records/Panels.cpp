#include "core/records/Panels.h"

#include "database/TMyDatabase.h"

Rows panels(TMyDatabase& database, int system, int panel, PanelUse use) {
  Rows found = panel == 0 ? database.rows("DROVA", {system}) : database.rows("DROVA", {system, panel});
  if (use == PanelUse::InUse) std::erase_if(found, [](const Row& row) { return row.integer("MODE") <= 0; });
  return found;
}
