#include "panel/codecs/RecordCodec.h"

namespace {

constexpr int kFixedGroups = 10;  // 1 to 10 are the same in every panel and never sent

// What may be done with the area of the group stands in the middle of the other options.
constexpr struct { int areaFlag, option; } kAreaOptions[] = {{0, 3}, {1, 19}, {2, 2}, {3, 22}};

void writeOptions(const Row& row, ByteWriter& out) {
  const int areaFlags = row.integer("AREAFLAGS");
  int options = row.integer("ALRMGRPFLAGS");
  if (row.integer("AREAGROUPTYPE") == 0)
    for (const auto& [areaFlag, option] : kAreaOptions)
      options = (options & ~(1 << option)) | (areaFlags >> areaFlag & 1) << option;
  out.low(options, 3);
}

void readOptions(ByteReader in, Row& row) {
  const int options = int(*in.number(3));
  int areaFlags = 0;
  if (row.integer("AREAGROUPTYPE") == 0)
    for (const auto& [areaFlag, option] : kAreaOptions) areaFlags |= (options >> option & 1) << areaFlag;
  row.set("ALRMGRPFLAGS", options).set("AREAFLAGS", areaFlags);
}

class AlarmGroupCodec : public RecordCodec {
 public:
  using RecordCodec::RecordCodec;

 private:
  bool isSent() const override {
    switch (command_.request) {
      case RequestType::Upload:
      case RequestType::Download:
        return command_.last > kFixedGroups;
      case RequestType::Delete:
        return command_.first == 0 || command_.first > kFixedGroups;
      default:
        return true;
    }
  }
};

}  // namespace

// Panels of the older model number their own groups from 1.
extern const CodecSpec TCmdAlmGrp{
    .record = RecordType::AlarmGroup,
    .code = 0x34,
    .table = "ALRMGRP",
    .layout =
        {
            number("DEVICENO").offset(-kFixedGroups).on(Models::V8),
            number("DEVICENO").on(Models::Drovanteer10),
            number("TEXTWORD").bytes(2).nothingAs(0),
            number("AREA").bytes(2).andSets("AREAGROUPTYPE", 0).andSets("AREAV10", 0).on(Models::V8),
            areaPair().andSets("AREA", 0).on(Models::Drovanteer10),
            number("ALRMGRPFLAGS").bytes(3).cut().andSets("AREAFLAGS", 0).on(Models::V8),
            custom(3, writeOptions, readOptions).on(Models::Drovanteer10),
            number("MENUFLAGS").bytes(4).cut(),
            number("TIMEZONE"),
            number("ALTALARMGRP").offset(-1),
            padding(1),
        },
    .descriptions = 0x34,
    .textWord = "TEXTWORD",
    .codec = makeA<AlarmGroupCodec>,
};
