#include "panel/codecs/RecordCodec.h"

namespace {

const QDate kImpossible(1900, 1, 1);  // stands for a date that doesn't exist; panels can't mean it

class HolidayCodec : public RecordCodec {
 public:
  using RecordCodec::RecordCodec;

 private:
  Row decode(QByteArrayView bytes, Row holiday) override {
    hasEnd_ = bytes.size() > 5 && bytes[4] != 0 && bytes[5] != 0;
    return RecordCodec::decode(bytes, std::move(holiday));
  }

  void received(Row& holiday, CodecOutcome& outcome) override {
    for (const auto& [field, name, isGiven] : {std::tuple("HOLIDAYDATE", "start", true), {"DATEEND", "end", hasEnd_}})
      if (isGiven && holiday.date(field) == kImpossible)
        outcome.error += QString("invalid %1 date in %2.%3.%4; ")
                             .arg(name)
                             .arg(panel_.system)
                             .arg(panel_.number)
                             .arg(holiday.integer("DEVICENO"));
  }

  bool hasEnd_ = false;  // otherwise the holiday ends on its first day
};

}  // namespace

// Panels of the older model know single days.
extern const CodecSpec TCmdHolidays{
    .record = RecordType::Holiday,
    .code = 0x12,
    .table = "HOLIDAY",
    .layout =
        {
            number("DEVICENO"),
            date("HOLIDAYDATE").impossibleAs(kImpossible),
            RecordLayout{
                date("DATEEND").otherwise("HOLIDAYDATE").impossibleAs(kImpossible),
                number("HOLIDAYTYPE"),
                yesOrNo("RECURRING"),
            }
                .on(Models::Drovanteer10),
        },
    .replyHasLength = true,
    .descriptions = 0x12,
    .codec = makeA<HolidayCodec>,
};
