#include "panel/codecs/Codecs.h"

namespace {

const CodecSpec* const kCodecs[] = {
    &TCmdAlarmPrn,    &TCmdAlmGrp,     &TCmdAreaLink, &TCmdAreas,       &TCmdArmStn,    &TCmdAutoAccSec,
    &TCmdBatteryTest, &TCmdConnection, &TCmdDGP,      &TCmdDoor,        &TCmdDoorGrp,   &TCmdDoorGrpHigh,
    &TCmdDoorGrpLow,  &TCmdDrovanteer, &TCmdFloorGrp, &TCmdInputShunts, &TCmdInputs,    &TCmdLifts,
    &TCmdRelayMap,    &TCmdSecPasswd,  &TCmdSoftTZ,   &TCmdTime,        &TCmdTimeZones, &TCmdTimer,
    &TCmdTxtWords,    &TCmdUserCat,    &TCmdVault,
};

}  // namespace

std::unique_ptr<Codec> makeCodec(const QueuedCommand& command, const PanelFacts& panel, const RowSource& rows) {
  for (const CodecSpec* spec : kCodecs)
    if (spec->record == command.record) return spec->codec(*spec, command, panel, rows);
  return nullptr;
}
