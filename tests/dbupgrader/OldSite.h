/*
 * Gives each test a temporary folder with a new database of version 2.5, its own settings and its
 * own update files. A test changes the data with sql and stamp, describes the update with
 * shipGroups and calls update, which leaves the operator's lines in watcher and the messages in
 * errors for the checks. The helpers connect anew for each call, because a connection left open
 * would keep the update out.
 */
#pragma once

#include <gmock/gmock.h>

#include <QCryptographicHash>
#include <QTemporaryDir>

#include "database/DatabaseVersion.h"
#include "database/TMyDatabase.h"
#include "dbupgrader/OldDatabases.h"
#include "dbupgrader/ScriptedOperator.h"
#include "dbupgrader/run/DatabaseUpdate.h"
#include "machine/DatabaseAliases.h"
#include "machine/TRegistryKey.h"
#include "support/Files.h"

// A site of version 2.5 on its embedded database, with settings and update files of its own. No connection stays open.
class OldSite : public testing::Test {
 protected:
  using Result = DatabaseUpdate::Result;

  // The order matters: the settings must point into the folder before anything is written to them,
  // and siteDatabase needs the path that is written next.
  OldSite() {
    qputenv("MORVA_SETTINGS", folder.filePath("settings.json").toUtf8());
    TRegistryKey().Write("DatabasePath", folder.path());
    site = siteDatabase();
    makeOldEmbeddedDatabase(site);
    shipGroups({});
    write("Mapping.ini", "");
  }
  ~OldSite() override { qunsetenv("MORVA_SETTINGS"); }

  void write(const QString& name, const QByteArray& contents) { putFile(folder.filePath(name), contents); }

  // Each as "table|type|version|argument".
  void shipGroups(const QStringList& groups) {
    // Each part gets a line of its own: first the needed version, then four lines for each group.
    // An argument therefore can't contain a vertical bar.
    write("KDBUD.TXT",
          (QStringList{versionText(neededDatabaseVersion())} + groups).join('|').replace('|', "\r\n").toUtf8());
  }

  void sql(const QStringList& statements) {
    TMyDatabase database(site);
    for (const QString& statement : statements) database.execute("TABLES", statement);
  }
  void stamp(const QString& version) { sql({"UPDATE CONFIG SET DATA = '" + version + "' WHERE ID = -1"}); }

  // The rows of an answer, each as its values with blanks between.
  QStringList answer(const QString& select) {
    QStringList lines;
    for (const Row& row : TMyDatabase(site).select("TABLES", select)) {
      QStringList values;
      // NULL becomes a dash, which keeps it apart from an empty text.
      for (const auto& [name, value] : row) values += value.isNull() ? "-" : value.toString();
      lines += values.join(' ');
    }
    return lines;
  }

  Result update(const QString& files = {}) {
    // Emptied so that a test sees only the lines of its latest run.
    watcher.lines.clear();
    DatabaseUpdate run(watcher, false, files.isEmpty() ? folder.path() : files);
    const Result result = run.RunDatabaseUpdate();
    // The first three entries are left out, so errors is empty unless the run reported something
    // after them.
    errors = run.errors().mid(3).join('\n').toStdString();
    return result;
  }

  bool isUpdated() const { return checkDatabaseVersion(site).age == DatabaseVersion::Age::Same; }

  // Of all but the header, which counts changes of the journal's mode.
  QByteArray checksum() const {
    QFile file(site.database);
    EXPECT_TRUE(file.open(QFile::ReadOnly));
    return QCryptographicHash::hash(file.readAll().mid(100), QCryptographicHash::Md5);
  }

  // Compares the file's bytes, so a group that succeeded before the failing one must not have left
  // a trace either.
  void expectRefusal(const std::string& why) {
    const QByteArray before = checksum();
    EXPECT_EQ(update(), Result::Failed);
    EXPECT_THAT(errors, testing::HasSubstr(why));
    EXPECT_EQ(checksum(), before);
    EXPECT_THAT(QDir(folder.path()).entryList({"*.new*", "Old"}), testing::IsEmpty());
    EXPECT_EQ(TRegistryKey().Value("TSVersion"), "");
  }

  // Declared first and so destroyed last, when nothing uses the files in it any more.
  QTemporaryDir folder;
  DatabaseAlias site;
  ScriptedOperator watcher;
  std::string errors;
};
