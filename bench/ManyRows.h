#pragma once

#include "database/TMyDatabase.h"

// Adds so many rows to system 1 of an embedded database. The values are SQL, in which "I" counts them from 0.
inline void addRows(TMyDatabase& database, const QString& table, const QString& fields, const QString& values,
                    int count, const QVariantList& bound = {}) {
  database.execute(table,
                   QString(R"(INSERT INTO "%1" ("SYSTEMNO", %2) WITH RECURSIVE "N"("I") AS
                              (SELECT 0 UNION ALL SELECT "I" + 1 FROM "N" WHERE "I" + 1 < ?) SELECT 1, %3 FROM "N")")
                       .arg(table, fields, values),
                   QVariantList{count} + bound);
}
