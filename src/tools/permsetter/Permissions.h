#pragma once

#include <QStringList>
#include <functional>

struct PermissionLog {
  QStringList lines;
  bool hasFailed = false;  // something is left that the group can't use
};

// Lets the site's group read and write the settings file, the embedded database and the data folder with all that is in
// it, and saves the log there. What fails is logged, and the rest is done all the same. `meanwhile` is called between
// two files, and ends the work by throwing.
PermissionLog setPermissions(const std::function<void()>& meanwhile = [] {});
