#pragma once

#include <chrono>

#include "panel/engine/Timings.h"

class TMyDatabase;

// What the system's record says about its communications.
struct SystemSettings {
  std::chrono::milliseconds pollRate{750};
  std::chrono::milliseconds commandTimeOut{5'000};
  std::chrono::milliseconds networkPause{5'000};   // to find the step again, on the network
  std::chrono::milliseconds panelTimeOut{20'000};  // on serial and modem lines
  std::chrono::milliseconds heartbeat{20'000};     // how often panels on the network hear from this computer
  bool ignoreEvents = false;
  bool zeroAddress = false;

  // Of modem calls.
  int rings = 0;
  int calls = 0;
  int redialAttempts = 0;
  std::chrono::milliseconds betweenCalls{14'000};
  bool defeatAnsweringMachine = false;
};

SystemSettings loadSystemSettings(TMyDatabase& database, int system, const Timings& timings);
