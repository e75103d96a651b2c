#pragma once

#include <gtest/gtest.h>

#include <QFile>

#include "support/TestDatabase.h"

// Overwrites pages of a table or an index with rubbish; 0 is its first leaf and 1 its last. Or they keep their first
// bytes, and zeros follow, as where a write was cut short.
inline void smashPages(TestDatabase& database, const QString& name, const QList<double>& places = {0.5}, int kept = 0) {
  const Rows pages = database->select(
      "ALARM", R"(SELECT "pageno" AS "PAGE" FROM dbstat WHERE "name" = ? AND "pagetype" = 'leaf' ORDER BY "pageno")",
      {name});
  ASSERT_FALSE(pages.empty());
  database->execute("ALARM", "PRAGMA wal_checkpoint(TRUNCATE)");
  QFile file(database.alias().database);
  ASSERT_TRUE(file.open(QFile::ReadWrite));
  for (const double place : places) {
    file.seek((pages[size_t(place * double(pages.size() - 1))].integer("PAGE") - 1) * 4096LL + kept);
    file.write(QByteArray(4096 - kept, kept > 0 ? '\0' : '\xff'));
  }
  file.close();
  database.reopen();
}

// The first leaf of a table or an index, as the file has it; or another one in its place.
inline QByteArray pageOf(TestDatabase& database, const QString& name, const QByteArray& instead = {}) {
  const Rows pages = database->select(
      "ALARM", R"(SELECT MIN("pageno") AS "PAGE" FROM dbstat WHERE "name" = ? AND "pagetype" = 'leaf')", {name});
  database->execute("ALARM", "PRAGMA wal_checkpoint(TRUNCATE)");
  QFile file(database.alias().database);
  file.open(QFile::ReadWrite);
  file.seek((pages.front().integer("PAGE") - 1) * 4096LL);
  const QByteArray page = file.read(4096);
  if (instead.isEmpty()) return page;
  file.seek(file.pos() - page.size());
  file.write(instead);
  file.close();
  database.reopen();
  return page;
}
