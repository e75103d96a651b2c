/*
 * Sends progress from a second thread and checks that both status windows appear, show the values
 * and go when the work ends.
 */
#include <gtest/gtest.h>

#include <QProgressBar>
#include <QThread>

#include "support/Waiting.h"
#include "windows/dialogs/TFormRebuildStatus.h"
#include "windows/dialogs/TFormVerifyStatus.h"

namespace {

TEST(RepairStatus, ShowsTheWorkOfAnotherThreadWhileItRuns) {
  TTUtility utility({});
  TFormVerifyStatus verify(utility);
  TFormRebuildStatus rebuild(utility);
  const std::unique_ptr<QThread> work(QThread::create([&] {
    emit utility.OnInfoVerify({.phase = TVerifyCBData::Status, .message = "ALARM"});
    emit utility.OnInfoVerify({TVerifyCBData::Integrity, 60, {}, 1, 2});
    emit utility.OnInfoRebuild({.percent = 40});
  }));
  work->start();
  // Waiting here runs no event loop, so what the thread has sent can't have opened a window yet;
  // comesTrue lets the events through.
  work->wait();
  EXPECT_FALSE(verify.isVisible()) << "short work passes unseen";
  EXPECT_TRUE(comesTrue([&] { return verify.isVisible() && rebuild.isVisible(); }));
  EXPECT_EQ(verify.findChildren<QProgressBar*>().last()->value(), 60);
  EXPECT_EQ(rebuild.findChild<QProgressBar*>()->value(), 40);
  // Sent from the windows' own thread, so they must be hidden without any waiting.
  emit utility.verified();
  emit utility.rebuilt();
  EXPECT_FALSE(verify.isVisible());
  EXPECT_FALSE(rebuild.isVisible());
}

}  // namespace
