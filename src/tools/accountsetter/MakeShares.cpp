#include "tools/accountsetter/MakeShares.h"

#include "machine/DatabaseAliases.h"
#include "machine/files/Folders.h"
#include "machine/files/Shares.h"
#include "machine/files/UnnamedFile.h"
#include "tools/common/SiteAccess.h"

namespace {

// Also that of a server on this computer.
bool holdsDatabase(const QString& folder) {
  return std::ranges::any_of(aliasNames(), [&](const QString& name) {
    const auto alias = findAlias(name);
    return alias && liesIn(alias->database, folder);
  });
}

void share(const QString& name, const QString& folder) {
  if (const QString refusal = shareRefusal(folder); !refusal.isEmpty()) throw FileError(refusal);
  addShare(name, folder, siteGroup().id);
}

void SetShareDir(const QString& name, const QString& folder, ShareLog& log) {
  const QString line = QString("SetShareDir Name = %1 Dir = %2 Group = %3 -- ").arg(name, folder, siteGroupName());
  try {
    share(name, folder);
    log.lines += line + "OK";
  } catch (const std::runtime_error& error) {
    const QString reason = QString::fromUtf8(error.what());
    log.lines += line + "FAILED";
    log.lines += reason.split('\n');
    log.failures += QString("%1 is not shared as %2.\n%3").arg(folder, name, reason);
  }
}

}  // namespace

QString shareRefusal(const QString& folder) {
  if (const QString refusal = folderRefusal(folder); !refusal.isEmpty()) return "The folder " + refusal + '.';
  if (!holdsDatabase(folder)) return {};
  return "The folder holds a live database, whose locks don't reach another machine.\n"
         "For several workplaces, move the site to a server with dbupgrader first.";
}

ShareLog makeShares() {
  ShareLog log;
  SetShareDir(kDatabaseShare.name(), dataFolder(), log);
  if (const QString setting = TRegistryKey().Value("NetDirPath"); !setting.isEmpty()) {
    const QDir folder(setting);
    if (folder.exists() || QDir().mkdir(setting)) {
      SetShareDir(kNetDirShare.name(), folder.absolutePath(), log);
    } else {
      log.lines += "CreateDir failed - " + setting;
      log.failures += "The folder " + setting + " can't be made.";
    }
  }
  if (!hasShareServer()) log.lines += "Nobody reaches a share until the package samba is installed";
  return log;
}
