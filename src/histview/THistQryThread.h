#pragma once

#include "core/archives/EventWalk.h"
#include "database/longwork/LongJob.h"

// The work of a query: one selection after the other, each a walk over the events of one system.
struct THistQryThread {
  QList<EventSelection> selections;
  std::function<void(int system, const QList<int>& numbers)> found;  // called on the window's thread

  void operator()(LongJob::Worker& worker) const;
};
