#pragma once

#include <QString>

// A new empty folder for passing files, in this program's own temporary folder, which goes when the program ends.
QString GetFreeTempDir();

// Removes what programs left behind that didn't end properly.
void RemoveLockFiles();

// The folder of an alias's database; empty when it lies on a server or the alias is unknown.
QString GetAliasPath(const QString& alias);

// Room on the disk that a folder is on, in bytes; negative when it can't be told.
double GetDiskFreeBytes(const QString& folder);
double GetDiskSizeBytes(const QString& folder);
double DiskPercentToBytes(const QString& folder, double percent);
