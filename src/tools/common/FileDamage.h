#pragma once

#include <QStringList>

class QSqlDatabase;

// What the engine finds wrong with the pages of an embedded database, also with those that belong to no table. It reads
// the whole file.
QStringList fileDamage(QSqlDatabase& database);
