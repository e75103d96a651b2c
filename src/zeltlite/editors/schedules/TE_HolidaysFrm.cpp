#include "core/site/TDataModule1.h"
#include "windows/widgets/bound/TAreasPanel.h"
#include "zeltlite/editors/EditorEntry.h"
#include "zeltlite/editors/schedules/HolidayTypeHints.h"

using namespace fields;

namespace {

// Dates outside of these years come back from a panel in another century.
FieldSpec day(const QString& column, const QString& label) {
  return date(column, label).years(1991, 2090);
}

QVariant firstDay(const Shown& holiday) {
  return holiday.value("HOLIDAYDATE");
}

// V8 panels know single days, without a type.
FieldSpec onV8Always(const FieldValue& value, const FieldSpec& field) {
  return field.on(Models::Drovanteer10).computed(value, {isModel(Models::V8)});
}

// Without a type no time zone of a newer panel would know the holiday. A V8 panel has but its first day, and its doors
// open by the clock on all others.
QString fitHoliday(Row& holiday, const OtherPanel& other) {
  const QDate first = holiday.date("HOLIDAYDATE");
  if (!other.site.isV8(other.panel)) {
    if (other.site.isV8(other.from)) holiday.set("DATEEND", first).set("RECURRING", false).set("HOLIDAYTYPE", 1);
    return {};
  }
  if (other.typed.date("DATEEND") <= first && !other.typed.boolean("RECURRING")) return {};
  return "V8 panels have a holiday for each single day.\nOn Drovanteer %1 this one is only on " +
         first.toString("dd/MM/yyyy") + ". Please add the other days there.";
}

QString faultOfDates(const Row& holiday, TDataModule1&) {
  const QDate start = holiday.date("HOLIDAYDATE"), end = holiday.date("DATEEND");
  if (!end.isValid() || end >= start) return {};
  return QString("Invalid Start/End Date!\nEnd Date: (%1)\ncomes before\nStart Date: (%2)")
      .arg(end.toString("dd/MM/yyyy"), start.toString("dd/MM/yyyy"));
}

const EditorSpec kHolidays{
    .caption = "Holidays",
    .help = 48,
    .recordType = RecordType::Holiday,
    .list = &THolidaySrchlst,
    .report = "DoHolidays_Report",
    .numberLabel = "Holiday No",
    .number = VFT_HOLIDAY,
    .numberMissing = "Holiday Number must be entered",
    .allUsed = "All Holiday records are currently used.\nPlease delete one or more entries as required.",
    .allPanels = AllPanelsSpec{"Holiday Exists in Drovanteer %1\n\rWould you like to replace?", fitHoliday},
    .pages = {{"",
               {{"",
                 {description("Description"), day("HOLIDAYDATE", "Start Date (dd/mm/yyyy)").initially([](const Shown&) {
                    return QDate::currentDate();
                  }),
                  onV8Always(firstDay, day("DATEEND", "End Date (dd/mm/yyyy)").whenEmpty(firstDay)),
                  onV8Always(0, boxes("HOLIDAYTYPE", "Holiday Type", numberedBits(1, kHolidayTypes), kHolidayTypes)),
                  onV8Always(false, check("RECURRING", "Recurring Yearly"))}}}}},
    .checks = {notEmpty("HOLIDAYDATE", "Start Date must be entered"),
               {"DATEEND", faultOfDates},
               legalText("DESCRIPTION")},
};

class TE_HolidaysFrm : public HolidayTypeHints {
 public:
  using HolidayTypeHints::HolidayTypeHints;

 protected:
  void ShowHolidayTypeHints() override { pages().control<TAreasPanel>("HOLIDAYTYPE")->SetHints(holidayTypeNames(0)); }

  void loaded() override {
    const Row& holiday = pages().shown();
    const QDate end = holiday.date("DATEEND");
    given_ = end == holiday.date("HOLIDAYDATE") ? end : QDate();
  }

  // The last day moves along with the first, and the holiday keeps its length. One that the operator has chosen stays.
  void fieldChanged(const QString& column) override {
    const QDate first = pages().value("HOLIDAYDATE").toDate(), end = pages().value("DATEEND").toDate();
    if (column != "HOLIDAYDATE" || !first.isValid() || (end >= first && end != given_)) return;
    const Row& before = pages().shown();
    given_ = first.addDays(before.date("HOLIDAYDATE").daysTo(before.date("DATEEND")));
    pages().setValue("DATEEND", given_);
  }

  // Without a type no time zone would follow it. Box 1 isn't ticked before: whoever wants type 3 would get both.
  void ValidateRecord(const Row& holiday) override {
    if (isNew() && model() != PanelModel::V8 && holiday.integer("HOLIDAYTYPE") == 0) pages().setValue("HOLIDAYTYPE", 1);
  }

 private:
  QDate given_;  // the last day, as it came along with the first
};

}  // namespace

extern const WindowSpec kHolidayEditor = editor<TE_HolidaysFrm>("TE_HolidaysFrm", kHolidays);
