/*
 * Checks the message window in both its forms, as a free window that deletes itself when closed
 * and as a modal call that returns when the operator is done.
 */
#include "windows/dialogs/TMessageForm.h"

#include <gtest/gtest.h>

#include <QPlainTextEdit>
#include <QPointer>
#include <QPushButton>
#include <QTest>
#include <QTimer>

#include "support/Waiting.h"

TEST(TMessageForm, ShowsTextsAndGoesWhenClosed) {
  // Becomes null when the window is deleted. The test never deletes it, so closing has to.
  const QPointer<TMessageForm> window = new TMessageForm(nullptr);
  window->SetText("The panel doesn't answer.");
  window->AddLine("12:00:01 - COM 3 can't be opened");
  EXPECT_EQ(window->lines(), 2);
  window->show();
  ASSERT_TRUE(QTest::qWaitForWindowExposed(window));
  if (qEnvironmentVariableIsSet("PICTURES"))
    window->grab().save(qEnvironmentVariable("PICTURES") + "/TMessageForm.png");
  QTest::mouseClick(window->findChild<QPushButton*>(), Qt::LeftButton);
  EXPECT_TRUE(comesTrue([&] { return !window; }));
}

TEST(TMessageForm, ModalReturnsAfterTheOperatorHasReadIt) {
  QString read;
  // Has to be set up before the call, which returns only after the box is closed.
  QTimer::singleShot(0, [&] {
    QWidget* window = QApplication::activeModalWidget();
    ASSERT_TRUE(window);
    read = window->findChild<QPlainTextEdit*>()->toPlainText();
    QTest::keyClick(window, Qt::Key_Escape);
  });
  ShowMessageModal(nullptr, "Please wait.");
  EXPECT_EQ(read, "Please wait.");
}

TEST(TMessageForm, ModalMayLoseItsOwner) {
  auto* owner = new QWidget;
  // The owner goes while the call is still waiting, and the call must return nonetheless. The
  // pointer is invalid from then on.
  QTimer::singleShot(0, [owner] { delete owner; });
  ShowMessageModal(owner, "Please wait.");
  EXPECT_FALSE(QApplication::activeModalWidget());
}
