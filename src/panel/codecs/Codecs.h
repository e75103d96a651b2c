#pragma once

#include "panel/codecs/RecordCodec.h"

// All record types that are exchanged with panels. To add one:
//
//   1. Declare it in a file of its own in the folder records, or in that of its family:
//        const CodecSpec TCmdVault{.record = RecordType::Vault, .code = 0x41, .table = "VAULT", .layout = {...}};
//   2. Name it here and in the list in Codecs.cpp.
//   3. Add a line to the cases in tests/codecs: a row, its bytes, and what differs.
//
// RecordLayout.h has the kinds of entry, RecordCodec.h what else a declaration can say. If that doesn't suffice, derive
// a class from RecordCodec that overrides one step, and name it in the declaration: .codec = makeA<MyCodec>.

extern const CodecSpec TCmdAccessBuffer;
extern const CodecSpec TCmdAccessBuffRecord;
extern const CodecSpec TCmdAlarmBuffer;
extern const CodecSpec TCmdAlarmBuffRecord;
extern const CodecSpec TCmdAlarmPrn;
extern const CodecSpec TCmdAlmGrp;
extern const CodecSpec TCmdAreaGroups;
extern const CodecSpec TCmdAreaLink;
extern const CodecSpec TCmdAreas;
extern const CodecSpec TCmdArmStn;
extern const CodecSpec TCmdAutoAccSec;
extern const CodecSpec TCmdAutomationZone;
extern const CodecSpec TCmdAutoReset;
extern const CodecSpec TCmdBatteryTest;
extern const CodecSpec TCmdClkCorrect;
extern const CodecSpec TCmdCommDevices;
extern const CodecSpec TCmdCommPath;
extern const CodecSpec TCmdCommunication;
extern const CodecSpec TCmdConnection;
extern const CodecSpec TCmdCustRas;
extern const CodecSpec TCmdDGP;
extern const CodecSpec TCmdDoor;
extern const CodecSpec TCmdDoorCtrl;
extern const CodecSpec TCmdDoorCtrlMcr;
extern const CodecSpec TCmdDoorGrp;
extern const CodecSpec TCmdDoorGrpHigh;
extern const CodecSpec TCmdDoorGrpLow;
extern const CodecSpec TCmdDrovanteer;
extern const CodecSpec TCmdDrovaVersion;
extern const CodecSpec TCmdEventFlagNames;
extern const CodecSpec TCmdEventFlags;
extern const CodecSpec TCmdFloorGrp;
extern const CodecSpec TCmdHolidays;
extern const CodecSpec TCmdInputs;
extern const CodecSpec TCmdInputShunts;
extern const CodecSpec TCmdLifts;
extern const CodecSpec TCmdMacroLogic;
extern const CodecSpec TCmdNextService;
extern const CodecSpec TCmdPanelLinkEvent;
extern const CodecSpec TCmdPanelLinkProg;
extern const CodecSpec TCmdPanelLinkRelayMap;
extern const CodecSpec TCmdProgramRasLeds;
extern const CodecSpec TCmdRelayMap;
extern const CodecSpec TCmdSecPasswd;
extern const CodecSpec TCmdSecPwdAttempts;
extern const CodecSpec TCmdSoftTZ;
extern const CodecSpec TCmdSysOpt;
extern const CodecSpec TCmdTime;
extern const CodecSpec TCmdTimer;
extern const CodecSpec TCmdTimeZones;
extern const CodecSpec TCmdTxtWords;
extern const CodecSpec TCmdUserCat;
extern const CodecSpec TCmdUsers;
extern const CodecSpec TCmdVault;
extern const CodecSpec TIpConfigCmd;
extern const CodecSpec TNodeType;
