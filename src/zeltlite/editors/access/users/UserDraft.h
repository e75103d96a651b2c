#pragma once

#include "core/users/StoreUser.h"
#include "core/users/UserGroups.h"

// What a user has beside the fields of his own page: as it was loaded, or as it is shown. What an operator has changed
// is the difference of the two.
struct UserDraft {
  UserGroups groups;
  std::map<int, Row> cards;  // by panel: site code, number, raw data and status
  Row freeFields;            // of USRDEINF
};

// What was done to him meanwhile stays: of the groups that are stored now, only those that were changed here are
// others.
UserChange changeOf(const UserDraft& loaded, const UserDraft& shown, UserGroups stored = UserGroups());
