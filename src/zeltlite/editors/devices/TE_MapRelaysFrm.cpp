#include "zeltlite/editors/EditorEntry.h"
#include "zeltlite/editors/Followers.h"

using namespace fields;

// An empty time zone travels as number 0, which is always: a siren would never sound.
static QString faultOfTimeZone(const Row& relay, TDataModule1&) {
  if (!relay.boolean("INACTIVEDURINGTZ") || relay.integer("TIMEZONE") != 0) return {};
  return QString("Relay %1 would never switch: it is inactive during time zone 0, or none, which is always.")
      .arg(relay.integer("DEVICENO"));
}

const EditorSpec TE_MapRelaysFrm{
    .caption = "Map Relays",
    .help = 30,
    .recordType = RecordType::RelayMap,
    .list = &TRelaySrchlst,
    .report = "DoMapRelays_Report",
    .numberLabel = "Relay No",
    .number = {VFT_RELAY, VFT_RELAY_V10},
    .allUsed = "All relays are currently used!\nPlease delete one or more entries if required.",
    .followers =
        [](const Shown& relay) {
          return std::vector{followersBy(relay, "Soft Time Zones", "SOFTTZ", {"RELAYTOEFFECTTZ"})};
        },
    .pages = {{"",
               {{"",
                 {description("Description"), eventFlag("MAPTOEVENTFLAGNO", "Mapped to Event Flag No."),
                  reference("TIMEZONE", "Timezone", VFT_TIMEZONE_V10, TTimeZoneSrchlst).unit("0 = always"),
                  check("INACTIVEDURINGTZ", "Inactive During TimeZone"), check("RELAYINVERTED", "Relay Inverted"),
                  text("SETRELAYTEXT", "Set Relay Text").neverSent(),
                  text("RESETRELAYTEXT", "Reset Relay Text").neverSent()}}}}},
    .checks = {legalText("DESCRIPTION"), {"TIMEZONE", faultOfTimeZone, true}},
};

extern const WindowSpec kRelayEditor = editor("TE_MapRelaysFrm", TE_MapRelaysFrm);
