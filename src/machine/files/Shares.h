#pragma once

#include <sys/types.h>

#include <QStringList>

#include "machine/TRegistryKey.h"

// Folders that this computer offers to other workplaces, as user shares of Samba. Failures are ToolErrors, and every
// call waits for Samba's tool.

// One of the suite's shares, which the settings may give another name.
struct SuiteShare {
  QString setting, usualName;

  QString name() const {
    const QString given = TRegistryKey().Value(setting);
    return given.isEmpty() ? usualName : given;
  }
};
inline const SuiteShare kDatabaseShare{"DbShareName", "MORVAdb"}, kNetDirShare{"NetDirShareName", "TmNetDir"};

// With full control for the group, and none for anybody else. It replaces a share of that name.
void addShare(const QString& name, const QString& folder, gid_t group);
void removeShare(const QString& name);
QStringList listShares();  // of all accounts; none where there is no Samba

bool hasShareServer();  // without it shares can be made, but nobody reaches them
