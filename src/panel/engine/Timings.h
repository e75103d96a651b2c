#pragma once

#include <chrono>

// The waits that lines and panels need, other than those that the system's settings give. Tests shorten them.
struct Timings {
  using Wait = std::chrono::milliseconds;

  Wait second{1000};  // how long a second of the system's settings lasts

  Wait v8Gap{80};  // a V8 panel needs this pause between two frames
  Wait bufferFull{500};
  Wait betweenPolls{50};    // on a line: a late or second answer would pass for that to the next one
  Wait lineAnswer{2000};    // for an answer; then the others on the line have their turns, or it is asked again
  Wait lineCommand{5000};   // for the answer to a command, likewise
  Wait slowPanel{300'000};  // so long a panel counts as slow after a late answer: it may have been this program
  Wait brokenFrame{500};    // after a damaged answer: the panel won't send it again by itself

  Wait beforeOpening{1200};  // drivers of serial ports need a while between two openings
  Wait afterClosing{1400};
  Wait beforeReopening{3000};  // after a port failed

  // Modems.
  Wait beforeModem{3000};     // after its port was opened
  Wait modemReset{3000};      // to its first command; it may have been set not to answer that
  Wait modemAnswer{10'000};   // to another
  Wait modemRest{60'000};     // after three commands without an answer
  Wait modemSilent{60'000};   // while it is to answer calls; then it is asked whether it can
  Wait modemIdle{180'000};    // without a command in a call; then it ends
  Wait modemTold{30'000};     // likewise, after all that a panel has called for
  Wait modemConnect{60'000};  // from the dialling to the connection
  Wait settling{3000};        // from the connection to the first frame
  Wait modemPause{500};       // between two commands that it doesn't answer
  Wait modemSilence{1100};    // around the sign that brings it back from a call
  Wait afterHangUp{3000};
  Wait ring{2900};              // from one ringing to the next
  Wait beforeRinging{2000};     // after the dialling
  Wait ringStopped{9000};       // without another one: the caller has given up
  Wait multiRingCall{110'000};  // from the last dialling, until the panel has answered
  Wait callBackCall{140'000};
};
