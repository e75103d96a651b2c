#pragma once

#include "core/users/UserGroups.h"
#include "database/Row.h"

struct TDataModule1;

// What a bulk save gives to other users: what was changed in the one that is shown, or all standard values. A person
// stays who he is: his name, and whether and when he is let in, change only where the operator has changed them.
struct UserCopy {
  Row fields;        // GROUPS among them
  QStringList kept;  // of these, what only new users get
  // The groups before and after they were changed; none: they are copied.
  std::optional<std::pair<UserGroups, UserGroups>> groups = {};
  bool letsInExpired = false;  // whose new dates include today

  bool mayLetInExpired(TDataModule1& site) const;
  void giveTo(TDataModule1& site, int user, Row fields) const;  // these may have been fitted to him; or a UserRefusal
};
