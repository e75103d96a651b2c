/*
 * Runs other programs for the report tests, reads files back as text, and changes the surroundings
 * of the test for as long as an object lives. FullDisk lowers the file size limit and TestPrinters
 * puts its scripts in front on the PATH. Both act on the whole process, and their destructors put
 * the old limit or path back.
 */
#pragma once

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <QProcess>
#include <QTemporaryDir>
#include <csignal>

#include "support/Waiting.h"

inline QString outputOf(const QString& program, const QStringList& arguments) {
  QProcess tool;
  tool.start(program, arguments);
  // Waits without a time limit. A program that can't start also fails here, but the test goes on
  // with whatever output there is.
  EXPECT_TRUE(tool.waitForFinished(-1) && tool.exitCode() == 0) << qPrintable(program);
  return QString::fromUtf8(tool.readAllStandardOutput());
}

inline QString textOfPdf(const QString& path) {
  return outputOf("pdftotext", {"-raw", path, "-"});
}

inline QString contentOf(const QString& path) {
  QFile file(path);
  return file.open(QFile::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}

// While it lives, no file takes more than a few bytes.
class FullDisk {
 public:
  FullDisk() {
    // By default this signal ends the process. Once it is ignored, a write beyond the limit fails
    // with an error instead.
    std::signal(SIGXFSZ, SIG_IGN);
    getrlimit(RLIMIT_FSIZE, &usual_);
    // Only the soft limit drops, to 100 bytes. A lowered hard limit couldn't be raised again
    // without privileges.
    const rlimit full{100, usual_.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
  }
  ~FullDisk() { setrlimit(RLIMIT_FSIZE, &usual_); }

 private:
  rlimit usual_;
};

// A print server of the test's own: lp and lpstat are scripts that come first on the PATH.
class TestPrinters {
 public:
  TestPrinters() {
    qputenv("PATH", folder_.path().toUtf8() + ':' + path_);
    script("lpstat",
           R"(if [ $1 = -e ]; then echo Hall; echo Office; else echo "system default destination: Office"; fi)");
    // The empty loop leaves the last argument, the file to print, in $file. Everything is
    // appended, so several jobs add up in paper, info and jobs.
    script(
        "lp",
        R"(cd "${0%/*}"; for file; do :; done; pdftotext -raw "$file" - >>paper; pdfinfo "$file" >>info; echo "$@" >>jobs)");
  }
  ~TestPrinters() { qputenv("PATH", path_); }

  void script(const QString& program, const QString& lines) {
    QFile file(folder_.filePath(program));
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write("#!/bin/sh\n" + lines.toUtf8() + '\n');
    file.setPermissions(file.permissions() | QFile::ExeOwner);
  }
  QStringList jobs() const { return contentOf(folder_.filePath("jobs")).split('\n', Qt::SkipEmptyParts); }
  QString paper() const { return contentOf(folder_.filePath("paper")).simplified(); }
  QString sizes() const {
    QStringList lines = contentOf(folder_.filePath("info")).split('\n').filter("Page size:");
    return lines.replaceInStrings("Page size:", "").join(' ').simplified();
  }

 private:
  // Read before the constructor's body changes the variable, so this is the path to restore.
  const QByteArray path_ = qgetenv("PATH");
  QTemporaryDir folder_;
};
