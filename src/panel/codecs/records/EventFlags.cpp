#include "panel/codecs/RecordCodec.h"

// The event flag of each of the panel's own conditions.
extern const CodecSpec TCmdEventFlags{
    .record = RecordType::EventFlags,
    .code = 0x50,
    .table = "EVNTFLGS",
    .key = RecordKey::Panel,
    .layout =
        {
            eventFlags("MAINFAILEVENTFLAG", "LOWBATTERYEVENT", "FUSEFAILEVENT", "TAMPEREVENTFLAG", "SIRENEVENTFLAG",
                       "DGPISOLATEEVENT", "DGPOFFLINEEVENT", "RASOFFLINEEVENT", "DURESSEVENT", "FILMOUTEVENT",
                       "REPORTFAILEVENT", "TESTMODEEVENT", "ALLSECUREDEVENT", "CONSOLETRIGGEREVENT"),
            eventFlag("PANELLINKFAILEVENT").on(Models::V8),
            eventFlags("AREASEARCHSTARTEVENT", "AREASEARCHENDEVENT").on(Models::Drovanteer10),
        },
};

extern const CodecSpec TCmdEventFlagNames{
    .record = RecordType::EventFlagName,
    .table = "EVNTDSC",
    .models = Models::Newest,
    .onlyDescriptions = Models::Newest,
    .descriptions = 0x99,
};
