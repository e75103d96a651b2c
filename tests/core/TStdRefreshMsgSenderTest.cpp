/*
 * Sends three equal notices and one that names an editor, and expects none until the event loop
 * runs, then one for each kind and no more.
 */
#include "core/site/TStdRefreshMsgSender.h"

#include <gtest/gtest.h>

#include <QSignalSpy>

namespace {

TEST(TStdRefreshMsgSenderTest, ABurstArrivesOnceAfterTheSendersWork) {
  TStdRefreshMsgSender sender;
  QObject editor;
  QSignalSpy notices(&sender, &TStdRefreshMsgSender::refresh);
  for (int i = 0; i < 3; ++i) sender.Send();
  sender.SendExcept(&editor, 5000, 6002);
  EXPECT_EQ(notices.size(), 0);
  ASSERT_TRUE(notices.wait());
  ASSERT_EQ(notices.size(), 2);
  EXPECT_EQ(notices[1][0].value<const QObject*>(), &editor);
  EXPECT_EQ(notices[1][2], 6002);
  EXPECT_FALSE(notices.wait(50));
}

}  // namespace
