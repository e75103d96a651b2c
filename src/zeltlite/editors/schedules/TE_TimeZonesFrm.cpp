#include "core/work/DefaultTimeZone.h"
#include "zeltlite/editors/EditorEntry.h"

using namespace fields;

namespace {

constexpr int kFirstHolidayType = 7;  // the bit of type 1, after the days
constexpr quint32 kV8Days = 0xFF;     // the days and one holiday type
constexpr quint32 kAllDays = 0x7FFF;
const char* const kDays[] = {"Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"};

std::vector<FieldSpec> periods() {
  std::vector<BitBox> days;
  for (const char* day : kDays) days.push_back({QString(day).left(1), int(days.size())});
  for (int type = 1; type <= 8; ++type) days.push_back({QString::number(type), int(days.size())});

  std::vector<FieldSpec> all;
  for (int i = 1; i <= 8; ++i) {
    const QString n = QString::number(i);
    const PanelModelSet models = i <= 4 ? Models::All : Models::Drovanteer10;
    all.push_back(time("STARTTIME" + n, n + '.').onlyOn(models));
    all.push_back(time("ENDTIME" + n, "").onlyOn(models));
    all.push_back(boxes("DAYS" + n, "", days, 15).onlyOn(models));
  }
  return all;
}

const EditorSpec kTimeZones{
    .caption = "Time Zones",
    .help = 55,
    .recordType = RecordType::TimeZone,
    .list = &TTimeZoneSrchlst,
    .numberLabel = "Time Zone No",
    .number = VFT_TIMEZONE,
    .allUsed = "All time zones are currently used!\nPlease delete one or more entries if required.",
    .downloadsAllInUse = true,
    .fixed = FixedRecords{{0, 0}, "Time Zone 0 can not be deleted."},
    .pages = {{"",
               {{"", {text("DESCRIPTION", "Description", 40)}},
                {"", periods(), 3, {"Start", "End", "Days, then Holiday Types"}}}}},
    .checks = {legalText("DESCRIPTION")},
};

// Time zones: up to eight periods, each with its days of the week and holiday types.
class TE_TimeZonesFrm : public TZeltForm {
 public:
  TE_TimeZonesFrm(Workspace& workspace, const EditorSpec& spec);

 protected:
  void panelShown() override;
};

}  // namespace

extern const WindowSpec kTimeZoneEditor = editor<TE_TimeZonesFrm>("TE_TimeZonesFrm", kTimeZones);

TE_TimeZonesFrm::TE_TimeZonesFrm(Workspace& workspace, const EditorSpec& spec) : TZeltForm(workspace, spec) {
  attempt([&] { CreateDefaultTimeZone(database(), system()); });
}

void TE_TimeZonesFrm::panelShown() {
  QHash<int, QString> hints;
  for (int day = 0; day < kFirstHolidayType; ++day) hints[day] = kDays[day];
  for (int type = 1; type <= 8; ++type) {
    const auto row = database().find("HOLIDAYTYPE", {system(), panel(), type});
    const QString name = row ? row->text("DESCRIPTION") : QString();
    hints[kFirstHolidayType + type - 1] = name.isEmpty() ? QString("Holiday Type %1").arg(type) : name;
  }
  for (int period = 1; period <= 8; ++period) {
    auto* days = pages().control<TAreasPanel>("DAYS" + QString::number(period));
    days->SetHints(hints);
    days->SetVisibleBits(model() == PanelModel::V8 ? kV8Days : kAllDays);
  }
}
