#include "core/site/queue/QueueRecount.h"

namespace {

constexpr int kPanels = 1025;      // with 0, for commands that name none
constexpr int kPanelsAtOnce = 16;  // they may have got any number of commands
constexpr int kCommandsAtOnce = 2'000;
constexpr int kCommandsForMillisecond = 50;  // of rest; a server counts several times as many

}  // namespace

QueueRecount::QueueRecount(QObject* parent, Known known, Count count)
    : QObject(parent), known_(std::move(known)), count_(std::move(count)) {
  rest_.setSingleShot(true);
  connect(&rest_, &QTimer::timeout, this, &QueueRecount::countStretch);
}

void QueueRecount::ask() {
  left_ = kPanels;
  if (!rest_.isActive()) rest_.start(0);
}

void QueueRecount::countStretch() {
  const int first = next_;
  int commands = 0;
  while (next_ < std::min(kPanels, first + kPanelsAtOnce) && commands < kCommandsAtOnce) commands += known_(next_++);
  left_ = count_(first, next_ - 1) ? left_ - (next_ - first) : 0;
  next_ %= kPanels;
  if (left_ > 0) rest_.start(commands / kCommandsForMillisecond);
}
