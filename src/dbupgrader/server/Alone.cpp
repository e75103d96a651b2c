#include "dbupgrader/server/Alone.h"

#include <QThread>

#include "database/server/Attachments.h"
#include "dbupgrader/run/UpdateContext.h"

bool holdsSoon(UpdateContext& context, const std::function<bool()>& condition) {
  constexpr int kTries = 15, kPause = 200;  // milliseconds
  for (int tries = 1; !condition(); ++tries) {
    if (tries == kTries) return false;
    context.stopIfAsked();
    QThread::msleep(kPause);
  }
  return true;
}

void requireAlone(UpdateContext& context, TMyDatabase& database) {
  QStringList others;
  if (!holdsSoon(context, [&] { return (others = otherAttachmentTexts(database)).isEmpty(); }))
    context.refuseInUse(
        QString("Other programs have the database open: %1. End them, and try again.").arg(others.join(", ")));
}
