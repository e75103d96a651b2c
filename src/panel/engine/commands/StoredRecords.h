#pragma once

#include "panel/codecs/Codec.h"

class TMyDatabase;

// The codecs' view of the database.
class StoredRecords : public RowSource {
 public:
  explicit StoredRecords(TMyDatabase& database) : database_(database) {}

  std::optional<Row> find(const QString& table, const QVariantList& key) const override;
  Rows rows(const QString& table, const QVariantList& prefix) const override;

  // Takes the steps one after the other. The transaction is the caller's.
  void change(const std::vector<RecordChange>& changes);

 private:
  TMyDatabase& database_;
};
