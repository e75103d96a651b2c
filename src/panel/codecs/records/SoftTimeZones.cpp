#include "panel/codecs/RecordCodec.h"

namespace {

constexpr int kServiceZone = 25;
constexpr NumberRange kSoftZones{26, 41};

class SoftTimeZoneCodec : public RecordCodec {
 public:
  using RecordCodec::RecordCodec;

 private:
  // Panels of the older model are asked for one zone and answer with all that follow.
  CodecRequest upload() override {
    CodecRequest request = RecordCodec::upload();
    if (panel_.model == PanelModel::V8) request.payload.chop(1);
    return request;
  }

  CodecRequest deleteRecord() override {
    CodecRequest request = RecordCodec::deleteRecord();
    if (command_.first == 0 && command_.last == 0)
      for (Command& descriptions : request.followUps) {
        descriptions.first = kSoftZones.first;
        descriptions.last = kSoftZones.last;
      }
    return request;
  }

  // Time zones have theirs in the same reply.
  void receivedDescription(int device, const QString& text, CodecOutcome& outcome) override {
    if (kSoftZones.contains(device)) RecordCodec::receivedDescription(device, text, outcome);
  }

  // None goes when an upload is complete, and the zone "Service" always exists.
  CodecRequest DoComplete() override {
    return {
        .changes = {
            {.kind = RecordChange::Add,
             .table = spec_.table,
             .row = deviceKey(kServiceZone).set("DESCRIPTION", "Service").set("MODIFIED", true).set("TAG", false)}}};
  }
};

}  // namespace

// Numbered 26 to 41; panels of the older model begin with 1.
extern const CodecSpec TCmdSoftTZ{
    .record = RecordType::SoftTimeZone,
    .code = 0x3F,
    .table = "SOFTTZ",
    .layout =
        {
            number("DEVICENO").offset(-kServiceZone).on(Models::V8),
            number("DEVICENO").on(Models::Drovanteer10),
            number("RELAYTOEFFECTTZ").on(Models::V8),
            number("RELAYTOEFFECTTZ").bytes(2).on(Models::Drovanteer10),
        },
    .descriptions = 0x11,
    .codec = makeA<SoftTimeZoneCodec>,
};
