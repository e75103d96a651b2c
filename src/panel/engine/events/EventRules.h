#pragma once

#include <vector>

#include "core/records/PanelModel.h"

// Where an event's data holds the number of the device that the event is about. Bn is byte n, Wn the word from there.
enum class EventNumber {
  None,
  B5,
  B6,
  B7,
  W5,
  W6,
  W8,
  D5,        // B5, on V8 panels B7
  D6,        // B6, on V8 panels B7
  Relay,     // W5, on V8 panels B5
  Card,      // the door whose reader saw a card
  OwnBoard,  // 16: the panel counts itself as an expander
};

struct EventCodes {
  int first;
  int last;
  EventCodes(int code) : first(code), last(code) {}
  EventCodes(int first, int last) : first(first), last(last) {}
};

// How an event of certain codes reads. Words in braces are replaced: see EventDecoder.cpp.
struct EventRule {
  std::vector<EventCodes> codes;
  int deviceType = -1;
  EventNumber number = EventNumber::None;
  const char* text;
  PanelModelSet models = Models::All;
};

enum class EventFamily {
  Panel,     // by event type
  Status,    // type 254, by sub-type
  Special,   // type 255, by sub-type
  Computer,  // made by the suite itself, by kind
};

// The first rule that fits; nullptr when the code is not known.
const EventRule* eventRule(EventFamily family, int code, PanelModel model);
