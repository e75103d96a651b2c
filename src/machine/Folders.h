#pragma once

#include <QString>

// A new empty folder for passing files, in this program's own temporary folder, which goes when the program ends.
QString GetFreeTempDir();

// Removes what programs left behind that didn't end properly.
void RemoveLockFiles();

// The folder of an alias's database; empty when it lies on a server or the alias is unknown.
QString GetAliasPath(const QString& alias);

// Room on the disk of the database folder, in bytes; -1 when it can't be told.
double GetDiskFreeBytes();
double GetDiskSizeBytes();
double DiskPercentToBytes(double percent);
