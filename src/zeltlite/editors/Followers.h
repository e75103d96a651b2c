#pragma once

#include "core/users/UserGroups.h"
#include "windows/editor/EditorSpec.h"

// Who goes by a record, for EditorSpec::followers. The next record of its number would inherit them.

Followers followersIn(const Shown& record, const QString& name, const char* table,
                      const std::function<bool(const Row&)>& follows);
Followers followersBy(const Shown& record, const QString& name, const char* table,
                      const QStringList& columns);  // one of which holds its number
Followers usersOfGroup(const Shown& group, GroupKind kind);

std::vector<Followers> followersOfTimeZone(const Shown& timeZone);    // also a soft one
std::vector<Followers> whateverNamesTimeZone(const Shown& timeZone);  // also macros, which the delete doesn't ask about
std::vector<Followers> groupsOfDoor(const Shown& door);               // also an arming station
std::vector<Followers> devicesOfExpander(const Shown& expander);      // also its record as a controller
