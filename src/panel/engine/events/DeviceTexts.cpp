/*
 * Builds the names of devices for event texts from a word, a number and the stored description.
 * text picks the word and table from kKinds, record fetches the row, and inBrackets adds the
 * description or nothing when it is empty. Doors go their own way, because the description may
 * come from the arming station instead.
 */
#include "panel/engine/events/DeviceTexts.h"

#include "core/records/ArmingStationNumbers.h"
#include "core/site/TDataModule1.h"

namespace {

constexpr int kDescriptionLength = 40;

// Without a table the text is word and number alone; doors have none because text handles them
// apart.
struct Kind {
  DeviceText what;
  const char* word;
  const char* table = nullptr;
};

constexpr Kind kKinds[] = {
    {DeviceText::Panel, "Drova ", "DROVA"},
    {DeviceText::Input, "Input ", "INPUTS"},
    {DeviceText::Ras, "Ras ", "RAS"},
    {DeviceText::Zone, "Zone ", "AUTOMATIONZONE"},
    {DeviceText::CommPath, "Comm Path ", "COMMPATH"},
    {DeviceText::Area, "Area ", "AREA"},
    {DeviceText::Dgp, "Dgp ", "DGP"},
    {DeviceText::Floor, "Floor ", "FLOOR"},
    {DeviceText::FloorNumber, "", "FLOOR"},
    {DeviceText::Lift, "Lift ", "LIFTS"},
    {DeviceText::Relay, "Relay ", "RELAYMAP"},
    {DeviceText::Door, "Door "},
    {DeviceText::Misc, "Misc "},
    {DeviceText::Job, "Job "},
    {DeviceText::Cam, "Cam "},
};

}  // namespace

QString DeviceTexts::inBrackets(const QString& description) {
  return description.isEmpty() ? QString() : " (" + description + ')';
}

// All that events tell of it, in one question.
Row DeviceTexts::record(const QString& table, int panel, int number) const {
  const TableSchema& schema = Schema::instance().table(table);
  // A key of two fields means one row per panel. The number is then ignored, so callers may pass 0
  // for it.
  const bool isPanel = schema.key.size() == 2;
  const Rows found = site_.remembered.select(
      table,
      QString(R"(SELECT "DESCRIPTION"%1 FROM "%2" WHERE "SYSTEMNO" = ? AND "DROVANTEERNO" = ?)")
              .arg(schema.field("TEXTCOLOR") ? R"(, "TEXTCOLOR")" : "", table) +
          (isPanel ? "" : R"( AND "DEVICENO" = ?)"),
      isPanel ? QVariantList{site_.system(), panel} : QVariantList{site_.system(), panel, number});
  return found.empty() ? Row() : found.front();
}

QString DeviceTexts::description(const QString& table, int panel, int number) const {
  return record(table, panel, number).text("DESCRIPTION").left(kDescriptionLength);
}

int DeviceTexts::textColor(int panel, int input) const {
  return record("INPUTS", panel, input).integer("TEXTCOLOR");
}

QString DeviceTexts::text(DeviceText what, int panel, int number) const {
  // The result is used without a test for the end, so each new DeviceText needs its entry in
  // kKinds.
  const Kind& kind = *std::ranges::find(kKinds, what, &Kind::what);
  const QString text = kind.word + QString::number(number);
  // A door without a DOOR record keeps the bare text, such as "Door 7", even if an arming station
  // has that number.
  if (what == DeviceText::Door)
    return site_.database.exists("DOOR", {site_.system(), panel, number}) ? door(panel, number) : text;
  return kind.table ? text + inBrackets(description(kind.table, panel, number)) : text;
}

QString DeviceTexts::doorDescription(int panel, int door) const {
  return description(isArmingStation(door) ? "RAS" : "DOOR", panel, door);
}

QString DeviceTexts::door(int panel, int door) const {
  return QString("Door %1").arg(door) + inBrackets(doorDescription(panel, door));
}
