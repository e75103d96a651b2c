/*
 * Holds the table of number kinds, and checks and explains typed text by it. A kind is made from
 * its code by copying its row, or from values that the caller brings. check hands the text to
 * fault, which looks for a blank, for something that isn't a number, for the disabled value and
 * for the range, in that order, and stops at the first that settles it. hint describes the same
 * kind before anything is typed. Both build on rangeText and offersDisabledValue, while shownRange
 * changes the hint alone.
 */
#include "core/records/ValueKinds.h"

#include <vector>

namespace {

// None and All lie above the largest maximum in the table, 65535, so the range check refuses them
// when they are typed.
constexpr int None = ValueKind::kNone;
constexpr int All = ValueKind::kAll;
// Its last number is below its first, which rangeText takes as no gap. A row needs it when it
// gives shownRange, the argument after the gap.
constexpr NumberRange NoGap{0, -1};

// Rows are found by position, so they must stand in the order of TVEditCodes, one for each code. A
// row put in at the wrong place would give the codes behind it the label and range of another, and
// nothing compares a row's code with its place. A 0 in the disabled column means that 0 is
// accepted; a row without an extra value needs None. As a local static the table is built on first
// use, so kinds can be made even while global objects are being set up.
const std::vector<ValueKind>& kinds() {
  // clang-format off
  static const std::vector<ValueKind> kKinds{
    // code                    label                       minimum maximum disabled, gap, range in the hint
    {VFT_NONE,                  "None",                          0,      0,    0},
    {VFT_DROVANTEER,            "Drovanteer No.",                1,   1024, None},
    {VFT_INPUT,                 "Input No.",                     1,    256,    0},
    {VFT_AREA,                  "Area No.",                      1,     16,    0},
    {VFT_ALARMGROUP,            "Alarm Group No.",               1,    255, None},
    {VFT_EVENT,                 "Event No.",                     0,    255, None},
    {VFT_DOORGROUP,             "Door Group No.",                1,    255,    0},
    {VFT_FLOORGROUP,            "Floor Group No.",               1,    128,    0},
    {VFT_RELAY,                 "Relay No.",                     1,    255,    0},
    {VFT_TIMESEC,               "Time",                          0,    255, None},
    {VFT_DGP,                   "DGP No.",                       1,     15,    0},
    {VFT_RAS,                   "RAS No.",                       1,     16,    0},
    {VFT_DOORCONTROLLER,        "Door Controller No.",           1,     12,    0, NoGap, "1 - 12"},
    {VFT_HOLIDAY,               "Holiday",                       1,     24, None},
    {VFT_USER,                  "User No.",                      1,  11466, None},
    {VFT_LIFT,                  "Lift No.",                     17,     64, None},
    {VFT_TEXTWORDS,             "TextWord No.",                  1,    999, None},
    {VFT_TEXTNUMBERS,           "Text Number",                   1,    255, None},
    {VFT_TIMEZONE,              "Time Zone No.",                 0,     63, None, {25, 41}},
    {VFT_REGION,                "Region No.",                    0,    255,    0},
    {VFT_EVENT_FLAG,            "Event Flag",                    1,    255,    0},
    {VFT_TEXTWORD_PROG,         "Text Number",                 900,    999,    0},
    {VFT_ALARMGROUP_PROG,       "Alarm Group",                  11,    255,    0},
    {VFT_EVENT_PROG,            "Event No.",                     1,    255,    0},
    {VFT_DOORGROUP_PROG,        "Door Group No.",                1,    255,    0},
    {VFT_FLOORGROUP_PROG,       "Floor Group No.",               1,     64,    0},
    {VFT_RELAY_PROG,            "Relay No.",                     1,    256,    0},
    {VFT_DGP_PROG,              "DGP No.",                       1,     16,    0},
    {VFT_RAS_PROG,              "RAS No.",                       1,     16,    0},
    {VFT_HOLIDAY_PROG,          "Holiday",                       1,     24,    0},
    {VFT_USER_PROG,             "User No.",                      1,  11466,    0},
    {VFT_LIFT_PROG,             "Lift No.",                     17,    128,    0},
    {VFT_TIMEZONE_PROG,         "Time Zone No.",                 1,     63,  255},
    {VFT_SOFTTZ,                "Soft TZ No.",                  25,     41,    0},
    {VFT_USERCAT,               "User Category No.",             1,      8,    0},
    {VFT_DOORNO,                "Door No.",                     17,     64,    0},
    {VFT_ALMNAME,               "Alarm Group Name No.",          0,   1009,    0},
    {VFT_RELAY_CONTROL_GROUP,   "Relay Control Group No.",       1,     32,    0},
    {VFT_POLL_RATE,             "Poll Rate",                    50,   9999, None},
    {VFT_DIRECT_POLL_TIMEOUT,   "Direct Poll Timeout",           1,     30, None},
    {VFT_MODEM_POLL_TIMEOUT,    "Modem Poll Timeout",            1,     30, None},
    {VFT_PL_REPORT_PRIORITY,    "Report Priority",               0,     15,  255},
    {VFT_PANELNO,               "Panel No.",                     0,     15, None},
    {VFT_PL_RECNO,              "Record No.",                    1,     16, None},
    {VFT_PL_ADDRESS,            "Address",                       0,     15,  255},
    {VFT_PL_AREA,               "Area",                          1,     16, None},
    {VFT_PL_EVENT_FLAG,         "Event Flag",                    0,    255, None},
    {VFT_DAY,                   "Day",                           0,     31, None},
    {VFT_MONTH,                 "Month",                         1,     12,    0},
    {VFT_CLKCORRECTION,         "Clock Correction",           -119,    119, None},
    {VFT_LED_AREA,              "Area No.",                      1,     16, None},
    {VFT_TZ_ASSIGNMENT,         "TimeZone No.",                  0,     63, None},
    {VFT_FLOOR,                 "Floor No.",                     0,     64, None},
    {VFT_LIFT_RELAY,            "Lift Relay No.",                0,    255, None},
    {VFT_LIFT_INPUT,            "Lift Input No.",                0,    256, None},
    {VFT_LIFT_CAR,              "Lift Car No.",                  0,    255, None},
    {VFT_LIFT_BANK,             "Lift Bank No.",                 0,    255, None},
    {VFT_FLOOR_NODISABLE,       "Floor No.",                     1,     64, None},
    {VFT_REGION_NODISABLE,      "Region No.",                    0,    254, None},
    {VFT_MACRO_NUMBER,          "Macro No.",                     1,     24, None},
    {VFT_INPSHUNTNO,            "Shunt No.",                     1,     16, None},
    {VFT_INPSHUNT_INPUT,        "Input No.",                     0,    255, None},
    {VFT_INPSHUNT_RELAY,        "Relay No.",                     0,    255, None},
    {VFT_INPSHUNT_WARNING,      "Warning No.",                   0,    255, None},
    {VFT_AUTOACC_PROGNO,        "Program No.",                   1,     16, None},
    {VFT_MACROLOGIC_DURATION,   "Duration",                      0,    255, None},
    {VFT_DOORCTRL_MACRONO,      "Macro No.",                     1,     48, None},
    {VFT_INPUT_1TO255,          "Input No.",                     1,    255, None},
    {VFT_VARIABLE_RANGE,        "",                              0,      0,    0},
    {VFT_PL_RELAY,              "Relay No.",                     1,     16, None},
    {VFT_ROTATE,                "Rotate Speed.",                 0,     15, None},
    {VFT_LIFT_GROUP,            "Lift Group.",                   1,    128, None},
    {VFT_PLEVNTMAP_AREA,        "Area No.",                      1,     16, None},
    {VFT_REPORT_DROVANTEERNO,   "Drovanteer No.",                0,   1024, None},
    {VFT_SYSOPT_OFFSET,         "Offset",                   -32767,  32767, None},
    {VFT_WEEK,                  "Week",                          0,      5, None},
    {VFT_CREDITS,               "Credits",                  -65535,  65535, None},
    {VFT_CREDIT_ACC_LEV,        "Access Level",                  1,     16, None},
    {VFT_TOKEN_VALUE,           "Reader Token Value",            0,  65534, None},
    {VFT_RELAY_TIME,            "Reader Relay Time Factor",      1,    256, None},
    {VFT_KVZ_USER,              "User No.",                      1,  65535,    0},
    {VFT_READER_ADDRESS,        "Reader Address",                1,     16, None},
    {VFT_SYSOPT_RELAY_CTRLS,    "Relay Controllers",             0,     32, None},
    {VFT_PORT_LISTEN,           "Listening Port No.",         1024,  65535, None},
    {VFT_PORT_SEND,             "Send Port No.",              1024,  65535, None},
    {VFT_PORT_IP,               "IP Port No.",                1024,  65535, None},
    {VFT_IP_OCTET,              "IP Address Octet",              0,    255, None},
    {VFT_IP_OCTET_1,            "IP Address First Octet",        0,    223, None},
    {VFT_GENERAL_0TO255,        "Integer",                       0,    255, None},
    {VFT_GENERAL_0TO100,        "Percentage",                    0,    100, None},
    {VFT_GENERAL_0TO65535,      "Integer",                       0,  65535, None},
    {VFT_GENERAL_0TO9999,       "Integer",                       0,   9999, None},
    {VFT_AREA_V10,              "Area No.",                      1,     99,    0},
    {VFT_AREA_GROUP_V10,        "Area Group No.",                1,    255,    0},
    {VFT_AREAS_V10,             "Area No.",                      1,    255, None},
    {VFT_INPUT_V10,             "Input No.",                     1,   1008,    0},
    {VFT_RELAY_V10,             "Relay No.",                     1,    512,    0},
    {VFT_DOOR_V10,              "Door No.",                     17,    128,    0, {65, 80}},
    {VFT_RAS_V10,               "RAS No.",                       1,     80,    0, {17, 64}},
    {VFT_INPUT_V10_FROM1,       "Input No.",                     1,   1008, None},
    {VFT_TEXTWORD_PROG_V10,     "Text Number",                 600,    999,    0},
    {VFT_COMM_TASK,             "Comm Path No.",                 1,     10,    0},
    {VFT_DGP_V10,               "DGP No.",                       1,     32,    0, {16, 16}},
    {VFT_TIMEZONE_V10,          "Time Zone No.",                 0,     63, None},
    {VFT_INPSHUNTNO_V10,        "Shunt No.",                     1,     32, None},
    {VFT_DOORCONTROLLER_V10,    "Door Controller No.",           1,     28,    0, {13, 16}},
    {VFT_DOORDEBOUNCETIME,      "Door Debounce Time",            4,     15,    0},
    {VFT_INPUT_1TO16,           "Input No.",                     1,     16,    0},
    {VFT_RELAY_1TO16,           "Relay No.",                     1,     16,    0},
    {VFT_INPUT_17TO32,          "Input No.",                    17,     32,    0},
    {VFT_RELAY_17TO32,          "Relay No.",                    17,     32,    0},
    {VFT_MACRO_NUMBER_V10,      "Macro No.",                     1,     48, None},
    {VFT_LIFT_V10,              "Lift No.",                     17,    128, None, {65, 80}},
    {VFT_BACKUP_COMM_TASK,      "Backup Comm Path No.",          1,     10,    0},
    {VFT_COMMAND_TIMEOUT,       "Command Timeout",               1,    255, None},
    {VFT_AUTOMATION_ZONE,       "Automation Zone No.",           1,    100,    0},
    {VFT_RAS_AUTOMATION,        "RAS No.",                       0,     80,  All, {17, 64}, "1 - 16 and 65 - 80"},
  };
  // clang-format on
  return kKinds;
}

// None and All stand for themselves; neither can be typed.
bool isDisabledValue(const ValueKind& kind, int number) {
  // For VFT_TIMEZONE_PROG this is true for 255 and false for 64.
  return kind.disabled != None && kind.disabled != All && number == kind.disabled;
}

bool offersDisabledValue(const ValueKind& kind, ValueUse use) {
  // The extra value needs a mention where the range doesn't include it: VFT_TIMEZONE_PROG has 1 to
  // 63 and 255, so yes; VFT_REGION has 0 to 255 and 0, so no. All is above the range too and
  // counts as offered, so callers must treat it apart.
  return use != ValueUse::Key && kind.disabled != None &&
         (kind.disabled < kind.minimum || kind.disabled > kind.maximum);
}

QString fault(const ValueKind& kind, const QString& text, ValueUse use, Blank blank) {
  if (text.isEmpty()) return blank == Blank::Refused ? kind.label + " is a mandatory Field" : QString();
  bool isNumber = false;
  // A number too large for an int fails here as well: 99999999999 is reported as not a number, not
  // as out of range.
  const int number = text.toInt(&isNumber);
  if (!isNumber) return kind.label + " Field not a Number";
  // Must come before the range check, which would refuse 255 for VFT_TIMEZONE_PROG. As a key, 255
  // isn't let through here and ends up out of range.
  if (use != ValueUse::Key && isDisabledValue(kind, number)) return {};
  // Both ends of the range are allowed. VFT_DGP_V10 runs from 1 to 32 with the gap {16, 16}, so 15
  // and 17 pass and 16 doesn't.
  if (number >= kind.minimum && number <= kind.maximum && !kind.gap.contains(number)) return {};

  QString message = kind.label + " out of Range.\nAllowed Range " + kind.rangeText();
  // 70 for VFT_TIMEZONE_PROG gives "Allowed Range 1 to 63 or 255", and for a key just "1 to 63".
  // All is left out, as 999999 would mean nothing to an operator; the row that has it starts at 0,
  // so its range names the 0 already.
  if (offersDisabledValue(kind, use) && kind.disabled != All) message += " or " + QString::number(kind.disabled);
  return message;
}

}  // namespace

// Copies the row, so a kind can be altered without touching the table. A code beyond the last row
// makes at() throw std::out_of_range. As the constructor isn't explicit, a bare code will do where
// a kind is wanted, as in check(VFT_DAY, "32").
ValueKind::ValueKind(TVEditCodes code) : ValueKind(kinds().at(code)) {}

// The table's own rows are made by this constructor, so it must not call kinds(), which would be
// entered again while the table is being built. shownRange is kept as a pointer: its text must
// outlive the kind, as a literal does, and it can't be null, since hint reads its first character.
ValueKind::ValueKind(TVEditCodes code, const QString& label, int minimum, int maximum, int disabled, NumberRange gap,
                     const char* shownRange)
    : code(code),
      label(label),
      minimum(minimum),
      maximum(maximum),
      disabled(disabled),
      gap(gap),
      shownRange(shownRange) {}

QString ValueKind::rangeText() const {
  if (gap.last < gap.first) return QString("%1 to %2").arg(minimum).arg(maximum);
  // The gap's ends belong to the gap, so the parts stop one before it and go on one after it: 0 to
  // 63 with {25, 41} gives "0 - 24 and 42 - 63". A gap must not touch an end of the range, or one
  // part would run backwards: from 1, a gap that starts at 1 would read "1 - 0".
  return QString("%1 - %2 and %3 - %4").arg(minimum).arg(gap.first - 1).arg(gap.last + 1).arg(maximum);
}

QString check(const ValueKind& kind, const QString& text, ValueUse use, Blank blank) {
  // Without a range any text passes, even a blank that is to be refused.
  if (!kind.hasRange()) return {};
  const QString message = fault(kind, text, use, blank);
  // The typed text is added here for all the reasons alike: 32 for VFT_DAY ends in "Allowed Range
  // 0 to 31 : 32".
  return message.isEmpty() ? message : message + " : " + text;
}

QString hint(const ValueKind& kind, ValueUse use) {
  if (!kind.hasRange()) return {};
  // For VFT_RAS_AUTOMATION rangeText gives "0 - 16 and 65 - 80", but the hint reads "1 - 16 and 65
  // - 80, All: 0", so that the 0 is shown with its meaning and not as a device number.
  QString text = kind.label + " Allowed Range " + (*kind.shownRange ? kind.shownRange : kind.rangeText());
  // VFT_AREA ends in "1 to 16, Disabled: 0"; for a key the addition is dropped.
  if (offersDisabledValue(kind, use))
    text += kind.disabled == All ? QString(", All: 0") : ", Disabled: " + QString::number(kind.disabled);
  return text;
}
