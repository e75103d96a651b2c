/*
 * Writes and reads whole files for the tests and lists a folder's files by name, hidden ones
 * included.
 */
#pragma once

#include <gtest/gtest.h>

#include <QDir>

// With the folders that lead to it.
inline void putFile(const QString& path, const QByteArray& content) {
  QDir().mkpath(QFileInfo(path).path());
  QFile file(path);
  ASSERT_TRUE(file.open(QFile::WriteOnly)) << path.toStdString();
  file.write(content);
}

inline QByteArray fileContent(const QString& path) {
  QFile file(path);
  // The word "missing" tells a file that can't be opened from an empty one.
  return file.open(QFile::ReadOnly) ? file.readAll() : "missing";
}

inline QStringList filesIn(const QString& folder) {
  return QDir(folder).entryList(QDir::Files | QDir::Hidden, QDir::Name);
}
