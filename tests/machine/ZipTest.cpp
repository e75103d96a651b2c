#include "machine/Zip.h"

#include <gtest/gtest.h>
#include <quazip/quazip.h>
#include <quazip/quazipfile.h>

#include <QDir>
#include <QRandomGenerator>
#include <QTemporaryDir>

namespace {

class ZipTest : public testing::Test {
 protected:
  QString file(const QString& name, const QByteArray& content) {
    QFile file(folder_.filePath(name));
    EXPECT_TRUE(file.open(QFile::WriteOnly));
    file.write(content);
    return file.fileName();
  }
  QByteArray content(const QString& path) {
    QFile file(path);
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray("missing");
  }

  QTemporaryDir folder_;
  QString archive_ = folder_.filePath("a.zip");
};

TEST_F(ZipTest, PacksAndUnpacks) {
  QByteArray large(3'000'001, '\0');
  QRandomGenerator random(7);
  for (char& byte : large) byte = char(random.bounded(256));
  int last = 0;
  EXPECT_TRUE(zipFiles(archive_, {file("bak_ü.db", large), file("empty.txt", "")}, 5, [&](int percent) {
    EXPECT_GE(percent, last);
    last = percent;
    return true;
  }));
  EXPECT_EQ(last, 100);
  EXPECT_EQ(unzipFirst(archive_, large.size()), large);
  EXPECT_THROW(unzipFirst(archive_, large.size() - 1), ZipError);

  const QStringList files = unzipFiles(archive_, folder_.filePath("out"));
  ASSERT_EQ(files, QStringList({folder_.filePath("out/bak_ü.db"), folder_.filePath("out/empty.txt")}));
  EXPECT_EQ(content(files[0]), large);
  EXPECT_EQ(content(files[1]), "");
}

TEST_F(ZipTest, AnEndedOrFailedArchiveLeavesTheOldOne) {
  file("a.zip", "the old one");
  EXPECT_FALSE(zipFiles(archive_, {file("b", "b")}, 5, [](int) { return false; }));
  EXPECT_THROW(zipFiles(archive_, {folder_.filePath("none")}), ZipError);
  EXPECT_EQ(content(archive_), "the old one");
  EXPECT_THROW(unzipFiles(archive_, folder_.path()), ZipError);
}

TEST_F(ZipTest, ADamagedFileIsReported) {
  zipFiles(archive_, {file("b", QByteArray(1000, 'b') + "c")});
  QByteArray bytes = content(archive_);
  const int content = 30 + bytes[26] + bytes[28];  // behind the entry's header, name and extra field
  bytes[content + 3] = char(bytes[content + 3] ^ 1);
  file("a.zip", bytes);
  EXPECT_THROW(unzipFiles(archive_, folder_.filePath("out")), ZipError);
  EXPECT_FALSE(QFile::exists(folder_.filePath("out/b")));
}

TEST_F(ZipTest, EntriesStayInTheFolder) {
  for (const QString name : {"../b", "/b", "x/../../b", "..\\b"}) {
    QuaZip zip(archive_);
    ASSERT_TRUE(zip.open(QuaZip::mdCreate));
    QuaZipFile entry(&zip);
    ASSERT_TRUE(entry.open(QIODevice::WriteOnly, QuaZipNewInfo(name)));
    entry.write("b");
    entry.close();
    zip.close();
    try {
      for (const QString& written : unzipFiles(archive_, folder_.filePath("out")))
        EXPECT_TRUE(written.startsWith(folder_.filePath("out/"))) << written.toStdString();
    } catch (const ZipError&) {
    }
    EXPECT_FALSE(QFile::exists(folder_.filePath("b"))) << name.toStdString();
  }
}

}  // namespace
