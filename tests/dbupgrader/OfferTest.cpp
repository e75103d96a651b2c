#include <QProcess>

#include "dbupgrader/OldSite.h"
#include "support/BuiltFile.h"
#include "support/Desktop.h"

namespace {

// The main program itself, on a database of another version.
class OfferTest : public OldSite {
 protected:
  int exitCodeAfter(const QString& caption, const QString& key) {
    QProcess program;
    program.start(builtFile("Zeltlite"), QStringList());
    pressUntilGone(caption, key);
    const bool hasEnded = eventually([&] { return program.state() == QProcess::NotRunning; });
    return hasEnded && program.exitStatus() == QProcess::NormalExit ? program.exitCode() : -1;
  }
};

TEST_F(OfferTest, AnOlderDatabaseIsUpdatedOnlyAfterYes) {
  const QByteArray before = checksum();
  EXPECT_EQ(exitCodeAfter("Confirm", "alt+n"), 1);
  EXPECT_EQ(checksum(), before);

  EXPECT_EQ(exitCodeAfter("Confirm", "alt+y"), 0);
  // A look into the database would keep the update out.
  ASSERT_TRUE(eventually([&] { return QFile::exists(folder.filePath("UpdateLog0.txt")); }));
  EXPECT_TRUE(isUpdated());
  EXPECT_TRUE(eventually([] { return !hasKeyboard("Morva Database Update"); }));
}

TEST_F(OfferTest, ANewerDatabaseIsRefusedAndNotRepaired) {
  stamp("99");
  sql({"ALTER TABLE AREA ADD COLUMN LATER TEXT"});
  const QByteArray before = checksum();
  EXPECT_EQ(exitCodeAfter("Error", "Return"), 1);
  EXPECT_EQ(checksum(), before);
}

}  // namespace
