#pragma once

#include <sys/stat.h>

#include <QTemporaryDir>

#include "support/Files.h"

// User shares in a folder of the test's own, also for the programs that it starts. No server runs.
class OwnSamba {
 public:
  OwnSamba() {
    QDir().mkpath(shares_);
    ::chmod(qPrintable(shares_), S_ISVTX | S_IRWXU | S_IRWXG);
    putFile(folder_.filePath("smb.conf"), "[global]\nusershare path = " + shares_.toUtf8() + '\n');
    qputenv("SMB_CONF_PATH", folder_.filePath("smb.conf").toUtf8());
  }

  QStringList names() const { return filesIn(shares_); }  // in small letters
  QString definition(const QString& name) const { return fileContent(shares_ + '/' + name); }

 private:
  QTemporaryDir folder_;
  const QString shares_ = folder_.filePath("shares");
};
