#include "panel/codecs/RecordCodec.h"

namespace {

constexpr NumberRange kZonesOfRelays{25, 41};

// When it begins and ends, and on which days: bits 0 to 6 Sunday to Saturday, then the holiday types. Panels of the
// older model take the first eight bits alone, others leave the eighth bit of the first byte out.
RecordLayout period(int n) {
  const QString days = QString("DAYS%1").arg(n);
  return {
      timeOfDay(QString("STARTTIME%1").arg(n)).endOfDay(),
      timeOfDay(QString("ENDTIME%1").arg(n)).endOfDay(),
      number(days).on(Models::V8),
      bits({{days, 0, 7}, {.field = days, .bit = 8, .width = 8, .from = 7, .mustFit = true}}, 2)
          .on(Models::Drovanteer10),
  };
}

class TimeZoneCodec : public RecordCodec {
 public:
  using RecordCodec::RecordCodec;

 private:
  // Firmware differs in how many it holds.
  bool isHeld() const {
    if (!panel_.running) return true;
    switch (panel_.reportedType) {
      case 10:
        return !kZonesOfRelays.contains(command_.first);
      case 0:
      case 6:
      case 7:
      case 8:
        return command_.first <= 24;
      default:
        return true;
    }
  }

  // Whatever follows a time zone that the panel lacks, such as a door or an area, would do so in vain.
  CodecRequest download() override {
    if (isHeld()) return RecordCodec::download();
    return {.remarks = {QString("Time zone %1 was not sent: the firmware of Drovanteer %2, as far as it is known, has "
                                "no such number.")
                            .arg(command_.first)
                            .arg(panel_.number)}};
  }

  CodecRequest deleteRecord() override {
    CodecRequest request = RecordCodec::deleteRecord();
    const bool all = command_.first == 0 && command_.last == 0;
    const std::vector<NumberRange> ranges =
        all ? std::vector<NumberRange>{{1, 24}, {42, 63}} : std::vector<NumberRange>{{command_.first, command_.last}};
    for (const NumberRange& range : ranges)
      follow(request.followUps, RequestType::DeleteDescription, range.first, range.last);
    if (all) sendAgain(request.followUps, RecordType::SoftTimeZone, {RequestType::DownloadDescription});
    return request;
  }

  // Soft time zones have theirs in the same reply.
  void receivedDescription(int device, const QString& text, CodecOutcome& outcome) override {
    if (!kZonesOfRelays.contains(device)) RecordCodec::receivedDescription(device, text, outcome);
  }
};

}  // namespace

extern const CodecSpec TCmdTimeZones{
    .record = RecordType::TimeZone,
    .code = 0x11,
    .table = "TIMEZONE",
    .layout =
        {
            number("DEVICENO"),
            period(1),
            period(2),
            period(3),
            period(4),
            RecordLayout{period(5), period(6), period(7), period(8)}.on(Models::Drovanteer10),
        },
    .replyHasLength = true,
    .descriptions = 0x11,
    .codec = makeA<TimeZoneCodec>,
};
