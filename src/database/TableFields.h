#pragma once

#include "database/Row.h"
#include "database/Schema.h"

// In the schema's order.
inline QStringList fieldNames(const TableSchema& table) {
  QStringList names;
  for (const FieldSchema& field : table.fields) names += field.name;
  return names;
}

inline QVariantList keyOf(const TableSchema& table, const Row& row) {
  QVariantList key;
  for (const QString& field : table.key) key += row.value(field);
  return key;
}

// The row with this key, or with the first parts of one.
inline Row withKey(Row row, const TableSchema& table, const QVariantList& key) {
  for (qsizetype i = 0; i < key.size(); ++i) row.set(table.key[i], key[i]);
  return row;
}
