/*
 * Guards the number by which a program and its database recognise each other. One test ties each
 * version to a checksum of the shipped data files, so a change of data without a new version
 * fails. The others stamp a version into the CONFIG table and look at the age that
 * checkDatabaseVersion finds, through an open database or through an alias that it has to connect
 * to itself. What can't be read must come out as Unreadable and not as some age.
 */
#include "database/DatabaseVersion.h"

#include <gmock/gmock.h>

#include <QCryptographicHash>
#include <QFile>
#include <QRegularExpression>
#include <future>

#include "support/TestServer.h"

namespace {

using Age = DatabaseVersion::Age;
using namespace std::chrono_literals;

// The checksum is the one that the data files have with this version written into them, cut to 16
// hex digits.
struct Release {
  double version;
  QString checksum;
};

// Every version that there has been. Lines are only ever added.
const std::vector<Release> kReleases{
    {2.5, "c7fcec364dd793bc"},  {2.51, "0fb95e28fd0eb7b9"}, {2.52, "aa5b291e374ec7b4"}, {2.53, "c15c86fdbeeb7b45"},
    {2.54, "017b92407a3561a7"}, {2.55, "65b3f38db9f23b63"}, {2.56, "77fc3072dce791ee"}, {2.57, "a20b5afce4165bbf"},
};

// Of the data files as they are with this version in them: it fits no other, so it can't be renewed alone.
QString checksum(double version) {
  QString text;
  for (const char* name : {":/data/tables.json", ":/data/rows.json"}) {
    QFile file(name);
    // Text mode turns CRLF into LF, so a checkout with other line ends has the same checksum.
    EXPECT_TRUE(file.open(QFile::ReadOnly | QFile::Text));
    text += QString::fromUtf8(file.readAll());
  }
  // Key and value together give way to the bare version. The result is no longer JSON, which
  // doesn't matter as it is only hashed.
  text.replace(QRegularExpression(R"("dbVersion", *"[^"]*")"), versionText(version));
  return QString::fromLatin1(QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Sha256).toHex().left(16));
}

TEST(DatabaseVersion, RisesWithEveryChangeOfTablesOrShippedRows) {
  for (size_t i = 1; i < kReleases.size(); ++i)
    EXPECT_NEAR(kReleases[i].version, kReleases[i - 1].version + 0.01, 1e-9);
  const Release& last = kReleases.back();
  // Both must agree. With 2.57 as the last line, changed data fails on the checksum, and the
  // message then gives the line for 2.58, whose checksum already counts on the new dbVersion.
  if (neededDatabaseVersion() == last.version && checksum(last.version) == last.checksum) return;
  const double next = last.version + 0.01;
  FAIL() << qPrintable(QString("data/tables.json or data/rows.json has changed, so sites need an update.\n"
                               "Set dbVersion in data/rows.json to \"%1\", and add this line to kReleases:\n"
                               "    {%1, \"%2\"},")
                           .arg(versionText(next), checksum(next)));
}

void stamp(TMyDatabase& database, const QString& version) {
  database.update("CONFIG", {kVersionRow}, {{"DATA", version}});
}

TEST(DatabaseVersion, IsComparedAsANumber) {
  TestDatabase database;
  EXPECT_EQ(checkDatabaseVersion(*database).age, Age::Same);
  const QString needed = versionText(neededDatabaseVersion());
  // A comma is a decimal point, so "1,047" is just over 1 and older. "10.0" is newer, though as
  // text it would sort before "2.57". "nan" would pass many number parsers but has no order.
  const std::pair<QString, Age> cases[] = {
      {'0' + needed, Age::Same}, {QString(needed).replace('.', ','), Age::Same},
      {"2.49", Age::Older},      {"1,047", Age::Older},
      {"10.0", Age::Newer},      {versionText(neededDatabaseVersion() + 0.01), Age::Newer},
      {"", Age::Unreadable},     {"nan", Age::Unreadable},
  };
  for (const auto& [stored, age] : cases) {
    stamp(*database, stored);
    const DatabaseVersion version = checkDatabaseVersion(*database);
    EXPECT_EQ(version.age, age) << qPrintable(stored);
    EXPECT_EQ(version.refusal().contains(needed), age == Age::Older || age == Age::Newer) << qPrintable(stored);
  }
  // A missing row means an older database, whereas a row with empty text is unreadable.
  database->remove("CONFIG", {kVersionRow});
  EXPECT_EQ(checkDatabaseVersion(*database).age, Age::Older);
}

TEST(DatabaseVersion, IsReadFromOtherStructuresButNeverGuessed) {
  TestDatabase database(DatabaseAlias::Engine::SQLite);
  stamp(*database, "99");
  // The version can be read without this column, so a table of another shape still gives its age.
  database->execute("CONFIG", R"(ALTER TABLE "CONFIG" DROP COLUMN "DESCRIPTION")");
  EXPECT_EQ(checkDatabaseVersion(database.alias()).age, Age::Newer);
  // Now the row can't be found by its key. The 99 is still stored, but the answer has to be
  // Unreadable.
  database->execute("CONFIG", R"(ALTER TABLE "CONFIG" RENAME COLUMN "ID" TO "LOST")");
  EXPECT_EQ(checkDatabaseVersion(database.alias()).age, Age::Unreadable);

  // SQLite creates a missing file when it opens one for writing; a mere question must not leave an
  // empty database behind.
  const DatabaseAlias missing{.database = database.alias().database + ".missing"};
  EXPECT_EQ(checkDatabaseVersion(missing).age, Age::Unreadable);
  EXPECT_FALSE(QFile::exists(missing.database));
}

TEST(DatabaseVersion, IsAskedOfAServer) {
  TestServer server;
  const auto age = [&] { return checkDatabaseVersion(server.alias()).age; };
  EXPECT_EQ(age(), Age::Same);
  {
    TMyDatabase database(server.alias());
    stamp(database, "2.4");
  }
  EXPECT_THAT(checkDatabaseVersion(server.alias()).refusal().toStdString(), testing::HasSubstr("database: 2.4\n"));

  DatabaseAlias stranger = server.alias();
  stranger.password = "wrong";
  EXPECT_EQ(checkDatabaseVersion(stranger).age, Age::Unreadable);

  server.pause();
  // Asked on another thread, because the question blocks while the server is paused. It must
  // outlast the pause and then still find the 2.4 stamped above.
  auto answer = std::async(std::launch::async, age);
  EXPECT_EQ(answer.wait_for(100ms), std::future_status::timeout);
  server.resume();
  EXPECT_EQ(answer.get(), Age::Older);

  server.stop();
  EXPECT_EQ(age(), Age::Unreadable);
  server.start();
  EXPECT_NE(age(), Age::Unreadable);
}

}  // namespace
