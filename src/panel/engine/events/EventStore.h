#pragma once

#include <QElapsedTimer>
#include <deque>

#include "panel/engine/SharedCommit.h"
#include "panel/engine/events/EventDecoder.h"
#include "panel/engine/events/EventSpace.h"
#include "panel/engine/events/LatePassages.h"

// Puts events on disk. One is put into words, stored in the event log, among the open alarms if it is one, and with the
// user's last passage if it tells of any. Others hear of it when that is on disk, and only then may its panel forget
// it. While events can't be stored the operator is told so: panels repeat theirs, and the suite's own wait here.
class EventStore {
 public:
  EventStore(TDataModule1& site, SharedCommit& commits, qint64 limit, const LatePassages& passages = LatePassages());

  // False: it isn't stored. In a turn it is on disk only when the shared commit says so.
  bool StoreEvent(int panel, const QByteArray& record, bool isInternal = false);
  void panelReturned(int panel) { passages_.panelReturned(panel); }  // what it tells next may be old
  void clockShows(int panel, const QDateTime& time);                 // now
  bool isCatchingUp(int panel) const { return passages_.isCatchingUp(panel); }

  // No panel repeats the suite's own events, so those that can't be stored now are kept for catchUp().
  void storeOwnEvent(int panel, const QByteArray& record);
  void catchUp();
  void stop();  // nothing waits to be stored here any more
  bool isFailing() const { return !saveError_.isEmpty(); }

  // Alarms whose log entry got lost go back into the log.
  void RepairEventTables();

  // The program before this one may have ended between a commit and its confirmations. Those events come again.
  void expectRepetitions();

 private:
  bool retrieveLostAlarms();  // false: there were none
  void store(const DecodedEvent& event);
  void failed(const std::exception& error);
  void tell(const QString& saveError);
  void settle(const Row& passage);
  void storePassage(Row passage);
  std::optional<Row> lastPassage(const QString& table, const QVariantList& user) const;
  void changedAtPanel(const Row& event);
  int append(const DecodedEvent& event);
  bool isStoredAs(int number, const DecodedEvent& event);
  void handOver(const DecodedEvent& event, int panel, bool isKept);

  TDataModule1& site_;
  SharedCommit& commits_;
  const EventDecoder decoder_;
  EventSpace space_;
  LatePassages passages_;
  QHash<int, Rows> doubtful_;  // by panel: passages that it told before its clock was known
  std::deque<std::pair<int, QByteArray>> unstored_;
  QElapsedTimer failingSince_;
  QString saveError_;
  // By panel, and by whether it is the suite's own: the number of the event that may be stored without its knowing.
  QHash<std::pair<int, int>, int> unconfirmed_;
  bool isToExpect_ = false;  // repetitions, but the database hasn't answered yet
};
