/*
 * Declares the reports on settings that belong to a panel as a whole, such as system options,
 * timers, the clock and event flags, and last the one on event descriptions. The declarations are
 * data: each names a table and lays out one of its records. The helpers above them turn stored
 * codes into text or build items whose names follow a pattern. In flag lists the bit number is
 * written out with each label, since numbers may be skipped, as 8 is in the system options, and
 * some bits are shown for certain panel models only.
 */
#include <QLocale>
#include "reportlib/declarations/RecordKeys.h"

using namespace report;

namespace {

Items userCategoryTimes() {
  Items times;
  // Label and field name are made from the same number: 2 gives "User Category 2 Time" and
  // USERCATEGORY2TIME. The loop ends at 8, so there are seven items, and a further category needs
  // a column of that name in the table.
  for (int category = 2; category <= 8; ++category)
    times += item(QString("User Category %1 Time").arg(category), QString("USERCATEGORY%1TIME").arg(category));
  return times;
}

// Three zones are found under two numbers.
Value timeZoneOfPanel() {
  // These texts are used twice below, so they are named once to keep both codes of a zone alike: 3
  // and 22 print Hobart, 5 and 15 Broken Hill, 7 and 21 Adelaide.
  const QString hobart = "2 - Hobart Tasmania - UTC+10", brokenHill = "5 - Broken_Hill New South Wales - UTC+09:30",
                adelaide = "7 - Adelaide South Australia- UTC+09:30";
  // The number that starts a text is part of the text and not the stored code: a stored 1 prints
  // "6 - Brisbane Queensland - UTC+10". Change the first member of a pair only if the panel's own
  // code changes. Unlike printday, this passes no text for codes outside the list.
  return coded("TIMEZONE_VALUE", {{0, "0 - None Set"},
                                  {1, "6 - Brisbane Queensland - UTC+10"},
                                  {2, "10 - Eucla Western Australia - Eucla area UTC+08:45"},
                                  {3, hobart},
                                  {4, "1 - Lord_Howe Lord Howe Island - UTC+10:30"},
                                  {5, brokenHill},
                                  {7, adelaide},
                                  {11, "9 - Perth Western Australia - UTC+08"},
                                  {13, "4 - Sydney New South Wales - UTC+10"},
                                  {14, "3 - Melbourne Victoria - UTC+10"},
                                  {15, brokenHill},
                                  {19, "8 - Darwin Northern Territory - UTC+09:30"},
                                  {21, adelaide},
                                  {22, hobart},
                                  {24, "11 - New Zealand"}});
}

Value printday(const QString& day) {
  // The codes don't follow the order of the month, as 2 is the last Sunday and 3 the second. A
  // value outside the list, such as 6, prints "<undefined>".
  return coded(day,
               {{0, "Disabled"},
                {1, "First Sunday"},
                {2, "Last Sunday"},
                {3, "Second Sunday"},
                {4, "Third Sunday"},
                {5, "Fourth Sunday"}},
               "<undefined>");
}

// Takes the day as well as the month, because the month means something only when the day is set.
// Both fields must come from the same end of daylight saving.
Value printmonth(const QString& day, const QString& month) {
  Codes months;
  // The C locale gives English month names whatever the language of the computer, so they match
  // the rest of the report. Months count from 1, so 10 becomes October.
  for (int number = 1; number <= 12; ++number) months.emplace_back(number, QLocale::c().monthName(number));
  // The day is tested first. Without a day nothing is shown; with day 0, which printday calls
  // "Disabled", the month is "N/A" whatever is stored in it. For any other day the month is looked
  // up, so day 1 with month 10 prints October, and month 0 or 13 prints "<undefined>".
  return either(is(day, 0), fixed("N/A"), coded(month, months, "<undefined>")).when(hasValue(day));
}

}  // namespace

// clang-format off
extern const ReportSpec TSysOptRpt{
    .entry = "DoSystemOptions_Report", .runner = "systemoptions_report", .caption = "System Options Report",
    .asks = kAsksPanel, .title = "System Options Report", .batch = {30, "System Options"}, .table = "SYSOPT",
    .layout = {.heading = "System Option Details", .legend = true, .record = {
        block(panelKey()),
        block({{"Film Low", "FILMLOW"}, {"Film Out", "FILMOUT"}, {"Rotate Speed", "ROTATESPEED"},
               {"Time Before Rotate", "TIMEBEFOREROTATE"}, {"Site Code A", "SITECODEA"}, {"Offset A", "OFFSETA"},
               {"Relay Controllers", "RELAYCONTROLLER"}, {"Site Code B", "SITECODEB"}, {"Offset B", "OFFSETB"},
               {"No. Prefix Digits", "NO_PREFIXDIGITS"}, {"User Offset", "USEROFFSET"},
               {"EOL Resistor", listed("EOL_RESISTOR", "EOL_RESISTOR")}, {"Area Search TZ", "AREASEARCHTIMEZONE"}}),
        block({{"Decrement Test Days During TZ", "DECREMENTTESTDAYSDURINGTZ"}, {"Time Zone", timeZoneOfPanel()},
               {"Event Text", "EVENTTEXTDESC"}, {"Test Mode", listed("TESTMODE", "TESTMODE")},
               {"Card Learn RAS No", "CARDLEARNRASNO"}}, 1),
        paragraph("Total Disarm:").when(Models::Drovanteer10),
        areaSet("TOTAREADISARM", "Total Area Disarm"),
        namedBits("FLAGS", {
            {0, "System Alarms Set Siren and Strobe"}, {1, "System Alarm Latch"}, {2, "Display User Flags"},
            {3, "Input Tamper Monitoring"}, {4, "Auto DeIsolate when Area Accessed"},
            {5, "Display Input one at a time"}, {6, "Skip Access Check for Service Tech"},
            {7, "Enable V8 Multibreak", Models::Newest}, {9, "Name File"},
            {10, "Expanded Test Success Reporting", Models::Newest}, {11, "Siren Testing"},
            {12, "Disable 0 Enter for Camera Reset"}, {13, "Disable Insert of User Categories"},
            {14, "Disable of LEDs that don't Report", Models::V8},
            {15, "Enable Expanded Test Reporting", Models::Drovanteer10},
            {16, "Enable Exit Fault Reporting", Models::Drovanteer10}, {17, "Disable Code from Displaying"},
            {18, "Disable Flashing Area LEDs"}, {19, "Dual Custody Code Programming"},
            {20, "Display Alarms Instant on LCD"}, {21, "Siren Only After Report Fail"}, {22, "Financial Options"},
            {23, "Delay HoldUp Lockout"}}, 2),
        block({{"Time Before Alarm Reset", "TIMEBEFOREALARMISRESET"},
               {"Alarm Group To Use When Resetting", "ALARMGROUPRESET"}, {"Custom RAS Display Text ", "CUSTOMRASTEXT"},
               {"Next Service Call Date", "SERVICEDATE"}, {"Next Service Call Text", "DESCRIPTION"}}, 1),
        rule()}}};

// The user category times have a block of their own because userCategoryTimes() generates them;
// their labels and field names are changed there, not here.
extern const ReportSpec TTimer_Rpt{
    .entry = "DoTimers_Report", .runner = "timers_report", .caption = "Timers Report", .asks = kAsksPanel,
    .title = "Timer Report", .batch = {32, "Timer"}, .table = "TIMERS",
    .layout = {.heading = "Timer Details", .record = {
        block(panelKey()),
        block({{"Auto Arm Time", "AUTOARMTIME"}, {"Local Alarm reminder", "LOCALALARMREMINDER"},
               {"Secure Test Time", "SECURETESTTIME"}, {"Door Open Time", "DOOROPENTIME"},
               {"Delay Holdup", "DELAYHOLDUP"}, {"Siren Time", "SIRENTIME"}, {"Service Time", "SERVICETIME"},
               {"Individual Test Time", "INDIVIDUALTESTTIME"}, {"Access Test Time", "ACCESSTESTTIME"},
               {"Tester Event Time", "TESTEREVENTTIME"}, {"Warning Time", "WARNINGTIME"},
               {"Suspicion Time", "SUSPICIONTIME"}, {"Main Fail Time", "MAINFAILTIME"},
               {"Card and Code Time", "CARDANDCODETIME"}}),
        block(userCategoryTimes()),
        rule()}}};

// FREQUENCY holds a code and is shown through the list FREQUCY, while the two times are taken
// directly from their fields.
extern const ReportSpec TBatteryTestRpt{
    .entry = "DoBatterytest_Report", .runner = "batterytest_report", .caption = "Battery Test Report",
    .asks = kAsksPanel, .title = "Battery Test Report", .batch = {13, "DGP Battery Test"}, .table = "BATTST",
    .layout = {.heading = "Battery Test Details", .legend = true, .record = {
        block(panelKey() + Items{item("Frequency", listed("FREQUENCY", "FREQUCY")).span(3),
                                 {"Start Time", "STARTTIME"}, {"Run Time", "RUNTIME"}}),
        rule()}}};

// What appears under "Description" is the printer's type, PRINTERTYPE, looked up in a list, and
// not a text typed in for this printer.
extern const ReportSpec TAlarmPrinterRpt{
    .entry = "DoAlarmPrinter_Report", .runner = "alarmprinter_report", .caption = "Alarm Printer Report",
    .asks = kAsksPanel, .title = "Alarm Printer Report", .batch = {28, "Printer"}, .table = "ALRMPRN",
    .layout = {.heading = "Alarm Printer Details", .legend = true, .record = {
        block(panelKey() + Items{item("Description", listed("PRINTERTYPE", "PRNTYPES")).span(3)}),
        namedBits("FLAGS", {
            {0, "Real Time Printing"}, {1, "Alarm Events"}, {2, "Access Control Events"}, {3, "Dump Outside TZ"}}),
        block({{"Print During TZ", "PRINTDURINGTZ"}}),
        rule()}}};

// Both halves use the same helpers, the first on the S fields and the second on the E fields. Each
// month is given the day of its own half: with SDAY at 0 the start prints "Disabled" and "N/A",
// and the end is unaffected. This is the one declaration here that sets no batch entry.
extern const ReportSpec TClockReport{
    .entry = "DoClockCorrection_Report", .runner = "clockcorrection_report", .caption = "Clock Correction Report",
    .asks = kAsksPanel, .title = "Clock Correction Report", .table = "CLOCK",
    .layout = {.heading = "Clock Correction Details", .paper = Paper::Letter, .margin = 12.7, .record = {
        block(panelKey("System No :", "Drovanteer No :") + Items{{"Clock Correction :", "CLKCORRECTION"}}, 2),
        subheading("Start Daylight Savings"),
        block({{"Start Day :", printday("SDAY")}, {"Start Month :", printmonth("SDAY", "SMONTH")}}, 2),
        subheading("End Daylight Savings"),
        block({{"End Day :", printday("EDAY")}, {"End Month :", printmonth("EDAY", "EMONTH")}}, 2),
        rule()}}};

// One field feeds all three items. The number itself is printed in every case, and the lamps pick
// out its two special values: 0 lights "Lockout:" and 255 lights "Disable Lockout". A value of 3
// prints as 3 with both lamps dark.
extern const ReportSpec TSecurityPwd_Rpt{
    .entry = "DoSecurityPwd_Report", .runner = "securitypwd_report", .caption = "Security Password Report",
    .asks = kAsksPanel, .title = "Security Password Report", .batch = {36, "Security Password"}, .table = "SECPASAT",
    .layout = {.heading = "Security Password Attempts", .record = {
        block(panelKey("Sys No") + Items{{"Attempts", "ATTEMPTS"}, {"Lockout:", lit(is("ATTEMPTS", 0))},
                                         {"Disable Lockout", lit(is("ATTEMPTS", 255))}}),
        rule()}}};

// The field names follow no single pattern, as MAINFAILEVENTFLAG and LOWBATTERYEVENT show, so they
// are written out one by one and can't be generated from the labels as the user category times
// are.
extern const ReportSpec TEvent_Rpt{
    .entry = "DoEventFlags_Report", .runner = "eventflags_report", .caption = "Events Report", .asks = kAsksPanel,
    .title = "Event Flag Report", .batch = {23, "Event Flags"}, .table = "EVNTFLGS",
    .layout = {.heading = "Event Flag Details", .record = {
        block(panelKey("Sys No") + Items{
            {"Mains Fail Event Flag", "MAINFAILEVENTFLAG"}, {"Low battery Event Flag", "LOWBATTERYEVENT"},
            {"Fuse fail Event Flag", "FUSEFAILEVENT"}, {"Tamper Event Flag", "TAMPEREVENTFLAG"},
            {"Siren Event Flag", "SIRENEVENTFLAG"}, {"DGP Isolate Event Flag", "DGPISOLATEEVENT"},
            {"DGP Offline Event Flag", "DGPOFFLINEEVENT"}, {"RAS Offline Event Flag", "RASOFFLINEEVENT"},
            {"Duress Event Flag", "DURESSEVENT"}, {"Film Out Event Flag", "FILMOUTEVENT"},
            {"Report Fail Event Flag", "REPORTFAILEVENT"}, {"Test Mode Event Flag", "TESTMODEEVENT"},
            {"All Secured Event Flag", "ALLSECUREDEVENT"}, {"Console trigger Event Flag", "CONSOLETRIGGEREVENT"},
            {"Panel Link Fail Event Flag", "PANELLINKFAILEVENT"}}, 2),
        rule()}}};

// A panel has many event descriptions, so this report asks for a range as well as the panel, while
// the others here ask for the panel alone. The heading already carries the number and the
// description, which leaves only the closing rule to add.
extern const ReportSpec TEventDescRptFrm{
    .entry = "DoEventDescription_Report", .runner = "eventdescription_report", .caption = "Event Description Report",
    .asks = kAsksPanelAndRange, .title = "Event Desc Report", .batch = {22, "Event Descriptions"}, .table = "EVNTDSC",
    .layout = {.heading = "Event Desc. Details", .paper = Paper::Letter, .printedOn = "Printed on ", .record = {
        deviceHead("Event No", "Description", panelKey("System", "Drovanteer No")), rule()}}};
// clang-format on
