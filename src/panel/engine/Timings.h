#pragma once

#include <chrono>

// The waits that lines and panels need, other than those that the system's settings give. Tests shorten them.
struct Timings {
  using Wait = std::chrono::milliseconds;

  Wait second{1000};  // how long a second of the system's settings lasts

  int heartbeatEvery = 501;  // steps; on the network, where panels report by themselves

  Wait v8Gap{80};  // a V8 panel needs this pause between two frames
  Wait bufferFull{500};
  Wait brokenFrame{500};  // after a damaged answer: the panel won't send it again by itself

  Wait beforeOpening{1200};  // drivers of serial ports need a while between two openings
  Wait afterClosing{1400};
  Wait beforeReopening{3000};  // after a port failed
};
