/*
 * Describes the vault editor, which assigns areas: a set of them on a V8, one area or area group
 * on a Drovanteer10.
 */
#include "zeltlite/editors/EditorEntry.h"

using namespace fields;

const EditorSpec TE_VaultFrm{
    .caption = "Vault",
    .help = 32,
    .recordType = RecordType::Vault,
    .list = &TDrovaSrchlst,
    .report = "DoVault_Report",
    .pages = {{"",
               {{"Areas Assigned",
                 {areas("AREAS", "Areas").onlyOn(Models::V8),
                  areaOrGroup("AREAGROUPTYPE", "AREAV10", "Area or Group").onlyOn(Models::Drovanteer10)}}}}},
};

extern const WindowSpec kVaultEditor = editor("TE_VaultFrm", TE_VaultFrm);
