#pragma once

#include "machine/DatabaseAlias.h"

class TMyDatabase;
class UpdateContext;

// On a server's database: a migration has filled it, but no site works on it yet. That migration may empty it again.
inline const QString kMigrationMark = "migration unfinished";

// "Morva.gdb" in the folder ServerDatabasePath of the server ServerName.
DatabaseAlias migrationTarget();

// Moves an embedded site to that database, updated and compared row by row, and leaves an archive of the old one in the
// data folder. The site is on its old database until one write of the settings puts it on the new one.
void migrate(UpdateContext& context, const DatabaseAlias& site);

// For a site on a server: clears away what a migration has left that was killed after that write.
void finishMigration(UpdateContext& context, TMyDatabase& server);
