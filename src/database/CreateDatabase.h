#pragma once

#include "machine/DatabaseAlias.h"

class TMyDatabase;

// Makes a new database with every table of the schema and the rows that it ships with. An existing one is left alone.
void createDatabase(const DatabaseAlias& alias);

// The same in an open, empty database.
void createTables(TMyDatabase& database);
