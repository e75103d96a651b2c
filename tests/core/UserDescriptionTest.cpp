/*
 * Expects names padded to sixteen characters, with the initial behind the last name or, in a
 * longer one, at the sixteenth place, where it replaces the g of Featherstonehaugh.
 */
#include "core/users/UserDescription.h"

#include <gtest/gtest.h>

TEST(UserDescriptionTest, TheInitialStandsBehindTheLastName) {
  const QString cases[][3] = {
      {"Smith", "John", "SmithJ          "},       {"", "John", "John            "},
      {"Smith", "", "Smith           "},           {"", "", ""},
      {"van der Berg", "Ann", "van der BergA   "}, {"Featherstonehaugh", "Al", "FeatherstonehauAh"}};
  for (const auto& [lastName, firstName, expected] : cases)
    EXPECT_EQ(BuildUserDescription(lastName, firstName), expected);
}
