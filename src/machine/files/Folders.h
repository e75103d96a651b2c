#pragma once

#include <QString>

// The site's files lie under the setting DatabasePath: logs in that folder itself, the others in folders of these
// names.
enum class DataFolder { Itself, Images, InputHelp, CardFormat, Cards };

// The folder, in whichever letter case it has; it is made when there is none.
QString dataFolder(DataFolder folder = DataFolder::Itself);

// The file of this name there, in any letter case, or else where it is to be made. Of the name only the last part
// counts, after / or \, so that no stored name leads out of the folder. Empty when that part can't be a file's name.
QString dataFile(DataFolder folder, const QString& name);

// The same for an input's help, which may also be picked anywhere: a whole path holds for as long as its file is there.
// A name without an ending is a ".txt".
QString inputHelpFile(const QString& name);

// A new empty folder for passing files, in this program's own temporary folder, which goes when the program ends.
// Throws FileError when none can be made.
QString GetFreeTempDir();

// Removes what programs left behind that didn't end properly.
void RemoveLockFiles();

// Room on the disk that a folder is on, in bytes; negative when it can't be told.
double GetDiskFreeBytes(const QString& folder);
double GetDiskSizeBytes(const QString& folder);
double DiskPercentToBytes(const QString& folder, double percent);
