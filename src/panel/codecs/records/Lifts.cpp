#include "core/records/ExpanderNumbers.h"
#include "panel/codecs/RecordCodec.h"

namespace {

// A delete names it, for the lift may be gone.
int liftExpander(const QueuedCommand& command) {
  return command.request == RequestType::Delete ? command.master : expanderOf(command.first);
}

class LiftCodec : public RecordCodec {
 public:
  using RecordCodec::RecordCodec;

 private:
  CodecRequest requestStatus() override {
    if (liftExpander(command_) < 1) throw RangeError("No expander has the lift " + std::to_string(command_.first));
    CodecRequest request = RecordCodec::requestStatus();
    constexpr int kLength = 6;  // expanders count the first lift alone
    request.payload[kLength] = 1;
    return request;
  }

  // The command's master is the lift, its device the floor.
  CodecRequest control() override {
    const bool access = command_.request == RequestType::Access;
    if (!access && command_.request != RequestType::Secure) return {};
    return {.payload = ByteWriter().byte(0x05).byte(access ? 1 : 2).byte(command_.master).byte(command_.first).data()};
  }

  // One lift, and a state for each of its floors.
  CodecOutcome statusReply(QByteArrayView data) override {
    ByteReader in(data);
    const auto lift = in.byte();
    if (!lift) throw std::runtime_error("The panel sent a status without a lift.");
    CodecOutcome outcome{.understood = !in.atEnd(), .lastDevice = *lift};
    for (int floor = 1; !in.atEnd(); ++floor)
      outcome.statusReplies << statusOf(*lift, ByteWriter().byte(*in.byte()).byte(floor).data());
    return outcome;
  }
};

}  // namespace

extern const CodecSpec TCmdLifts{
    .record = RecordType::Lift,
    .code = 0x29,
    .table = "LIFTS",
    .layout =
        {
            number("DEVICENO"),
            numbers("LIFTOVERRIDEGRP", "LIFTSECURITYGRP").keepOn(255),
            number("SECURITYINPUT").keepOn(0),
            number("LIFTFLAGS"),
            RecordLayout{
                numbers("STARTFLOOR", "LASTFLOOR", "STARTRELAY", "STARTINPUT")
                    .offset(-1)
                    .nothingAs(255)
                    .sendZeroAs(255),
                numbers("LIFT_BANK", "LIFT_CAR").nothingAs(255),
                series("LANDING%1", 1, 8),
                number("TOTALFLOORS"),
            }
                .missingIsNothing(),
        },
    .replyHasLength = true,
    .status = {.request = 0x6C, .reply = 0x6D},
    .expander = liftExpander,
    .codec = makeA<LiftCodec>,
};
