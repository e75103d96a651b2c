#pragma once

#include <QHash>

#include "machine/Settings.h"
#include "machine/TRegistryKey.h"
#include "machine/files/Folders.h"

// The folders that the tabs have used last, by the names of their settings. Each ends with a "/".
class LastFolders {
 public:
  QString folder(const QString& setting) {
    QString& folder = folders_[setting];
    if (folder.isEmpty()) folder = Settings().text(kSystemKey, setting);
    if (folder.isEmpty()) folder = dataFolder();  // the program's own may go with its next version
    return folder.endsWith('/') ? folder : folder + '/';
  }

  void keep(const QString& setting, const QString& folder) {
    folders_[setting] = folder;
    if (Settings settings; settings.canBeChanged()) settings.setText(kSystemKey, setting, folder);
  }

 private:
  QHash<QString, QString> folders_;
};
