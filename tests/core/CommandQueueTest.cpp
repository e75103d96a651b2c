#include "core/CommandQueue.h"

#include <gtest/gtest.h>

#include "core/TDataModule1.h"
#include "support/TestDatabase.h"
#include "support/ToldShell.h"

namespace {

struct CommandQueueTest : testing::Test {
  TestDatabase database;
  ToldShell shell;
  TDataModule1 site{*database, shell};
  CommandQueue& queue = site.queue;
};

TEST_F(CommandQueueTest, KindOfCommandDecidesTheIdAndLowIdsComeFirst) {
  EXPECT_EQ(queue.NextCommandId({.request = RequestType::Upload}), 140'000);
  EXPECT_EQ(queue.NextCommandId({.request = RequestType::Status}), 100'000);
  EXPECT_EQ(queue.NextCommandId({.request = RequestType::Arm}), 2'000);
  EXPECT_EQ(queue.NextCommandId({.request = RequestType::HangupConnection}), 1);
  EXPECT_EQ(queue.NextCommandId({.request = RequestType::HangupConnection, .record = RecordType::SecurityPassword}),
            2'000);

  queue.AddCommand({.request = RequestType::Upload, .panel = 3});
  queue.AddCommand({.request = RequestType::Arm, .record = RecordType::Area, .panel = 3, .first = 1, .last = 1});
  const auto next = queue.next(1, {3}, QDateTime::currentDateTime());
  ASSERT_TRUE(next);
  EXPECT_EQ(next->request, RequestType::Arm);
  EXPECT_EQ(next->description, "Arm Areas ");
  queue.remove(1, next->id);
  EXPECT_EQ(queue.next(1, {3}, QDateTime::currentDateTime())->request, RequestType::Upload);
  EXPECT_FALSE(queue.next(1, {4}, QDateTime::currentDateTime()));
}

}  // namespace
