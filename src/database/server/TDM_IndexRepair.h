#pragma once

#include <QHash>
#include <QStringList>
#include <functional>

class TMyDatabase;
struct TableSchema;

// The repair of the multi-user database's indexes. The schema says which there must be. No key is ever dropped, and
// each table is one transaction, so that a kill leaves nothing unprotected. Nobody else should be connected: it waits
// for whoever uses an index.
class TDM_IndexRepair {
 public:
  explicit TDM_IndexRepair(TMyDatabase& database) : database_(database) {}

  // Called before each table; it may end the work by throwing.
  using Progress = std::function<void(qsizetype done, qsizetype total)>;

  // Builds every index of every table anew, and makes missing indexes and keys. Gives a sentence for each table that
  // failed.
  QStringList RebuildIndexes(const Progress& progress = {});

  // Makes those indexes of a table that are missing or differ from the schema, its key apart.
  void RunIndexScript(const TableSchema& table);

  QStringList keyOf(const QString& table);  // its fields, as the database has it

 private:
  struct Index {
    QStringList fields;
    bool isKey = false;
    bool isDescending = false;
  };
  using Indexes = QHash<QString, Index>;  // by name

  Indexes indexesOf(const QString& table);
  QStringList makeMissing(const TableSchema& table, const Indexes& stored);  // gives those that it left as they were
  void rebuild(const TableSchema& table);

  TMyDatabase& database_;
};
