#include "base/Declared.h"
#include "panel/codecs/RecordCodec.h"

// All record types that are exchanged with panels. To add one:
//
//   1. Declare it in a file of its own in the folder records, or in that of its family:
//        extern const CodecSpec TCmdVault{.record = RecordType::Vault, .code = 0x41, .table = "VAULT", .layout = ...};
//   2. Add its line to this list.
//   3. Add a line to the cases in tests/codecs: a row, its bytes, and what differs.
//
// RecordLayout.h has the kinds of entry, RecordCodec.h what else a declaration can say. If that doesn't suffice, derive
// a class from RecordCodec that overrides one step, and name it in the declaration: .codec = makeA<MyCodec>.

// clang-format off
static const CodecSpec* const kCodecs[] = {
    &DECLARED(CodecSpec, TCmdAccessBuffer),
    &DECLARED(CodecSpec, TCmdAccessBuffRecord),
    &DECLARED(CodecSpec, TCmdAlarmBuffer),
    &DECLARED(CodecSpec, TCmdAlarmBuffRecord),
    &DECLARED(CodecSpec, TCmdAlarmPrn),
    &DECLARED(CodecSpec, TCmdAlmGrp),
    &DECLARED(CodecSpec, TCmdAreaGroups),
    &DECLARED(CodecSpec, TCmdAreaLink),
    &DECLARED(CodecSpec, TCmdAreas),
    &DECLARED(CodecSpec, TCmdArmStn),
    &DECLARED(CodecSpec, TCmdAutoAccSec),
    &DECLARED(CodecSpec, TCmdAutomationZone),
    &DECLARED(CodecSpec, TCmdAutoReset),
    &DECLARED(CodecSpec, TCmdBatteryTest),
    &DECLARED(CodecSpec, TCmdClkCorrect),
    &DECLARED(CodecSpec, TCmdCommDevices),
    &DECLARED(CodecSpec, TCmdCommPath),
    &DECLARED(CodecSpec, TCmdCommunication),
    &DECLARED(CodecSpec, TCmdConnection),
    &DECLARED(CodecSpec, TCmdCustRas),
    &DECLARED(CodecSpec, TCmdDGP),
    &DECLARED(CodecSpec, TCmdDoor),
    &DECLARED(CodecSpec, TCmdDoorCtrl),
    &DECLARED(CodecSpec, TCmdDoorCtrlMcr),
    &DECLARED(CodecSpec, TCmdDoorGrp),
    &DECLARED(CodecSpec, TCmdDoorGrpHigh),
    &DECLARED(CodecSpec, TCmdDoorGrpLow),
    &DECLARED(CodecSpec, TCmdDrovanteer),
    &DECLARED(CodecSpec, TCmdDrovaVersion),
    &DECLARED(CodecSpec, TCmdEventFlagNames),
    &DECLARED(CodecSpec, TCmdEventFlags),
    &DECLARED(CodecSpec, TCmdFloorGrp),
    &DECLARED(CodecSpec, TCmdHolidays),
    &DECLARED(CodecSpec, TCmdInputs),
    &DECLARED(CodecSpec, TCmdInputShunts),
    &DECLARED(CodecSpec, TCmdLifts),
    &DECLARED(CodecSpec, TCmdMacroLogic),
    &DECLARED(CodecSpec, TCmdNextService),
    &DECLARED(CodecSpec, TCmdPanelLinkEvent),
    &DECLARED(CodecSpec, TCmdPanelLinkProg),
    &DECLARED(CodecSpec, TCmdPanelLinkRelayMap),
    &DECLARED(CodecSpec, TCmdProgramRasLeds),
    &DECLARED(CodecSpec, TCmdRelayMap),
    &DECLARED(CodecSpec, TCmdSecPasswd),
    &DECLARED(CodecSpec, TCmdSecPwdAttempts),
    &DECLARED(CodecSpec, TCmdSoftTZ),
    &DECLARED(CodecSpec, TCmdSysOpt),
    &DECLARED(CodecSpec, TCmdTime),
    &DECLARED(CodecSpec, TCmdTimer),
    &DECLARED(CodecSpec, TCmdTimeZones),
    &DECLARED(CodecSpec, TCmdTxtWords),
    &DECLARED(CodecSpec, TCmdUserCat),
    &DECLARED(CodecSpec, TCmdUsers),
    &DECLARED(CodecSpec, TCmdVault),
    &DECLARED(CodecSpec, TIpConfigCmd),
    &DECLARED(CodecSpec, TNodeType),
};
// clang-format on

std::unique_ptr<TCommandBase> makeCodec(const QueuedCommand& command, const PanelFacts& panel, const RowSource& rows) {
  for (const CodecSpec* spec : kCodecs)
    if (spec->record == command.record) return spec->codec(*spec, command, panel, rows);
  return nullptr;
}
