#include "windows/program/SuiteStyle.h"

#include <gtest/gtest.h>

#include <QDateTimeEdit>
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

TEST(SuiteStyleTest, ADateOrTimeIsTypedAsItIsWritten) {
  SuiteStyle style;
  QDateTimeEdit edit;
  edit.setStyle(&style);
  edit.setCalendarPopup(true);
  edit.show();
  ASSERT_TRUE(QTest::qWaitForWindowActive(&edit, 60'000));
  auto* line = edit.findChild<QLineEdit*>();
  const std::function<void()> ways[] = {
      [&] { edit.setFocus(Qt::TabFocusReason); },
      [&] { QTest::mouseClick(line, Qt::LeftButton, {}, QPoint(10, 10)); },
      [&] {
        edit.setFocus();
        QTest::keyClick(&edit, Qt::Key_A, Qt::ControlModifier);
      },
      [&] {
        edit.setFocus();
        QTest::keyClick(&edit, Qt::Key_Home);
      },
  };
  const struct {
    const char *format, *typed, *shown;
  } cases[] = {{"dd/MM/yyyy", "15/08/2024", "15/08/2024"},
               {"dd/MM/yyyy", "15082024", "15/08/2024"},
               {"dd/MM/yyyy", "4/5/2024", "04/05/2024"},
               {"dd/MM/yyyy", "31/03/2025", "31/03/2025"},
               {"dd/MM/yyyy", "29/02/2024", "29/02/2024"},
               {"dd/MM/yyyy", "1/6", "01/06/2026"},
               {"dd/MM/yyyy", "31/03/25", "31/03/2025"},
               {"HH:mm:ss", "06:30:05", "06:30:05"},
               {"HH:mm:ss", "7:5", "07:05:59"}};
  for (const auto& [format, typed, shown] : cases)
    for (const auto& begin : ways) {
      edit.setDisplayFormat(format);
      edit.setDateTime({{2026, 2, 27}, {23, 59, 59}});
      edit.clearFocus();
      begin();
      QTest::keyClicks(&edit, typed);
      edit.clearFocus();
      EXPECT_EQ(edit.text().toStdString(), shown) << typed << ", way " << &begin - ways;
    }
}
