#include "windows/program/SuiteStyle.h"

#include <gtest/gtest.h>

#include <QDialog>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QTest>
#include <QVBoxLayout>

TEST(SuiteStyleTest, TabComesToEveryButtonOfADialog) {
  SuiteStyle style;
  QDialog dialog;
  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Cancel | QDialogButtonBox::Help);
  buttons->setStyle(&style);
  buttons->addButton("Clone", QDialogButtonBox::AcceptRole);
  auto* all = new QVBoxLayout(&dialog);
  all->addWidget(new QLineEdit);
  all->addWidget(buttons);
  dialog.show();
  ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog, 60'000));

  QStringList reached;
  for (int i = 0; i < 3; ++i) {
    QTest::keyClick(dialog.focusWidget(), Qt::Key_Tab);
    reached += dialog.focusWidget()->property("text").toString();
  }
  reached.sort();
  EXPECT_EQ(reached.join(' '), "Cancel Clone Help");
}

TEST(SuiteStyleTest, WhoOpensAFileCanDeleteNone) {
  SuiteStyle style;
  for (const auto mode : {QFileDialog::AcceptOpen, QFileDialog::AcceptSave}) {
    QFileDialog dialog;
    dialog.setOption(QFileDialog::DontUseNativeDialog);
    dialog.setAcceptMode(mode);
    dialog.setStyle(&style);
    dialog.show();
    EXPECT_EQ(dialog.testOption(QFileDialog::ReadOnly), mode == QFileDialog::AcceptOpen);
  }
}
