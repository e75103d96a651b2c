#pragma once

#include <QStandardPaths>
#include <QTemporaryDir>

#include "support/Files.h"

// While it lives, whoever starts the tool runs these lines of shell first. "$tool" is the real one, "$here" a folder.
class WatchedTool {
 public:
  WatchedTool(const QString& name, const QString& before) {
    const QString script = folder_.filePath(name);
    putFile(script, QString("#!/bin/sh\ntool='%1' here='%2'\n%3\nexec \"$tool\" \"$@\"\n")
                        .arg(QStandardPaths::findExecutable(name), folder_.path(), before)
                        .toUtf8());
    QFile::setPermissions(script, QFile::ReadOwner | QFile::ExeOwner);
    qputenv("PATH", folder_.path().toUtf8() + ':' + path_);
  }
  ~WatchedTool() { qputenv("PATH", path_); }
  Q_DISABLE_COPY_MOVE(WatchedTool)

 private:
  const QByteArray path_ = qgetenv("PATH");
  const QTemporaryDir folder_;
};
