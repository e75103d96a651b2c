#pragma once

#include <QDeadlineTimer>
#include <QStringList>
#include <optional>

#include "database/Row.h"

class TMyDatabase;

struct EventSelection {
  int system = 0;
  QDateTime from = {}, to = {};  // both belong to it; not valid: no limit
  QString condition = {};        // SQL on the fields of ALARM, with a ? for each value
  QVariantList values = {};
  QStringList fields = {};  // beside ALARMNUMBER and ALARMDATE
  bool newestFirst = false;
};

// Goes through the event log by date, a slice of the index at a time. However rare the matches are, a step looks at
// some thousand events only, and no read stays open between two steps. Events of one moment come in the order in which
// they were stored, or in its reverse.
//
//   for (EventWalk walk(database, selection); const auto events = walk.next();) { stopIfCancelled(); use(*events); }
class EventWalk {
 public:
  EventWalk(TMyDatabase& database, const EventSelection& selection, int sliceSize = 20'000);

  std::optional<Rows> next();  // the matches of the next slice, often none; nothing after the last slice
  const QDateTime& reached() const { return reached_.date; }  // onTheWall; not valid before the first slice

 private:
  struct Place {
    QDateTime date = {};
    qint64 number = 0;
  };

  QString ahead(const QDateTime& limit, QVariantList& values, const QDateTime& from = {}) const;
  std::optional<Place> eventBehind(const QDateTime& time, int skipped) const;  // without a time: behind what is reached
  void restIfDue();
  std::optional<Place> guessedEnd() const;
  Rows matchesUpTo(const QDateTime& limit) const;

  TMyDatabase& database_;
  const EventSelection selection_;
  const int largestSlice_;
  int slice_;  // small at first, so that the first events come at once
  const QDateTime start_, goal_;
  Place reached_;
  double pace_ = 0;  // of the last slice, in milliseconds an event; 0: not known yet
  QDeadlineTimer nextRest_;
  bool hasEnded_ = false;
};
