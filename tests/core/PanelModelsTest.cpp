/*
 * Checks that the node type and the model looked up for a panel follow its DROVA row at once,
 * whether the row changes through the same connection, in a transaction that is rolled back or
 * through a second connection.
 */
#include "core/records/PanelModels.h"

#include <gtest/gtest.h>

#include "support/TestDatabase.h"
#include "support/Waiting.h"

namespace {

TEST(PanelModelsTest, TheStoredModelCountsAtOnceWhoeverChangesIt) {
  TestDatabase database;
  const PanelModels models(*database);
  const auto store = [](TMyDatabase& by, int panel, const QVariant& nodeType) {
    by.upsert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"NODETYPE", nodeType}});
  };

  struct Case {
    QVariant stored;
    int nodeType;
    PanelModel model;
  };
  const Case cases[] = {{2, 2, PanelModel::Drovanteer10},
                        {0, 0, PanelModel::Drovanteer10Before06},
                        {1, 1, PanelModel::V8},
                        {5, 5, PanelModel::V8},
                        {QVariant(), 2, PanelModel::Drovanteer10}};
  // Panel 7 has no row yet and counts as node type 2, as it does with a null in the last case.
  EXPECT_EQ(models.GetNodeType(1, 7), 2);
  for (const Case& each : cases) {
    store(*database, 7, each.stored);
    EXPECT_EQ(models.GetNodeType(1, 7), each.nodeType);
    EXPECT_EQ(models.model(1, 7), each.model);
  }

  {
    Transaction transaction(*database);
    store(*database, 7, 1);
    EXPECT_EQ(models.GetNodeType(1, 7), 1);
  }
  // Without a commit the 1 is undone, and the null stored before it reads as 2 again.
  EXPECT_EQ(models.GetNodeType(1, 7), 2);

  TMyDatabase other(database.alias());
  store(other, 7, 0);
  EXPECT_TRUE(comesTrue([&] { return models.GetNodeType(1, 7) == 0; }));
}

}  // namespace
