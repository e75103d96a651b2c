#pragma once

#include <gtest/gtest.h>

#include "panel/codecs/Codec.h"

// What the tests of record types share.

// Stored records in memory: codecs read them, and what codecs want changed is changed in them.
class StoredRows : public RowSource {
 public:
  std::optional<Row> find(const QString& table, const QVariantList& key) const override;
  Rows rows(const QString& table, const QVariantList& prefix) const override;

  void store(const QString& table, Row row) { apply({{.table = table, .row = std::move(row)}}); }
  void apply(const std::vector<RecordChange>& changes);  // a field that the table doesn't have fails the test

  friend bool operator==(const StoredRows& a, const StoredRows& b) { return a.tables_ == b.tables_; }

  // The fields of a record as text, such as "AREA=0 AREAV10=3"; nothing is "-". Without fields, whether it exists.
  QString show(const QString& table, const QVariantList& key, const QStringList& fields = {}) const;

 private:
  std::map<QString, Rows> tables_;
};

inline constexpr PanelModel kV8 = PanelModel::V8;
inline constexpr PanelModel kOld10 = PanelModel::Drovanteer10Before06;
inline constexpr PanelModel k10 = PanelModel::Drovanteer10;

// A record of panel 3 in system 1.
Row device(int number, const Row& more = {});

// Commands for panel 3 of system 1.
struct Request {
  PanelModel model;
  RecordType record;
  RequestType request = RequestType::Upload;
  int first = 1;
  int last = -1;  // as first
  int master = 0;
  QString data = {};
};
std::unique_ptr<TCommandBase> codecFor(const Request& request, const RowSource& rows, PanelFacts facts = {});

// A request in the order of the wire: command, length, data. "" when there is none, "range" for what doesn't fit. Then
// follow-ups, such as " +44:4-4" for the description download of device 4, with the record type when it is another.
QString sent(const Request& request, const RowSource& rows = StoredRows(), const PanelFacts& facts = {});

// Answers the request with a frame's command and data, and changes the rows accordingly.
CodecOutcome answer(const Request& request, const QByteArray& commandAndData, StoredRows& rows,
                    const PanelFacts& facts = {});

// One record and its bytes, for both ways. Key fields other than system and panel stand in the row.
struct RecordCase {
  PanelModel model;
  RecordType record;
  QByteArray download;  // command, length, data
  Row row;
  Row reads = {};               // what the panel's answer with the same bytes stores differently
  QString table = {};           // when the record type has none of its own
  bool shortIsNothing = false;  // fields missing from a short record become empty instead of staying
};

// The records of records.txt.
std::vector<RecordCase> recordCases();

// Downloads the row, uploads its bytes, alone and in a block, and whatever a damaged line could make of them.
void expectBothWays(const std::vector<RecordCase>& cases);
