/*
 * Feeds short lists of lines to the readers of the update list and the mapping, and checks what
 * they accept, normalize and refuse.
 */
#include "dbupgrader/run/UpdateFiles.h"

#include <gmock/gmock.h>

#include "dbupgrader/run/UpdateContext.h"

using namespace testing;

TEST(UpdateFilesTest, AnUnreadableGroupIsNamedAndTheNextOneIsRead) {
  // After the target come groups of four lines. "seven" spoils the group at index 1, counted from
  // 0; reading resumes at B.DB.
  const auto list = UpdateList::fromLines({"2,6", "A.DB", "seven", "2.6", "", "B.DB", "2", "2,55", "", ""});
  EXPECT_EQ(list.target, 2.6);
  EXPECT_THAT(list.unreadable, ElementsAre("The group at line 1 has no readable type."));
  EXPECT_THAT(list.groups, ElementsAre(FieldsAre("B.DB", 2, 2.55, "")));
  EXPECT_THROW(UpdateList::fromLines({}), UpdateError);
}

TEST(UpdateFilesTest, MappingRenamesInAnyCaseAndATablesOwnLineComesFirst) {
  // Zones.db loses its ending and becomes INPUTS; Inputs.Name beats the general Name line, which
  // still serves USERS.
  const auto mapping = Mapping::fromLines({"; a remark", "[Table]", "Zones.db = Inputs", "[Field]", "Name=Description",
                                           "Inputs.Name=Label", "[MasterDetail]", "alrmsys=", "drova=alrmsys"});
  EXPECT_EQ(mapping.table("zones"), "INPUTS");
  EXPECT_EQ(mapping.table("Users"), "USERS");
  EXPECT_EQ(mapping.field("USERS", "name"), "DESCRIPTION");
  EXPECT_EQ(mapping.field("INPUTS", "name"), "LABEL");
  EXPECT_THAT(mapping.copiedFirst(), ElementsAre("ALRMSYS", "DROVA"));
  EXPECT_THROW(Mapping::fromLines({"[Fields]", "A=B"}), UpdateError);
}
