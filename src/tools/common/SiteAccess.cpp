#include "tools/common/SiteAccess.h"

#include <grp.h>
#include <pwd.h>

#include <QDir>

#include "machine/TRegistryKey.h"
#include "machine/files/UnnamedFile.h"

namespace {

QStringList homeFolders() {
  QStringList homes{QDir::homePath()};
  ::setpwent();
  while (const passwd* account = ::getpwent()) homes += QFile::decodeName(account->pw_dir);
  ::endpwent();
  return homes;
}

}  // namespace

QString siteGroupName() {
  const QString name = TRegistryKey().Value("ShareGroup");
  return name.isEmpty() ? "users" : name;
}

SiteGroup siteGroup() {
  const QString name = siteGroupName();
  const group* found = ::getgrnam(qPrintable(name));
  if (!found) throw FileError("This computer has no group " + name);
  return {name, found->gr_gid};
}

QString folderRefusal(const QString& folder) {
  static const QStringList ofTheSystem{"/boot", "/etc", "/home", "/media",     "/mnt", "/opt",
                                       "/srv",  "/tmp", "/usr",  "/usr/local", "/var", "/var/tmp"};
  const QString real = QFileInfo(folder).canonicalFilePath();
  if (real == "/") return "is the root folder";
  if (ofTheSystem.contains(real)) return "is a folder of the system";
  const auto isInside = [&](const QString& home) { return liesIn(home, real); };
  return std::ranges::any_of(homeFolders(), isInside) ? "is a home folder, or holds one" : QString();
}

bool liesIn(const QString& path, const QString& folder) {
  const QString inner = QFileInfo(path).canonicalFilePath(), outer = QFileInfo(folder).canonicalFilePath();
  return !inner.isEmpty() && !outer.isEmpty() && (inner + '/').startsWith(outer == "/" ? outer : outer + '/');
}
