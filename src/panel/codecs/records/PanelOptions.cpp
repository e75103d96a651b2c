#include "panel/codecs/RecordCodec.h"

// Small records of which each panel has one.

extern const CodecSpec TCmdTimer{
    .record = RecordType::Timers,
    .code = 0x35,
    .table = "TIMERS",
    .key = RecordKey::Panel,
    .layout =
        {
            number("AUTOARMTIME"),
            series("USERCATEGORY%1TIME", 2, 8),
            numbers("ACCESSTESTTIME", "SECURETESTTIME", "WARNINGTIME", "DELAYHOLDUP", "SUSPICIONTIME", "SERVICETIME",
                    "LOCALALARMREMINDER", "INDIVIDUALTESTTIME", "DOOROPENTIME", "TESTEREVENTTIME", "SIRENTIME",
                    "MAINFAILTIME", "CARDANDCODETIME"),
            // The last one is nowhere to be edited: it goes back as it came, or each save would clear it.
            numbers("MINDEADMANTIME", "MAXDEADMANTIME", "MINARMBEFOREDEADMAN").cut().on(Models::Drovanteer10),
        },
};

extern const CodecSpec TCmdAlarmPrn{
    .record = RecordType::AlarmPrinter,
    .code = 0x40,
    .table = "ALRMPRN",
    .key = RecordKey::Panel,
    .layout = numbers("FLAGS", "PRINTERTYPE", "PRINTDURINGTZ"),
    .hasDelete = false,
};

extern const CodecSpec TCmdBatteryTest{
    .record = RecordType::BatteryTest,
    .code = 0x48,
    .table = "BATTST",
    .key = RecordKey::Panel,
    .layout =
        {
            number("FREQUENCY").cut(),
            timeOfDay("STARTTIME").mustBeValid(),
            number("RUNTIME").cut(),
        },
    .hasDelete = false,
};

// How much the clock is put right between two days of the year.
extern const CodecSpec TCmdClkCorrect{
    .record = RecordType::ClockCorrection,
    .code = 0x19,
    .table = "CLOCK",
    .key = RecordKey::Panel,
    .layout = {numbers("SDAY", "SMONTH", "EDAY", "EMONTH").cut(), magnitudeThenSign("CLKCORRECTION")},
    .uploadNumbers = 2,
    .deletedAs = Row(),
};

// How many wrong security passwords are accepted.
extern const CodecSpec TCmdSecPwdAttempts{
    .record = RecordType::SecurityPasswordAttempts,
    .code = 0x4F,
    .table = "SECPASAT",
    .key = RecordKey::Panel,
    .layout = number("ATTEMPTS").cut(),
    .deletedAs = Row{{"ATTEMPTS", 255}},
};
