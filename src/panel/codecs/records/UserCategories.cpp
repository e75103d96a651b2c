#include "panel/codecs/RecordCodec.h"

extern const CodecSpec TCmdUserCat{
    .record = RecordType::UserCategory,
    .code = 0x3A,
    .table = "USRCAT",
    .layout =
        {
            number("DEVICENO"),
            numbers("AREATOTIME", "AREATOARMRST", "ALT1TIME", "ALT1ARMRST", "ALT2TIME", "ALT2ARMRST")
                .bytes(2)
                .on(Models::V8),
            number("TEXTWORD").bytes(2).cut(),
        },
    .onlyDescriptions = Models::Newest,
    .descriptions = 0x3A,
    .textWord = "TEXTWORD",
};
