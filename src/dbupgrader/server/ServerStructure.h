#pragma once

#include <QMap>
#include <QStringList>
#include <optional>

#include "database/Schema.h"

class TMyDatabase;
class UpdateContext;

// The tables of a server's database beside the schema. The server can add and widen, but it can't rename a table,
// narrow a text, change a field's type or touch a key: that is left to the blocks of umScript.txt. Nothing is dropped.
class ServerStructure {
 public:
  ServerStructure(UpdateContext& context, TMyDatabase& database) : context_(context), database_(database) {}

  // Adds missing tables, fields and indexes, widens texts and makes those ignore case that have got an index, in one
  // transaction. Then renamed fields get their values.
  void complete();

  // A sentence for all that keeps the programs from working on it. Wider and further fields don't.
  QStringList differences();

  QStringList tableNames();

 private:
  struct Field {
    std::optional<FieldType> type;  // nothing: one that the suite doesn't use
    int width = 0;
    bool anyCase = false;
  };
  using Table = QMap<QString, Field>;

  QMap<QString, Table> read();
  void completeFields(const TableSchema& table, const Table& stored);
  QString anyCaseText(int width);
  void copyRenamedFields(const TableSchema& table, const Table& stored);
  QStringList differences(const TableSchema& table, const Table& stored);
  bool holdsRows(const QString& table);

  UpdateContext& context_;
  TMyDatabase& database_;
};
