/*
 * Times how the codecs turn records into bytes and bytes into records for twelve to fifteen kinds
 * of record, with a source that makes up its rows instead of reading a database. The bytes for the
 * way back are obtained by encoding the same records first and packing them into blocks like those
 * of a reply. A bare loop over these blocks shows what cutting them up and filling rows costs
 * without a codec. The runs count records, so their rates can be compared.
 */
#include <benchmark/benchmark.h>

#include "database/Schema.h"
#include "panel/codecs/Codec.h"

// All records of a full panel as bytes and back, beside the same bytes merely copied into rows of numbers.

namespace {

constexpr int kInReply = 253;  // bytes
constexpr quint8 kBlock = 0x7D, kToExpander = 0x7E;
constexpr int kToExpanderBytes = 5;

constexpr NumberRange kUsers{1, 10'000};
constexpr RecordType kTypes[] = {RecordType::Input,          RecordType::Area,       RecordType::ArmingStation,
                                 RecordType::Door,           RecordType::AlarmGroup, RecordType::TimeZone,
                                 RecordType::RelayMap,       RecordType::Holiday,    RecordType::MacroLogic,
                                 RecordType::InputShunt,     RecordType::AreaLink,   RecordType::AreaGroup,
                                 RecordType::AutomationZone, RecordType::User};

// Users get the fixed range above, the other kinds the range that their own description states.
NumberRange numbers(RecordType type) {
  return type == RecordType::User ? kUsers : recordType(type).drovanteer10;
}

// Under every number a record with the same fields.
struct FullPanel : RowSource {
  // The asked key is written into a copy of the one record, so number 7 yields a row that says 7.
  // The key must have a value for each key field of the table.
  std::optional<Row> find(const QString& table, const QVariantList& key) const override {
    if (table == "BASEWRD" || table == "TXTWRD") return std::nullopt;
    Row row = record;
    const QStringList& fields = Schema::instance().table(table).key;
    for (qsizetype i = 0; i < fields.size(); ++i) row.set(fields[i], key[i]);
    return row;
  }
  Rows rows(const QString&, const QVariantList&) const override { return {}; }

  Row record{{"TYPEDESC", 3},   {"AREAV10", 7},    {"ALTALARMGRP", 1},      {"PROGEVENT", 12},
             {"STATUS", 1},     {"ALARMGRP", 3},   {"LAST_NAME", "Miller"}, {"GROUPS", QByteArray(3072, '\1')},
             {"TIMEZONENO", 2}, {"STAYONFOR", 90}, {"DESCRIPTION", "Hall"}};
};

// First and last are both included: equal numbers ask for a single record.
QueuedCommand command(RecordType type, RequestType request, int first, int last) {
  QueuedCommand command;
  command.request = request;
  command.record = type;
  command.panel = command.system = 1;
  command.first = first;
  command.last = last;
  return command;
}

QByteArray download(const RowSource& rows, RecordType type, int number) {
  return makeCodec(command(type, RequestType::Download, number, number), {}, rows)->BuildCommand().payload;
}

void RecordsToBytes(benchmark::State& state) {
  const FullPanel rows;
  qint64 records = 0;
  for (auto _ : state)
    for (const RecordType type : kTypes)
      for (int number = numbers(type).first; number <= numbers(type).last; ++number, ++records)
        benchmark::DoNotOptimize(download(rows, type, number));
  state.SetItemsProcessed(records);
}
BENCHMARK(RecordsToBytes)->Unit(benchmark::kMillisecond);

// A block holds records of one kind with consecutive numbers, so the first number is enough to
// tell the others.
struct Reply {
  RecordType type;
  int first;
  QByteArray block;
};

// What the panel answers when it is asked for all of them.
std::vector<Reply> replies() {
  const FullPanel rows;
  std::vector<Reply> replies;
  for (const RecordType type : kTypes)
    for (int number = numbers(type).first; number <= numbers(type).last; ++number) {
      QByteArray record = download(rows, type, number);
      // A wrapped record loses its first five bytes and then the second of what is left: from 7E a
      // b c d K x L remains K L. After that both forms start with the kind, followed by the data.
      if (quint8(record[0]) == kToExpander) record.remove(0, kToExpanderBytes).remove(1, 1);
      // A block is the kind, the length of one record and then the data. A record of 21 bytes adds
      // 20: twelve of them make 242 bytes, and the thirteenth starts a new block, since 242 + 21
      // exceeds 253. The length is stated once, so the records of a block must be equally long.
      if (replies.empty() || replies.back().type != type || replies.back().block.size() + record.size() > kInReply)
        replies.push_back({type, number, record.first(1) + char(record.size() - 1)});
      replies.back().block += record.sliced(1);
    }
  return replies;
}

void BytesToRecords(benchmark::State& state) {
  const FullPanel rows;
  // Packed before the loop, so that encoding isn't part of the time for decoding.
  const auto all = replies();
  qint64 records = 0;
  for (auto _ : state)
    for (const auto& [type, first, block] : all) {
      // The request reaches to the end of the range although the block holds fewer. The codec
      // reports how far it came: a block from 13 to 24 counts as 12 records.
      const CodecOutcome outcome = makeCodec(command(type, RequestType::Upload, first, numbers(type).last), {}, rows)
                                       ->ProcessResp(kBlock, block);
      records += outcome.lastDevice - first + 1;
    }
  state.SetItemsProcessed(records);
}
BENCHMARK(BytesToRecords)->Unit(benchmark::kMillisecond);

void BytesToRecordsBare(benchmark::State& state) {
  const auto all = replies();
  // Made beforehand, so that the loop doesn't pay for building names. A length of one byte is at
  // most 255, so the indexes end at 254.
  const QStringList fields = [] {
    QStringList fields;
    for (int i = 0; i < 255; ++i) fields << QString("FIELD%1").arg(i);
    return fields;
  }();
  qint64 records = 0;
  // Data starts behind the kind and the length. In a block of 242 bytes with length 20 the records
  // begin at 2, 22 and so on up to 222.
  for (auto _ : state)
    for (const auto& [type, first, block] : all)
      for (qsizetype at = 2, length = quint8(block[1]); at < block.size(); at += length, ++records) {
        Row row;
        row.reserve(size_t(length));
        for (qsizetype i = 0; i < length; ++i) row.append(fields[i], int(quint8(block[at + i])));
        benchmark::DoNotOptimize(row);
      }
  state.SetItemsProcessed(records);
}
BENCHMARK(BytesToRecordsBare)->Unit(benchmark::kMillisecond);

}  // namespace
