/*
 * Drives the log library through its exported functions and compares the bytes of the ring file
 * and of its text copy. The fixture loads the library into the test process, and OpenForWriting or
 * OpenForReading comes before the calls that log or read. The ring file is a header of four
 * little-endian 32-bit numbers (slots, used slots, slot length, next slot) with the slots behind
 * it. The text copy appears on Close or on unloading.
 */
#include <dlfcn.h>

#include <QSysInfo>
#include <QTemporaryDir>

#include "libraries/Hosted.h"
#include "machine/programs/InstanceLock.h"
#include "support/Files.h"

using testing::ContainsRegex;
using testing::UnorderedElementsAre;

namespace {

// Unloading happens in the destructor's body, while the folder still exists, because the library
// may write its text copy then.
class Logstore : public testing::Test {
 protected:
  Logstore() { QLocale::setDefault(QLocale(QLocale::German, QLocale::Germany)); }
  ~Logstore() override {
    if (library) dlclose(library);
    QLocale::setDefault(QLocale::system());
  }

  // Result has to be named since it can't be deduced; the argument types form the function's type
  // and must match the exported signature.
  template <class Result = void, class... Arguments>
  Result call(const char* name, Arguments... arguments) {
    return reinterpret_cast<Result (*)(Arguments...)>(dlsym(library, name))(arguments...);
  }
  bool openForWriting(int lines, int length) {
    return call<bool>("OpenForWriting", ring.constData(), lines, length, text.constData());
  }
  QByteArray line(int index, int length) {
    QByteArray buffer(length, '?');
    call("GetLogLine", index, buffer.data(), length);
    return buffer;
  }

  void* library = dlopen(qPrintable(builtFile("logstore.so")), RTLD_NOW);
  QTemporaryDir folder;
  const QByteArray ring = folder.filePath("ring.rld").toUtf8();
  const QByteArray text = folder.filePath(QString(100, 'n') + ".log").toUtf8();
};

TEST_F(Logstore, ShowsItsFunctionsAndNothingElse) {
  EXPECT_THAT(exportsOf("logstore.so"),
              UnorderedElementsAre("OpenForWriting", "OpenForReading", "Close", "GetLogLineLength", "GetTotalLogLines",
                                   "GetLogLine", "LogMessage", "GetMachineName", "ProcRunning"));
}

TEST_F(Logstore, TheNewestMessageTakesTheOldestSlot) {
  ASSERT_TRUE(openForWriting(3, 32));
  EXPECT_EQ(fileContent(ring).size(), 16);
  call("LogMessage", "one");
  EXPECT_EQ(fileContent(ring).size(), 48);
  for (const char* message : {"two", "\xff much too long for a slot", "four"}) call("LogMessage", message);

  const QByteArray file = fileContent(ring);
  ASSERT_EQ(file.size(), 112);
  // Four messages went into three slots: the fourth overwrote slot 0, so slot 1 is next.
  EXPECT_EQ(file.left(16).toHex(), "03000000030000002000000001000000");
  // Date, time and text take 24 bytes from offset 16, and zeros fill the slot up to 48.
  EXPECT_THAT(file.mid(16).constData(), ContainsRegex("^[0-9.]{8} [0-9]{2}:[0-9]{2}:[0-9]{2} - four$"));
  EXPECT_EQ(file.mid(40, 8), QByteArray(8, '\0'));
  EXPECT_EQ(file.right(12), "\xff much too l");
  EXPECT_EQ(call<int>("GetTotalLogLines"), 3);

  call("Close");
  // Lines follow slot order, not age, and lose their zero padding.
  EXPECT_EQ(fileContent(text), file.mid(16, 24) + "\r\n" + file.mid(48, 23) + "\r\n" + file.right(32) + "\r\n");
  EXPECT_EQ(call<int>("GetTotalLogLines"), 0);
  EXPECT_EQ(call<int>("GetLogLineLength"), 0);
}

TEST_F(Logstore, ReadsWhatItWroteAndChangesNothing) {
  ASSERT_TRUE(openForWriting(3, 32));
  for (const char* message : {"one", "two"}) call("LogMessage", message);
  ASSERT_TRUE(call<bool>("OpenForReading", ring.constData()));
  const QByteArray file = fileContent(ring);
  call("LogMessage", "three");

  EXPECT_EQ(fileContent(ring), file);
  EXPECT_EQ(call<int>("GetTotalLogLines"), 2);
  EXPECT_EQ(call<int>("GetLogLineLength"), 32);
  EXPECT_EQ(line(0, 40), file.mid(16, 40));
  EXPECT_EQ(line(1, 34), file.right(32) + "??");
  EXPECT_EQ(line(-1, 2), "??");
  EXPECT_EQ(line(INT_MAX, 2), "??");
}

TEST_F(Logstore, RefusesSizesAndHeadersThatMakeNoSense) {
  EXPECT_FALSE(openForWriting(0, 32));
  EXPECT_FALSE(openForWriting(3, -1));
  EXPECT_FALSE(call<bool>("OpenForReading", ring.constData()));
  const auto opens = [&](const char* header) {
    putFile(ring, QByteArray::fromHex(header) + "slot");
    return call<bool>("OpenForReading", ring.constData());
  };
  // After the empty header come: two used slots but data for one, a length far beyond the file,
  // length 0, a negative count, next slot 2 of 2, and two lines in one slot.
  for (const char* header : {"", "02000000 02000000 04000000 00000000", "02000000 01000000 ffffff7f 01000000",
                             "02000000 01000000 00000000 01000000", "02000000 ffffffff 04000000 01000000",
                             "02000000 01000000 04000000 02000000", "01000000 02000000 01000000 00000000"}) {
    EXPECT_FALSE(opens(header)) << header;
    EXPECT_EQ(call<int>("GetLogLineLength"), 0) << header;
  }
  EXPECT_TRUE(opens("02000000 01000000 04000000 01000000"));
}

TEST_F(Logstore, UnloadingWritesTheCopyOfALogThatHasLines) {
  ASSERT_TRUE(openForWriting(3, 32));
  ASSERT_TRUE(openForWriting(3, 32));
  EXPECT_FALSE(QFile::exists(text));
  call("LogMessage", "last");
  dlclose(std::exchange(library, nullptr));
  EXPECT_TRUE(fileContent(text).endsWith(" - last\r\n"));
}

TEST_F(Logstore, TellsTheMachineAndWhatRunsOnIt) {
  // 15 characters and the ending zero fill 16 bytes; the 17th shows that nothing is written
  // beyond.
  QByteArray name(17, '?');
  call("GetMachineName", name.data());
  EXPECT_EQ(QString(name.constData()), QSysInfo::machineHostName().left(15));
  EXPECT_EQ(name.back(), '?');

  EXPECT_EQ(hosted("logstore.so", {"ProcRunning", "MorvaMainApp"}), "0");
  const InstanceLock running("MorvaMainApp");
  EXPECT_EQ(hosted("logstore.so", {"ProcRunning", "MorvaMainApp"}), "1");
}

}  // namespace
