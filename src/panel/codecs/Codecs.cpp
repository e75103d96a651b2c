#include "panel/codecs/Codecs.h"

namespace {

const CodecSpec* const kCodecs[] = {
    &TCmdAreaLink,
    &TCmdAreas,
    &TCmdRelayMap,
    &TCmdVault,
};

}  // namespace

std::unique_ptr<Codec> makeCodec(const QueuedCommand& command, const PanelFacts& panel, const RowSource& rows) {
  for (const CodecSpec* spec : kCodecs)
    if (spec->record == command.record) return spec->codec(*spec, command, panel, rows);
  return nullptr;
}
