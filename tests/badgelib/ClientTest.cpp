/*
 * Runs the card client as a separate process and drives it one text line at a time, so that the
 * library is tested through its exports. The fixture writes the registry values and CSV files;
 * start then picks a connection kind, call trades one line for one answer, and end closes the pipe
 * and checks the exit code. The last test does without the client and asks the data module
 * directly.
 */
#include "Cards.h"
#include "badgelib/data/TZeltDataModule.h"
#include "machine/TRegistryKey.h"
#include "support/BuiltProgram.h"

namespace {

// The other product's client, as a program of its own that loads the library by its file name.
struct ClientTest : testing::Test {
  QTemporaryDir folder;
  TestPrinters printers;
  BuiltProgram client;
  QStringList heard;

  ClientTest() {
    TRegistryKey().Write("DatabasePath", folder.path());
    for (const char* setting : {"localdb", "imagedir"})
      TRegistryKey("SOFTWARE/Pelar/Quaystrand").Write(setting, folder.path());
    putFile(folder.filePath("User.csv"), "NAMEA,USERNUMBER,PIN\n\"Lind, Clara\",7,4711\nBen,8,\n");
    putFile(folder.filePath("default.csv"), "NAMEA,USERNUMBER\nSample Person,-1\n");
  }
  void start(int kind) {
    client.start("cardclient");
    call(QString("SetConnectionType %1").arg(kind));
  }
  // Lines without a leading '=' are callbacks printed while the call ran; they go to heard,
  // trimmed, so an event without data leaves no space at its end. Silence for kPatience gives "no
  // answer" instead of a hang.
  QString call(const QString& line) {
    client.write(line.toUtf8() + '\n');
    while (client.canReadLine() || client.waitForReadyRead(kPatience)) {
      if (!client.canReadLine()) continue;
      const QString answer = QString::fromUtf8(client.readLine());
      if (answer.startsWith('=')) return answer.mid(1).trimmed();
      heard += answer.trimmed();
    }
    return "no answer";
  }
  bool prints(const QString& text) {
    return comesTrue([&] {
      // Print may not be ready at the first press, so it is pressed again while nothing is
      // printed; once there is paper, another press would add a second job.
      if (printers.paper().isEmpty()) call("Press Print");
      return comesTrue([&] { return printers.paper().contains(text); }, 1000);
    });
  }
  void end() {
    // End of input makes the client leave its event loop with 0 and call DeinstallDLL.
    client.closeWriteChannel();
    EXPECT_EQ(client.awaitExitCode(), 0);
  }
};

TEST_F(ClientTest, DesignsACardAndHearsOfIt) {
  start(1);
  for (const char* name : {"InstallDLL", "InstallDLL1"}) EXPECT_EQ(call(QString("Exports ") + name), "1");
  EXPECT_EQ(call("GetVersionNo"), "R02.00.01");
  EXPECT_EQ(call("NewCard"), "0");
  call("InstallDLL2");
  call("AddCallback");
  call("InstallDLL2");
  EXPECT_TRUE(comesTrue([&] { return call("DefaultPrinterAvailable") == "1"; }));
  call("DisplayCardEditor");
  call("DisplayCardEditor");
  EXPECT_EQ(call("Windows"), "Client|ZELT Client Card Editor");
  call("NewCard");
  EXPECT_EQ(call("Windows"), "Client|Quaystrand Card Editor : Layout1.QR");
  call("EditCard Visitor.QR");
  call("Press Save Card Layout");
  call("ReadyForEditPreview");
  EXPECT_EQ(call("Windows"), "Client|Quaystrand Card Editor : Visitor.QR|Visitor.QR");
  call("CloseAllWindows");
  EXPECT_EQ(call("Windows"), "Client");
  EXPECT_EQ(heard, (QStringList{"callback 1 " + folder.filePath("Cards/Visitor.QR"), "callback 3"}));
  end();
}

TEST_F(ClientTest, IssuesACard) {
  writeLayout(twoSidedCard("NAMEA + PIN", ItemKind::TmZeltUserImage), dataFile(DataFolder::Cards, "UserCard.QR"));
  start(2);
  call("InstallDLL2");
  call("IssueCard 7");
  // The back's Return follows the name directly: PIN, 4711 in the file, adds nothing to the print.
  EXPECT_TRUE(prints("Lind, Clara Return"));
  call("SetCardFile other.qr");
  call("IssueCard 7");
  EXPECT_TRUE(call("Windows").contains("Could not find required Card Format file."));
  end();
}

TEST_F(ClientTest, WithoutItsUsersNothingOpens) {
  QFile::remove(folder.filePath("User.csv"));
  start(2);
  call("InstallDLL2");
  call("DisplayCardEditor");
  EXPECT_EQ(call("Windows"),
            "Client|Error initialising the KOLT Card dll DB No card writing functions will work. There is no file " +
                folder.filePath("user.csv"));
  end();
}

TEST_F(ClientTest, EachUserHasTheirOwnPictureOrTheBlankOne) {
  // Each file holds its own name, so the bytes tell which one was taken: the bmp before the jpg.
  for (const char* name : {"7.bmp", "7.jpg"}) putFile(folder.filePath(name), name);
  TZeltDataModule data;
  EXPECT_EQ(data.FindUser(1, 7)->bytes("PICTURE"), "7.bmp");
  EXPECT_EQ(data.FindUser(1, 8)->bytes("PICTURE"), "");
  putFile(folder.filePath("blank.bmp"), "blank");
  EXPECT_EQ(data.FindUser(1, 8)->bytes("PICTURE"), "blank");
  EXPECT_EQ(data.PrepareForBadgeEditPreview(1, -1)->text("NAMEA"), "Sample Person");
}

}  // namespace
