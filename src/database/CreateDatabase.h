#pragma once

#include "database/Row.h"
#include "machine/DatabaseAlias.h"

class TMyDatabase;
struct TableSchema;

bool databaseExists(const DatabaseAlias& alias);

// Makes a new database with every table of the schema and the rows that it ships with. An existing one is left alone.
void createDatabase(const DatabaseAlias& alias);

// One table, empty, with its indexes.
void createTable(TMyDatabase& database, const TableSchema& table);

// The rows that a table ships with.
Rows shippedRows(const QString& table);

// Stores them, as far as the table has none under their keys.
void insertShippedRows(TMyDatabase& database, const TableSchema& table);
