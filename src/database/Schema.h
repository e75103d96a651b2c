#pragma once

#include <QHash>
#include <QStringList>
#include <vector>

// What a field holds. Booleans are stored as "T", "F" or nothing.
enum class FieldType { Integer, Text, Memo, Boolean, Date, Time, DateTime, Blob };

struct FieldSchema {
  QString name;
  FieldType type = FieldType::Text;
  int width = 0;         // of a text, in characters
  bool anyCase = false;  // compared and sorted without regard to case: texts that an index sorts by
};

struct IndexSchema {
  QString name;
  QStringList fields;  // completed by the key's, so that the order is unique
};

// The first fields of a table's key are those of a master table's key.
struct LinkSchema {
  QString name;
  QString master;
  int fields = 0;
};

struct TableSchema {
  QString name;
  QString about;
  QStringList key;
  std::vector<IndexSchema> indexes;
  std::vector<FieldSchema> fields;
  std::vector<LinkSchema> links;

  const FieldSchema* field(QAnyStringView name) const;  // nullptr when the table has no such field
  bool isKey(const QString& field) const { return key.contains(field); }
};

// The tables of the whole suite, from data/tables.json. Everything that depends on keys, types or widths asks here.
class Schema {
 public:
  static const Schema& instance();

  // Names come in any case, with or without ".db" and quotes, also out of stored data: "\"Inputs.db\"" is INPUTS.
  static QString tableName(QString name);

  const TableSchema& table(const QString& name) const;  // throws DatabaseError for a name that isn't in the schema
  const TableSchema* find(const QString& name) const;   // nullptr for such a name
  const std::vector<TableSchema>& tables() const { return tables_; }

 private:
  Schema();

  std::vector<TableSchema> tables_;
  QHash<QString, int> places_;
};
