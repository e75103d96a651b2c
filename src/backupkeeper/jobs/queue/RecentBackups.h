#pragma once

#include <QStringList>

// The last three full backups that were "Ok", the oldest first: what the automatic restore chooses from. The list is in
// the settings, since it is needed when the database is gone.
QStringList recentFullBackups();
void addRecentFullBackup(const QString& archive);  // no file is deleted for leaving the list
