#pragma once

#include <QStringList>
#include <functional>
#include <optional>
#include <vector>

#include "core/records/PanelModel.h"
#include "core/records/ValueKinds.h"
#include "core/site/CommandQueue.h"
#include "database/Row.h"

// What a command is for: a device of a panel, or the panel itself.
struct ControlTarget {
  int panel = 0;
  int device = 0;

  auto operator<=>(const ControlTarget&) const = default;
};

// A panel's answer to a status request.
struct TStatusRespType {
  int Value = 0;  // record type
  int DrovaNo = 0;
  int DeviceNo = 0;
  int Status1 = 0;
  int Status2 = 0;
  int Status3 = 0;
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

struct ControlCommand {
  QString caption;
  QString description;  // as the queue shows it
  RequestType request = RequestType::Status;
  std::optional<ControlArgument> argument = {};
  bool thenStatus = false;  // asks for the state of the selection afterwards
};

// One kind of device that can be controlled. The window, its lists, its dialogs and its commands follow from this.
struct ControlKind {
  RecordType recordType = RecordType::Input;
  QString caption;
  QString noun;         // one of them: "Door"
  QString deletedNoun;  // as in "has been deleted elsewhere"; empty: the noun
  QString statusPage = "Status";
  int helpTopic = 0;
  QString table;
  int digits = 2;  // of the device number in keys; 0: the panel itself is controlled
  ValueKind v8Numbers = VFT_NONE;
  ValueKind numbers = VFT_NONE;

  std::vector<ReplyField> reply = {{&TStatusRespType::Status1}};
  // What the reply says, a line each; the record is nothing for a device that isn't in the database.
  std::function<QStringList(const TStatusRespType&, const std::optional<Row>& record)> states;
  std::vector<StatusFilter> filters;

  std::vector<ControlCommand> commands;      // buttons, for the whole selection
  std::vector<ControlCommand> menuCommands;  // for the highlighted status line
  ControlCommand status;
  // How target and argument are written into the command; by default the device is first and last, and an argument
  // takes the place of the last.
  std::function<void(Command&, PanelModel, const ControlTarget&, std::optional<int> argument)> address = {};
};

// Texts of the set bits among those of the mask, from bit 0 up.
QStringList AddStatusBitLines(int status, int mask, const std::vector<const char*>& texts);

// "0001.0002.003", which sorts as its numbers do.
QString FormatDeviceKey(int system, const ControlTarget& target, int digits);
