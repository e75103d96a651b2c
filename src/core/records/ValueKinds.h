#pragma once

#include <QString>

#include "core/records/RecordTypes.h"

// The kinds of whole numbers that operators type: device numbers, times, ports. An edit names its kind and gets its
// range, hint and messages from it.
// clang-format off
enum TVEditCodes {
  VFT_NONE, VFT_DROVANTEER, VFT_INPUT, VFT_AREA, VFT_ALARMGROUP, VFT_EVENT, VFT_DOORGROUP, VFT_FLOORGROUP, VFT_RELAY,
  VFT_TIMESEC, VFT_DGP, VFT_RAS, VFT_DOORCONTROLLER, VFT_HOLIDAY, VFT_USER, VFT_LIFT, VFT_TEXTWORDS, VFT_TEXTNUMBERS,
  VFT_TIMEZONE, VFT_REGION, VFT_EVENT_FLAG, VFT_TEXTWORD_PROG, VFT_ALARMGROUP_PROG, VFT_EVENT_PROG, VFT_DOORGROUP_PROG,
  VFT_FLOORGROUP_PROG, VFT_RELAY_PROG, VFT_DGP_PROG, VFT_RAS_PROG, VFT_HOLIDAY_PROG, VFT_USER_PROG, VFT_LIFT_PROG,
  VFT_TIMEZONE_PROG, VFT_SOFTTZ, VFT_USERCAT, VFT_DOORNO, VFT_ALMNAME, VFT_RELAY_CONTROL_GROUP, VFT_POLL_RATE,
  VFT_DIRECT_POLL_TIMEOUT, VFT_MODEM_POLL_TIMEOUT, VFT_PL_REPORT_PRIORITY, VFT_PANELNO, VFT_PL_RECNO, VFT_PL_ADDRESS,
  VFT_PL_AREA, VFT_PL_EVENT_FLAG, VFT_DAY, VFT_MONTH, VFT_CLKCORRECTION, VFT_LED_AREA, VFT_TZ_ASSIGNMENT, VFT_FLOOR,
  VFT_LIFT_RELAY, VFT_LIFT_INPUT, VFT_LIFT_CAR, VFT_LIFT_BANK, VFT_FLOOR_NODISABLE, VFT_REGION_NODISABLE,
  VFT_MACRO_NUMBER, VFT_INPSHUNTNO, VFT_INPSHUNT_INPUT, VFT_INPSHUNT_RELAY, VFT_INPSHUNT_WARNING, VFT_AUTOACC_PROGNO,
  VFT_MACROLOGIC_DURATION, VFT_DOORCTRL_MACRONO, VFT_INPUT_1TO255, VFT_VARIABLE_RANGE, VFT_PL_RELAY, VFT_ROTATE,
  VFT_LIFT_GROUP, VFT_PLEVNTMAP_AREA, VFT_REPORT_DROVANTEERNO, VFT_SYSOPT_OFFSET, VFT_WEEK, VFT_CREDITS,
  VFT_CREDIT_ACC_LEV, VFT_TOKEN_VALUE, VFT_RELAY_TIME, VFT_KVZ_USER, VFT_READER_ADDRESS, VFT_SYSOPT_RELAY_CTRLS,
  VFT_PORT_LISTEN, VFT_PORT_SEND, VFT_PORT_IP, VFT_IP_OCTET, VFT_IP_OCTET_1, VFT_GENERAL_0TO255, VFT_GENERAL_0TO100,
  VFT_GENERAL_0TO65535, VFT_GENERAL_0TO9999, VFT_AREA_V10, VFT_AREA_GROUP_V10, VFT_AREAS_V10, VFT_INPUT_V10,
  VFT_RELAY_V10, VFT_DOOR_V10, VFT_RAS_V10, VFT_INPUT_V10_FROM1, VFT_TEXTWORD_PROG_V10, VFT_COMM_TASK, VFT_DGP_V10,
  VFT_TIMEZONE_V10, VFT_INPSHUNTNO_V10, VFT_DOORCONTROLLER_V10, VFT_DOORDEBOUNCETIME, VFT_INPUT_1TO16, VFT_RELAY_1TO16,
  VFT_INPUT_17TO32, VFT_RELAY_17TO32, VFT_MACRO_NUMBER_V10, VFT_LIFT_V10, VFT_BACKUP_COMM_TASK, VFT_COMMAND_TIMEOUT,
  VFT_AUTOMATION_ZONE, VFT_RAS_AUTOMATION
};
// clang-format on

struct ValueKind {
  static constexpr int kNone = 1'000'000;  // no extra value
  static constexpr int kAll = 999'999;     // 0 stands for all

  TVEditCodes code = VFT_NONE;
  QString label;
  int minimum = 0;
  int maximum = 0;
  int disabled = 0;             // accepted besides the range: "none", or "switched off"
  NumberRange gap = {0, -1};    // numbers inside the range that no panel has
  const char* shownRange = "";  // of the hint, where it isn't that of the messages

  ValueKind() = default;
  ValueKind(TVEditCodes code);
  ValueKind(TVEditCodes code, const QString& label, int minimum, int maximum, int disabled, NumberRange gap = {0, -1},
            const char* shownRange = "");

  bool hasRange() const { return code != VFT_NONE; }
  QString rangeText() const;  // "1 to 16", or "0 - 24 and 42 - 63"
};

enum class ValueUse { Plain, Key };  // the number of a record itself is never the disabled value
enum class Blank { Allowed, Refused };

// Why the text is no such value, ready to be shown; empty when it is one.
QString check(const ValueKind& kind, const QString& text, ValueUse use = ValueUse::Plain, Blank blank = Blank::Allowed);

// What may be typed, for the edit's hint.
QString hint(const ValueKind& kind, ValueUse use = ValueUse::Plain);
