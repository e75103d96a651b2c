#pragma once

#include <QDeadlineTimer>
#include <functional>
#include <memory>
#include <vector>

#include "panel/engine/TDrova.h"

// Whose turn it is on a port. Each of its panels is due from some moment on: one that has told an event at once, since
// it may hold more; one that had nothing to tell with the next round; a silent one after a pause. Next is whoever is
// due and was served longest ago. A round begins with each tick of the Poll Rate, also when the last one isn't through.
//
// Two rules keep a panel from taking the line for itself. Who has more to tell gets every second turn, not each. And
// after a try of a silent panel, which can take seconds, those that answer have the line for as long, but no longer
// than a poll may take. The next try is for one that is still in contact: only a frame of it may have got lost, with an
// alarm.
class Turns {
 public:
  using Condition = std::function<bool(const TDrova& panel)>;

  void add(std::unique_ptr<TDrova> panel) { panels_.push_back(std::move(panel)); }
  std::unique_ptr<TDrova> take(const TDrova& panel);
  const std::vector<std::unique_ptr<TDrova>>& panels() const { return panels_; }

  void beginRound();
  TDrova* next(const Condition& mayBeAsked);       // nullptr: nobody is due
  void wasSilent(std::chrono::milliseconds time);  // the panel that was asked last

 private:
  std::vector<TDrova*> due(const Condition& condition) const;
  static TDrova* serve(const std::vector<TDrova*>& panels);  // the one that was served longest ago

  std::vector<std::unique_ptr<TDrova>> panels_;
  bool isForTellers_ = false;
  QDeadlineTimer nextTry_{0};  // of a silent panel
};
