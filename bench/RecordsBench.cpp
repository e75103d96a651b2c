#include <benchmark/benchmark.h>

#include "panel/codecs/Codec.h"

// All inputs of a full panel as bytes and back, beside the same bytes merely copied into rows of numbers.

namespace {

constexpr int kInputs = 1008;
constexpr int kInReply = 11;  // as many as a frame holds

// The same input under every number.
struct OneInput : RowSource {
  std::optional<Row> find(const QString& table, const QVariantList& key) const override {
    if (table != "INPUTS") return std::nullopt;
    Row row = input;
    return row.set("DEVICENO", key.last());
  }
  Rows rows(const QString&, const QVariantList&) const override { return {}; }

  Row input{{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", 1},   {"TYPEDESC", 3}, {"AREAV10", 7},
            {"TESTTYPE", 2}, {"TEXTWORDSA1", 5},  {"PROGEVENT", 12}, {"EVENTS", 2}};
};

QueuedCommand command(RequestType request, int first, int last) {
  QueuedCommand command;
  command.request = request;
  command.record = RecordType::Input;
  command.panel = command.system = 1;
  command.first = first;
  command.last = last;
  return command;
}

QByteArray download(const RowSource& rows, int input) {
  return makeCodec(command(RequestType::Download, input, input), {}, rows)->build().payload;
}

void InputsToBytes(benchmark::State& state) {
  const OneInput rows;
  for (auto _ : state)
    for (int input = 1; input <= kInputs; ++input) benchmark::DoNotOptimize(download(rows, input));
  state.SetItemsProcessed(state.iterations() * kInputs);
}
BENCHMARK(InputsToBytes);

std::vector<QByteArray> replies() {
  const OneInput rows;
  std::vector<QByteArray> replies;
  for (int input = 1; input <= kInputs; ++input) {
    if (input % kInReply == 1) replies.push_back(QByteArray::fromHex("3016"));
    replies.back() += download(rows, input).mid(1);
  }
  return replies;
}

void BytesToInputs(benchmark::State& state) {
  const OneInput rows;
  const auto blocks = replies();
  for (auto _ : state)
    for (size_t i = 0; i < blocks.size(); ++i)
      benchmark::DoNotOptimize(
          makeCodec(command(RequestType::Upload, 1 + int(i) * kInReply, kInputs), {}, rows)->reply(0x7D, blocks[i]));
  state.SetItemsProcessed(state.iterations() * kInputs);
}
BENCHMARK(BytesToInputs);

void BytesToInputsBare(benchmark::State& state) {
  const auto blocks = replies();
  const QStringList fields = [] {
    QStringList fields;
    for (int i = 0; i < 22; ++i) fields << QString("FIELD%1").arg(i);
    return fields;
  }();
  for (auto _ : state)
    for (const QByteArray& block : blocks)
      for (qsizetype at = 2; at < block.size(); at += fields.size()) {
        Row row;
        row.reserve(fields.size());
        for (qsizetype i = 0; i < fields.size(); ++i) row.append(fields[i], int(quint8(block[at + i])));
        benchmark::DoNotOptimize(row);
      }
  state.SetItemsProcessed(state.iterations() * kInputs);
}
BENCHMARK(BytesToInputsBare);

}  // namespace
