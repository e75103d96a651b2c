#include "panel/codecs/RecordCodec.h"

extern const CodecSpec TCmdRelayMap{
    .record = RecordType::RelayMap,
    .code = 0x3B,
    .table = "RELAYMAP",
    .layout =
        {
            number("DEVICENO").on(Models::V8),
            number("DEVICENO").bytes(2).on(Models::Drovanteer10),
            eventFlag("MAPTOEVENTFLAGNO").offset(-1).zeroAs(255),
            bits({{"TIMEZONE", 0, 6}, {"RELAYINVERTED", 6}, {"INACTIVEDURINGTZ", 7}}),
        },
    .descriptions = 0x3B,
    .controls = {{RequestType::Timed, 0x03, 0x03, true},
                 {RequestType::Set, 0x03, 0x02},
                 {RequestType::Reset, 0x03, 0x01}},
    .status = {.request = 0x66, .reply = 0x67, .numberBytes = 2},
};
