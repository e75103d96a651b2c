/*
 * Gathers notices and emits them from the event loop, dropping equal ones that still wait.
 */
#include "core/site/TStdRefreshMsgSender.h"

#include <QTimer>
#include <utility>

void TStdRefreshMsgSender::SendExcept(const QObject* sender, int kind, int code) {
  const Notice notice{sender, kind, code};
  if (waiting_.contains(notice)) return;
  waiting_ += notice;
  if (waiting_.size() > 1) return;
  QTimer::singleShot(0, this, [this] {
    // The list is emptied first, so a notice sent by a receiver starts a new round.
    for (const Notice& each : std::exchange(waiting_, {})) emit refresh(each.sender, each.kind, each.code);
  });
}
