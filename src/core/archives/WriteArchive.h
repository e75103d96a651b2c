#pragma once

#include "core/archives/BackupTarget.h"
#include "machine/zip/Zip.h"

// Packs files as the target's archive, within a long job. Nothing is deleted beforehand: the archive gets its name when
// it is on disk and was read back, and unless the target `replaces`, that is the next free one. It holds PINs and keys,
// so it has the database's group and mode. The folder is never made, since its disk may be away. Gives the path.
QString writeArchive(LongJob::Worker& worker, const BackupTarget& target, const std::vector<ZipSource>& files);

// Throws FileError unless the folder is there: to be asked before long work whose result is to go there.
void requireFolder(const QString& folder);

// An archive's description, as "Export.cfg": UTF-8, each line ended by CR LF.
void writeDescription(const QString& file, const QStringList& lines);
