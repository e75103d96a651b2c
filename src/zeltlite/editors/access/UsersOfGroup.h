#pragma once

#include "core/users/UserGroups.h"

class EditorWindow;

// Users keep the number of a group that was deleted, and a new one gets the lowest free number. Asks before it lets
// them in where it leads.
void confirmUsersOfNewGroup(EditorWindow& editor, int panel, GroupKind kind, int group);
