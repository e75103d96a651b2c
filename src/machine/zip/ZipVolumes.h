#pragma once

#include "machine/zip/Zip.h"

// The inside of split archives. QuaZip knows only whole ones, so they are cut after packing and joined for reading.

// Copies a whole archive to where the target says, in as many volumes as that takes.
void cutIntoVolumes(const QString& whole, const ZipTarget& target, const std::function<void(qint64 done)>& progress);

// The archive as QuaZip can read it, open. Nothing is copied.
std::unique_ptr<QIODevice> joinVolumes(const QString& archive);
