/*
 * Describes as data what an operator can see and command on a panel, one ControlKind for each sort
 * of target. A kind names the reply fields that fill a Status, a function that turns those numbers
 * into lines of text, filters that test the same numbers, and the commands on offer; two kinds
 * also set the numbers of a command themselves. controlWindows() pairs each kind with a window
 * that is built from it, and mayControl() asks the same table for permission. The constants are
 * initialized from top to bottom, so whatever a kind uses must stand above it.
 */
#include "zeltlite/control/ControlKinds.h"

#include "core/site/TDataModule1.h"
#include "windows/Workspace.h"
#include "windows/control/TControlWindow.h"
#include "zeltlite/shell/notices/ReaderUpdates.h"

namespace {

// No command has the letter of Ack, Ack All or Response: an alarm's window comes up without taking the keyboard, and
// Alt with that letter would give the command.

using Texts = std::vector<const char*>;
using Status = TStatusRespType;

// In the tables that go to AddStatusBitLines() a text stands at the number of its bit, counted
// from the lowest. Blank entries only keep the later ones in place: "Tamper" of the second table
// is entry 7 for bit 7. The masks at the calls leave the blank bits out.
const Texts DgpStatus1Texts{"Polled", "OffLine", "Isolated"};
const Texts DgpStatus2Texts{"",          "Battery Test Active", "Low Battery", "Mains Fail", "Battery Test Fail",
                            "Fuse Fail", "Siren Fail",          "Tamper"};
const Texts DgpStatus3Texts{"", "", "", "", "", "Number of Inputs Fitted", "Clocked Relays Selected"};

// The last text does not fit a set bit 7, which means secure. The area's states therefore mask
// that bit out and word it themselves.
const Texts AreaStatusTexts{"Alarm Active",      "UnSealed Inputs",     "Isolated Inputs",        "Exit Time Active",
                            "Entry Time Active", "Local Alarms Active", "Console Warning Active", "Area Accessed"};

const Texts DoorStatus1Texts{"Door Disabled", "Door Unlocked", "Door Timed Unlocked", "Door Open",
                             "Door opened",   "Door Forced",   "Door Open Too Long",  "Shunting"};
const Texts DoorStatus2Texts{"Reader Fault", "Reader Tamper", "Lock Fault"};

// These two tables are indexed by a code, not by bits: entry 7 of the first is the latched code 7.
// They need eight and four entries, since latched() gives 0 to 7 and current() 0 to 3.
const Texts InputLatchedTexts{"", "Tamper", "Active", "Sealed", "Night Holdup", "Local Alarm", "", "Input Isolated"};
const Texts InputCurrentTexts{"Short", "Open", "Active", "Sealed"};

const Texts RasStatusTexts{"Polled", "OffLine", "Tamper", "Isolated"};
const Texts FloorStatusTexts{"", "Call Button Latched", "Landed"};
const Texts ZoneStatusTexts{"Trigger Active",    "Time Zone Active", "Disable TZ Active",
                            "Event Flag Active", "Inverted",         "Event Flag to Trigger zone is active"};

constexpr int kPanelDevice = 16;  // the number by which panels other than V8 address themselves

// The member pointer picks the field and the shift brings the wanted bit to the lowest place: with
// Status1 = 0x84, bits 2 and 7 pass and bit 0 does not. The lambda copies its arguments because
// the filter outlives this call.
StatusFilter bit(const char* caption, int Status::*byte, int bit, bool newGroup = false) {
  return {caption, [=](const Status& status) { return (status.*byte >> bit & 1) != 0; }, newGroup};
}

// The opposite test, for a condition that is reported by a clear bit, such as an accessed area.
StatusFilter noBit(const char* caption, int Status::*byte, int bit) {
  return {caption, [=](const Status& status) { return (status.*byte >> bit & 1) == 0; }};
}

// Used by the DGP and Drovanteer kinds, whose states and filters read these three fields.
const std::vector<ReplyField> kThreeBytes{{&Status::Status1}, {&Status::Status2}, {&Status::Status3}};

// Expanders and panels report the same conditions.
QStringList expanderStates(const Status& status, const std::optional<Row>&) {
  // Bit 0 gets a line whether it is set or not, so the list is never empty, and the mask leaves it
  // out to avoid a second "Polled". Status1 = 0b101 gives "Polled" and "Isolated"; 0 gives "Not
  // Polled".
  return QStringList(status.Status1 & 1 ? "Polled" : "Not Polled") +
         AddStatusBitLines(status.Status1, 0b0000'0110, DgpStatus1Texts) +
         AddStatusBitLines(status.Status2, 0b1111'1110, DgpStatus2Texts) +
         AddStatusBitLines(status.Status3, 0b0110'0000, DgpStatus3Texts);
}

// The captions and bit numbers repeat those of the text tables by hand, so a change to one has to
// be made in the other.
const std::vector<StatusFilter> kExpanderFilters{
    bit("Polled", &Status::Status1, 0, true),      bit("OffLine", &Status::Status1, 1),
    bit("Isolated", &Status::Status1, 2),          bit("Battery Test Active", &Status::Status2, 1, true),
    bit("Low Battery", &Status::Status2, 2),       bit("Mains Fail", &Status::Status2, 3),
    bit("Battery Test Fail", &Status::Status2, 4), bit("Fuse Fail", &Status::Status2, 5),
    bit("Siren Fail", &Status::Status2, 6),        bit("Tamper", &Status::Status2, 7),
};

// Zero is allowed here, so an argument of 0 is still an argument and differs from none. The
// refusal repeats the limits as text and must be changed with them.
const ControlArgument kBatteryTestPeriod{.caption = "Battery Test Period",
                                         .prompt = "Enter Time ",
                                         .proposed = 1,
                                         .minimum = 0,
                                         .maximum = 255,
                                         .refusal = "Valid Time Range : 0 to 255"};

// Sets thenStatus, which the entries of the menus carry and the commands of the windows do not.
// Reset Ack of an input and Timed Open of a door are the menu entries without it.
ControlCommand andStatus(const QString& caption, const QString& description, RequestType request) {
  return {.caption = caption, .description = description, .request = request, .thenStatus = true};
}

// The noun goes in front of each description, so the DGP list says "DGP Isolate" and the
// Drovanteer list "Drovanteer Isolate" for the same request.
std::vector<ControlCommand> expanderCommands(const QString& noun) {
  return {{"&Isolate", noun + " Isolate", RequestType::Isolate},
          {"&Deisolate", noun + " Deisolate", RequestType::Deisolate},
          {"&Battery Test", noun + " Battery Test", RequestType::BatteryTest, kBatteryTestPeriod}};
}
// The menu has no battery test, and its captions have no letter for Alt.
std::vector<ControlCommand> expanderMenuCommands(const QString& noun) {
  return {andStatus("Isolate", noun + " Isolate", RequestType::Isolate),
          andStatus("Deisolate", noun + " Deisolate", RequestType::Deisolate)};
}

// Unlike the battery test, a timed opening can't be 0. The limits are written again in the
// refusal.
const ControlArgument kDoorOpenTime{.caption = "Timed Open",
                                    .prompt = "Enter Time (secs) : ",
                                    .proposed = 5,
                                    .minimum = 1,
                                    .maximum = 255,
                                    .refusal = "Valid Time Range : 1 to 255 (secs)"};

QStringList doorStates(const Status& status, const std::optional<Row>&) {
  const QStringList set = AddStatusBitLines(status.Status1, 0xFF, DoorStatus1Texts) +
                          AddStatusBitLines(status.Status2, 0b111, DoorStatus2Texts);
  // No bit stands for a locked door; it is what remains when none of the eleven conditions is
  // reported. A door that is only disabled shows "Door Disabled" and nothing about its lock.
  return set.isEmpty() ? QStringList("Door Locked") : set;
}

// The three lowest bits are one number and not three flags: 7 is an isolated input, 0 is nothing
// latched.
int latched(const Status& status) {
  return status.Status1 & 0b111;
}
// Bits 5 and 6 are a second number from 0 to 3. The shift is done before the mask, so 0x47 gives
// 2, "Active".
int current(const Status& status) {
  return status.Status1 >> 5 & 0b11;
}

// One byte carries everything: the latched code, bit 4 for a reported alarm, the current code and
// bit 7 for a failed test. Thus 0x71 gives "LATCHED: Tamper", "Reported Alarm" and "CURRENT:
// Sealed".
QStringList inputStates(const Status& status, const std::optional<Row>&) {
  QStringList states;
  if (latched(status) > 0) states += QString("LATCHED: ") + InputLatchedTexts[size_t(latched(status))];
  if (status.Status1 & 0x10) states += "Reported Alarm";
  states += QString("CURRENT: ") + InputCurrentTexts[size_t(current(status))];
  states += status.Status1 & 0x80 ? "Test Failed" : "";
  return states;
}

// The code is the index into InputCurrentTexts. Testing single bits would not do, because "Sealed"
// is 3 and shares its bits with "Open" and "Active".
StatusFilter isCurrent(const char* caption, int code) {
  return {caption, [code](const Status& status) { return current(status) == code; }};
}

// Bit 0 is the output, bit 1 says that the relay is inverted.
bool isActive(const Status& relay) {
  // Exclusive or of the two lowest bits: the values 0b01 and 0b10 are active, 0b00 and 0b11 are
  // not. An inverted relay is therefore active while its output is off.
  return (relay.Status1 ^ relay.Status1 >> 1) & 1;
}

QStringList relayStates(const Status& status, const std::optional<Row>& record) {
  // The relay's own word for its state comes first, and the general word is used when that field
  // is empty. Without a record a blank Row takes its place.
  const QString own = record.value_or(Row()).text(isActive(status) ? "SETRELAYTEXT" : "RESETRELAYTEXT");
  return {!own.isEmpty() ? own : isActive(status) ? "Active" : "Normal"};
}

QString describeRelay(const ControlTarget&, const std::optional<Row>& record, TDataModule1&) {
  // The inversion is taken from the stored record here, while the states and filters take it from
  // bit 1 of the status. The record is tested first because it may be missing.
  return GetDeviceFieldText(record, "DESCRIPTION") + (record && record->boolean("RELAYINVERTED") ? " (Inverted)" : "");
}

// Names the record's field for the caption and leaves the fixed caption in the command. The menu
// of the relays uses the same two fields as relayStates().
ControlCommand inItsOwnWord(const QString& field, ControlCommand command) {
  command.captionField = field;
  return command;
}

// The reader's record is read, written back with the night light in it, and read again to see whether that held.
const ControlCommand kNightLight{.caption = "&Set night light LED",
                                 .description = "RAS Upload Reader",
                                 .request = RequestType::UploadReader,
                                 .followers = {{"RAS Download Reader", RequestType::DownloadReader},
                                               {"RAS Upload Reader Followup", RequestType::UploadReaderFollowup}},
                                 .queued = [](QWidget& window) {
                                   // The search starts at the top-level window and goes through
                                   // all its descendants, so the list need not belong to the
                                   // window that sent the command. When there is none, nothing is
                                   // shown.
                                   if (auto* lists = window.window()->findChild<ReaderUpdates*>())
                                     lists->emptyAndShow();
                                 }};

// Each half falls back on its own: the description, then the number, then the number with a note
// that the record is missing. Lift 2 without a record and floor 5 without a description give "Lift
// 2 not programmed -  Floor 5".
QString describeFloor(const ControlTarget& target, const std::optional<Row>& lift, TDataModule1& site) {
  const auto name = [](const std::optional<Row>& record, const QString& numbered, const char* missing) -> QString {
    if (!record) return numbered + missing;
    return record->text("DESCRIPTION").isEmpty() ? numbered : record->text("DESCRIPTION");
  };
  // The key has the system, panel and floor but no lift, so a floor has the same name in every
  // lift of its panel. The lift's record comes from the caller.
  const auto floor = site.database.find("FLOOR", {site.system(), target.panel, target.floor});
  return name(lift, QString("Lift %1").arg(target.device), " not programmed -") + "  " +
         name(floor, QString("Floor %1").arg(target.floor), " not programmed");
}

QStringList zoneStates(const Status& status, const std::optional<Row>&) {
  // The level comes as 0 to 255 and is shown as a percentage; 128 gives 50.2 and so "50%".
  // Dividing by 255.0 keeps the fraction for the rounding.
  return QStringList{QString("Zone Level: %1%").arg(qRound(status.Status2 * 100 / 255.0)),
                     QString("Zone On Time: %1s").arg(status.Status1)} +
         AddStatusBitLines(status.Status3, 0b11'1111, ZoneStatusTexts);
}

// The zone's commands share one request, and the number in the data tells them apart. The
// description is the caption without its mark for Alt: "O&n" gives "AutomationZone On".
ControlCommand zoneCommand(const QString& caption, int action) {
  return {.caption = caption,
          .description = "AutomationZone " + QString(caption).remove('&'),
          .request = RequestType::AutomationZoneControl,
          .data = QString::number(action)};
}

}  // namespace

const ControlKind TCommand_DGP{
    .recordType = RecordType::Dgp,
    .caption = "DGP",
    .noun = "DGP",
    .one = "a DGP",
    .helpTopic = 200,
    .table = "DGP",
    .digits = 2,
    .v8Numbers = VFT_DGP,
    .numbers = VFT_DGP_V10,
    .reply = kThreeBytes,
    .states = expanderStates,
    .filters = kExpanderFilters,
    .commands = expanderCommands("DGP"),
    .menuCommands = expanderMenuCommands("DGP"),
    .status = {.description = "DGP Status"},
};

const ControlKind TCommand_Area{
    .recordType = RecordType::Area,
    .caption = "Area",
    .noun = "Area",
    .one = "an area",
    .statusPage = "Status Results",
    .helpTopic = 77,
    .table = "AREA",
    .digits = 2,
    .v8Numbers = VFT_AREA,
    .numbers = VFT_AREA_V10,
    .states =
        [](const Status& status, const std::optional<Row>&) {
          // Bit 7 chooses between two opposite lines, so one of them is always there, and the mask
          // 0x7F keeps it from the table. 0x81 gives "Area Secure" and "Alarm Active"; 0x02 gives
          // "Area Accessed" and "UnSealed Inputs".
          return QStringList(status.Status1 & 0x80 ? "Area Secure" : "Area Accessed") +
                 AddStatusBitLines(status.Status1, 0x7F, AreaStatusTexts);
        },
    .filters = {bit("Alarm Active", &Status::Status1, 0, true), bit("Unsealed Inputs", &Status::Status1, 1),
                bit("Isolated Inputs", &Status::Status1, 2), bit("Exit Timer Active", &Status::Status1, 3),
                bit("Entry Timer Active", &Status::Status1, 4), bit("Local Alarms Active", &Status::Status1, 5),
                bit("Console Warning Active", &Status::Status1, 6), noBit("Area Accessed", &Status::Status1, 7),
                bit("Area Secure", &Status::Status1, 7)},
    .commands = {{"Arm", "Area Arm", RequestType::Arm}, {"&Disarm", "Area Disarm", RequestType::Disarm}},
    .menuCommands = {andStatus("Arm", "Area Arm", RequestType::Arm),
                     andStatus("Disarm", "Area Disarm", RequestType::Disarm)},
    .status = {.description = "Area Status"},
};

// The filters compare whole codes, except for the failed test, which has a bit of its own.
// Isolation is a latched code, so an input can pass "Isolated" and one of the current states
// together.
const ControlKind TCommand_Input{
    .recordType = RecordType::Input,
    .caption = "Inputs",
    .noun = "Input",
    .one = "an input",
    .helpTopic = 254,
    .table = "INPUTS",
    .digits = 3,
    .v8Numbers = VFT_INPUT,
    .numbers = VFT_INPUT_V10,
    .states = inputStates,
    .filters = {isCurrent("Open", 1),
                isCurrent("Short", 0),
                isCurrent("Sealed", 3),
                {"Isolated", [](const Status& status) { return latched(status) == 7; }},
                isCurrent("Active", 2),
                bit("Test Failed", &Status::Status1, 7)},
    .commands = {{"&Isolate", "Input Isolate", RequestType::Isolate},
                 {"&DeIsolate", "Input Deisolate", RequestType::Deisolate},
                 {"R&eset", "Input Reset", RequestType::Reset},
                 {"Reset Ac&k", "Input Reset Ack", RequestType::ResetAcknowledge}},
    .menuCommands = {andStatus("Isolate", "Input Isolate", RequestType::Isolate),
                     andStatus("DeIsolate", "Input DeIsolate", RequestType::Deisolate),
                     andStatus("Reset", "Input Reset", RequestType::Reset),
                     {.caption = "Reset Ack",
                      .description = "Input ResetAck",
                      .request = RequestType::ResetAcknowledge}},
    .status = {.description = "Input Status"},
};

// Two reply fields are named because the faults of the reader and the lock are in Status2. Timed
// Open takes its seconds from kDoorOpenTime in both lists.
const ControlKind TCommand_Door{
    .recordType = RecordType::Door,
    .caption = "Door",
    .noun = "Door",
    .one = "a door",
    .helpTopic = 250,
    .table = "DOOR",
    .digits = 3,
    .v8Numbers = VFT_DOORNO,
    .numbers = VFT_DOOR_V10,
    .reply = {{&Status::Status1}, {&Status::Status2}},
    .states = doorStates,
    .filters = {bit("Disabled", &Status::Status1, 0), bit("Unlocked", &Status::Status1, 1),
                bit("Timed Unlocked", &Status::Status1, 2), bit("Open", &Status::Status1, 3),
                bit("Opened", &Status::Status1, 4), bit("Forced", &Status::Status1, 5),
                bit("Open Too Long", &Status::Status1, 6), bit("Shunting", &Status::Status1, 7),
                bit("Reader Fault", &Status::Status2, 0), bit("Reader Tamper", &Status::Status2, 1),
                bit("Lock Fault", &Status::Status2, 2)},
    .commands = {{"&Open", "Door Open", RequestType::Open},
                 {"&Time Open", "Door Time Open", RequestType::Timed, kDoorOpenTime},
                 {"Loc&k", "Door Lock", RequestType::Lock},
                 {"&Unlock", "Door Unlock", RequestType::Unlock},
                 {"&Enable", "Door Enable", RequestType::Enable},
                 {"&Disable", "Door Disable", RequestType::Disable}},
    .menuCommands = {andStatus("Open", "DEVICENO Open", RequestType::Open),
                     {"Timed Open", "Door Time Open", RequestType::Timed, kDoorOpenTime},
                     andStatus("Unlock", "DEVICENO Unlock", RequestType::Unlock),
                     andStatus("Lock", "DEVICENO Lock", RequestType::Lock),
                     andStatus("Enable", "DEVICENO Enable", RequestType::Enable),
                     andStatus("Disable", "DEVICENO Disable", RequestType::Disable)},
    .status = {.description = "Door Status"},
};

// "Normal" is the exact negation of "Active", so each relay passes one of them, and likewise one
// of the two filters for inversion. The status command has T as its letter because S belongs to
// Set.
const ControlKind TCommand_Relay{
    .recordType = RecordType::RelayMap,
    .caption = "Relays",
    .noun = "Relay",
    .one = "a relay",
    .helpTopic = 251,
    .table = "RELAYMAP",
    .digits = 3,
    .v8Numbers = VFT_RELAY,
    .numbers = VFT_RELAY_V10,
    .states = relayStates,
    .describe = describeRelay,
    .filters = {noBit("Non-Inverted", &Status::Status1, 1),
                bit("Inverted", &Status::Status1, 1),
                {"Normal", std::not_fn(isActive)},
                {"Active", isActive}},
    .commands = {{"&Set", "Relay Set", RequestType::Set}, {"R&eset", "Relay Reset", RequestType::Reset}},
    .menuCommands = {inItsOwnWord("SETRELAYTEXT", andStatus("Set", "Relay Set", RequestType::Set)),
                     inItsOwnWord("RESETRELAYTEXT", andStatus("Reset", "Relay Reset", RequestType::Reset))},
    .status = {.caption = "S&tatus", .description = "Relay Status"},
};

const ControlKind TCommand_RAS{
    .recordType = RecordType::ArmingStation,
    .caption = "RAS",
    .noun = "RAS",
    .one = "an arming station",
    .helpTopic = 255,
    .table = "RAS",
    .digits = 2,
    .v8Numbers = VFT_RAS,
    .numbers = VFT_RAS_V10,
    .states =
        [](const Status& status, const std::optional<Row>&) {
          const QStringList set = AddStatusBitLines(status.Status1, 0b1111, RasStatusTexts);
          // "Not Polled" stands only for a status with none of the four bits. A station that
          // reports tamper without being polled shows just "Tamper", unlike an expander, which
          // would also say "Not Polled".
          return set.isEmpty() ? QStringList("Not Polled") : set;
        },
    .filters = {bit("Polled", &Status::Status1, 0), bit("OffLine", &Status::Status1, 1),
                bit("Tamper", &Status::Status1, 2), bit("Isolated", &Status::Status1, 3)},
    .commands = {{"&Isolate", "RAS Isolate", RequestType::Isolate},
                 {"&Deisolate", "DeviceNo Deisolate", RequestType::Deisolate},
                 {"Door &Open", "RAS Open", RequestType::Open},
                 kNightLight},
    .menuCommands = {andStatus("Isolate", "DeviceNo Isolate", RequestType::Isolate),
                     andStatus("DeIsolate", "DeviceNo Deisolate", RequestType::Deisolate),
                     andStatus("Open", "DeviceNo Open", RequestType::Open)},
    .status = {.caption = "S&tatus", .description = "RAS Status"},
};

// A target here is a lift and a floor together. The reply brings the floor's number beside its
// status, and describeFloor() names both.
const ControlKind TCommand_Lift{
    .recordType = RecordType::Lift,
    .caption = "Floor",
    .noun = "Lift",
    .one = "a floor",
    .helpTopic = 253,
    .table = "LIFTS",
    .digits = 2,
    .v8Numbers = VFT_LIFT,
    .numbers = VFT_LIFT_V10,
    .hasFloors = true,
    .reply = {{&Status::Status1}, {&Status::FloorNo}},
    .states =
        [](const Status& status, const std::optional<Row>&) {
          // Bit 0 decides between the two opposite lines and is left out of the mask. 0b101 gives
          // "Floor Accessed" and "Landed".
          return QStringList(status.Status1 & 1 ? "Floor Accessed" : "Floor Secure") +
                 AddStatusBitLines(status.Status1, 0b110, FloorStatusTexts);
        },
    .describe = describeFloor,
    .filters = {bit("Floor Accessed", &Status::Status1, 0), noBit("Floor Secure", &Status::Status1, 0),
                bit("Call Button", &Status::Status1, 1), bit("Landed", &Status::Status1, 2)},
    .commands = {{"Acc&ess", "Lift Access", RequestType::Access}, {"&Secure", "Lift Secure", RequestType::Secure}},
    .menuCommands = {andStatus("Access", "Lift Access", RequestType::Access),
                     andStatus("Secure", "Lift Secure", RequestType::Secure)},
    .status = {.caption = "S&tatus", .description = "Lift Status"},
    .address =
        [](Command& command, PanelModel, const ControlTarget& target, std::optional<int>) {
          // A status request keeps the numbers it came with. Access and Secure put the lift in
          // master and the floor in both ends of the range: floor 5 of lift 2 becomes master 2,
          // first 5, last 5.
          if (command.request == RequestType::Status) return;
          command.master = target.device;
          command.first = command.last = target.floor;
        },
};

// Has no menu commands. The zone's level and time are inputs of the window, and the reply brings
// them back in Status2 and Status1, with the flags in Status3.
const ControlKind TCommand_AutomationZone{
    .recordType = RecordType::AutomationZone,
    .caption = "Automation Zone",
    .noun = "Automation Zone",
    .one = "an automation zone",
    .helpTopic = 3,
    .table = "AUTOMATIONZONE",
    .digits = 3,
    .v8Numbers = VFT_AUTOMATION_ZONE,
    .numbers = VFT_AUTOMATION_ZONE,
    .inputs = {{.label = "Zone Level", .perCent = 50}, {.label = "Zone On Time (s)", .kind = VFT_GENERAL_0TO65535}},
    .reply = {{&Status::Status1, 2}, {&Status::Status2, 2}, {&Status::Status3}},
    .states = zoneStates,
    .filters = {bit("Trigger Active", &Status::Status3, 0), bit("Time Zone Active", &Status::Status3, 1),
                bit("Disable Time Zone Active", &Status::Status3, 2), bit("Output Active", &Status::Status3, 3)},
    .commands = {zoneCommand("&Trigger", 0), zoneCommand("O&n", 1), zoneCommand("O&ff", 2), zoneCommand("&Dim", 3)},
    .status = {.description = "AutomationZone Status"},
};

const ControlKind TCmd_Drovanteer{
    .recordType = RecordType::Drovanteer,
    .caption = "Drovanteer",
    .noun = "Drovanteer",
    .one = "a Drovanteer",
    .helpTopic = 256,
    .table = "DROVA",
    .digits = 0,
    .reply = kThreeBytes,
    .states = expanderStates,
    .filters = kExpanderFilters,
    .commands = expanderCommands("Drovanteer"),
    .menuCommands = expanderMenuCommands("Drovanteer"),
    .status = {.description = "Drovanteer Status "},
    .address =
        [](Command& command, PanelModel model, const ControlTarget&, std::optional<int> argument) {
          // Only a status request to a V8 panel goes out with 0 as its number; the other requests
          // to a V8 use kPanelDevice like the rest.
          const bool isUnnumbered = model == PanelModel::V8 && command.request == RequestType::Status;
          // An argument changes two fields: a battery test of 20 gives master 16, first 16, last
          // 20, while Isolate gives 0, 16, 16. The test is for presence, so a period of 0 counts
          // as an argument too.
          command.master = argument ? kPanelDevice : 0;
          command.first = isUnnumbered ? 0 : kPanelDevice;
          // Falls back on first, which must be set before this line.
          command.last = argument.value_or(command.first);
        },
};

// The key is both the name under which the window is registered and the one that mayControl()
// checks for permission, so the two can't drift apart. The pairs refer to the kinds and hold no
// copies.
static const std::pair<const char*, const ControlKind&> kWindows[] = {
    {"TCommand_Area", TCommand_Area},     {"TCommand_DGP", TCommand_DGP},
    {"TCommand_Door", TCommand_Door},     {"TCommand_Input", TCommand_Input},
    {"TCommand_Relay", TCommand_Relay},   {"TCommand_RAS", TCommand_RAS},
    {"TCommand_Lift", TCommand_Lift},     {"TCommand_AutomationZone", TCommand_AutomationZone},
    {"TCmd_Drovanteer", TCmd_Drovanteer},
};

std::vector<WindowSpec> controlWindows() {
  std::vector<WindowSpec> windows;
  // The lambda's reference is bound to the global kind and not to the loop's variable, so it still
  // holds when the window is created long after the loop.
  for (const auto& [key, kind] : kWindows)
    windows.push_back({.key = key,
                       .create = [&kind](Workspace& workspace) { return new TControlWindow(workspace, kind); },
                       .single = true,
                       .needsLine = true});
  return windows;
}

bool mayControl(const Workspace& workspace, RecordType type) {
  // False as well for a record type that has no window in the table.
  return std::ranges::any_of(kWindows, [&](const auto& window) {
    return window.second.recordType == type && workspace.allowed(window.first);
  });
}
