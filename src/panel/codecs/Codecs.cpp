#include "panel/codecs/Codecs.h"

namespace {

const CodecSpec* const kCodecs[] = {
    &TCmdAccessBuffer,
    &TCmdAccessBuffRecord,
    &TCmdAlarmBuffer,
    &TCmdAlarmBuffRecord,
    &TCmdAlarmPrn,
    &TCmdAlmGrp,
    &TCmdAreaGroups,
    &TCmdAreaLink,
    &TCmdAreas,
    &TCmdArmStn,
    &TCmdAutoAccSec,
    &TCmdAutomationZone,
    &TCmdAutoReset,
    &TCmdBatteryTest,
    &TCmdClkCorrect,
    &TCmdCommDevices,
    &TCmdCommPath,
    &TCmdCommunication,
    &TCmdConnection,
    &TCmdCustRas,
    &TCmdDGP,
    &TCmdDoor,
    &TCmdDoorCtrl,
    &TCmdDoorCtrlMcr,
    &TCmdDoorGrp,
    &TCmdDoorGrpHigh,
    &TCmdDoorGrpLow,
    &TCmdDrovanteer,
    &TCmdDrovaVersion,
    &TCmdEventFlagNames,
    &TCmdEventFlags,
    &TCmdFloorGrp,
    &TCmdHolidays,
    &TCmdInputs,
    &TCmdInputShunts,
    &TCmdLifts,
    &TCmdMacroLogic,
    &TCmdNextService,
    &TCmdPanelLinkEvent,
    &TCmdPanelLinkProg,
    &TCmdPanelLinkRelayMap,
    &TCmdProgramRasLeds,
    &TCmdRelayMap,
    &TCmdSecPasswd,
    &TCmdSecPwdAttempts,
    &TCmdSoftTZ,
    &TCmdSysOpt,
    &TCmdTime,
    &TCmdTimer,
    &TCmdTimeZones,
    &TCmdTxtWords,
    &TCmdUserCat,
    &TCmdUsers,
    &TCmdVault,
    &TIpConfigCmd,
    &TNodeType,
};

}  // namespace

std::unique_ptr<Codec> makeCodec(const QueuedCommand& command, const PanelFacts& panel, const RowSource& rows) {
  for (const CodecSpec* spec : kCodecs)
    if (spec->record == command.record) return spec->codec(*spec, command, panel, rows);
  return nullptr;
}
