#include "panel/codecs/RecordCodec.h"

// What panels tell of themselves and of their history. Nothing of it is stored: it goes on as it comes, to the engine
// or to the window that asked.

namespace {

class ReportCodec : public RecordCodec {
 public:
  using RecordCodec::RecordCodec;

  CodecOutcome ProcessResp(quint8 command, QByteArrayView data) override {
    if (spec_.status.reply && command != spec_.status.reply) return {.understood = false};
    return {.lastDevice = command_.last, .statusReplies = {head().byte(data.size()).bytes(data).data()}};
  }

 protected:
  ByteWriter head() const { return ByteWriter().byte(quint8(spec_.record)).word(panel_.number); }
};

// The engine keeps what it needs to know of this.
class NodeTypeCodec : public RecordCodec {
 public:
  using RecordCodec::RecordCodec;

  CodecOutcome ProcessResp(quint8 command, QByteArrayView /*data*/) override {
    return {.understood = command == spec_.status.reply, .lastDevice = command_.last};
  }
};

// Records of a buffer: each its number and the event as the panel stored it.
class BufferRecordCodec : public ReportCodec {
 public:
  using ReportCodec::ReportCodec;

  CodecOutcome ProcessResp(quint8 command, QByteArrayView data) override {
    if (command != spec_.status.reply && command != kBlock) return {.understood = false};
    ByteReader in(data);
    if (command == kBlock) in.skip(2);
    const int first = ByteReader(in).word().value_or(0);
    CodecOutcome outcome;
    while (const auto record = in.bytes(14)) outcome.statusReplies << head().bytes(*record).data();
    if (outcome.statusReplies.isEmpty()) throw std::runtime_error("The panel sent no whole record of its buffer.");
    outcome.lastDevice = first + int(outcome.statusReplies.size()) - 1;
    return outcome;
  }

 private:
  CodecRequest control() override {
    CodecRequest request = RecordCodec::control();
    if (!request.payload.isEmpty()) request.payload += numberBytes(command_.last);
    return request;
  }
};

CodecSpec buffer(RecordType type, RequestType request, quint8 code) {
  return {.record = type, .controls = {{request, kRequestRecords, code}}, .codec = makeA<ReportCodec>};
}
CodecSpec bufferRecords(RecordType type, RequestType request, quint8 code) {
  return {
      .record = type,
      .layout = number("DEVICENO").bytes(2),
      .controls = {{request, kRequestRecords, code}},
      .status = {.reply = code},
      .codec = makeA<BufferRecordCodec>,
  };
}

}  // namespace

extern const CodecSpec TNodeType{
    .record = RecordType::Node,
    .controls = {{RequestType::GetNodeType, 0x7A}},
    .status = {.reply = 0x7A},
    .codec = makeA<NodeTypeCodec>,
};
extern const CodecSpec TCmdDrovaVersion{
    .record = RecordType::DrovanteerVersion,
    .controls = {{RequestType::DrovanteerVersion, 0x23}},
    .status = {.reply = 0x24},
    .codec = makeA<ReportCodec>,
};

extern const CodecSpec TCmdAlarmBuffer = buffer(RecordType::AlarmBuffer, RequestType::AlarmBuffer, 0x44);
extern const CodecSpec TCmdAccessBuffer = buffer(RecordType::AccessBuffer, RequestType::AccessBuffer, 0x46);
extern const CodecSpec TCmdAlarmBuffRecord =
    bufferRecords(RecordType::AlarmBufferRecord, RequestType::AlarmBufferRecord, 0x45);
extern const CodecSpec TCmdAccessBuffRecord =
    bufferRecords(RecordType::AccessBufferRecord, RequestType::AccessBufferRecord, 0x47);
