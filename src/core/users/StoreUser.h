#pragma once

#include <map>

#include "core/records/UserRefusal.h"
#include "database/Row.h"

struct TDataModule1;

// What is to change of a user of the current system. Whatever it doesn't name stays.
struct UserChange {
  int number = 0;
  Row fields = {};                // of USERS; PINCARDNO as it is stored
  std::map<int, Row> cards = {};  // by panel: a card as Cards.h makes it, a STATUS, or both
  Row freeFields = {};            // of USRDEINF
  // Then it doesn't go ahead of what waits in the command queue, and cards alone are sent to their own panels only.
  bool isOneOfMany = false;
};

// The one way by which an operator's changes reach users: the user, made if need be, his cards and free fields, the
// journal and the downloads to all panels in use, in one transaction. A UserRefusal when a group doesn't exist, a card
// or PIN is another user's, or the panels can't be told.
void storeUser(TDataModule1& site, const UserChange& change);

// Likewise takes him out of the database, the timed commands and every panel in use. His journal stays.
void deleteUser(TDataModule1& site, int number);
