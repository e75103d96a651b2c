#include "panel/codecs/RecordCodec.h"

namespace {

class AutomationZoneCodec : public RecordCodec {
 public:
  using RecordCodec::RecordCodec;

  // Of a block of states the first counts; the others are asked for again.
  CodecOutcome ProcessResp(quint8 command, QByteArrayView data) override {
    if (command != kBlock || data.size() < 2 || quint8(data[0]) != spec_.status.reply)
      return RecordCodec::ProcessResp(command, data);
    return statusReply(data.sliced(2, std::min<qsizetype>(data.size() - 2, 1 + spec_.status.stateBytes)));
  }

 private:
  // The data of a command: what to do, the level in per cent, and for how many seconds, which may be left out.
  CodecRequest control() override {
    if (command_.request != RequestType::AutomationZoneControl) return {};
    const QStringList items = command_.data.isEmpty() ? QStringList{"0", "0", ""} : command_.data.split(',');
    bool isCode = false, isLevel = false;
    const int code = items.value(0).toInt(&isCode);
    const double level = items.value(1).toDouble(&isLevel);
    if (!isCode || !isLevel || items.size() < 3)
      throw RangeError("'" + command_.data.toStdString() + "' is no command for an automation zone.");
    const uint seconds = items[2].toUInt();
    ByteWriter out;
    out.byte(0x0D).byte(command_.first).byte(code);
    out.byte(qint64(level * 255 / 100)).byte(0).word(seconds <= 0xFFFF ? seconds : 0);
    return {.payload = out.data()};
  }
};

}  // namespace

extern const CodecSpec TCmdAutomationZone{
    .record = RecordType::AutomationZone,
    .code = 0x75,
    .table = "AUTOMATIONZONE",
    .layout =
        {
            number("DEVICENO"),
            eventFlag("TRIGGEREVENTFLAG").cut(),
            numbers("CONTROLFLAGS", "RAMPRATE").cut(),
            percent("RAMPDOWNTOLEVEL"),
            percent("RAMPUPTOLEVEL"),
            number("STAYONFOR").bytes(2).cut(),
            numbers("TZTODISABLETRIGGER", "TZTOACTIVATEZONE").cut(),
            eventFlag("OUTPUTEVENTFLAG").cut(),
            percent("RESETEVENTFLAGATLEVEL"),
            percent("SETEVENTFLAGATLEVEL"),
            numbers("PROTOCOLTYPE", "BUSNO", "GROUPNO", "APPNO", "RASNO").cut(),
        },
    .models = Models::Drovanteer10,
    .descriptions = 0x75,
    .status = {.request = 0x0B, .reply = 0x0C, .stateBytes = 5},
    .codec = makeA<AutomationZoneCodec>,
};
