#pragma once

#include <QDir>

#include "core/archives/HistorySelection.h"

// Where a backup goes, and in which form.
struct BackupTarget {
  enum class Format { Table, Text };  // a text has a line for each event, in UTF-8

  QString folder;
  QString name;         // without an ending
  QString ending = {};  // of a file that isn't packed, with its dot; empty: that of the format
  Format format = Format::Table;
  int packLevel = 0;      // 1 (fast) to 9 (small); 0: no archive
  qint64 volumeSize = 0;  // in bytes; 0: one volume, or what the disks hold
  bool replaces = false;  // the operator has agreed to lose what is inTheWay(); otherwise the next free name is taken

  bool isPacked() const { return packLevel > 0; }
  QString archiveName() const { return name + ".zip"; }
  QString fileName(History history) const;  // in the folder, or in the archive
  QString path(const QString& file) const { return QDir(folder).filePath(file); }

  // The files that writing it would replace or remove.
  QStringList inTheWay(const std::vector<History>& histories = {History::Events}) const;
  BackupTarget withFreeName(const std::vector<History>& histories) const;  // NAME, NAME_2, NAME_3 ...

  // A volume size in the "megabytes" that operators type, which are 1000 times 1024 bytes.
  static qint64 volumeBytes(double megabytes) { return qint64(static_cast<long double>(megabytes) * 1000 * 1024); }
};
