#pragma once

#include "core/users/UserGroups.h"

class EditorWindow;

// Users keep the number of a group that was deleted, and a new one gets the lowest free number. Asks before it lets
// them in where it leads. Of the keys, which differ only in their panel, those count that aren't stored yet.
void confirmUsersOfNewGroups(EditorWindow& editor, GroupKind kind, const std::vector<QVariantList>& keys);
