#pragma once

#include <QMap>

#include "database/Row.h"
#include "machine/DatabaseAlias.h"

class TMyDatabase;

// An embedded database as version 2.5 made it.
void makeOldEmbeddedDatabase(const DatabaseAlias& alias);

// Rows by their table, with the names that tables and fields have today.
using FilledRows = QMap<QString, Rows>;

// Stores two rows in each table that an old database has, on either engine, for the systems 1 and 2, with a value in
// every field. A field that today's schema lacks is a failure, unless Mapping.ini renames it or it is listed as
// dropped.
FilledRows fillEveryField(TMyDatabase& old);
void expectEveryValue(TMyDatabase& updated, const FilledRows& filled);
