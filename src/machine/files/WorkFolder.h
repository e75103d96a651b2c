#pragma once

#include <QDir>

#include "machine/files/Folders.h"

// A folder of GetFreeTempDir that goes, with all that is in it, when this does.
class WorkFolder {
 public:
  WorkFolder() = default;
  ~WorkFolder() { folder_.removeRecursively(); }
  Q_DISABLE_COPY_MOVE(WorkFolder)

  QString path() const { return folder_.path(); }
  QString file(const QString& name) const { return path() + '/' + name; }

 private:
  QDir folder_{GetFreeTempDir()};
};
