/*
 * Declares the reports on time zones, holidays, soft time zones and automatic access, each as a
 * constant over one table. Where panel models differ, a column, row or field carries the model it
 * applies to, so one layout serves V8 and later panels. The time zone grid is the one part built
 * by a function of its own, periods().
 */
#include "reportlib/declarations/RecordKeys.h"

using namespace report;

namespace {

// A V8 panel has four periods and one type of holiday, later ones eight of each.
Section periods() {
  // Three columns for start, dash and end, then 15 for days and holiday types, match the 3 + 15
  // values of each row below. The period number is the row's caption and needs no column.
  GridColumns columns{{"", 19}, {"", 4}, {"", 22}};
  for (const char* day : {"S", "M", "T", "W", "T", "F", "S", "H1"}) columns += GridColumn{day, 7};
  for (int type = 2; type <= 8; ++type) columns += GridColumn{QString("H%1").arg(type), 7, Models::Drovanteer10};

  QList<GridRow> rows;
  for (int period = 1; period <= 8; ++period) {
    const QString number = QString::number(period);
    const Values times{formatted("STARTTIME" + number, "hh:mm AP"), fixed("-"),
                       formatted("ENDTIME" + number, "hh:mm AP")};
    // Period 3 reads STARTTIME3, ENDTIME3 and DAYS3. Periods 5 to 8 are marked for Drovanteer10,
    // as are the columns H2 to H8.
    rows += GridRow{number, times + bitsOf("DAYS" + number, 15), period <= 4 ? Models::All : Models::Drovanteer10};
  }
  return grid(columns, rows);
}

}  // namespace

// clang-format off
extern const ReportSpec TTimeZoneRpt{
    .entry = "DoTimeZone_Report", .runner = "timezone_report", .caption = "Time Zone Report",
    .asks = kAsksPanelAndRange, .title = "Time Zone Report", .batch = {33, "Time Zones"}, .table = "TIMEZONE",
    .layout = {.heading = "Time Zone Details", .legend = true, .record = {
        deviceHead("TZ No.", "Time Zone Name"), periods(), rule()}}};

// The end date, the recurring lamp and the grid of holiday types are limited to Drovanteer10;
// other models get the single date.
extern const ReportSpec THolidayRptFrm{
    .entry = "DoHolidays_Report", .runner = "holidays_report", .caption = "Holiday Report", .asks = kAsksPanelAndRange,
    .title = "Holiday Report", .batch = {4, "Holidays"}, .table = "HOLIDAY",
    .layout = {.heading = "Holiday Details", .legend = true, .record = {
        deviceHead("Holiday No."),
        block({{"Date", "HOLIDAYDATE"}, {"End Date", "DATEEND", Models::Drovanteer10},
               {"Recurring", TQRLed("RECURRING"), Models::Drovanteer10}}),
        grid(numbers(1, 8), {{"Holiday Type", bitsOf("HOLIDAYTYPE", 8)}}).when(Models::Drovanteer10),
        rule()}}};

extern const ReportSpec TTZToFollowRelaysRpt{
    .entry = "DoTZtoFollowRelays_Report", .runner = "tztofollowrelays_report", .caption = "Soft Time Zone Report",
    .asks = kAsksPanelAndRange, .title = "Soft Timezone Report", .batch = {29, "TZ to Follow Relay"}, .table = "SOFTTZ",
    .layout = {.heading = "Soft Time Zone Details", .legend = true, .record = {
        deviceHead("Timezone No"), block({{"Follows Relay No", "RELAYTOEFFECTTZ"}}), rule()}}};

// A TIMEZONENO of 0 prints "Always" and 5 prints "5", as no name is passed. An empty field isn't
// taken for 0, because duringTimeZone() first asks whether it has a value.
extern const ReportSpec TAuto_Acc_Sec_Rpt{
    .entry = "DoAutoAccessSecure_Report", .runner = "autoaccesssecure_report", .caption = "Auto Access/Secure Report",
    .asks = kAsksPanelAndRange, .title = "Access/Secure Report", .batch = {12, "Auto Access/Secure"}, .table = "AUTACC",
    .layout = {.heading = "Automatic Access / Secure Details", .legend = true, .record = {
        deviceHead("Prog No."),
        block({{"Time Zone Number", duringTimeZone("TIMEZONENO")}, {"Alarm Group Number", "ALARMGRPNO"}}),
        rule()}}};
// clang-format on
