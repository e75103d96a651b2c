#pragma once

#include <sys/types.h>

#include <QString>

// Who may be let into a site's folders, and which folders are never opened to them.

struct SiteGroup {
  QString name;
  gid_t id = 0;
};

// The setting ShareGroup, else "users".
QString siteGroupName();
SiteGroup siteGroup();  // throws a FileError when this computer has no such group

// Why a folder holds far more than a site, as "is a home folder"; empty when it may be opened.
QString folderRefusal(const QString& folder);

// Whether a file or folder is that folder or lies somewhere in it. What doesn't exist lies nowhere.
bool liesIn(const QString& path, const QString& folder);
