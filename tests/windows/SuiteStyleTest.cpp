/*
 * Puts a SuiteStyle on ordinary Qt widgets and sends them keys, clicks and wheel turns, to see
 * what the style changes in their behaviour. Keys need a window that has the keyboard, so the
 * tests that type into a window wait until it is active. The style is declared before the widgets
 * in each test, because a widget doesn't own its style and must not outlive it.
 */
#include "windows/program/SuiteStyle.h"

#include <gtest/gtest.h>

#include <QCheckBox>
#include <QClipboard>
#include <QComboBox>
#include <QDateTimeEdit>
#include <QDialog>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QLineEdit>
#include <QMenu>
#include <QSlider>
#include <QSpinBox>
#include <QTest>
#include <QTreeWidget>
#include <QVBoxLayout>

#include "windows/widgets/OneLine.h"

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
  // Three steps from the line edit must reach three different buttons. A widget without a text
  // would add an empty string and fail the comparison.
  for (int i = 0; i < 3; ++i) {
    QTest::keyClick(dialog.focusWidget(), Qt::Key_Tab);
    reached += dialog.focusWidget()->property("text").toString();
  }
  // Desktops order the buttons of a dialog differently, so only the set of buttons counts.
  reached.sort();
  EXPECT_EQ(reached.join(' '), "Cancel Clone Help");
}

TEST(SuiteStyleTest, ADateOrTimeIsTypedAsItIsWritten) {
  using Way = std::function<void(QDateTimeEdit&)>;
  SuiteStyle style;
  QWidget window;
  window.show();
  ASSERT_TRUE(QTest::qWaitForWindowActive(&window, 60'000));
  const Way leaves = &QWidget::clearFocus;
  // Makes a fresh field, enters it by one way, types, and ends by another way. Parts that aren't
  // typed keep the start value: "1/6" keeps the year 2026 and "7:5" the 59 seconds.
  const auto typedInto = [&](const char* format, const Way& begin, const char* typed, const Way& end) {
    QDateTimeEdit edit({{2026, 2, 27}, {23, 59, 59}}, &window);
    edit.setStyle(&style);
    edit.setDisplayFormat(format);
    edit.show();
    begin(edit);
    QTest::keyClicks(&edit, typed);
    end(edit);
    return edit.text().toStdString();
  };
  const auto press = [](Qt::Key key, Qt::KeyboardModifiers modifiers) {
    return [=](QDateTimeEdit& edit) {
      edit.setFocus();
      QTest::keyClick(&edit, key, modifiers);
    };
  };
  // The position in this list matters: the checks below take entries 1 and 3 as ways to end the
  // typing, and a failed check prints the position.
  const Way inFirstPart[] = {
      [](QDateTimeEdit& edit) { edit.setFocus(Qt::TabFocusReason); },
      [](QDateTimeEdit& edit) { QTest::mouseClick(edit.findChild<QLineEdit*>(), Qt::LeftButton, {}, QPoint(10, 10)); },
      press(Qt::Key_A, Qt::ControlModifier),
      press(Qt::Key_Home, {}),
  };
  // Some dates aren't valid until their last part is typed. 31/03/2025 begins with day 31 while
  // the month is still February, and 29/02/2024 is typed while the year is 2026, which has no such
  // day. The field must keep what is typed instead of correcting it midway.
  const struct {
    const char *format, *typed, *shown;
  } cases[] = {{"dd/MM/yyyy", "15/08/2024", "15/08/2024"},
               {"dd/MM/yyyy", "15082024", "15/08/2024"},
               {"dd/MM/yyyy", "4/5/2024", "04/05/2024"},
               {"dd/MM/yyyy", "31/03/2025", "31/03/2025"},
               {"dd/MM/yyyy", "29/02/2024", "29/02/2024"},
               {"dd/MM/yyyy", "1/6", "01/06/2026"},
               {"dd/MM/yyyy", "31/03/25", "31/03/2025"},
               {"dd/MM/yyyy", "31.03.25\t", "31/03/2025"},
               {"dd/MM/yyyy", "31.03.25\r", "31/03/2025"},
               {"HH:mm:ss", "06:30:05", "06:30:05"},
               {"HH:mm:ss", "7:5", "07:05:59"}};
  for (const auto& [format, typed, shown] : cases)
    for (const Way& begin : inFirstPart)
      EXPECT_EQ(typedInto(format, begin, typed, leaves), shown) << typed << ", way " << &begin - inFirstPart;

  // Backtab enters at the last part. "2031" alone is then the year, but a separator shows that the
  // operator has begun from the front: "06:30" sets hours and minutes and leaves the seconds at
  // 59.
  const Way inLastPart = [](QDateTimeEdit& edit) { edit.setFocus(Qt::BacktabFocusReason); };
  EXPECT_EQ(typedInto("dd/MM/yyyy", inLastPart, "2031", leaves), "27/02/2031");
  EXPECT_EQ(typedInto("dd/MM/yyyy", inLastPart, "31/12/2099", leaves), "31/12/2099");
  EXPECT_EQ(typedInto("HH:mm:ss", inLastPart, "06:30", leaves), "06:30:59");
  // These leave the keyboard where it is, the first one for a button's letter.
  const Way prints = press(Qt::Key_P, Qt::AltModifier);
  // Each of these must turn the short year 25 into 2025, although the field keeps the keyboard.
  for (const Way& end : {prints, inFirstPart[1], inFirstPart[3]})
    EXPECT_EQ(typedInto("dd/MM/yyyy", inFirstPart[0], "31/03/25", end), "31/03/2025");
  // Nothing is typed here, only deleted: 27/02/2026 loses its 2, and the lone 7 must become day
  // 07.
  const Way withoutFirstDigit = [](QDateTimeEdit& edit) {
    edit.setFocus();
    for (const Qt::Key key : {Qt::Key_Home, Qt::Key_Delete}) QTest::keyClick(&edit, key);
  };
  EXPECT_EQ(typedInto("dd/MM/yyyy", withoutFirstDigit, "", prints), "07/02/2026");
}

TEST(SuiteStyleTest, ANumberIsTypedAnewAfterTheClickThatLeadsIntoIt) {
  SuiteStyle style;
  QWidget window;
  QSpinBox copies(&window);
  copies.setStyle(&style);
  copies.setValue(1);
  window.show();
  ASSERT_TRUE(QTest::qWaitForWindowActive(&window, 60'000));
  // The window may have given the field the keyboard when it became active; the click has to be
  // what leads into it.
  copies.clearFocus();
  auto* line = copies.findChild<QLineEdit*>();
  // One place lies left of the digit and one right of it. If the click only set the cursor, typing
  // 2 would give 21 or 12 instead of 2.
  const QPoint before(2, line->height() / 2), behind(line->width() - 2, line->height() / 2);
  for (const QPoint& place : {before, behind}) {
    copies.clearFocus();
    copies.setValue(1);
    QTest::mousePress(line, Qt::LeftButton, {}, place);
    QApplication::processEvents();
    const QPoint next = place + QPoint(1, 0);  // a hand may tremble
    // Built by hand so that the event says the left button is held. Such a move is a drag to the
    // line edit and could undo the selection of the whole number.
    QMouseEvent move(QEvent::MouseMove, next, line->mapToGlobal(next), Qt::NoButton, Qt::LeftButton, {});
    QApplication::sendEvent(line, &move);
    QTest::mouseRelease(line, Qt::LeftButton, {}, next);
    QApplication::processEvents();
    QTest::keyClicks(&copies, "2");
    EXPECT_EQ(copies.value(), 2);
  }
  // The field already has the keyboard now, so this click only sets the cursor behind the 2, and
  // the 5 is added to it.
  QTest::mouseClick(line, Qt::LeftButton, {}, behind);
  QApplication::processEvents();
  QTest::keyClicks(&copies, "5");
  EXPECT_EQ(copies.value(), 25);
}

// Some let Enter press any button, others let a click do what a double click is for.
TEST(SuiteStyleTest, EnterAndAClickMeanTheSameOnEveryDesktop) {
  // Stands for a desktop where Enter presses whatever has the keyboard.
  struct Box : QCheckBox {
    void keyPressEvent(QKeyEvent*) override { click(); }
  };
  // Keeps key presses from travelling on to the dialog, so Enter reaches the OK button only if the
  // style sees to it.
  struct Frame : QGroupBox {
    bool event(QEvent* event) override { return event->type() == QEvent::KeyPress || QGroupBox::event(event); }
  };
  struct DesktopStyle : QProxyStyle {
    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* more) const override {
      return hint == SH_ItemView_ActivateItemOnSingleClick || QProxyStyle::styleHint(hint, option, widget, more);
    }
  };
  SuiteStyle style;
  // The proxy style takes ownership of its base style, so nobody deletes it here.
  style.setBaseStyle(new DesktopStyle);
  QDialog dialog;
  auto* all = new QVBoxLayout(&dialog);
  auto* frame = new Frame;
  auto* box = new Box;
  auto* list = new QTreeWidget;
  // The box gets its style here with the others and moves from the dialog's layout into the frame
  // afterwards.
  for (QWidget* widget : std::initializer_list<QWidget*>{frame, box, list, new QPushButton("OK")}) {
    widget->setStyle(&style);
    all->addWidget(widget);
  }
  (new QVBoxLayout(frame))->addWidget(box);
  QObject::connect(dialog.findChild<QPushButton*>(), &QPushButton::clicked, &dialog, &QDialog::accept);
  auto* alarm = new QTreeWidgetItem(list, {"Fire"});
  bool isSwitched = false;
  QObject::connect(list, &QTreeWidget::itemActivated, [&] { isSwitched = true; });
  dialog.show();
  ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog, 60'000));

  const QPoint place = list->visualItemRect(alarm).center();
  // One click must not activate the entry although the base style asks for it; the double click
  // after it must.
  QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, place);
  EXPECT_FALSE(isSwitched);
  QTest::mouseDClick(list->viewport(), Qt::LeftButton, {}, place);
  EXPECT_TRUE(isSwitched);

  box->setFocus();
  QTest::keyClick(box, Qt::Key_Return);
  EXPECT_FALSE(box->isChecked());
  EXPECT_EQ(dialog.result(), QDialog::Accepted);
}

TEST(SuiteStyleTest, ARightClickOfATremblingHandChoosesNothing) {
  SuiteStyle style;
  QMenu menu;
  menu.setStyle(&style);
  QAction* disable = menu.addAction("Disable");
  bool isChosen = false;
  QObject::connect(disable, &QAction::triggered, [&] { isChosen = true; });
  const QPoint corner(300, 200);
  menu.popup(corner);
  ASSERT_TRUE(QTest::qWaitForWindowExposed(&menu, 60'000));

  const QPoint entry = menu.actionGeometry(disable).center();
  // Ten moves to and fro between two neighbouring pixels with the right button held, as after the
  // right click that opened the menu.
  for (int i = 0; i < 10; ++i) {
    const QPoint place = entry + QPoint(i % 2, 0);
    QMouseEvent move(QEvent::MouseMove, place, menu.mapToGlobal(place), Qt::NoButton, Qt::RightButton, {});
    QApplication::sendEvent(&menu, &move);
  }
  // Letting go of the right button over an entry must neither choose it nor close the menu. The
  // left click afterwards proves that the entry still works.
  QTest::mouseRelease(&menu, Qt::RightButton, {}, entry);
  EXPECT_FALSE(isChosen);
  EXPECT_TRUE(menu.isVisible());
  QTest::mouseClick(&menu, Qt::LeftButton, {}, entry);
  EXPECT_TRUE(isChosen);
}

TEST(SuiteStyleTest, TheWheelChangesNothingAndWhatIsTypedNextStillGoesToTheName) {
  SuiteStyle style;
  QWidget window;
  auto* name = new QLineEdit;
  auto* period = new QComboBox;
  period->addItems({"Once", "Daily"});
  auto* end = new QDateEdit(QDate(2027, 2, 1));
  auto* level = new QSlider;
  auto* layout = new QVBoxLayout(&window);
  for (QWidget* widget : std::initializer_list<QWidget*>{name, period, end, level}) {
    widget->setStyle(&style);
    layout->addWidget(widget);
  }
  window.show();
  ASSERT_TRUE(QTest::qWaitForWindowActive(&window, 60'000));
  level->setValue(50);
  name->setFocus();
  for (QWidget* widget : std::initializer_list<QWidget*>{period, end, level}) {
    const QPointF place(5, 5);
    // One notch of the wheel downwards, which would ordinarily change the value of each of these
    // widgets.
    QWheelEvent wheel(place, widget->mapToGlobal(place), {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
    QSpontaneKeyEvent::setSpontaneous(&wheel);  // as from a mouse
    // sendEvent would clear the mark set above, and Qt lets the wheel move the keyboard focus only
    // for events that have it.
    qApp->notify(widget, &wheel);
  }
  // Goes to whatever has the keyboard now, so a focus lost to the wheel would show as a missing
  // name.
  QTest::keyClicks(window.focusWidget(), "Hall");
  EXPECT_EQ(name->text(), "Hall");
  EXPECT_EQ(period->currentText(), "Once");
  EXPECT_EQ(end->date(), QDate(2027, 2, 1));
  EXPECT_EQ(level->value(), 50);

  // An editable combo box adds what is typed when Return is pressed, here a third entry after Once
  // and Daily. The style must not take that key away.
  period->setEditable(true);
  period->lineEdit()->selectAll();
  QTest::keyClicks(period, "Weekly");
  QTest::keyClick(period, Qt::Key_Return);
  EXPECT_EQ(period->count(), 3);  // the key still ends what is typed there
}

TEST(SuiteStyleTest, ACopiedCellBringsNoLineEnd) {
  SuiteStyle style;
  QLineEdit name, number;
  number.setValidator(new OneLine(QRegularExpression("[0-9]*"), &number));
  // A line end at the end is dropped and a tab within the text becomes a space. The validator of
  // the number field admits digits only, so "345\n" gets in only if the line end is removed before
  // the check.
  for (const auto& [edit, copied, shown] : {std::tuple{&name, "Fire Hall\r\n", "Fire Hall"},
                                            {&name, "Fire\tHall\n", "Fire Hall"},
                                            {&name, "\n", ""},
                                            {&number, "345\n", "345"}}) {
    edit->setStyle(&style);
    edit->show();
    QGuiApplication::clipboard()->setText(copied);
    edit->clear();
    edit->paste();
    EXPECT_EQ(edit->text(), shown);
    // Even a lone line end, which leaves the field empty, counts as a change by the operator.
    EXPECT_TRUE(edit->isModified());
  }
}
