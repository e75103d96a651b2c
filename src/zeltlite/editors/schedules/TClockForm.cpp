#include <QLocale>

#include "zeltlite/editors/EditorEntry.h"

using namespace fields;

namespace {

constexpr int kDisabled = 0;
constexpr int kJanuary = 1;

FieldSpec switchDay(const QString& column, const QString& label) {
  return combo(column, label,
               {{kDisabled, "Disabled"},
                {1, "First Sunday"},
                {3, "Second Sunday"},
                {4, "Third Sunday"},
                {5, "Fourth Sunday"},
                {2, "Last Sunday (4th or 5th)"}})
      .initially(kDisabled);
}

FieldSpec month(const QString& column, const QString& label, const QString& ofDay) {
  ListItems months;
  for (int number = 1; number <= 12; ++number) months.push_back({number, QLocale::c().monthName(number)});
  return combo(column, label, months).enabledWhen({isNot(ofDay, {kDisabled, -1})}).initially(kJanuary);
}

// A panel that has known no summer time comes with month 0.
SaveCheck hasMonth(const QString& column, const QString& label, const QString& ofDay) {
  return {column, [=](const Row& clock, TDataModule1&) {
            return clock.integer(ofDay) != kDisabled && clock.isNothing(column) ? label + " must be entered"
                                                                                : QString();
          }};
}

const EditorSpec kClockCorrection{
    .caption = "Clock Correction",
    .help = 75,
    .recordType = RecordType::ClockCorrection,
    .list = &TDrovaSrchlst,
    .report = "DoClockCorrection_Report",
    .allPanels = AllPanelsSpec{"Clock Correction exists for Drovanteer %1\n\rWould you like to replace?"},
    .pages = {{"Clock Correction",
               {{"", {number("CLKCORRECTION", "Clock Correction", VFT_CLKCORRECTION).unit("(sec/day)")}},
                {"Start Daylight Savings", {switchDay("SDAY", "Start Day"), month("SMONTH", "Start Month", "SDAY")}},
                {"End Daylight Savings", {switchDay("EDAY", "End Day"), month("EMONTH", "End Month", "EDAY")}}}}},
    .checks = {hasMonth("SMONTH", "Start Month", "SDAY"), hasMonth("EMONTH", "End Month", "EDAY")},
};

}  // namespace

extern const WindowSpec kClockEditor = editor("TClockForm", kClockCorrection);
