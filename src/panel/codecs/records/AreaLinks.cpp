#include "panel/codecs/RecordCodec.h"

// Both name areas: older panels by a mask, the others by one area or area group.

extern const CodecSpec TCmdVault{
    .record = RecordType::Vault,
    .code = 0x41,
    .table = "VAULT",
    .key = RecordKey::Panel,
    .layout =
        {
            number("AREAS").bytes(2).cut().on(Models::V8),
            areaPair().andSets("AREAS", 0).on(Models::Drovanteer10),
        },
};

extern const CodecSpec TCmdAreaLink{
    .record = RecordType::AreaLink,
    .code = 0x3D,
    .table = "AREALK",
    .layout =
        {
            number("DEVICENO"),
            number("AREAS").bytes(2).cut().on(Models::V8),
            areaPair().on(Models::Drovanteer10),
        },
};
