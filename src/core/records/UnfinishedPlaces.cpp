/*
 * Converts between a place and the "system/panel" text of its mark, and words the refusal for a
 * number that a mark still holds.
 */
#include "core/records/UnfinishedPlaces.h"

#include "database/TMyDatabase.h"

UnfinishedPlace UnfinishedPlace::of(const QString& subject, const QString& data) {
  // "3/5" gives system 3 and panel 5; "3/0", or "3" alone, the whole of system 3. Data other than
  // kDeleted counts as made.
  return {{subject.section('/', 0, 0).toInt(), subject.section('/', 1, 1).toInt()}, data == kDeleted};
}

QString UnfinishedPlace::subject() const {
  return QString("%1/%2").arg(place.system).arg(place.panel);
}

QString UnfinishedPlace::refusal() const {
  const QString name = place.isPanel() ? QString("Drovanteer %1 of system %2").arg(place.panel).arg(place.system)
                                       : QString("System %1").arg(place.system);
  return name + (isDeleted ? " is being deleted." : " is being copied or imported.") + " Please try again later.";
}

QString whyUnfinished(TMyDatabase& database, const Place& place) {
  for (const UnfinishedPlace& unfinished : unfinishedPlaces(database))
    if (unfinished.place.contains(place)) return unfinished.refusal();
  return {};
}
