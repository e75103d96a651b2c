#include "panel/codecs/RecordCodec.h"

namespace {

constexpr NumberRange kMacros{1, 48};

enum ControllerType { NoController, DoorsOnly, DoorsAndLifts };

// The settings of a door or lift controller. With them goes all that belongs to it.
class DoorControllerCodec : public RecordCodec {
 public:
  using RecordCodec::RecordCodec;

 private:
  int type() const {
    const auto expander = rows_.find("DGP", {panel_.system, panel_.number, command_.first});
    const int type = expander && expander->boolean("POLLDGP") ? expander->integer("DGPTYP") & 0x0F : 0;
    return type <= DoorsAndLifts ? type : NoController;
  }
  bool isSent() const override { return type() != NoController; }

  CodecRequest upload() override {
    const int address = expanderAddress();
    CodecRequest request{.payload =
                             toExpander(ByteWriter().byte(kRequestRecords).byte(spec_.code).byte(address).data())};
    const auto also = [&](RecordType type, int master, const NumberRange& numbers) {
      request.followUps.push_back(
          {.record = type, .panel = panel_.number, .master = master, .first = numbers.first, .last = numbers.last});
    };
    also(RecordType::ControllerMacro, command_.first, kMacros);
    also(RecordType::Dgp, 0, {command_.first, command_.first});
    also(RecordType::Door, 0, connected());
    if (type() == DoorsAndLifts) also(RecordType::Lift, 0, connected());
    return request;
  }

  CodecRequest download() override {
    CodecRequest request = RecordCodec::download();
    const auto also = [&](RequestType how, RecordType type, int number, int master = 0) {
      request.followUps.push_back(
          {.request = how, .record = type, .panel = panel_.number, .master = master, .first = number, .last = number});
    };
    for (const Row& macro : rows_.rows("CONTRLRM", {panel_.system, panel_.number, command_.first}))
      also(RequestType::Download, RecordType::ControllerMacro, macro.integer("SUBDEVICENO"), command_.first);
    if (holdsDescriptions()) also(RequestType::DownloadDescription, RecordType::Dgp, command_.first);
    for (const auto& [type, table] : {std::pair(RecordType::Door, "DOOR"), {RecordType::Lift, "LIFTS"}})
      for (int number = connected().first; number <= connected().last; ++number)
        if ((type == RecordType::Door || this->type() == DoorsAndLifts) &&
            rows_.find(table, {panel_.system, panel_.number, number}))
          also(RequestType::Download, type, number);
    return request;
  }

  NumberRange connected() const { return {command_.first * 4 + 13, command_.first * 4 + 16}; }
};

}  // namespace

// Those that aren't polled aren't asked, and so stay when an upload is complete.
extern const CodecSpec TCmdDoorCtrl{
    .record = RecordType::DoorController,
    .code = 0x27,
    .table = "CONTRLR",
    .key = RecordKey::Counted,
    .layout =
        {
            number("RELAYCONTROLLER"),
            packedCode("SITENUMBERONE"),
            signMagnitude("SITENUMBERONEOFFSET"),
            packedCode("SITENUMBERTWO"),
            signMagnitude("SITENUMBERTWOOFFSET"),
            numbers("POLLARMINGSTATION", "POLLDGPS").bytes(2).cut(),
            bits({{"FAULTMONITORING", 0}, {"RS422INDALA", 1}, {"SIRENMONITORING", 2}}),
            numbers("ALARMPREFIXDIGITS", "CARDPINTIME", "DUALCUSTODY", "MODETIME", "LOCKRELEASETIME", "TAMPERRELAY",
                    "MAINFAILRELAY", "LOWBATTERYRELAY"),
            padding(1),
            numbers("RASLCDFITTED", "RASEGRESSINPUT", "REGIONCOUNTLIMIT", "TOGGLERAS").bytes(2).cut(),
            number("DOORDEBOUNCETIME"),
            number("STARTINGAREANO").on(Models::Drovanteer10),
        },
    .staysAfterUpload = true,
    .replyHasLength = true,
    .oneByOne = true,
    .expander = [](const QueuedCommand& command) { return command.first; },
    .codec = makeA<DoorControllerCodec>,
};
