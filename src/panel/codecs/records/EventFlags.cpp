#include "panel/codecs/RecordCodec.h"

namespace {

// 0 stands for no event flag.
class EventFlagsCodec : public RecordCodec {
 public:
  using RecordCodec::RecordCodec;

 private:
  QStringList eventFields(const Row& flags) const override {
    QStringList used = spec_.layout.eventFlags();
    used.removeIf([&](const QString& field) { return flags.integer(field) == 0; });
    return used;
  }
};

}  // namespace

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
    .codec = makeA<EventFlagsCodec>,
};

extern const CodecSpec TCmdEventFlagNames{
    .record = RecordType::EventFlagName,
    .table = "EVNTDSC",
    .models = Models::Newest,
    .onlyDescriptions = Models::Newest,
    .descriptions = 0x99,
};
