#pragma once

#include <functional>
#include <optional>

#include "panel/engine/Exchange.h"

// The loan of a port to a firmware transfer for one of its panels. The port sends what the transfer gives it in place
// of commands from the queue, and that panel's answers go to the transfer. On a serial line the other panels still have
// their turns, since their alarms come only so.
class FirmwareLoan {
 public:
  using Borrower = std::function<void(const PanelFrame& frame, bool isLate)>;

  void begin(const TDrova& panel, Borrower answered);
  void end() { *this = {}; }

  bool isOn() const { return panel_ != nullptr; }
  bool isFor(const TDrova& panel) const { return panel_ == &panel; }
  bool covers(const Exchange& exchange) const;  // also a login of that panel by the port itself

  // The transfer has one request at a time. A new one takes the place of the last.
  void ask(Exchange request);
  bool isAsking() const { return request_.has_value(); }
  std::optional<Exchange> takeRequest() { return std::exchange(request_, std::nullopt); }
  void sent(const Exchange& request) { sent_ = Exchange{.kind = request.kind, .sequence = request.sequence}; }
  const std::optional<Exchange>& sent() const { return sent_; }  // kind and sequence byte

  void answered(const PanelFrame& frame, bool isLate) const;

 private:
  const TDrova* panel_ = nullptr;
  Borrower answered_;
  std::optional<Exchange> request_;
  std::optional<Exchange> sent_;
};
