#pragma once

#include <functional>
#include <vector>

#include "core/work/transfers/Requests.h"

// All records of some types, between the database and the panels of the current system.
struct Transfer {
  struct Part {
    TransferDirection direction;
    RecordType type;
    bool deleteFirst = true;  // where the type does that at all
    int first = 0, last = 0;  // only for a download of users: these in place of all, and the others stay
  };

  std::vector<Part> parts;       // in the order in which each panel gets them
  int panel = 0;                 // 0: every panel in use
  std::function<void()> queued;  // runs in the transaction that queues the last command
};

// Queues it in steps, after those that were asked for before: first sees that all of it fits, then takes a panel at a
// time. It goes on after a log-off; clearing the queue ends it. Whatever else keeps it from its end is told, in the
// list of failed commands and in the event log.
void queueTransfer(TDataModule1& site, const Transfer& transfer);
void queueTransfer(const TCommand& request, TransferDirection direction, int panel);  // of its one type

// Before the system changes or the program ends. The panel in hand gets the rest of its commands, the others none.
void stopTransfers(TDataModule1& site, const QString& why);

// From now on those are told too whose program was killed while it queued them, here or at another workplace.
void watchForBrokenTransfers(TDataModule1& site);

bool isQueuingTransfer(TDataModule1& site);
