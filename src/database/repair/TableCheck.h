#pragma once

#include <QStringList>

class QSqlDatabase;
class TMyDatabase;
struct TableSchema;

// What is wrong with a table of the embedded database.
struct TableCheck {
  bool isMissing = false;
  bool isAsDeclared = true;  // fields, key and types; the indexes apart
  QStringList indexes;       // those that are missing, differ from the schema or disagree with the table
  QStringList damage;        // of the table itself
  QStringList messages;      // the engine's own, of everything found
};

// Reads the whole table. Throws when the database can't be read at all.
TableCheck checkTable(TMyDatabase& database, const TableSchema& table);
TableCheck checkTable(QSqlDatabase& database, const TableSchema& table);

// Makes one index anew. The key's index is "Primary".
void remakeIndex(TMyDatabase& database, const TableSchema& table, const QString& index);
inline const QString kPrimaryIndex = "Primary";
