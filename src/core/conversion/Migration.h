#pragma once

#include <functional>

#include "core/conversion/ConversionRules.h"
#include "core/conversion/PanelConversion.h"
#include "core/site/TDataModule1.h"

// One conversion under way: what its steps share. They touch the records of this panel only.
struct Migration {
  TDataModule1& site;
  const int panel;
  ConversionSummary summary;

  QVariantList key(const QVariantList& rest = {}) const { return QVariantList{site.system(), panel} + rest; }
  Rows rows(const QString& table) const { return site.database.rows(table, key()); }

  // Stores in each record, in key order, the fields that the function returns for it.
  void changeEach(const QString& table, const std::function<Row(const Row& record)>& change);
  // The same in SQL, where all get the same.
  void updateAll(const QString& table, const QString& assignments, const QString& condition = {},
                 const QVariantList& values = {});
};

void MigrateRecords(Migration& migration, InputNumbers inputs);  // of a V8 panel, already stored with its new model
void MigrateAreas(Migration& migration);                         // a step of that: masks become areas and area groups
void MigrateTextWords(Migration& migration);
