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
