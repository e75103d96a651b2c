/*
 * Packs files into ZIP archives, single or split into volumes, and checks them with the program's
 * own reader and with 7zz and zip. Volumes are named a.z01, a.z02 and so on, with a.zip as the
 * last, and a ZipTarget's callback gives the folder and size limit for a volume's number. Many
 * tests pack noise through the fixture, check names and sizes, then compare the unpacked bytes
 * with the sources. Working files lie in one temporary folder, which is also where the tools run.
 */
#include "machine/zip/Zip.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QProcess>
#include <QRandomGenerator>
#include <QTemporaryDir>

#include "support/Unzip.h"

namespace {

class ZipTest : public testing::Test {
 protected:
  QString file(const QString& name, const QByteArray& content) {
    QFile file(folder_.filePath(name));
    EXPECT_TRUE(file.open(QFile::WriteOnly));
    file.write(content);
    return file.fileName();
  }
  // A missing file gives a text of its own, to tell it from an empty one.
  QByteArray content(const QString& path) {
    QFile file(path);
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray("missing");
  }
  // Noise hardly shrinks when packed, so sizes of archives can be foreseen; the size as seed gives
  // the same bytes in each run.
  static QByteArray noise(int size) {
    QByteArray bytes(size, '\0');
    QRandomGenerator random(size);
    for (char& byte : bytes) byte = char(random.bounded(256));
    return bytes;
  }
  QStringList names(const QString& pattern) { return QDir(folder_.path()).entryList({pattern}, QDir::Files); }
  // Numbers start at 1: with sizes 70'000 and 100'000, volume 3 gets 100'000. The list is captured
  // by copy, since the callback outlives this call.
  ZipTarget volumesOf(const QList<qint64>& sizes) {  // the last size holds for all that follow
    return {"a.zip", [=, this](int number) {
              return ZipVolume{folder_.path(), sizes.value(number - 1, sizes.last())};
            }};
  }
  QString run(const QString& program, const QStringList& arguments) {
    QProcess tool;
    tool.setWorkingDirectory(folder_.path());
    tool.setProcessChannelMode(QProcess::MergedChannels);
    tool.start(program, arguments);
    tool.closeWriteChannel();
    EXPECT_TRUE(tool.waitForFinished(-1)) << program.toStdString();
    const QString said = tool.readAll();
    EXPECT_EQ(tool.exitCode(), 0) << said.toStdString();
    return said;
  }
  void expectSoundTo7zz() {
    const QString said = run("7zz", {"t", "a.zip"});
    EXPECT_TRUE(said.contains("Everything is Ok") && !said.contains("warning", Qt::CaseInsensitive) &&
                !said.contains("error", Qt::CaseInsensitive))
        << said.toStdString();
  }
  void expectHolds(const QString& archive, const std::vector<ZipSource>& files) {
    ZipReader zip(archive);
    ASSERT_EQ(zip.entries().size(), files.size());
    for (const ZipReader::Entry& entry : zip.entries()) {
      QByteArray bytes;
      zip.read(entry, [&](const QByteArray& block) { bytes += block; });
      // Compared outside the macro, so a failure doesn't print megabytes.
      ASSERT_TRUE(bytes == content(files[entry.index].file)) << entry.name.toStdString();
    }
  }
  // Gives the error's text, or nothing if the archive unpacks.
  QString refusal(const QString& archive) try {
    unzipFiles(archive, folder_.filePath("out"));
    return {};
  } catch (const ZipError& error) {
    return error.what();
  }

  QTemporaryDir folder_;
  QString archive_ = folder_.filePath("a.zip");
};

TEST_F(ZipTest, PacksAndUnpacks) {
  const QByteArray large = noise(3'000'001);
  int last = 0;
  EXPECT_TRUE(zipFiles(archive_, {file("bak_ü.db", large), file("empty.txt", "")}, 5, [&](int percent) {
    EXPECT_GE(percent, last);
    last = percent;
    return true;
  }));
  EXPECT_EQ(last, 100);
  expectSoundTo7zz();
  EXPECT_EQ(unzipFirst(archive_, large.size()), large);
  // The limit may equal the size but not be below it.
  EXPECT_THROW(unzipFirst(archive_, large.size() - 1), ZipError);

  const QStringList files = unzipFiles(archive_, folder_.filePath("out"));
  ASSERT_EQ(files, QStringList({folder_.filePath("out/bak_ü.db"), folder_.filePath("out/empty.txt")}));
  EXPECT_EQ(content(files[0]), large);
  EXPECT_EQ(content(files[1]), "");
}

TEST_F(ZipTest, AnEndedOrFailedArchiveLeavesTheOldOne) {
  file("a.zip", "the old one");
  // A progress callback that answers false ends the packing without an error.
  EXPECT_FALSE(zipFiles(archive_, {file("b", "b")}, 5, [](int) { return false; }));
  EXPECT_THROW(zipFiles(archive_, {folder_.filePath("none")}), ZipError);
  EXPECT_EQ(content(archive_), "the old one");
  EXPECT_THROW(unzipFiles(archive_, folder_.path()), ZipError);
}

TEST_F(ZipTest, ADamagedFileIsReported) {
  zipFiles(archive_, {file("b", QByteArray(1000, 'b') + "c")});
  QByteArray bytes = content(archive_);
  // Bytes 26 and 28 hold the low parts of the name's and the extra field's lengths. From here on
  // this number hides the method content().
  const int content = 30 + bytes[26] + bytes[28];  // behind the entry's header, name and extra field
  bytes[content + 3] = char(bytes[content + 3] ^ 1);
  file("a.zip", bytes);
  EXPECT_THROW(unzipFiles(archive_, folder_.filePath("out")), ZipError);
  EXPECT_FALSE(QFile::exists(folder_.filePath("out/b")));
}

TEST_F(ZipTest, OtherProgramsReadVolumesOfUnequalSize) {
  const std::vector<ZipSource> files{{file("b", noise(200'000))}, {file("c", "")}, {file("d", noise(150'000)), "e/d"}};
  // The first four limits hold 326'000 of about 350'000 bytes, so the rest makes a fifth volume,
  // a.zip.
  ASSERT_TRUE(zipFiles(volumesOf({70'000, 100'000, 66'000, 90'000}), files, 5));
  EXPECT_EQ(names("a.*"), QStringList({"a.z01", "a.z02", "a.z03", "a.z04", "a.zip"}));
  EXPECT_EQ(content(folder_.filePath("a.z02")).size(), 100'000);
  EXPECT_EQ(content(folder_.filePath("a.z01")).first(4), QByteArray::fromHex("504B0708"));
  expectSoundTo7zz();
  expectHolds(archive_, files);
  // A volume in the middle leads to the whole archive too.
  expectHolds(folder_.filePath("a.z02"), files);
  EXPECT_EQ(ZipReader(archive_).entries().back().name, "e/d");
}

TEST_F(ZipTest, NoHeaderIsCutWhereverAVolumeEnds) {
  const std::vector<ZipSource> files{{file("b", noise(70'000))}, {file("c", "short")}};
  zipFiles(volumesOf({1 << 20}), files, 5);
  ASSERT_EQ(names("a.*"), QStringList{"a.zip"});
  const qint64 whole = content(archive_).size();
  // Sixteen sizes, from the whole down to 195 bytes less, move the cut through the archive's tail,
  // where the directory lies.
  for (qint64 size = whole; size > whole - 200; size -= 13) {
    SCOPED_TRACE(size);
    zipFiles(volumesOf({size}), files, 5);
    EXPECT_EQ(names("a.*").size(), size == whole ? 1 : 2);
    for (const QString& volume : zipVolumes(archive_)) EXPECT_LE(QFileInfo(volume).size(), size);
    expectSoundTo7zz();
    expectHolds(archive_, files);
    // A split size of 0 makes zip join the volumes into one file.
    run("zip", {"-s", "0", "a.zip", "--out", "joined.zip"});
    expectHolds(folder_.filePath("joined.zip"), files);
    QFile::remove(folder_.filePath("joined.zip"));
  }
}

TEST_F(ZipTest, ADirectoryMayBeLongerThanAVolume) {
  std::vector<ZipSource> files;
  const QString small = file("b", "b");
  // A directory entry takes 46 bytes and its name, so 600 of them take at least 147,600.
  for (int i = 0; i < 600; ++i) files.push_back({small, QString::number(i).leftJustified(200, 'x')});
  zipFiles(volumesOf({ZipTarget::kSmallestVolume}), files, 1);
  expectSoundTo7zz();
  expectHolds(archive_, files);
}

TEST_F(ZipTest, VolumesOfAnotherProgramAreReadAndAMissingOneIsNamed) {
  const std::vector<ZipSource> files{{file("b", noise(100'000))}, {file("c", noise(90'000))}};
  for (const QString zip64 : {"-fz", "-fz-"}) {
    // Otherwise zip would find the archive of the round before and update it.
    for (const QString& volume : zipVolumes(archive_)) QFile::remove(volume);
    run("zip", {zip64, "-s", "64k", "a.zip", "b", "c"});
    expectHolds(archive_, files);
  }
  // The volume had 64 KiB, so its end is now missing.
  QFile::resize(folder_.filePath("a.z02"), 60'000);
  EXPECT_TRUE(refusal(archive_).contains("damaged"));
  QFile::remove(folder_.filePath("a.z02"));
  EXPECT_EQ(refusal(archive_), "A volume of the archive is missing: " + folder_.filePath("a.z02"));
  QFile::remove(archive_);
  EXPECT_EQ(refusal(folder_.filePath("a.z01")), "A volume of the archive is missing: " + archive_);
}

TEST_F(ZipTest, OlderVolumesGoOnlyWithACompleteArchiveAndStrangersStay) {
  const std::vector<ZipSource> older{{file("b", noise(300'000))}}, newer{{file("c", noise(100'000))}};
  file("a.txt", "a stranger");
  file("ba.z01", "another");
  zipFiles(volumesOf({70'000}), older, 5);
  // Volume 2 gets size 0, so packing fails, and the older archive must still be whole.
  EXPECT_THROW(zipFiles(volumesOf({70'000, 0}), newer, 5), ZipError);
  expectHolds(archive_, older);

  ZipTarget target = volumesOf({70'000});
  target.accessOf = newer[0].file;
  QFile::setPermissions(target.accessOf, QFile::ReadOwner | QFile::WriteOwner);
  zipFiles(target, newer, 5);
  // Of the older five volumes a.z02 to a.z04 are gone; a.txt and ba.z01 only resemble volumes.
  EXPECT_EQ(names("*"), QStringList({"a.txt", "a.z01", "a.zip", "b", "ba.z01", "c"}));
  for (const QString& volume : zipVolumes(archive_))
    EXPECT_EQ(QFile::permissions(volume), QFile::permissions(target.accessOf));
}

TEST_F(ZipTest, AVolumeIsCompleteBeforeItsDiskIsChanged) {
  const std::vector<ZipSource> files{{file("b", noise(150'000))}};
  const QDir disk(folder_.filePath("disk"));
  disk.mkpath(".");
  // Empties the disk whenever a volume is asked for, as a person changing disks would, so the one
  // before has to be finished by then.
  const auto changeDisk = [&](int) {
    for (const QString& name : disk.entryList(QDir::Files)) QFile::rename(disk.filePath(name), folder_.filePath(name));
    return ZipVolume{disk.path(), 70'000};
  };
  zipFiles({.name = "a.zip", .volume = changeDisk, .changesDisks = true}, files, 5);
  // The last volume is followed by no further request, so it is moved here.
  changeDisk(0);
  EXPECT_EQ(names("*"), QStringList({"a.z01", "a.z02", "a.zip", "b"}));
  expectHolds(archive_, files);
}

}  // namespace
