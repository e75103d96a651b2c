#include "panel/codecs/RecordCodec.h"

extern const CodecSpec TCmdInputShunts{
    .record = RecordType::InputShunt,
    .code = 0x3E,
    .table = "INPTSHNT",
    .layout =
        {
            number("DEVICENO"),
            number("INPUTNOTOSHUNT").cut().on(Models::V8),
            number("INPUTNOTOSHUNT").bytes(2).cut().on(Models::Drovanteer10),
            numbers("SHUNTTIME", "SHUNTFLAGS"),
            number("RELAYNO").cut().on(Models::V8),
            number("RELAYNO").bytes(2).cut().on(Models::Drovanteer10),
            number("RASDOORNO").cut().on(Models::Drovanteer10),
            number("SHUNTWARNINGTIME"),
            eventFlags("SHUNTEVENTNO", "SHUNTWARNINGNO"),
        },
    .oneByOne = true,
};
