#include "core/records/ExpanderNumbers.h"
#include "panel/codecs/RecordCodec.h"

namespace {

int doorExpander(const QueuedCommand& command) {
  return expanderOf(command.first);
}

BitPart flag(int bit, int from) {
  return {"FLAGS", bit, 1, from};
}
BitPart inOut(int bit, int from) {
  return {"INOUTFLAGS", bit, 1, from};
}

class DoorCodec : public RecordCodec {
 public:
  using RecordCodec::RecordCodec;

  CodecOutcome AckReceived() override {
    CodecOutcome outcome = RecordCodec::AckReceived();
    if (command_.request == RequestType::Download)
      if (const auto door = stored(deviceKey(command_.first))) addRegions(*door, outcome);
    return outcome;
  }

 private:
  bool isSent() const override { return command_.request != RequestType::Delete || command_.first != 0; }

  void received(Row& door, CodecOutcome& outcome) override { addRegions(door, outcome); }

  // The regions that a door leads into and out of must exist.
  void addRegions(const Row& door, CodecOutcome& outcome) const {
    for (const char* field : {"REGIONIN", "REGIONOUT"}) {
      if (door.isNothing(field)) continue;
      const int region = door.integer(field);
      outcome.changes.push_back({.kind = RecordChange::Add,
                                 .table = "REGION",
                                 .row = deviceKey(region).set("DESCRIPTION", QString("region %1").arg(region))});
    }
  }

  // Arming stations have theirs in the same reply.
  void receivedDescription(int device, const QString& text, CodecOutcome& outcome) override {
    if (!isArmingStation(device)) RecordCodec::receivedDescription(device, text, outcome);
  }
};

}  // namespace

extern const CodecSpec TCmdDoor{
    .record = RecordType::Door,
    .code = 0x28,
    .table = "DOOR",
    .layout =
        {
            number("DEVICENO"),
            number("ALARMGRP").offset(-1).nothingAs(255),
            numbers("ACCESSTIME", "SHUNTTIME"),
            numbers("OVERRIDETZ", "EGRESSTZ").nothingAs(255),
            number("LOWSECURITY").sendZeroAs(255).readNothing(255),
            bits({{"PASSBACK", 0, 2}, {"ACCESSOPTION", 2, 2}, inOut(4, 0), inOut(5, 4), inOut(6, 1), inOut(7, 2)}),
            bits({{"SHUNTOPTION", 0, 2},
                  {.field = "ALARM", .bit = 2, .width = 3, .readWidth = 2},
                  flag(5, 4),
                  inOut(6, 3),
                  flag(7, 3)}),
            bits({{"EGRESS", 0, 2}, flag(2, 6), inOut(3, 8), inOut(4, 5), inOut(5, 9), inOut(6, 6), inOut(7, 7)}),
            bits({flag(0, 2), flag(1, 0), {"V7FLAGS", 2, 4}, flag(6, 5), flag(7, 1)}),
            bits({{.field = "LED", .bit = 0, .width = 4, .readWidth = 3},
                  inOut(4, 10),
                  inOut(5, 11),
                  flag(6, 8),
                  flag(7, 7)}),
            number("REGIONIN").nothingAs(255),
            number("CARDFORMAT"),
            number("REGIONOUT").nothingAs(255),
            number("RANDOMEVENT"),
            number("AREAS").bytes(2),
            numbers("AREASPANEL_17_32", "AREASPANEL_33_48", "AREASPANEL_49_64", "AREASPANEL_65_80", "AREASPANEL_81_96")
                .bytes(2)
                .on(Models::Drovanteer10),
            number("AREASPANEL_97_99").cut().on(Models::Drovanteer10),
            number("DOORINPUTNO").zeroAs(255),
            numbers("DOTLINPUTNO", "EGRESSINPUTNO", "LOCKRELAYNO"),
            numbers("SHUNTINPUT", "INTERLOCKINPUTS").bytes(2),
            numbers("FORCEDRELAY", "DOTLRELAY", "FAULTRELAY", "WARNINGRELAY", "WARNINGTIME", "EXTACCESSTIME",
                    "EXTSHUNTTIME", "ANTIPASSBACKTIME"),
            number("AUTHRAS").zeroAs(255),
            bits({flag(0, 9), inOut(1, 12), flag(2, 12), inOut(3, 13), flag(5, 10), flag(6, 11)}),
            bits({flag(0, 16)}).writeOnly().on(Models::V8),
            bits({flag(0, 16)}).on(Models::Drovanteer10),
        },
    .replyHasLength = true,
    .descriptions = 0x28,
    .doorTriggers = true,
    .controls =
        {
            {RequestType::Lock, 0x04, 0x01},
            {RequestType::Unlock, 0x04, 0x02},
            {RequestType::Timed, 0x04, 0x03, true},
            {RequestType::Open, 0x04, 0x04},
            {RequestType::Disable, 0x04, 0x05},
            {RequestType::Enable, 0x04, 0x06},
        },
    .status = {.request = 0x68, .reply = 0x69, .stateBytes = 2, .withLast = false},
    .expander = doorExpander,
    .codec = makeA<DoorCodec>,
};
