#include "panel/codecs/RecordCodec.h"

// Panels of the older model can be joined: they report to each other, share areas, and drive each other's relays and
// lamps.

extern const CodecSpec TCmdPanelLinkProg{
    .record = RecordType::PanelLink,
    .code = 0x1A,
    .table = "PANELLNK",
    .key = RecordKey::Panel,
    .layout =
        {
            number("LINKADDRESS").cut(),
            number("MAPPEDPNLLNK").bytes(2).cut(),
            number("OPTIONS").cut(),
            series("RPTPRIORITY%1", 1, 16).offset(1).cut().sendNothingAs(0).keepOn(0),  // 255, disabled, is 0 too
            number("COMMONAREA").nothingAs(0),
            series("COMMONAREALINK%1", 1, 16).bytes(2).cut(),
            number("GLOBALAREAS").bytes(2).cut(),
        },
    .uploadNumbers = 1,
    .deletedAs = Row(),
    .wholeOnly = true,
};

extern const CodecSpec TCmdPanelLinkEvent{
    .record = RecordType::PanelLinkEventMap,
    .code = 0x1B,
    .table = "EVENTMAP",
    .layout = {number("DEVICENO"), numbers("EM_ADDRESS", "EM_TYPE", "EM_AREA").cut(), eventFlag("EM_EVENTFLAG").cut()},
    .replyHasLength = true,
};

namespace {

// The lamps of an arming station. One without an area has no meaning, and both fields stay.
RecordLayout lamps() {
  RecordLayout lamps;
  for (int i = 1; i <= 16; ++i) {
    const RecordLayout lamp = numbers(QString("PANEL%1").arg(i), QString("AREA%1").arg(i)).cut();
    const auto write = [=](const Row& row, ByteWriter& out) { out.bytes(lamp.encode(row, PanelModel::V8)); };
    const auto read = [=](ByteReader in, Row& row) {
      const QByteArrayView bytes = in.rest();
      if (bytes.back() != '\0') row = lamp.decode(bytes, PanelModel::V8, std::move(row));
    };
    lamps = {lamps, custom(2, write, read)};
  }
  return lamps;
}

// Relays travel in runs: the first one's number, then the event of each.
class RelayRunCodec : public RecordCodec {
 public:
  using RecordCodec::RecordCodec;

  CodecOutcome ProcessResp(quint8 command, QByteArrayView data) override {
    ByteReader in(data);
    const quint8 code = command == kBlock ? in.byte().value_or(0) : command;
    const qsizetype length = command == kBlock ? in.byte().value_or(0) : data.size();
    if (code != spec_.code || length == 0) return RecordCodec::ProcessResp(command, data);
    ByteWriter relays;
    relays.byte(code).byte(2);
    while (const auto run = in.bytes(length))
      for (int i = 1; i < length; ++i) relays.byte(quint8((*run)[0]) + i - 1).byte(quint8((*run)[i]));
    return RecordCodec::ProcessResp(kBlock, relays.data());
  }

 private:
  CodecRequest download() override {
    ByteWriter out;
    out.byte(spec_.code).byte(command_.first);
    for (int relay = command_.first; relay <= command_.last; ++relay) {
      const auto record = stored(deviceKey(relay));
      out.byte(record ? record->integer("EVENTNO") : 0);
    }
    return {.payload = out.data()};
  }
};

}  // namespace

extern const CodecSpec TCmdProgramRasLeds{
    .record = RecordType::RasLeds,
    .code = 0x4E,
    .table = "RASLEDS",
    .layout = {number("DEVICENO"), lamps()},
    .blocks = false,
};

extern const CodecSpec TCmdPanelLinkRelayMap{
    .record = RecordType::PanelLinkRelayMap,
    .code = 0x1C,
    .table = "PLRLYMAP",
    .layout = numbers("DEVICENO", "EVENTNO"),
    .codec = makeA<RelayRunCodec>,
};
