#pragma once

#include "panel/engine/events/EventDecoder.h"
#include "panel/engine/events/EventSpace.h"

class QByteArray;

// Puts events on disk. Only what it has stored may be confirmed to a panel.
class EventStore {
 public:
  EventStore(TDataModule1& site, qint64 limit);

  bool StoreEvent(int panel, const QByteArray& record, bool isInternal = false);  // false: it isn't on disk

  // Alarms whose log entry got lost go back into the log.
  void RepairEventTables();

 private:
  void store(const DecodedEvent& event);
  void handOver(const DecodedEvent& event, int panel);

  TDataModule1& site_;
  const EventDecoder decoder_;
  EventSpace space_;
  bool isFailing_ = false;
};
