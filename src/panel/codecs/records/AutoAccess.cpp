#include "panel/codecs/RecordCodec.h"

extern const CodecSpec TCmdAutoAccSec{
    .record = RecordType::AutoAccessSecure,
    .code = 0x3C,
    .table = "AUTACC",
    .layout =
        {
            number("DEVICENO"),
            number("TIMEZONENO").cut(),
            number("ALARMGRPNO").offset(-1).zeroAs(255),
        },
    .oneByOne = true,
};
