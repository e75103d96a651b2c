#pragma once

#include <set>
#include <vector>

struct TDataModule1;

// A lost card must not open doors for the hour that a transfer may take. After a user's save or deletion has been
// queued, this sends him once more, ahead of the queue, to the panels for which much is waiting.
//
// Not where one of his groups is still to be sent: what the panel holds under its number may let him in where he
// doesn't belong. That is the lesser evil only on the panels where he has just lost a card, a PIN or a group.
void sendUserAhead(TDataModule1& site, int user, const std::set<int>& panelsWithLosses);

struct UserOnPanel {
  int user;
  int panel;
};

// Timed commands wait until nothing else does. Who has just expired is sent ahead in the same way, without his groups.
void sendExpiredAhead(TDataModule1& site, const std::vector<UserOnPanel>& expired);
