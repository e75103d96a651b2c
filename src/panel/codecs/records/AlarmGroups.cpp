#include "core/records/AlarmGroupOptions.h"
#include "panel/codecs/RecordCodec.h"

namespace {

constexpr int kTimed = 22;  // a bit of the options that V8 panels don't use

// On newer panels, what may be done with the group's area takes the place of options of the V8 ones.
constexpr struct {
  int right, option;
} kAreaOptions[] = {
    {AreaRight::Arm, AlarmGroupOption::ArmAndResetOnly},
    {AreaRight::Disarm, AlarmGroupOption::DisarmOnly},
    {AreaRight::Reset, AlarmGroupOption::ResetOnly},
    {AreaRight::Time, kTimed},
};

void writeOptions(const Row& row, ByteWriter& out) {
  const int areaFlags = row.integer("AREAFLAGS");
  int options = row.integer("ALRMGRPFLAGS");
  if (row.integer("AREAGROUPTYPE") == 0)
    for (const auto& [right, option] : kAreaOptions)
      options = areaFlags & right ? options | 1 << option : options & ~(1 << option);
  out.low(options, 3);
}

void readOptions(ByteReader in, Row& row) {
  const int options = int(*in.number(3));
  int areaFlags = 0;
  if (row.integer("AREAGROUPTYPE") == 0)
    for (const auto& [right, option] : kAreaOptions) areaFlags |= options >> option & 1 ? right : 0;
  row.set("ALRMGRPFLAGS", options).set("AREAFLAGS", areaFlags);
}

class AlarmGroupCodec : public RecordCodec {
 public:
  using RecordCodec::RecordCodec;

 private:
  // The fixed groups never travel.
  bool isSent() const override {
    switch (command_.request) {
      case RequestType::Upload:
      case RequestType::Download:
        return command_.last > kFixedAlarmGroups;
      case RequestType::Delete:
        return command_.first == 0 || command_.first > kFixedAlarmGroups;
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
            number("DEVICENO").offset(-kFixedAlarmGroups).on(Models::V8),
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
