
#include "dbupgrader/OldSite.h"
#include "support/BuiltProgram.h"
#include "support/Desktop.h"

namespace {

// The main program itself, on a database of another version.
class OfferTest : public OldSite {
 protected:
  int exitCodeAfter(const QString& caption, const QString& key) {
    BuiltProgram program("Zeltlite");
    pressUntilGone(caption, key);
    return program.awaitExitCode();
  }
};

TEST_F(OfferTest, AnOlderDatabaseIsUpdatedOnlyAfterYes) {
  const QByteArray before = checksum();
  EXPECT_EQ(exitCodeAfter("Confirm", "alt+n"), 1);
  EXPECT_EQ(checksum(), before);

  EXPECT_EQ(exitCodeAfter("Confirm", "alt+y"), 0);
  // A look into the database would keep the update out.
  ASSERT_TRUE(comesTrue([&] { return QFile::exists(folder.filePath("UpdateLog0.txt")); }));
  EXPECT_TRUE(isUpdated());
  EXPECT_TRUE(comesTrue([] { return !hasKeyboard("Morva Database Update"); }));
}

TEST_F(OfferTest, ANewerDatabaseIsRefusedAndNotRepaired) {
  stamp("99");
  sql({"ALTER TABLE AREA ADD COLUMN LATER TEXT"});
  const QByteArray before = checksum();
  EXPECT_EQ(exitCodeAfter("Error", "Return"), 1);
  EXPECT_EQ(checksum(), before);
}

}  // namespace
