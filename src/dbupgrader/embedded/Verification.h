#pragma once

#include <QSqlDatabase>
#include <QStringList>
#include <vector>

class TMyDatabase;
class UpdateContext;
struct TableSchema;

// How one table of the schema stands in an embedded database.
struct TableFinding {
  const TableSchema* table = nullptr;
  QString storedName;  // its former name where it was renamed; empty when the database lacks it
  bool isAsDeclared = true;
  QStringList indexesToMake, indexesToDrop;  // by their names in the schema, and in the database

  bool needsNewTable() const { return !storedName.isEmpty() && !isAsDeclared; }
  bool SameStructure() const { return isAsDeclared && indexesToMake.isEmpty() && indexesToDrop.isEmpty(); }
};
using Findings = std::vector<TableFinding>;

// Reads every table, whatever its structure, and changes nothing. When pages are damaged it names their tables and then
// throws.
Findings examineTables(UpdateContext& context, QSqlDatabase& database);

// One table while the update is under way: mends its indexes. Whatever else is wrong with it is an error line.
void VerifyTable(UpdateContext& context, TMyDatabase& database, const TableSchema& table);
void CheckSecondaryIndexes(UpdateContext& context, TMyDatabase& database, const TableSchema& table,
                           const QStringList& outOfDate);

// An error line for whatever the main program would not take for a sound database.
void verifyUpdated(UpdateContext& context, TMyDatabase& database);
