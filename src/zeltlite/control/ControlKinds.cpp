#include "zeltlite/control/ControlKinds.h"

#include "windows/control/TControlWindow.h"

namespace {

using Texts = std::vector<const char*>;
using Status = TStatusRespType;

const Texts DgpStatus1Texts{"Polled", "OffLine", "Isolated"};
const Texts DgpStatus2Texts{"",          "Battery Test Active", "Low Battery", "Mains Fail", "Battery Test Fail",
                            "Fuse Fail", "Siren Fail",          "Tamper"};
const Texts DgpStatus3Texts{"", "", "", "", "", "Number of Inputs Fitted", "Clocked Relays Selected"};

const Texts AreaStatusTexts{"Alarm Active",      "UnSealed Inputs",     "Isolated Inputs",        "Exit Time Active",
                            "Entry Time Active", "Local Alarms Active", "Console Warning Active", "Area Accessed"};

const Texts DoorStatus1Texts{"Door Disabled", "Door Unlocked", "Door Timed Unlocked", "Door Open",
                             "Door opened",   "Door Forced",   "Door Open To Long",   "Shunting"};
const Texts DoorStatus2Texts{"Reader Fault", "Reader Tamper", "Lock Fault"};

const Texts InputLatchedTexts{"", "Tamper", "Active", "Sealed", "Night Holdup", "Local Alarm", "", "Input Isolated"};
const Texts InputCurrentTexts{"Short", "Open", "Active", "Sealed"};

constexpr int kPanelDevice = 16;  // the number by which panels other than V8 address themselves

StatusFilter bit(const char* caption, int Status::*byte, int bit, bool newGroup = false) {
  return {caption, [=](const Status& status) { return (status.*byte >> bit & 1) != 0; }, newGroup};
}

StatusFilter noBit(const char* caption, int Status::*byte, int bit) {
  return {caption, [=](const Status& status) { return (status.*byte >> bit & 1) == 0; }};
}

const std::vector<ReplyField> kThreeBytes{{&Status::Status1}, {&Status::Status2}, {&Status::Status3}};

// Expanders and panels report the same conditions.
QStringList expanderStates(const Status& status, const std::optional<Row>&) {
  return QStringList(status.Status1 & 1 ? "Polled" : "Not Polled") +
         AddStatusBitLines(status.Status1, 0b0000'0110, DgpStatus1Texts) +
         AddStatusBitLines(status.Status2, 0b1111'1110, DgpStatus2Texts) +
         AddStatusBitLines(status.Status3, 0b0110'0000, DgpStatus3Texts);
}

const std::vector<StatusFilter> kExpanderFilters{
    bit("Polled", &Status::Status1, 0, true),      bit("OffLine", &Status::Status1, 1),
    bit("Isolated", &Status::Status1, 2),          bit("Battery Test Active", &Status::Status2, 1, true),
    bit("Low Battery", &Status::Status2, 2),       bit("Mains Fail", &Status::Status2, 3),
    bit("Battery Test Fail", &Status::Status2, 4), bit("Fuse Fail", &Status::Status2, 5),
    bit("Siren Fail", &Status::Status2, 6),        bit("Tamper", &Status::Status2, 7),
};

const ControlArgument kBatteryTestPeriod{.caption = "Battery Test Period",
                                         .prompt = "Enter Time ",
                                         .proposed = 1,
                                         .minimum = 0,
                                         .maximum = 255,
                                         .refusal = "Valid Time Range : 0 to 255"};

ControlCommand andStatus(const QString& caption, const QString& description, RequestType request) {
  return {.caption = caption, .description = description, .request = request, .thenStatus = true};
}

std::vector<ControlCommand> expanderCommands(const QString& noun) {
  return {{"&Isolate", noun + " Isolate", RequestType::Isolate},
          {"&Deisolate", noun + " Deisolate", RequestType::Deisolate},
          {"&Battery Test", noun + " Battery Test", RequestType::BatteryTest, kBatteryTestPeriod}};
}
std::vector<ControlCommand> expanderMenuCommands(const QString& noun) {
  return {andStatus("Isolate", noun + " Isolate", RequestType::Isolate),
          andStatus("Deisolate", noun + " Deisolate", RequestType::Deisolate)};
}

const ControlArgument kDoorOpenTime{.caption = "Timed Open",
                                    .prompt = "Enter Time (secs) : ",
                                    .proposed = 5,
                                    .minimum = 1,
                                    .maximum = 255,
                                    .refusal = "Valid Time Range : 1 to 255 (secs)"};

QStringList doorStates(const Status& status, const std::optional<Row>&) {
  const QStringList set = AddStatusBitLines(status.Status1, 0xFF, DoorStatus1Texts) +
                          AddStatusBitLines(status.Status2, 0b111, DoorStatus2Texts);
  return set.isEmpty() ? QStringList("Door Locked") : set;
}

int latched(const Status& status) {
  return status.Status1 & 0b111;
}
int current(const Status& status) {
  return status.Status1 >> 5 & 0b11;
}

QStringList inputStates(const Status& status, const std::optional<Row>&) {
  QStringList states;
  if (latched(status) > 0) states += QString("LATCHED: ") + InputLatchedTexts[size_t(latched(status))];
  if (status.Status1 & 0x10) states += "Reported Alarm";
  states += QString("CURRENT: ") + InputCurrentTexts[size_t(current(status))];
  states += status.Status1 & 0x80 ? "Test Failed" : "";
  return states;
}

StatusFilter isCurrent(const char* caption, int code) {
  return {caption, [code](const Status& status) { return current(status) == code; }};
}

}  // namespace

const ControlKind TCommand_DGP{
    .recordType = RecordType::Dgp,
    .caption = "DGP",
    .noun = "DGP",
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
    .statusPage = "Status Results",
    .helpTopic = 77,
    .table = "AREA",
    .digits = 2,
    .v8Numbers = VFT_AREA,
    .numbers = VFT_AREA_V10,
    .states =
        [](const Status& status, const std::optional<Row>&) {
          return QStringList(status.Status1 & 0x80 ? "Area Secure" : "Area Accessed") +
                 AddStatusBitLines(status.Status1, 0x7F, AreaStatusTexts);
        },
    .filters = {bit("Alarm Active", &Status::Status1, 0, true), bit("Unsealed Inputs", &Status::Status1, 1),
                bit("Isolated Inputs", &Status::Status1, 2), bit("Exit Timer Active", &Status::Status1, 3),
                bit("Entry Timer Active", &Status::Status1, 4), bit("Local Alarms Active", &Status::Status1, 5),
                bit("Console Warning Active", &Status::Status1, 6), noBit("Area Accessed", &Status::Status1, 7),
                bit("Area Secure", &Status::Status1, 7)},
    .commands = {{"&Arm", "Area Arm", RequestType::Arm}, {"&Disarm", "Area Disarm", RequestType::Disarm}},
    .menuCommands = {andStatus("Arm", "Area Arm", RequestType::Arm),
                     andStatus("Disarm", "Area Disarm", RequestType::Disarm)},
    .status = {.description = "Area Status"},
};

const ControlKind TCommand_Input{
    .recordType = RecordType::Input,
    .caption = "Inputs",
    .noun = "Input",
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
                 {"&Reset", "Input Reset", RequestType::Reset},
                 {"Reset &Ack", "Input Reset Ack", RequestType::ResetAcknowledge}},
    .menuCommands = {andStatus("Isolate", "Input Isolate", RequestType::Isolate),
                     andStatus("DeIsolate", "Input DeIsolate", RequestType::Deisolate),
                     andStatus("Reset", "Input Reset", RequestType::Reset),
                     {.caption = "Reset Ack",
                      .description = "Input ResetAck",
                      .request = RequestType::ResetAcknowledge}},
    .status = {.description = "Input Status"},
};

const ControlKind TCommand_Door{
    .recordType = RecordType::Door,
    .caption = "Door",
    .noun = "Door",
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
                bit("Open To Long", &Status::Status1, 6), bit("Shunting", &Status::Status1, 7),
                bit("Reader Fault", &Status::Status2, 0), bit("Reader Tamper", &Status::Status2, 1),
                bit("Lock Fault", &Status::Status2, 2)},
    .commands = {{"&Open", "Door Open", RequestType::Open},
                 {"&Time Open", "Door Time Open", RequestType::Timed, kDoorOpenTime},
                 {"&Lock", "Door Lock", RequestType::Lock},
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

const ControlKind TCmd_Drovanteer{
    .recordType = RecordType::Drovanteer,
    .caption = "Drovanteer",
    .noun = "Drovanteer",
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
          const bool isUnnumbered = model == PanelModel::V8 && command.request == RequestType::Status;
          command.master = argument ? kPanelDevice : 0;
          command.first = isUnnumbered ? 0 : kPanelDevice;
          command.last = argument.value_or(command.first);
        },
};

std::vector<WindowSpec> controlWindows() {
  const auto window = [](const char* key, const ControlKind& kind) {
    return WindowSpec{.key = key,
                      .create = [&kind](Workspace& workspace) { return new TControlWindow(workspace, kind); },
                      .single = true,
                      .needsLine = true};
  };
  return {window("TCommand_Area", TCommand_Area), window("TCommand_DGP", TCommand_DGP),
          window("TCommand_Door", TCommand_Door), window("TCommand_Input", TCommand_Input),
          window("TCmd_Drovanteer", TCmd_Drovanteer)};
}
