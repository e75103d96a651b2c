#include "histview/Conditions.h"

#include "base/TypedTime.h"
#include "database/TextMatch.h"
#include "histview/FoundEvents.h"

using Number = DeviceType::Number;
using Type = RecordType;

const std::array<DeviceType, 11> kDeviceTypes{{
    {"EventDescription"},
    {"Input", Type::Input, Number::Device, &TInputSrchlst, Type::Input},
    {"Area", Type::Area, Number::Area, &TAreaSrchlst, Type::Area},
    {"Door", Type::Door, Number::Device, &TDoorSrchlst, Type::Door},
    {"Lift", Type::Floor, Number::Lift, &TLiftsSrchLst, Type::Lift},  // a lift's events are of floors
    {"Relay", Type::RelayMap, Number::Device, &TRelaySrchlst, Type::RelayMap},
    {"User", {}, Number::User, &TUsersSrchlst, Type::User},
    {"Manual", Type::ManualEvent, Number::None, nullptr, Type::ManualEvent},
    {"DGP", Type::Dgp, Number::Device, &TDGPSrchlst, Type::Dgp},
    {"RAS", Type::ArmingStation, Number::Device, &TRASSrchlst, Type::ArmingStation},
    {"DoorRAS", Type::Door, Number::Device, &TRASSrchlst},
}};

namespace {

// SQL with a ? for each value.
struct Sql {
  QString text = {};
  QVariantList values = {};

  void add(const char* connector, const Sql& more) {
    text += text.isEmpty() ? more.text : connector + more.text;
    values += more.values;
  }
  void require(const Sql& more) { add(" AND ", more); }
};

Sql between(const Sql& value, int first, int last) {
  return {value.text + " BETWEEN ? AND ?", value.values + QVariantList{first, last}};
}

Sql isNoneOf(const QString& field, const QVariantList& numbers) {
  return {QString(R"(COALESCE("%1", -1) NOT IN (%2))").arg(field, QStringList(numbers.size(), "?").join(", ")),
          numbers};
}

// V8 panels have whom somebody added, changed or deleted at an arming station in other bytes. The event's text tells.
const Sql kUserOfEvent{
    R"(CASE WHEN "DATA1" BETWEEN 203 AND 205
             AND "ALARMDETAILS" || ' ' LIKE '% Misc ' || ("DATA3" * 256 + "DATA2") || ' %'
            THEN "DATA3" * 256 + "DATA2" ELSE "DATA6" * 256 + "DATA5" END)"};

// Other events have something else in the two bytes of the user.
Sql isOfUsers(int first, int last) {
  constexpr int kOperatorsConnection = 27, kBoard = 33, kUnknownCard = 75, kCard = 76, kDoorGroup = 206,
                kFloorGroup = 207, kTimeZone = 208, kZoneOn = 209, kZoneOff = 210, kDialCount = 254;
  constexpr int kOperatorsIncident = int(Type::ManualEvent);
  Sql sql = between(kUserOfEvent, first, last);
  sql.require(isNoneOf("DEVTYPE", {kOperatorsConnection, kOperatorsIncident}));
  sql.require(isNoneOf(
      "DATA1", {kBoard, kUnknownCard, kCard, kDoorGroup, kFloorGroup, kTimeZone, kZoneOn, kZoneOff, kDialCount}));
  return sql;
}

// V8 panels have it in DATA4, newer ones in DATA3. The panel may have been converted or deleted since, but the event's
// text tells which of the two was taken for the lift.
const Sql kLiftOfEvent{
    R"(CASE WHEN "ALARMDETAILS" || ' ' LIKE '% Lift ' || "DATA3" || ' %' THEN "DATA3" ELSE "DATA4" END)"};

// Alarms of its inputs count too, where they name it: who asks for an area after a break-in looks for them.
Sql isOfAreas(int first, int last) {
  Sql sql = between({R"(CASE "DEVTYPE" WHEN 1 THEN "DEVNO" WHEN 0 THEN "DATA4" END)"}, first, last);
  sql.require({R"(("DEVTYPE" = 1 OR "ALARMDETAILS" || ' ' LIKE '% Area ' || "DATA4" || ' %'))"});
  return sql;
}

Sql contains(const QString& text) {
  const TextMatch match(kEventText, TextMatch::Where::Anywhere, text.left(kLongestText));
  return {match.condition, match.values};
}

DeviceReference referenceOf(const QString& text) {
  const auto number = [&](int first, int last) {
    bool isNumber = false;
    const int value = text.section('.', first, last).toInt(&isNumber);
    if (isNumber) return value;
    throw InvalidQuery("Invalid range : " + text +
                       ".\r\nPlease select a valid entry by right clicking the mouse in data field.");
  };
  return {number(0, 0), number(1, 1), number(2, -1)};
}

Sql isOfReferences(const FilterRow& row) {
  const DeviceType& type = kDeviceTypes.at(row.type);
  const DeviceReference first = referenceOf(row.from), last = row.to.isEmpty() ? first : referenceOf(row.to);
  // The sum keeps the engines from trying the key's index, which would read the whole system for each slice.
  Sql sql = between({R"("SYSTEMNO" + 0)"}, first.system, last.system);
  const bool isOfPanel = type.number != Number::None && type.number != Number::User;
  if (isOfPanel) sql.require(between({R"("DROVANTEERNO")"}, first.panel, last.panel));
  if (type.number == Number::Device) sql.require(between({R"("DEVNO")"}, first.device, last.device));
  if (type.number == Number::Area) sql.require(isOfAreas(first.device, last.device));
  if (type.number == Number::User) sql.require(isOfUsers(first.device, last.device));
  if (type.number == Number::Lift) sql.require(between(kLiftOfEvent, first.device, last.device));
  return sql;
}

Sql conditionOf(const FilterRow& row) {
  const DeviceType& type = kDeviceTypes.at(row.type);
  const bool hasReferences = row.type != kEventDescription && !(row.from.isEmpty() && row.to.isEmpty());
  Sql sql;
  if (type.ofEvents && !(hasReferences && type.number == Number::Area))
    sql.require({R"("DEVTYPE" = ?)", {int(*type.ofEvents)}});
  if (hasReferences)
    sql.require(isOfReferences(row));
  else if (type.number == Number::User)
    sql.require(isOfUsers(1, 0xFFFF));
  if (!row.text.isEmpty()) sql.require(contains(row.text));
  // A plain NOT would also drop the events whose field is empty.
  sql.text = (row.isNot ? QString("CASE WHEN %1 THEN 1 ELSE 0 END = 0") : QString("(%1)")).arg(sql.text);
  return sql;
}

void checkSeparators(const QString& date) {
  for (const QChar letter : date)
    if (!QString("/.,").contains(letter) && (letter < '0' || letter > '9'))
      throw InvalidDateSeparator(
          QString("ERROR: Invalid Date Separator (%1)\r\nYour Desktop may be configured to use a different date "
                  "separator. Goto Control Panel->Regional Settings->Date->Date Separator and specify a forward "
                  "slash \"/\".")
              .arg(letter));
}

// No limit without a date and a time.
QDateTime limitOf(const QString& date, const QString& time, QTime withoutTime, const char* refusal) {
  if (date.isEmpty() && time.isEmpty()) return {};
  checkSeparators(date);
  const QDate day = typedDate(date);
  const QTime hour = time.isEmpty() ? withoutTime : typedTime(time);
  if (!day.isValid() || !hour.isValid()) throw InvalidQuery(refusal);
  // Stored times are what a clock showed, and have no zone. In this one every such time exists.
  return {day, hour, Qt::UTC};
}

}  // namespace

EventSelection selectionOf(const QueryValues& values, int system) {
  const QDateTime from = limitOf(values.fromDate, values.fromTime, {0, 0}, "Invalid From Date/Time");
  const QDateTime to = limitOf(values.toDate, values.toTime, {23, 59, 59}, "Invalid To Date/Time");
  Sql sql;
  for (const FilterRow& row : values.rows)
    if (row.isActive()) sql.add(row.isOr ? " OR " : " AND ", conditionOf(row));
  return {.system = system,
          .from = from,
          .to = to.addMSecs(999),
          .condition = sql.text,
          .values = sql.values,
          .newestFirst = true};
}

QString wordsOf(const QueryValues& values) {
  QStringList words;
  if (!values.fromDate.isEmpty()) words += QString("from %1 %2").arg(values.fromDate, values.fromTime).trimmed();
  if (!values.toDate.isEmpty()) words += QString("to %1 %2").arg(values.toDate, values.toTime).trimmed();
  bool isFirst = true;
  for (const FilterRow& row : values.rows) {
    if (!row.isActive()) continue;
    QStringList condition;
    if (!std::exchange(isFirst, false)) condition += row.isOr ? "or" : "and";
    if (row.isNot) condition += "not";
    if (row.type != kEventDescription) condition += kDeviceTypes.at(row.type).name;
    if (!row.from.isEmpty()) condition += row.from;
    if (!row.to.isEmpty()) condition += "to " + row.to;
    if (!row.text.isEmpty()) condition += '"' + row.text + '"';
    words += condition.join(' ');
  }
  return words.isEmpty() ? "all" : words.join(", ");
}
