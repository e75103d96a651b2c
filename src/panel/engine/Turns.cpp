/*
 * Picks the next panel from those that are due, and holds back silent ones while others answer.
 * next filters through due and hands the choice to serve, which parks the chosen panel until
 * beginRound or a new due time wakes it.
 */
#include "panel/engine/Turns.h"

#include <algorithm>

// The panel must be one of these; ownership passes to the caller.
std::unique_ptr<TDrova> Turns::take(const TDrova& panel) {
  const auto place = std::ranges::find(panels_, &panel, &std::unique_ptr<TDrova>::get);
  auto taken = std::move(*place);
  panels_.erase(place);
  return taken;
}

void Turns::beginRound() {
  // Only parked panels are woken; a silent one keeps the rest of its pause.
  for (const auto& panel : panels_)
    if (panel->due.isForever()) panel->due = QDeadlineTimer(0);
}

TDrova* Turns::next(const Condition& mayBeAsked) {
  const std::vector<TDrova*> all = due(mayBeAsked);
  std::vector<TDrova*> tellers;
  // Flips with each call, even when nobody is due.
  isForTellers_ = !isForTellers_;
  if (isForTellers_) std::ranges::copy_if(all, std::back_inserter(tellers), &TDrova::hasMoreToTell);
  return serve(tellers.empty() ? all : tellers);
}

std::vector<TDrova*> Turns::due(const Condition& condition) const {
  std::vector<TDrova*> due, silent;
  for (const auto& panel : panels_)
    if (panel->due.hasExpired() && condition(*panel)) (panel->isAnswering() ? due : silent).push_back(panel.get());
  if (!nextTry_.hasExpired()) return due;
  const bool isAnyInContact = std::ranges::any_of(silent, &TDrova::isInContact);
  std::ranges::copy_if(silent, std::back_inserter(due),
                       [=](const TDrova* panel) { return panel->isInContact() || !isAnyInContact; });
  return due;
}

TDrova* Turns::serve(const std::vector<TDrova*>& panels) {
  if (panels.empty()) return nullptr;
  TDrova* next = *std::ranges::min_element(panels, {}, &TDrova::served);
  next->served = std::chrono::steady_clock::now();
  next->due = QDeadlineTimer(QDeadlineTimer::Forever);
  return next;
}

void Turns::wasSilent(std::chrono::milliseconds time) {
  const auto isAnswering = [](const auto& panel) { return panel->isAnswering(); };
  // If nobody answers, there is no one to make way for, and the next try needn't wait.
  if (std::ranges::any_of(panels_, isAnswering)) nextTry_ = QDeadlineTimer(time, Qt::PreciseTimer);
}
