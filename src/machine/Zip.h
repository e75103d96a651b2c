#pragma once

#include <QStringList>
#include <functional>
#include <stdexcept>

// An archive can't be written or read. Its text is for the operator.
struct ZipError : std::runtime_error {
  explicit ZipError(const QString& text) : std::runtime_error(text.toStdString()) {}
};

// Called with the share done, from 0 to 100; false ends the work, and a half-written archive goes.
using ZipProgress = std::function<bool(int percent)>;

// Packs files under their bare names. The level is 1 (fast) to 9 (small). An older archive of the name is replaced only
// when the new one is complete. False when the progress has ended it.
bool zipFiles(const QString& archive, const QStringList& files, int level = 6, const ZipProgress& progress = {});

// Unpacks everything into a folder, over what is there, and gives the files' paths. Entries that point out of the
// folder are refused.
QStringList unzipFiles(const QString& archive, const QString& folder);

// The first file of an archive, no longer than given.
QByteArray unzipFirst(const QString& archive, qint64 longest);
