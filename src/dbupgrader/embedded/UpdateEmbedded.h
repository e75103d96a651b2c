#pragma once

#include "machine/DatabaseAlias.h"

class QSqlDatabase;
class UpdateContext;

// Verifies a locked embedded database, copies it, and brings the copy to the target version: structure, groups,
// version. Failures are error lines of the context, and the copy is then of no use.
void updateWorkingCopy(UpdateContext& context, QSqlDatabase& old, const DatabaseAlias& copy);

// The update of a site's embedded database, which is wholly old or wholly new at every moment.
void updateEmbeddedDatabase(UpdateContext& context, const DatabaseAlias& site);

inline const QString kRepairFirst = "Repair the database with tablerepair, then update it.";
