/*
 * Turns an event's code into the rule for wording it: a text with placeholders, the record type of
 * the device concerned and the place of its number in the data. There is one constant table for
 * each event family; eventRule() has rules() choose the table, then goes through it from the top
 * and takes the first rule that covers both the panel model and the code. The order within a table
 * is therefore part of its meaning: a rule for certain models must stand above the general one for
 * the same codes. The tables are filled during start-up, so static initialisers of other files
 * must not call eventRule().
 */
#include "panel/engine/events/EventRules.h"

#include <algorithm>

#include "core/records/RecordTypes.h"

namespace {

using enum EventNumber;

// EventRule keeps its device type as a plain int, with -1 for none, hence the casts.
constexpr int kInput = int(RecordType::Input);
constexpr int kArea = int(RecordType::Area);
constexpr int kDgp = int(RecordType::Dgp);
constexpr int kRas = int(RecordType::ArmingStation);
constexpr int kDoor = int(RecordType::Door);
constexpr int kUser = int(RecordType::User);
constexpr int kRelay = int(RecordType::RelayMap);
constexpr int kFloor = int(RecordType::Floor);
constexpr int kSpecial = int(RecordType::Special);
constexpr int kLog = int(RecordType::Log);
constexpr int kCommDevice = int(RecordType::CommDevice);
constexpr int kCommPath = int(RecordType::CommPath);
constexpr int kZone = int(RecordType::AutomationZone);

// Mind the braces: within a list of codes {8, 10} is a range with both ends, so 9 fits too, while
// a list that is itself {6, 7} holds two single codes. Written with one pair of braces less, {{8,
// 10}} would lose 9. Code 3 on a Drovanteer10 model stops at the first rule and names the area; on
// other models it falls to the second, which doesn't. Code 17 gets the second rule on every model.
// A rule with device type -1 may still say where a number is, as 59 does.
const std::vector<EventRule> kPanelEvents{
    {{{0, 5}}, kInput, W5, "{panel} {code} {input} {area}", Models::Drovanteer10},
    {{{0, 5}, 17, 18, {69, 74}, 150, 151, {194, 196}, 199}, kInput, W5, "{panel} {code} {input}"},
    {{6, 7}, kInput, W5, "{panel} {code} {input} {user} {area}", Models::Drovanteer10},
    {{6, 7}, kInput, W5, "{panel} {code} {input} {user}"},
    {{87}, kInput, W5, "{panel} Multi-break Alarm {input} {user} {area}"},
    {{88}, kInput, W5, "{panel} Multi-break Restore {input} {user} {area}"},
    {{101}, kInput, W5, "{panel} Fail Test {input} {area}"},
    {{102}, kInput, W5, "{panel} Reset Fail Test {input} {area}"},
    {{103}, kInput, W5, "{panel} Exit Alarm {input} {area}"},
    {{104}, kInput, W5, "{panel} Reset Exit Alarm {input} {area}"},
    {{107}, kInput, W5, "{panel} Input Test Success {input} {area}"},

    {{11, 12}, kArea, B7, "{panel} {code} {area} {user}"},
    {{57, 58}, kArea, B7, "{panel} {code} {area}"},

    {{{8, 10}, {53, 56}, 192, 193}, kRas, D5, "{panel} {code} {ras} {user}"},
    {{13, 14, {43, 52}}, kRas, D5, "{panel} {code} {ras}"},
    {{97}, kSpecial, B5, "{panel} Area Search Incomplete at {ras} by {user}"},
    {{98}, kSpecial, B5, "{panel} Reset Area Search Incomplete at {ras} by {user}"},
    {{99}, kSpecial, B5, "{panel} Area Search Failed at {ras} by {user}"},
    {{100}, kSpecial, B5, "{panel} Reset Area Search Failed at {ras} by {user}"},

    {{15, 16, {19, 32}, {34, 38}}, kDgp, D5, "{panel} {code} {dgp}"},
    {{33}, kDgp, D5, "{panel} {code} {dgp} {board}"},
    {{{39, 42}, {63, 68}}, kDgp, D5, "{panel} {code} {dgp} {user}"},

    {{59}, -1, B7, "{panel} Linked Panel Offline: {number}"},
    {{60}, -1, B7, "{panel} Linked Panel Online: {number}"},
    {{61, 62}, -1, B7, "{code} {panel} Linked Panel: {number}"},

    {{89}, kCommPath, None, "{panel} Comms Path Failure {path b5}"},
    {{90}, kCommPath, None, "{panel} Comms Path Restore {path b5}"},
    {{91}, kCommDevice, None, "{panel} Expander Communications Fault Expander {b5}"},
    {{92}, kCommDevice, None, "{panel} Expander Communications Restored Expander {b5}"},
    {{93}, kCommDevice, None, "{panel} Expander Hardware Failure Expander {b5}"},
    {{94}, kCommDevice, None, "{panel} Expander Hardware Restored Expander {b5}"},

    {{95}, kUser, None, "{panel} User Database Full"},
    {{96}, kUser, None, "{panel} User Database Full Restored"},
    {{105}, kUser, None, "{panel} User Database Defaulted"},
    {{106}, kUser, None, "{panel} User Corruption Detected"},
    {{201}, kUser, W8, "{panel} {code} {user}"},

    {{128, 129, 173}, kFloor, B5, "{panel} {code} {floor} {lift}"},
    {{130, 131}, kFloor, B5, "{panel} {code} {floor} {lift} {user}"},
    {{132, 133}, kRelay, Relay, "{panel} {relay code} {relay}"},

    {{75, 76}, kDoor, Card, "{panel} {code} {card}"},
    {{134, 135, {139, 146}, 152, 160, 161, 163, 164}, kDoor, B5, "{panel} {code} {access}"},
    {{{136, 138}, 154, {157, 159}, {165, 172}, 174, 175}, kDoor, B5, "{panel} {code} {door}"},
    {{{147, 149}}, kDoor, B5, "{panel} {code} {region access}"},
    {{153}, kDoor, D6, "{panel} {code} {floor number} {access}"},
    {{155, 156}, kDoor, B5, "{panel} {code} {job} {access}"},
    {{178}, kDoor, B5, "{panel} Timed Anti-passback Release {region access}"},
    {{190}, kDoor, B5, "{panel} Timed Anti-passback Buffer Release {door}"},
    {{191}, kDoor, B5, "{panel} Timed Anti-passback Buffer Full {door}"},

    {{{203, 207}}, kLog, D5, "{panel} {code} {ras} Item {w8}", Models::Drovanteer10},
    {{{203, 207}}, kLog, D5, "{panel} {code} {misc} {ras}"},
    {{208}, kLog, D5, "{panel} Time Zone Added {ras} Item {w8}", Models::Drovanteer10},
    {{208}, kLog, D5, "{panel} {code} {time zone} {ras}"},

    {{209}, kZone, B5, "{panel} Automation Zone On {zone} Level {level}"},
    {{210}, kZone, B5, "{panel} Automation Zone Off {zone} Level {level}"},

    {{252}, -1, B6, "{panel} {code} {expansion bus} {ras}"},
};

// No rule here is for all models, so the same code can read differently: 0 names a path on
// Drovanteer10 models, but not on those that only the V8 rule covers. Code 10 has no rule for the
// latter.
const std::vector<EventRule> kStatusEvents{
    {{1}, kCommPath, None, "{panel} Dial Attempt Fail Count {b8} {path b6}", Models::Drovanteer10},
    {{0, {2, 4}, 10}, kCommPath, None, "{panel} {code} {path b6}", Models::Drovanteer10},
    {{{5, 9}}, -1, None, "{panel} {code}", Models::Drovanteer10},
    {{{0, 8}}, -1, None, "{panel} {code}", Models::V8},
};

// The Drovanteer10 rules for 60 to 67 cover that whole range between them, so the general one
// below them serves the other models only. The same goes for 26 and 68.
const std::vector<EventRule> kSpecialEvents{
    {{{0, 3}}, kSpecial, B6, "{panel} {code} {cam}"},
    {{5, 20}, kSpecial, W6, "{panel} {code} {input}"},
    {{17, 39, 40}, kSpecial, B6, "{panel} {code} {ras}"},
    {{41}, kSpecial, B6, "{panel} Film Low Restored, Camera {number}"},

    {{26}, kSpecial, B6, "{panel} Auto Test Call {path b6} {user}", Models::Drovanteer10},
    {{68}, kSpecial, B6, "{panel} Auto Test Call Failed {path b6}", Models::Drovanteer10},
    {{26, 68}, kSpecial, None, "{panel} {code}"},
    {{60, 61, 66, 67}, kSpecial, B6, "{panel} {network}", Models::Drovanteer10},
    {{{62, 65}}, kSpecial, B6, "{panel} {network} {path b6}", Models::Drovanteer10},
    {{{60, 67}}, kSpecial, None, "{panel} {network}"},

    {{69}, kSpecial, None, "{panel} Configuration Restored"},
    {{70}, kSpecial, None, "{panel} Firmware Upgrade Started"},
    {{71}, kSpecial, None, "{panel} Firmware Upgrade Complete"},
};

// These codes are the suite's own kinds, unrelated to equal numbers in the other tables. No code
// occurs twice and no rule is bound to a model, so here the order is free.
const std::vector<EventRule> kComputerEvents{
    {{{0, 3}, {5, 8}, 11, {13, 17}, 19, {21, 25}, 28, 29, {31, 34}, {36, 41}, 53, 54, 56, 65, 67, 68, {70, 72}},
     -1,
     None,
     "{name}: {panel} {code} {w6}"},
    {{4, 9, 12, 18, 20, 26, 27, 30, 51, 52, 55, 60}, -1, None, "{name}: {panel} {code}"},
    {{10, {43, 48}}, -1, None, "{name}: {code} {w6}"},
    {{35}, -1, None, "{name}: {panel} {code} {panel number}"},
    {{42}, -1, None, "{name}: {code} {system}"},
    {{200, 201}, kDgp, OwnBoard, "{name}: {panel} {code}"},
};

// Returns a reference because eventRule() hands out pointers into the table; those into a copy
// would dangle.
const std::vector<EventRule>& rules(EventFamily family) {
  switch (family) {
    case EventFamily::Panel:
      return kPanelEvents;
    case EventFamily::Status:
      return kStatusEvents;
    case EventFamily::Special:
      return kSpecialEvents;
    // Leaves the switch so that the function ends in a return whatever the value. Without a
    // default label, compilers can warn when a new family isn't handled.
    case EventFamily::Computer:
      break;
  }
  return kComputerEvents;
}

}  // namespace

// Also nullptr when the code has rules for other models only, so callers must check. The rule
// belongs to the table and stays valid until the program ends.
const EventRule* eventRule(EventFamily family, int code, PanelModel model) {
  // By reference, since the address of the element itself is returned.
  for (const EventRule& rule : rules(family))
    if (rule.models.testFlag(model) && std::ranges::any_of(rule.codes, [&](const EventCodes& codes) {
          return code >= codes.first && code <= codes.last;
        }))
      return &rule;
  return nullptr;
}
