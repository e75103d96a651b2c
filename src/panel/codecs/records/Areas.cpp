#include "panel/codecs/RecordCodec.h"

extern const CodecSpec TCmdAreas{
    .record = RecordType::Area,
    .code = 0x31,
    .table = "AREA",
    .layout =
        {
            number("DEVICENO"),
            number("TEXTWORD").bytes(2).keepOn(0),
            numbers("EXITTIME", "ENTRYTIME"),
            eventFlags("ACCESSEVENTFLAG", "UNSEALEDEVENTFLAG", "ISOLATEEVENTNO", "SECUREALARMEVENTFLAG",
                       "ACCESSALARMEVENTFLAG", "LOCALALARMEVENTFLAG", "EXITTIMEREVENFLAG", "ENTRYTIMEREVENTFLAG",
                       "WARNINGTIMEREVENTFLAG", "CAMERAEVENTFLAG", "PREALARMTIMEREVENTFLAG"),
            numbers("OUTOFHOURSTZ", "TIMERACCESSTIME"),
            eventFlag("SIRENEVENTFLAG"),
            number("ACCOUNTCODE").bytes(2).on(Models::Drovanteer10),
            number("HANDOVERAREA").on(Models::Drovanteer10),
        },
    .descriptions = 0x31,
    .textWord = "TEXTWORD",
    .controls = {{RequestType::Arm, 0x02, 0x06}, {RequestType::Disarm, 0x02, 0x05}},
    .status = {.request = 0x60, .reply = 0x61},
};
