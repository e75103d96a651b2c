#pragma once

#include <QStringList>
#include <functional>
#include <optional>
#include <vector>

#include "core/records/PanelModel.h"
#include "core/records/ValueKinds.h"
#include "core/site/queue/CommandQueue.h"
#include "database/Row.h"

class QWidget;
struct TDataModule1;

// What a command is for: a device of a panel, a floor of a lift, or the panel itself.
struct ControlTarget {
  int panel = 0;
  int device = 0;
  int floor = 0;

  auto operator<=>(const ControlTarget&) const = default;
};

// A panel's answer to a status request.
struct TStatusRespType {
  int DrovaNo = 0;
  int DeviceNo = 0;
  int Status1 = 0;
  int Status2 = 0;
  int Status3 = 0;
  int FloorNo = 0;
};

struct ReplyField {
  int TStatusRespType::*field = &TStatusRespType::Status1;
  int bytes = 1;
};

struct StatusFilter {
  QString caption;
  std::function<bool(const TStatusRespType&)> passes;
  bool newGroup = false;
};

// A number that the operator gives along with a command.
struct ControlArgument {
  QString caption;
  QString prompt;
  int proposed = 1;
  int minimum = 0;
  int maximum = 255;
  QString refusal;
};

// A control of the command page whose value goes into the data of every command.
struct ControlInput {
  QString label;
  std::optional<int> perCent = {};  // a slider that starts here; else an edit
  ValueKind kind = VFT_NONE;
};

struct ControlRequest {
  QString description;
  RequestType request = RequestType::Status;
};

struct ControlCommand {
  QString caption;
  QString description;  // as the queue shows it
  RequestType request = RequestType::Status;
  std::optional<ControlArgument> argument = {};
  bool thenStatus = false;  // asks for the state of the selection afterwards
  QString data = {};
  QString captionField = {};                   // in the pop-up menu: the record's own word for it, if it has one
  std::vector<ControlRequest> followers = {};  // for each target, before the next one's turn
  void (*queued)(QWidget& window) = nullptr;
};

// One kind of device that can be controlled. The window, its lists, its dialogs and its commands follow from this.
struct ControlKind {
  RecordType recordType = RecordType::Input;
  QString caption;
  QString noun;  // one of them: "Door"
  QString one;   // of what is selected: "a door"
  QString statusPage = "Status";
  int helpTopic = 0;
  QString table;
  int digits = 2;  // of the device number in keys; 0: the panel itself is controlled
  ValueKind v8Numbers = VFT_NONE;
  ValueKind numbers = VFT_NONE;
  bool hasFloors = false;  // its devices are lifts, and what is controlled are their floors
  std::vector<ControlInput> inputs = {};

  std::vector<ReplyField> reply = {{&TStatusRespType::Status1}};
  // What the reply says, a line each; the record is nothing for a device that isn't in the database.
  std::function<QStringList(const TStatusRespType&, const std::optional<Row>& record)> states;
  // What it is called, where that is more than the record's description.
  std::function<QString(const ControlTarget&, const std::optional<Row>& record, TDataModule1&)> describe = {};
  std::vector<StatusFilter> filters;

  std::vector<ControlCommand> commands;      // buttons, for the whole selection
  std::vector<ControlCommand> menuCommands;  // for the highlighted status lines
  ControlCommand status;
  // How target and argument are written into the command; by default the device is first and last, and an argument
  // takes the place of the last.
  std::function<void(Command&, PanelModel, const ControlTarget&, std::optional<int> argument)> address = {};
};

// Texts of the set bits among those of the mask, from bit 0 up.
QStringList AddStatusBitLines(int status, int mask, const std::vector<const char*>& texts);

// A text of the device's record, or why there is none.
QString GetDeviceFieldText(const std::optional<Row>& device, const QString& field);

// "0001.0002.003", which sorts as its numbers do.
QString FormatDeviceKey(int system, const ControlTarget& target, int digits);
