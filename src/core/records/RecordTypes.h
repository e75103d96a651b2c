#pragma once

#include <QString>
#include <span>
#include <vector>

#include "core/records/PanelModel.h"

// What kind of panel record or device a command is about: the DEVTYPE of a queue row and the first byte of a status
// reply. Stored, so the numbers are fixed.
enum class RecordType : quint8 {
  Input = 0,
  Area,
  Dgp,
  TextWord,
  AlarmPrinter,
  InputShunt,
  ArmingStation,
  Door,
  DoorController,
  SystemOptions,
  User,
  AlarmGroup,
  Timers,
  DoorGroupLow,
  TimeZone,
  Holiday,
  FloorGroup,
  Lift,
  AutoReset,
  CustomRas,
  NextService,
  UserCategory,
  RelayMap,
  AutoAccessSecure,
  AreaLink,
  SoftTimeZone,
  Vault,
  Comms,
  MobileData,
  Time,
  BatteryTest,
  SecurityPassword,
  MacroLogic,
  EventFlags,
  ControllerMacro,
  Drovanteer,
  Floor,
  Special,
  Log,
  Dial,
  Region,
  EventDescription,
  System,
  Port,
  Map,
  SelectSystem,
  CommandQueue,
  SecurityMenu,
  UserDefinedTitles,
  ManualEvent,
  ConnectionControl,
  ClockCorrection,
  PanelLink,
  PanelLinkEventMap,
  RasLeds,
  SecurityPasswordAttempts,
  PanelLinkRelayMap,
  Department,
  DrovanteerVersion,
  Node,
  IpConfiguration,
  AlarmBuffer,
  AlarmBufferRecord,
  AccessBuffer,
  AccessBufferRecord,
  AreaGroup,
  DoorGroupHigh,
  CommDevice,
  CommPath,
  DoorGroup,
  EventFlagName,
  AutomationZone,
  HolidayType,
  Reader
};

// Door groups travel in two halves.
constexpr RecordType wholeOf(RecordType type) {
  return type == RecordType::DoorGroupLow || type == RecordType::DoorGroupHigh ? RecordType::DoorGroup : type;
}

// What to do with it: the REQTYPE of a queue row.
enum class RequestType : quint8 {
  Upload = 0,
  Download,
  Status,
  Delete,
  UploadComplete,
  Arm,
  Disarm,
  Isolate,
  Deisolate,
  BatteryTest,
  Open,
  Timed,
  Lock,
  Unlock,
  Enable,
  Disable,
  Set,
  Reset,
  Access,
  Secure,
  ResetAcknowledge,
  Input,
  Dial,
  DrovanteerTime,
  OpenConnection,
  GetAddress,
  TerminalMode,
  HangupConnection,
  DrovanteerVersion,
  DownloadUserExpiry,
  ActivateUser,
  VoidUser,
  GetNodeType,
  Unused33,
  DownloadUserExpiryKvz,
  ActivateUserKvz,
  VoidUserKvz,
  Unused37,
  DownloadComplete,
  AlarmBuffer,
  AlarmBufferRecord,
  AccessBuffer,
  AccessBufferRecord,
  UploadDescription,
  DownloadDescription,
  DeleteDescription,
  AutomationZoneControl,
  UploadDoorTrigger,
  DownloadDoorTrigger,
  DeleteDoorTrigger,
  DownloadPanelDescription,
  UploadReader,
  DownloadReader,
  UploadReaderFollowup,
  UploadCommPathUser,
  DownloadCommPathUser
};

// The names that stand in queue descriptions, letter for letter; some are cut or end in a blank.
QString DevTypeNames(RecordType type);
QString ReqTypeNames(RequestType type);

struct NumberRange {
  int first = 1;
  int last = 1;

  bool contains(int number) const { return number >= first && number <= last; }
};

// How a record type is asked for. Most are plain; the others have rules of their own in Requests.cpp.
enum class RequestKind {
  None,    // not transferred as records
  Single,  // one record for each panel: one command for the whole range
  PerRow,  // a download queues one command for each record that exists
  AlarmGroups,
  TimeZones,
  DoorsAndLifts,
  DoorControllers,
  ControllerMacros,
  Dgps,
  DoorGroups,
  CommPaths,
  Users
};

// Everything that the suite knows about a record type in general.
struct RecordTypeInfo {
  RecordType type;
  const char* name;              // DevTypeNames
  const char* requestName = "";  // the name of its request object, by which other parts of the suite call it
  const char* table = "";        // empty: no table of its own to check or to mark
  RequestKind requests = RequestKind::None;
  NumberRange v8 = {};
  NumberRange drovanteer10 = {};
  PanelModelSet models = Models::All;  // others are passed over without a word
  bool deleteFirst = true;             // "download all" clears the panel's records first

  NumberRange numbers(PanelModel model) const { return model == PanelModel::V8 ? v8 : drovanteer10; }
};

const RecordTypeInfo& recordType(RecordType type);
std::span<const RecordTypeInfo> recordTypes();

// Whose descriptions newer panels keep, in the order in which they are transferred.
const std::vector<RecordType>& typesWithDescriptions();
