#include <QLocale>

#include "zeltlite/editors/EditorEntry.h"

using namespace fields;

namespace {

constexpr int kDisabled = 0;
constexpr int kJanuary = 1;  // which a new record begins with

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

// Whoever forgets the month leaves January. The clock is an hour wrong for months then, and doors open at other times.
QString doubtAboutSummerTime(const Row& clock, TDataModule1&) {
  const bool starts = clock.integer("SDAY") != kDisabled, ends = clock.integer("EDAY") != kDisabled;
  if (starts != ends) return starts ? "Summer time has a start, but no end." : "Summer time has an end, but no start.";
  const int first = clock.integer("SMONTH"), last = clock.integer("EMONTH");
  if (!starts || (first != last && first != kJanuary && last != kJanuary)) return {};
  return QString("Summer time is from %1 to %2.").arg(QLocale::c().monthName(first), QLocale::c().monthName(last));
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
    .doubts = {doubtAboutSummerTime},
};

}  // namespace

extern const WindowSpec kClockEditor = editor("TClockForm", kClockCorrection);
