/*
 * Checks process lookup and start, messages and locks between program instances, temporary
 * folders, disk sizes and the reading of image files. Notifications arrive as Qt signals, so the
 * tests attach a QSignalSpy before causing one and then wait, which runs the event loop. Locks and
 * the user id belong to the whole process, so a test gives them back before it ends.
 */
#include "machine/programs/Programs.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <QCoreApplication>
#include <QDir>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QThread>
#include <csignal>

#include "machine/devices/TFileHandling.h"
#include "machine/files/Folders.h"
#include "machine/files/UnnamedFile.h"
#include "machine/programs/InstanceLock.h"
#include "machine/programs/SessionEnd.h"
#include "machine/programs/WindowMessages.h"
#include "support/Waiting.h"

// Names match in any case and with a full path, but not in part. startProgram answers with
// something true when it fails.
TEST(Programs, AreFoundWhileTheyRun) {
  EXPECT_TRUE(IsProcessRunning("TEST_MACHINE"));
  EXPECT_TRUE(IsProcessRunning(QCoreApplication::applicationFilePath()));
  EXPECT_FALSE(IsProcessRunning("test_machin"));
  EXPECT_FALSE(startProgram("true", {}));
  EXPECT_TRUE(startProgram("no such program", {}));
  EXPECT_EQ(FormatProgramVersion(), "R10.06.00 Build 00");
}

TEST(Programs, OnlyThoseThatWereStartedHereCountAsStarted) {
  const QTemporaryDir folder;
  EXPECT_FALSE(isStartedProgramRunning("test_machine"));
  // The folder's path arrives as $0, so the shell runs until the folder is removed.
  ASSERT_FALSE(startProgram("sh", {"-c", R"(while [ -d "$0" ]; do sleep 0.05; done)", folder.path()}));
  EXPECT_TRUE(isStartedProgramRunning("sh"));
  EXPECT_FALSE(isStartedProgramRunning("histview"));
  QDir().rmdir(folder.path());
  QDeadlineTimer patience(kPatience);
  while (isStartedProgramRunning("sh") && !patience.hasExpired()) QThread::msleep(10);
  EXPECT_FALSE(isStartedProgramRunning("sh"));
}

TEST(WindowMessages, ArriveInTheirOrderAndNeedNoListener) {
  WindowMessages::post(WindowMessages::ownHandle(), 1, 2, 3);
  // The message posted before this receiver existed is lost; the first one received below is
  // number 0.
  WindowMessages receiver;
  QSignalSpy received(&receiver, &WindowMessages::received);
  for (int i = 0; i < 20; ++i) WindowMessages::post(WindowMessages::ownHandle(), 1374, i, -i);
  while (received.size() < 20) ASSERT_TRUE(received.wait(kPatience));
  for (int i = 0; i < 20; ++i) EXPECT_EQ(received[i], QVariantList({1374, i, -i}));
}

TEST(InstanceLock, IsHeldByOneUntilItGoes) {
  auto first = std::make_unique<InstanceLock>("MorvaMainApp");
  QSignalSpy again(first.get(), &InstanceLock::startedAgain);
  EXPECT_TRUE(first->isHeld());
  EXPECT_TRUE(InstanceLock::isTaken("MorvaMainApp"));
  EXPECT_FALSE(InstanceLock::isTaken("backupkeeperApp"));
  EXPECT_FALSE(again.wait(50));

  // The temporary lock doesn't get the name, but its attempt is told to the holder.
  EXPECT_FALSE(InstanceLock("MorvaMainApp").isHeld());
  EXPECT_TRUE(again.wait());

  first.reset();
  EXPECT_FALSE(InstanceLock::isTaken("MorvaMainApp"));
  EXPECT_TRUE(InstanceLock("MorvaMainApp").isHeld());
}

TEST(InstanceLock, TakesAWishFromTheSameUserOnly) {
  InstanceLock lock("backupkeeperApp");
  QSignalSpy asked(&lock, &InstanceLock::asked), again(&lock, &InstanceLock::startedAgain);
  EXPECT_TRUE(InstanceLock::ask("backupkeeperApp", "AutoRestore"));
  ASSERT_TRUE(asked.wait());
  EXPECT_EQ(asked[0][0], QByteArray("AutoRestore"));

  // Only the effective user changes, so root can take it back below. The refused wish reaches the
  // holder as a mere second start.
  if (seteuid(65534) != 0) GTEST_SKIP() << "Only root can be somebody else";
  EXPECT_FALSE(InstanceLock::ask("backupkeeperApp", "AutoRestore"));
  ASSERT_EQ(seteuid(0), 0);
  EXPECT_TRUE(again.wait());
  EXPECT_EQ(asked.size(), 1);
}

TEST(SessionEnd, IsAskedBySignals) {
  SessionEnd end;
  QSignalSpy asked(&end, &SessionEnd::asked);
  // SessionEnd has to exist by now, or the signal would end the test program.
  raise(SIGTERM);
  EXPECT_TRUE(asked.wait());
}

TEST(Folders, TemporaryOnesGoWhenNobodyUsesThem) {
  const QString first = GetFreeTempDir(), second = GetFreeTempDir();
  EXPECT_NE(first, second);
  // Two levels up lie the folders of other processes; tmp-left looks like one whose process has
  // ended.
  QDir others(first + "/../..");
  ASSERT_TRUE(others.mkpath("tmp-left/1"));
  RemoveLockFiles();
  EXPECT_FALSE(others.exists("tmp-left"));
  EXPECT_TRUE(QDir(first).exists());
}

// Whatever folder is given gets removed afterwards. In a process that has no folder of its own yet.
TEST(FoldersDeathTest, WithoutRoomNoOtherFolderPassesForATemporaryOne) {
  const auto isRefusedUntilThereIsRoom = [] {
    const QByteArray cache = qgetenv("XDG_CACHE_HOME");
    // Nothing can be created below a device file, so the first request throws; the second shows
    // that the failure isn't remembered.
    qputenv("XDG_CACHE_HOME", "/dev/null");
    try {
      GetFreeTempDir();
      return false;
    } catch (const FileError&) {
      qputenv("XDG_CACHE_HOME", cache);
      return GetFreeTempDir().startsWith(cache + "/Morva/tmp-");
    }
  };
  // Runs in a child process, whose environment changes don't reach this one. The suite's DeathTest
  // ending makes googletest run it before the others.
  EXPECT_EXIT(std::_Exit(isRefusedUntilThereIsRoom() ? 0 : 1), testing::ExitedWithCode(0), "");
}

TEST(Folders, DiskSizes) {
  EXPECT_GT(GetDiskFreeBytes("/"), 0);
  EXPECT_DOUBLE_EQ(DiskPercentToBytes("/", 50), GetDiskSizeBytes("/") / 2);
  EXPECT_LT(GetDiskFreeBytes("/no such folder"), 0);
}

TEST(TFileHandling, ReadsHeaderAndBlocks) {
  const QByteArray bytes = "xxver=V10-06.12250;pcb=BRD7301;" + QByteArray(100, 'z') + "ver=no";
  TFileHandling image("a.bin", bytes);
  EXPECT_EQ(image.VersionText, "V10-06.12250");
  EXPECT_EQ(image.BoardCode, "BRD7301");
  EXPECT_EQ(image.GetByte(2), 'v');
  EXPECT_EQ(image.GetByte(bytes.size()), 0);
  EXPECT_EQ(image.Next(bytes.size() - 1).size(), bytes.size() - 1);
  EXPECT_TRUE(image.HasMore());
  EXPECT_EQ(image.Next(10), QByteArrayView("o"));
  EXPECT_FALSE(image.HasMore());
  // At offset 100 the field lies beyond the part that is searched.
  EXPECT_EQ(TFileHandling("b.bin", QByteArray(100, ' ') + "pcb=BRD7301").BoardCode, "");
}
