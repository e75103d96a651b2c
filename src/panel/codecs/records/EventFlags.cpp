#include "panel/codecs/Codecs.h"

namespace {

// 0 stands for no event flag.
class EventFlagsCodec : public RecordCodec {
 public:
  using RecordCodec::RecordCodec;

 private:
  QStringList eventFields(const Row& flags) const override {
    QStringList used = spec_.events;
    used.removeIf([&](const QString& field) { return flags.integer(field) == 0; });
    return used;
  }
};

const QStringList kConditions = {"MAINFAILEVENTFLAG", "LOWBATTERYEVENT",    "FUSEFAILEVENT",   "TAMPEREVENTFLAG",
                                 "SIRENEVENTFLAG",    "DGPISOLATEEVENT",    "DGPOFFLINEEVENT", "RASOFFLINEEVENT",
                                 "DURESSEVENT",       "FILMOUTEVENT",       "REPORTFAILEVENT", "TESTMODEEVENT",
                                 "ALLSECUREDEVENT",   "CONSOLETRIGGEREVENT"};
const QStringList kOfOneModel = {"PANELLINKFAILEVENT", "AREASEARCHSTARTEVENT", "AREASEARCHENDEVENT"};

RecordLayout conditions() {
  RecordLayout layout;
  for (const QString& condition : kConditions) layout = {layout, number(condition)};
  return layout;
}

}  // namespace

// The event flag of each of the panel's own conditions.
const CodecSpec TCmdEventFlags{
    .record = RecordType::EventFlags,
    .code = 0x50,
    .table = "EVNTFLGS",
    .key = RecordKey::Panel,
    .layout =
        {
            conditions(),
            number("PANELLINKFAILEVENT").on(Models::V8),
            numbers("AREASEARCHSTARTEVENT", "AREASEARCHENDEVENT").on(Models::Drovanteer10),
        },
    .events = kConditions + kOfOneModel,
    .codec = makeA<EventFlagsCodec>,
};

const CodecSpec TCmdEventFlagNames{
    .record = RecordType::EventFlagName,
    .table = "EVNTDSC",
    .models = Models::Newest,
    .onlyDescriptions = Models::Newest,
    .descriptions = 0x99,
};
