#pragma once

#include <QDateTime>
#include <QDeadlineTimer>
#include <QElapsedTimer>
#include <QHash>

#include "database/Row.h"

// A panel that was out of reach tells afterwards who went through its doors. He may have gone on since, through the
// door of another panel, and the muster list must have him there.
//
// Panels' clocks differ, so they are only asked about what a panel has kept: a passage that is told as it happens is
// the user's last one, whatever time it bears. It also shows how far the panel's clock is behind this computer's.
class LatePassages {
 public:
  // Who tells nothing for so long has told all that it kept.
  explicit LatePassages(std::chrono::milliseconds pause = std::chrono::seconds(15)) : pause_(pause) {}

  void panelReturned(int panel);
  void clockShows(int panel, const QDateTime& time);  // now
  void eventStored(int panel, const Row& passage);  // as in DecodedEvent: empty when nobody went through a door
  void reported(int panel, const QDateTime& time);
  // It has been away, and told no news since.
  bool isCatchingUp(int panel) const { return !catchingUp_.value(panel).hasExpired(); }
  void entered(int user, int panel, const QDateTime& time);
  bool isOutdated(const Row& passage) const;
  // What goes into the user's record: no door when he was at a newer one since, which needn't lead to a region.
  Row newsOf(const Row& passage, const Row& user) const;

 private:
  struct Entry {
    int panel = 0;
    QDateTime time;    // by the panel's clock; invalid when that is wrong
    QDateTime moment;  // by this computer's, as far as known
  };

  struct Delay {
    qint64 seconds = 0;
    QElapsedTimer since;  // about the same
  };

  bool isUpToDate(int panel, qint64 behind);
  Entry entryOf(int panel, const QDateTime& time) const;
  QDateTime momentOf(int panel, const QDateTime& time) const;
  bool tellsWhatItKept(int panel) const;
  bool isKeptFromBefore(const Entry& last, const Row& passage) const;

  const std::chrono::milliseconds pause_;
  QHash<int, Delay> delays_;                          // by panel: from an event's time until it is told
  QHash<int, QDeadlineTimer> backlogs_, catchingUp_;  // by panel
  QHash<int, qint64> behind_;                         // by panel: its clock, in seconds
  QHash<int, Entry> entries_;                         // by user: into his region. His record has the time of any door
};
