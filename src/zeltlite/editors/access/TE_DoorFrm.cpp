/*
 * Describes the door editor as five pages of fields, with limits and defaults that depend on the
 * panel model and on the door's place at its controller. Small helpers wrap the field builders, so
 * that times, time zones, regions and wires each keep one range and wording. Ranges and defaults
 * of wires both rest on wiresBefore(), and so they move together. The option bits of FLAGS and
 * INOUTFLAGS are spread over several pages, so a new option needs a bit that no other page uses.
 * TE_DoorFrm adds only the buttons that set or clear all areas.
 */
#include "base/CardFormats.h"
#include "core/records/AreaWords.h"
#include "database/TMyDatabase.h"
#include "zeltlite/editors/EditorEntry.h"
#include "zeltlite/editors/Expanders.h"
#include "zeltlite/editors/Followers.h"

using namespace fields;

namespace {

constexpr int kWiresOfController = 16;  // inputs, and as many relays
constexpr int kUsualCardFormat = 2;

// These are the numbers stored in EGRESS, with OutsideTimeZone being 3, and faultOfEgress()
// compares them with the record, so they can't be renumbered.
enum Egress { InTimeZone = 2, OutsideTimeZone };

// Every time travels as a byte.
FieldSpec duration(const QString& column, const QString& label) {
  return number(column, label, range(label, 0, 255)).unit("s");
}

FieldSpec timeZone(const QString& column, const QString& label) {
  return reference(column, label, {VFT_TIMEZONE, VFT_TIMEZONE_V10}, TTimeZoneSrchlst)
      .refusal("Invalid " + label + " Value");
}

FieldSpec region(const QString& column, const QString& label) {
  return reference(column, label, VFT_REGION_NODISABLE, TRegionSrchlst)
      .hint("Click Right Mouse Button or Double Click to Select a Region : Range " +
            ValueKind(VFT_REGION_NODISABLE).rangeText())
      .unit("0 = outside");
}

// The doors of a site mostly work alike, so a new one starts with the options of the one before.
FieldSpec options(const QString& column, std::vector<BitBox> all, int inRow) {
  return boxes(column, "", std::move(all), inRow).keptByNew();
}

// V8 panels number the inputs and relays of all controllers through, from 17; newer ones those of each from 1.
int wiresBefore(const Shown& door) {
  // On V8, controller 1 gives 16 and so the range 17 to 32, and controller 2 gives 32 and so 33 to
  // 48. Other models give 0, which leaves 1 to 16.
  return door.model == PanelModel::V8 ? expanderOf(door.number("DEVICENO")) * kWiresOfController : 0;
}

ValueKind SetEditRangeOf16(const QString& kind, int before) {
  return range(kind, before + 1, before + kWiresOfController);
}

// The relays of a V8 panel's controllers are among its own, and can be chosen from their list. On newer panels relay 1
// of that list is the siren, and relay 1 of a controller the lock of its first door.
FieldSpec wire(const QString& column, const QString& label, const QString& kind, const SearchListInfo* v8List) {
  // The range of 1 to 16 holds only until the first look at a door, which then sets range and list
  // by its model and controller. The lambda captures by value because it lives on in the field
  // after this call, when references to the arguments would dangle.
  return number(column, label, SetEditRangeOf16(kind, 0)).follows({}, [=](const Shown& door) {
    return Look{.kind = SetEditRangeOf16(kind, wiresBefore(door)),
                .list = door.model == PanelModel::V8 ? v8List : nullptr};
  });
}

FieldSpec relay(const QString& column, const QString& label) {
  return wire(column, label, "Relay No.", &TRelaySrchlst);
}

FieldSpec input(const QString& column, const QString& label) {
  // Inputs have no list to choose from, not even on V8, so nullptr is passed for it.
  return wire(column, label, "Input No.", nullptr);
}

// The usual wiring: the controller's first door has this wire, and each further door the one so many on.
FieldValue usualWire(int first, int step) {
  // The remainder is the door's place at its controller, from 0 to 3. For the third door,
  // usualWire(1, 3) gives 1 + 3 * 2 = 7 and usualWire(16, -1) gives 16 - 2 = 14; on V8 controller
  // 1 both are 16 higher. The door number must not be below kFirstDoor, since the remainder would
  // then be negative.
  return [=](const Shown& door) {
    return wiresBefore(door) + first + step * ((door.number("DEVICENO") - kFirstDoor) % kDoorsOfExpander);
  };
}

// The doors of a panel take the cards that its users get.
QVariant cardFormatOfPanel(const Shown& door) {
  // The usual format is taken both when the panel has no record and when its KVZFORMAT is not one
  // that findKVZFormat() knows.
  const auto panel = door.database.find("DROVA", {door.value("SYSTEMNO"), door.value("DROVANTEERNO")});
  const TKVZType* format = panel ? findKVZFormat(panel->text("KVZFORMAT")) : nullptr;
  return format ? format->Reader : kUsualCardFormat;
}

std::vector<FieldSpec> areaRows() {
  std::vector<FieldSpec> all;
  for (const QString& word : kAreaWords) {
    // The rows added so far give the first area: the second word starts at kAreasOfWord + 1. The
    // order of kAreaWords therefore decides which areas a word holds. Only the row that starts
    // with area 1 appears on all models.
    const int first = int(all.size()) * kAreasOfWord + 1;
    all.push_back(areas(word, "", first, kAreasOfWord).onlyOn(first == 1 ? Models::All : Models::Drovanteer10));
  }
  return all;
}

// The number beside each option is its bit and decides what is stored; the order only arranges the
// boxes in pairs for the in and out reader. Card Pin In Reader, for one, is bit 0 and its partner
// bit 5, so lines can be moved but not renumbered.
const PageSpec kAccessOptions{
    "&Access Options",
    {{"", {description("Door Name"), note(noteAboutExpanderOfDoor)}},
     {"",
      {number("ACCESSTIME", "Access Time", VFT_TIMESEC).unit("s").initially(5),
       lookup("SHUNTOPTION", "Shunt Option", "SHUNTTYP"), duration("SHUNTTIME", "Shunt Time").initially(60),
       duration("WARNINGTIME", "Warning Time").initially(15),
       duration("EXTACCESSTIME", "Ext. Access Time").initially(10),
       duration("EXTSHUNTTIME", "Ext. Shunt Time").initially(90), region("REGIONIN", "Region IN"),
       region("REGIONOUT", "Region OUT"), lookup("PASSBACK", "Passback", "ANTIPB"),
       duration("ANTIPASSBACKTIME", "Anti Passback Time").unit("x 2 min"),
       timeZone("LOWSECURITY", "Low Security").unit("0 = never")},
      2},
     {"Options",
      {options("INOUTFLAGS",
               {{"Card Pin In Reader", 0},
                {"Card Pin Out Reader", 5},
                {"Inhibit Pin In Reader", 4},
                {"Inhibit Pin Out Reader", 9},
                {"Dual Custody In Reader", 1},
                {"Dual Custody Out Reader", 6},
                {"Inhibit Off Site Users for In Reader", 10},
                {"Inhibit Off Site Users for Out Reader", 11},
                {"Shunt Until Door Closes", 12},
                {"Cancel Shunt When Door Closes", 13}},
               2)}}}};

// One group of boxes writes to two columns here: bits 3 and 8 go to INOUTFLAGS, while Egress
// Reporting names FLAGS as its own column and sets bit 2 there.
const PageSpec kEgressOptions{
    "&Egress Options",
    {{"", {timeZone("EGRESSTZ", "Egress TZ").unit("0 = always"), lookup("EGRESS", "Egress", "EGRESTYP")}},
     {"Options",
      {options("INOUTFLAGS",
               {{"Inhibit If Areas Secured (In)", 3},
                {"Inhibit If Areas Secured (Out)", 8},
                {"Egress Reporting", 2, "FLAGS"}},
               1)}}}};

// An arming station of 255 is none.
const PageSpec kAlarmControl{
    "Alarm &Control",
    {{"",
      {reference("ALARMGRP", "Alarm Group", VFT_ALARMGROUP, TAlarmGrpSrchlst).initially(1).unit("(1: No Access)"),
       lookup("ALARM", "Alarm", "ALRMTYPE"), reference("AUTHRAS", "Auth. RAS", range("RAS No.", 0, 254), TRASSrchlst)}},
     {"Options", {options("INOUTFLAGS", {{"In Denied if Area Secure", 2}, {"Out Denied if Area Secure", 7}}, 1)}}}};

// The doubled ampersand in one caption shows as a single one, because Qt takes a lone ampersand as
// the mark of a shortcut key.
const PageSpec kReaderOptions{
    "&Reader Options",
    {{"",
      {lookup("CARDFORMAT", "Card Format", "CARDTYPE").initially(cardFormatOfPanel),
       timeZone("OVERRIDETZ", "Override TZ").unit("0 = always, empty = never"),
       lookup("LED", "Led", "LEDTYPE").initially(1), number("RANDOMEVENT", "Random Event %", VFT_GENERAL_0TO100),
       eventFlag("DOOREVENTFLAG2", "Door Event Flag").on(Models::Newest),
       number("ACTIVETIME", "Time to Trigger (s)", VFT_GENERAL_0TO65535).on(Models::Newest)},
      2},
     {"Options",
      {options("FLAGS",
               {{"Hold Door Unlocked", 4},
                {"Override After Entry", 3},
                {"Report Door Open/Close", 0},
                {"Report Forced Door", 5},
                {"Hold Door Unlocked Until Door Opens", 9},
                {"Report Unsecured/Secured", 10},
                {"Report DOTL", 1},
                {"Time Attendance Reader", 6},
                {"Pulsed Lock && Unlock Relay", 7},
                {"Disable Duress", 8},
                {"Map Unsecured/Secured to Unlocked/Locked", 11},
                {"2 Badge Unlock, 1 Badge Relock", 16}},
               2)}}}};

// The usual inputs of a controller's four doors don't meet: door inputs are 1, 4, 7 and 10, egress
// inputs 3, 6, 9 and 12, and DOTL inputs run from 16 down to 13. Another first wire or step in one
// of them can make two doors share an input.
const PageSpec kHardwareOptions{
    "&Hardware Options",
    {{"Relays and Inputs of the Door's Controller",
      {relay("LOCKRELAYNO", "Lock Relay No.").initially(usualWire(1, 1)), relay("FORCEDRELAY", "Forced Relay"),
       relay("WARNINGRELAY", "Warning Relay"), relay("DOTLRELAY", "DOTL Relay"), relay("FAULTRELAY", "Fault Relay"),
       options("FLAGS", {{"Monitor 2nd Door Input", 12}}, 1),
       input("DOORINPUTNO", "Input Number").initially(usualWire(1, 3)),
       input("DOTLINPUTNO", "DOTL Input No.").initially(usualWire(16, -1)),
       input("EGRESSINPUTNO", "Egress Input No.").initially(usualWire(3, 3))},
      3},
     {"",
      {boxes("SHUNTINPUT", "Shunt Inputs", numberedBits(1, kWiresOfController), kWiresOfController),
       boxes("INTERLOCKINPUTS", "Interlock inputs", numberedBits(1, kWiresOfController), kWiresOfController)}},
     {"Areas", areaRows()},
     {"",
      {pushButton("_SETALL", "Set All Areas").onlyOn(Models::Drovanteer10),
       pushButton("_CLEARALL", "Clear All Areas").onlyOn(Models::Drovanteer10)},
      2}}};

// Without its time zone nobody would get out, nor outside of 0, which is always.
QString faultOfEgress(const Row& door, TDataModule1&) {
  // An empty zone is a fault only for egress inside the time zone. For egress outside of it only 0
  // is one, and an empty zone passes there because it reads as -1. Other kinds of egress are not
  // checked.
  const int egress = door.integer("EGRESS");
  const bool isNever = egress == InTimeZone ? door.isNothing("EGRESSTZ")
                                            : egress == OutsideTimeZone && door.integer("EGRESSTZ", -1) == 0;
  return isNever
             ? QString("Nobody would get out at door %1: please look at its Egress TZ.").arg(door.integer("DEVICENO"))
             : QString();
}

const EditorSpec kDoors{
    .caption = "Door Details",
    .help = 41,
    .recordType = RecordType::Door,
    .list = &TDoorSrchlst,
    .report = "DoDoor_Report",
    .numberLabel = "Door Number",
    .number = {VFT_DOORNO, VFT_DOOR_V10},
    .numberMissing = "Door Number must be entered",
    .numberRefused = "Invalid Door Number Value",
    .allUsed = "All controls are currently used!\nPlease delete one or more entries if required.",
    .dependents = {{"DOORGRPI", "SUBDEVNO", RecordType::DoorGroup}},
    .followers = groupsOfDoor,
    .pages = {kAccessOptions, kEgressOptions, kAlarmControl, kReaderOptions, kHardwareOptions},
    .checks = {legalText("DESCRIPTION"), {"EGRESSTZ", faultOfEgress, true}},
};

// Doors, four to each controller.
class TE_DoorFrm : public TZeltForm {
 public:
  using TZeltForm::TZeltForm;

 protected:
  void buttonPressed(const QString& button) override {
    Row words;
    for (const QString& word : kAreaWords) {
      // The words set so far tell how many areas are covered already, so the last word may get
      // fewer bits than the others. A count of 4 would give (1 << 4) - 1 = 15, the four lowest
      // bits, and no bit is set for an area beyond kLastArea.
      const int count = std::min(kAreasOfWord, kLastArea - int(words.size()) * kAreasOfWord);
      words.set(word, button == "_SETALL" ? (1 << count) - 1 : 0);
    }
    // Only the fields on the pages change here; the database is not written.
    pages().setValues(words);
  }
};

}  // namespace

extern const WindowSpec kDoorEditor = editor<TE_DoorFrm>("TE_DoorFrm", kDoors);
