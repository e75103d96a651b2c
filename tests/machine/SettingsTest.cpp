/*
 * Checks the JSON settings file and what is kept in it: registry-like keys, database aliases, COM
 * ports and the scrambled master password. The fixture points MORVA_SETTINGS at a path in a
 * temporary folder where nothing exists yet, so a test starts without a file and gets one by its
 * first access or by write(). Tests act through TRegistryKey, Settings and the functions beside
 * them, and compare the raw text where the file itself matters.
 */
#include "machine/Settings.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QDir>
#include <QTemporaryDir>

#include "machine/DatabaseAliases.h"
#include "machine/TRegistryKey.h"
#include "machine/devices/ComPorts.h"
#include "machine/secrets/IsDefaultProgrammerPwd.h"
#include "machine/secrets/MasterPwd.h"

namespace {

// Each test has a settings file of its own.
class SettingsTest : public testing::Test {
 protected:
  SettingsTest() { qputenv("MORVA_SETTINGS", path_.toUtf8()); }
  ~SettingsTest() override { qputenv("MORVA_SETTINGS", before_); }

  void write(const QByteArray& text) {
    QFile file(path_);
    QDir().mkpath(QFileInfo(path_).path());
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(text);
  }
  QByteArray text() {
    QFile file(path_);
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
  }

  QByteArray before_ = qgetenv("MORVA_SETTINGS");
  QTemporaryDir folder_;
  QString path_ = folder_.filePath("new/settings.json");
};

TEST_F(SettingsTest, FirstUseMakesAFileForOwnerAndGroupAlone) {
  // Either mask would let others read a new file, so that right has to be taken away on purpose;
  // group writing follows the mask.
  for (const auto& [mask, groupMayWrite] : {std::pair{022, false}, {002, true}}) {
    const mode_t usual = ::umask(mask);
    EXPECT_FALSE(TRegistryKey().Value("DatabasePath").isEmpty());
    ::umask(usual);
    const auto permissions = QFile::permissions(path_);
    EXPECT_EQ(permissions & (QFile::ReadOther | QFile::WriteOther), 0);
    EXPECT_EQ(permissions.testFlag(QFile::WriteGroup), groupMayWrite);
    EXPECT_TRUE(permissions.testFlags(QFile::ReadOwner | QFile::ReadGroup));
    QFile::remove(path_);
  }
}

TEST_F(SettingsTest, KeysAreFoundAsPathsInAnyCase) {
  // Outer backslashes, the kind of slash and upper or lower case make no difference to the key.
  const TRegistryKey key("\\Software\\Pelar\\Quaystrand\\");
  EXPECT_FALSE(key.Exists());
  key.Write("localdb", "badges");
  EXPECT_TRUE(TRegistryKey("software/PELAR/quaystrand").Exists());
  EXPECT_EQ(TRegistryKey("software/PELAR/quaystrand").Value("LocalDb"), "badges");
  EXPECT_EQ(key.Value("other"), "");
}

// A longer value isn't shortened: 201 characters read back as nothing.
TEST_F(SettingsTest, AValueHasAtMost200Characters) {
  const TRegistryKey key;
  key.Write("Longest", QString(200, 'x'));
  key.Write("TooLong", QString(201, 'x'));
  EXPECT_EQ(key.Value("Longest").size(), 200);
  EXPECT_EQ(key.Value("TooLong"), "");
}

TEST_F(SettingsTest, ADamagedFileIsReportedAndKept) {
  // A sound file comes first, so the damage also has to be noticed after a good one was in use.
  Settings().setText("Ports", "COM 1", "/dev/ttyUSB0");
  const std::pair<QByteArray, QString> cases[] = {
      {"{\n\"Aliases\": {\n\"zeltlite_lku\" \"/srv/m.db\"\n}\n}", "in line 3"},
      {R"({ "Aliases": { "zeltlite_lku" )", "in line 1"},
      {R"({ "DatabasePath": "/srv/morva" })", R"("DatabasePath" stands outside)"},
      {R"({ "SOFTWARE": { "Pelar": { "DatabasePath": "/srv" } } })", R"("Pelar" of the group "SOFTWARE")"},
  };
  for (const auto& [contents, told] : cases) {
    write(contents);
    // The second round shows that the error is reported again, not just once.
    for (int time = 0; time < 2; ++time) try {
        siteDatabase();
        ADD_FAILURE() << contents.data();
      } catch (const SettingsError& error) {
        EXPECT_TRUE(QString(error.what()).contains(told)) << error.what();
      }
    EXPECT_EQ(text(), contents);
  }
}

// The mode counts even for root, whom the system itself wouldn't stop from writing.
TEST_F(SettingsTest, AReadOnlyFileServesAndStaysAsItIs) {
  const QByteArray contents = R"({ "Ports": { "COM 1": "/dev/ttyUSB0" } })";
  write(contents);
  QFile::setPermissions(path_, QFile::ReadOwner | QFile::ReadGroup | QFile::ReadOther);
  const auto mode = QFile::permissions(path_);
  EXPECT_EQ(comPortDevice(1), "/dev/ttyUSB0");
  EXPECT_TRUE(siteDatabase().database.endsWith("/Morva/morva.db"));
  EXPECT_THROW(WriteMasterPassword("new"), SettingsError);
  EXPECT_EQ(text(), contents);
  EXPECT_EQ(QFile::permissions(path_), mode);
}

// A file written anew by root would belong to root, so its owner and group have to be carried
// over.
TEST_F(SettingsTest, AnAdministratorWhoChangesThemLeavesThemToTheirOwner) {
  if (::geteuid() != 0) GTEST_SKIP() << "Only root can write for somebody else";
  write("{}");
  ASSERT_EQ(::chown(qPrintable(path_), 4711, 4712), 0);
  TRegistryKey().Write("TSVersion", "2.5");
  EXPECT_TRUE(text().contains("2.5"));
  EXPECT_EQ(QFileInfo(path_).ownerId(), 4711u);
  EXPECT_EQ(QFileInfo(path_).groupId(), 4712u);
}

TEST_F(SettingsTest, AliasesNameFilesAndServers) {
  write(R"({ "Aliases": {
    "Zeltlite_LKU": "/srv/my site.db", "local": "/srv/a.FDB",
    "server": "db.example:/srv/m.fdb", "port": "db.example/3051:C:\\morva.fdb" } })");
  // The file's ending decides the engine, in any case. In host/3051:C:\morva.fdb the first colon
  // ends host and port, and the drive's colon belongs to the file; without a port it is 3050.
  // DIVEVIZORE isn't in the settings, yet leads to the same database as zeltlite_lku.
  struct {
    QString name;
    DatabaseAlias::Engine engine;
    QString host;
    int port;
    QString file;
  } const cases[] = {
      {"zeltlite_lku", DatabaseAlias::Engine::SQLite, "", 3050, "/srv/my site.db"},
      {"DIVEVIZORE", DatabaseAlias::Engine::SQLite, "", 3050, "/srv/my site.db"},
      {"local", DatabaseAlias::Engine::Firebird, "", 3050, "/srv/a.FDB"},
      {"server", DatabaseAlias::Engine::Firebird, "db.example", 3050, "/srv/m.fdb"},
      {"port", DatabaseAlias::Engine::Firebird, "db.example", 3051, "C:\\morva.fdb"},
  };
  for (const auto& expected : cases) {
    const auto alias = findAlias(expected.name);
    ASSERT_TRUE(alias) << expected.name.toStdString();
    EXPECT_EQ(alias->engine, expected.engine);
    EXPECT_EQ(alias->host, expected.host);
    EXPECT_EQ(alias->port, expected.port);
    EXPECT_EQ(alias->database, expected.file);
    // Storing and finding again must give the same file and port, so the written form has to be
    // read back without loss.
    storeAlias("copy", *alias);
    EXPECT_EQ(findAlias("copy")->database, expected.file);
    EXPECT_EQ(findAlias("copy")->port, expected.port);
  }
  EXPECT_FALSE(findAlias("other"));
}

TEST_F(SettingsTest, TheSiteMovesToTheServerWithItsAlias) {
  TRegistryKey().Write("DatabasePath", "/srv/morva");
  EXPECT_EQ(siteDatabase().database, "/srv/morva/morva.db");
  WriteMasterPassword("a new one");
  // Storing this alias makes it the site's and drops zeltlite_lku, while the master password
  // stays.
  storeAlias("mu_morvadb", {.engine = DatabaseAlias::Engine::Firebird, .database = "/srv/m.fdb", .host = "server"});
  EXPECT_EQ(siteAlias(), "mu_morvadb");
  EXPECT_EQ(siteDatabase().host, "server");
  EXPECT_EQ(siteDatabase().password, "a new one");
  EXPECT_FALSE(findAlias("zeltlite_lku"));
  // An alias that isn't there is an error, not a return to the default file.
  TRegistryKey().Write("DbAlias", "gone");
  EXPECT_THROW(siteDatabase(), SettingsError);
}

TEST_F(SettingsTest, ComPorts) {
  // Without an entry the device number is one lower than the port's, so 4 gives ttyS3.
  EXPECT_EQ(comPortDevice(4), "/dev/ttyS3");
  Settings().setText("Ports", "COM 4", "/dev/ttyUSB7");
  EXPECT_EQ(comPortDevice(4), "/dev/ttyUSB7");
  EXPECT_EQ(comPortOf("/dev/ttyUSB7"), 4);

  // A device without a port number gets one that is then kept.
  const int added = comPortOf("/dev/ttyACM9");
  EXPECT_NE(added, 4);
  EXPECT_EQ(comPortDevice(added), "/dev/ttyACM9");
  EXPECT_EQ(comPortOf("/dev/ttyACM9"), added);
}

TEST_F(SettingsTest, TheFactoryPasswordOfCardProgrammersIsAskedFor) {
  EXPECT_FALSE(IsDefaultProgrammerPwd(""));
  EXPECT_FALSE(IsDefaultProgrammerPwd("0.0.0.0"));
  Settings().setText("Communications", "DefaultProgrammerPassword", "9.8.7.6");
  // The parts are compared as numbers, so 009 equals 9, and three parts are no match.
  EXPECT_TRUE(IsDefaultProgrammerPwd("009.8.7.6"));
  EXPECT_FALSE(IsDefaultProgrammerPwd("9.8.7.5"));
  EXPECT_FALSE(IsDefaultProgrammerPwd("9.8.7"));
}

TEST_F(SettingsTest, TheMasterPasswordIsKeptScrambled) {
  EXPECT_EQ(ReadMasterPassword(), "quillbeam");
  // An unscrambled value in the file is read as it stands.
  TRegistryKey().Write("SYSPASSWORD", "quillbeam");
  EXPECT_EQ(ReadMasterPassword(), "quillbeam");
  for (const QString& password :
       QStringList{"x", QString::fromLatin1("s\xE9same\x01 \x7f"), "12345678901234567890", ""}) {
    WriteMasterPassword(password);
    EXPECT_EQ(ReadMasterPassword(), password);
    EXPECT_TRUE(password.size() < 2 || !text().contains(password.toUtf8()))
        << "a letter may stand in the folder's name";
  }
  // Of 25 characters the first 20 are kept.
  WriteMasterPassword("1234567890123456789012345");
  EXPECT_EQ(ReadMasterPassword(), "12345678901234567890");
}

}  // namespace
