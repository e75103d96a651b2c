#pragma once

#include <QDateTime>
#include <QMap>

#include "core/systems/PlaceSource.h"
#include "database/longwork/LongJob.h"

// Every copy, import and delete of a system or a panel, within a long job. The catalogue in TABLES says which tables
// take part. It goes on in steps, between which others store their alarms, and nothing half-made ever shows:
//
// - A copy first marks its target as unfinished. Its last step inserts the row of ALRMSYS or DROVA and takes the mark.
// - A delete takes that row and sets the mark in its first step, and takes the mark in its last.
//
// After a failure the marked rows are erased at once. When that can't be, or the job is cancelled or killed, they are
// left to eraseLeftovers. Refusals and failures are DatabaseErrors.
namespace SystemWork {

struct Copy {
  Place target;                             // a panel when the source is one
  std::optional<QString> description = {};  // nothing: that of the source
  bool skipsRefusedRows = false;            // otherwise they fail it
  bool buildsCards = false;                 // see BuildUserCards
  std::function<bool()> isGivenUp = {};     // asked often; then it fails
  // When the rows were taken. The users' starts and ends that come later are queued when the system gets active.
  QDateTime asOf = QDateTime::currentDateTime();
  // So long ago that the panels may have got other users since.
  bool isOld() const { return asOf.secsTo(QDateTime::currentDateTime()) > 3600; }
};

struct LeftOut {
  QMap<QString, qint64> refused;  // rows, by table
  qint64 cardsOfOthers = 0;  // of a panel: in the target's system their user number is somebody else's, or nobody's
};

// Throws unless such a copy can be made now.
void checkTarget(TMyDatabase& database, const Place& target);

LeftOut copy(LongJob::Worker& worker, std::unique_ptr<PlaceSource> source, const Copy& copy);
void remove(LongJob::Worker& worker, const Place& place);

// Erases what programs have marked that no longer run. On a server it takes up to Marks::kSilence to know that.
void eraseLeftovers(LongJob::Worker& worker);
void eraseLeftovers(LongJob::Worker& worker, std::chrono::milliseconds silence);

}  // namespace SystemWork
