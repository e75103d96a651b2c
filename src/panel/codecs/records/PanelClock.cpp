#include <bit>

#include "base/PanelTime.h"
#include "panel/codecs/RecordCodec.h"

namespace {

class PanelClockCodec : public RecordCodec {
 public:
  using RecordCodec::RecordCodec;

  // The time is shown, not stored: as days since 30 December 1899.
  CodecOutcome ProcessResp(quint8 command, QByteArrayView data) override {
    const auto stamp = ByteReader(data).number(4);
    if (command != spec_.code || !stamp) return {.understood = false};
    const QDateTime time = DecodePanelTime1990(*stamp);
    const double days =
        double(QDate(1899, 12, 30).daysTo(time.date())) + time.time().msecsSinceStartOfDay() / 86400000.0;
    const auto bits = std::bit_cast<quint64>(days);
    ByteWriter status;
    status.byte(quint8(spec_.record)).word(panel_.number).low(qint64(bits), 8);
    return {.lastDevice = command_.last, .statusReplies = {status.data()}};
  }

 private:
  // A time that the operator chose comes as a time stamp in two words; without one it is the computer's.
  CodecRequest download() override {
    if (!rows_.find("DROVA", {panel_.system, panel_.number})) return {};
    ByteWriter out;
    out.byte(spec_.code);
    if (command_.first != 0 || command_.last != 0)
      out.word(command_.first).word(command_.last);
    else
      out.number(EncodePanelTime1990(QDateTime::currentDateTime()), 4);
    return {.payload = out.data()};
  }
};

}  // namespace

extern const CodecSpec TCmdTime{
    .record = RecordType::Time,
    .code = 0x18,
    .key = RecordKey::Panel,
    .hasDelete = false,
    .codec = makeA<PanelClockCodec>,
};
