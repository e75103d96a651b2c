#pragma once

#include "core/users/UserGroups.h"

struct TDataModule1;

// Users keep the number of a group that was deleted, and a new one gets the lowest free number. Names those whom it
// would let in where it leads. Of the keys, which differ only in their panel, those count that aren't stored yet.
QString doubtAboutUsers(TDataModule1& site, GroupKind kind, const std::vector<QVariantList>& keys);
