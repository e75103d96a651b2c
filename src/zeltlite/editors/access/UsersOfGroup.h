#pragma once

#include "core/users/UserGroups.h"

struct TDataModule1;

// Users keep the number of a group that was deleted, and a new one gets the lowest free number. Names those whom it
// would let in where it leads. Panels that have the group already don't count.
QString doubtAboutUsers(TDataModule1& site, GroupKind kind, int group, std::set<int> panels);
