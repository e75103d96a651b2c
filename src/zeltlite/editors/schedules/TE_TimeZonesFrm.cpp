/*
 * Describes and checks time zones, whose periods each have a start, an end and a mask of days and
 * holiday types. One numbering of bits runs through the boxes, the hints and the tests, and a mask
 * of 0 means that the period isn't used. Two guards stand before a save: the declared checks
 * refuse a used period with an empty time, and ValidateRecord settles ends at midnight and refuses
 * periods without length or days.
 */
#include "base/TypedTime.h"
#include "core/work/defaults/DefaultTimeZone.h"
#include "windows/widgets/bound/TAreasPanel.h"
#include "zeltlite/editors/EditorEntry.h"
#include "zeltlite/editors/Followers.h"
#include "zeltlite/editors/schedules/HolidayTypeHints.h"

using namespace fields;

namespace {

constexpr int kPeriods = 8;
const char* const kDays[] = {"Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"};

// Each box is numbered by the count of those before it: Sunday to Saturday get 0 to 6, and holiday
// type 1 gets 7. The order of kDays therefore decides what a stored mask means.
std::vector<FieldSpec> periods() {
  std::vector<BitBox> days;
  for (const char* day : kDays) days.push_back({QString(day).left(1), int(days.size())});
  for (int type = 1; type <= kHolidayTypes; ++type)
    days.push_back(bit(QString::number(type), int(days.size())).onlyOn(type == 1 ? Models::All : Models::Drovanteer10));

  // Start, end and days must follow each other in this order, as kTimeZones lays them out in three
  // columns under fixed headings.
  std::vector<FieldSpec> all;
  for (int i = 1; i <= kPeriods; ++i) {
    const QString n = QString::number(i);
    const PanelModelSet models = i <= 4 ? Models::All : Models::Drovanteer10;
    all.push_back(time("STARTTIME" + n, n + '.').onlyOn(models));
    all.push_back(time("ENDTIME" + n, "").onlyOn(models));
    all.push_back(boxes("DAYS" + n, "", days, 15).onlyOn(models));
  }
  return all;
}

// An empty time travels as midnight: without its end, a period would be over before it begins.
std::vector<SaveCheck> checks() {
  std::vector<SaveCheck> all{legalText("DESCRIPTION")};
  for (int period = 1; period <= kPeriods; ++period)
    for (const auto& [time, name] : {std::pair("STARTTIME", "start"), {"ENDTIME", "end"}}) {
      const QString column = time + QString::number(period);
      const QString fault = QString("Period %1 needs its %2 time").arg(period).arg(name);
      // Captured by value: the check runs long after the loop's variables are gone.
      all.push_back({column, [=](const Row& zone, TDataModule1&) {
                       const bool isUsed = zone.integer("DAYS" + QString::number(period)) != 0;
                       return isUsed && zone.isNothing(column) ? fault : QString();
                     }});
    }
  return all;
}

const EditorSpec kTimeZones{
    .caption = "Time Zones",
    .help = 55,
    .recordType = RecordType::TimeZone,
    .list = &TTimeZoneSrchlst,
    .report = "DoTimeZone_Report",
    .numberLabel = "Time Zone No",
    .number = VFT_TIMEZONE,
    .allUsed = "All time zones are currently used!\nPlease delete one or more entries if required.",
    .downloadsAllInUse = true,
    .fill = [](TDataModule1& site) { CreateDefaultTimeZone(site.database, site.system()); },
    .fixed = FixedRecords{{0, 0}, FixedRecords::Transferring, "Time Zone 0 can not be deleted."},
    .followers = followersOfTimeZone,
    .leaves = whateverNamesTimeZone,
    .pages = {{"",
               {{"", {description("Description", 40)}},
                {"", periods(), 3, {"Start", "End", "Days, then Holiday Types"}}}}},
    .checks = checks(),
};

// Time zones: up to eight periods, each with its days of the week and holiday types.
class TE_TimeZonesFrm : public HolidayTypeHints {
 public:
  using HolidayTypeHints::HolidayTypeHints;

 protected:
  void ShowHolidayTypeHints() override;
  void ValidateRecord(const Row& zone) override;
};

}  // namespace

extern const WindowSpec kTimeZoneEditor = editor<TE_TimeZonesFrm>("TE_TimeZonesFrm", kTimeZones);

void TE_TimeZonesFrm::ShowHolidayTypeHints() {
  // Bits below kFirstHolidayType get their names from kDays, so that constant must not exceed the
  // seven names there.
  QHash<int, QString> hints = holidayTypeNames(kFirstHolidayType);
  for (int day = 0; day < kFirstHolidayType; ++day) hints[day] = kDays[day];
  for (int period = 1; period <= kPeriods; ++period)
    pages().control<TAreasPanel>("DAYS" + QString::number(period))->SetHints(hints);
}

// An end at 00:00 or 23:59 means the end of the day. Panels send 00:00 for both times of a period that they don't use:
// with days it needs times of its own.
void TE_TimeZonesFrm::ValidateRecord(const Row& zone) {
  const QTime midnight(0, 0), lastMinute(23, 59);
  const Row changes = pages().changes();
  for (int period = 1; period <= kPeriods; ++period) {
    const QString n = QString::number(period), start = "STARTTIME" + n, end = "ENDTIME" + n, days = "DAYS" + n;
    const bool hasNewTimes = changes.has(start) || changes.has(end), hasDays = zone.integer(days) != 0;
    // A period that nobody touched is passed over, so that it can't hold up a new description.
    if (!hasNewTimes && !changes.has(days)) continue;
    const QTime begins = zone.time(start), ends = zone.time(end);
    // 18:00 to 00:00 becomes 18:00 to kEndOfDay. 00:00 to 00:00 doesn't, and is refused below if
    // it has days. A stored 23:59 stays as it is when only the days change.
    if (ends == midnight ? begins > midnight : ends == lastMinute && changes.has(end))
      pages().setValue(end, kEndOfDay);
    else if (hasDays && begins == ends)
      throw Refusal{QString("Period %1 ends as soon as it begins.\nThe whole day is from 00:00 to 24:00.").arg(period),
                    end};
    // Only equal times may go without days, which is how a period is emptied.
    if (hasNewTimes && !hasDays && begins != ends)
      throw Refusal{QString("Period %1 needs its days or holiday types").arg(period), days};
  }
}
