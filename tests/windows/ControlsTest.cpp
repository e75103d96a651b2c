/*
 * Shows input controls, the pick list and the range dialog, works them by keys and mouse, and
 * compares what they display, store or ask. type and press name no target but go where the focus
 * is, so the order of focus changes, clicks and keys is a part of each case. BoxAnswers collects
 * the texts of message boxes. A dialog that blocks its caller is worked by a function handed to
 * withDialog beforehand, and its result is checked once the call returns. The lists get their rows
 * from the areas that the fixture stores for two panels.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QBuffer>
#include <QCheckBox>
#include <QFileDialog>
#include <QImageReader>
#include <QImageWriter>
#include <QScopeGuard>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>
#include <QVBoxLayout>

#include "windows/TestWorkspace.h"
#include "windows/dialogs/RangeDialog.h"
#include "windows/editor/pages/RecordPages.h"
#include "windows/lists/PickList.h"
#include "windows/widgets/Capitals.h"
#include "windows/widgets/bound/OctetsEdit.h"
#include "windows/widgets/bound/TAreasPanel.h"
#include "windows/widgets/bound/TComboBox_M.h"
#include "windows/widgets/bound/TED_DateTime.h"
#include "windows/widgets/bound/TRadioGroup_M.h"
#include "windows/widgets/bound/TVEdit.h"
#include "windows/widgets/bound/Timage_m.h"

namespace {

using testing::ElementsAre;

// Both panels have areas 1 to 150, and in each only 140 is a "Vault". The pick list tests rely on
// these numbers, and on neighbours such as 141 being there.
struct ControlsTest : testing::Test {
  TestWorkspace workspace;
  BoxAnswers boxes;

  ControlsTest() {
    TMyDatabase& database = *workspace.database;
    for (int panel : {1, 2}) {
      // The panels differ in NODETYPE, and the range dialog has different limits for them: it
      // refuses area 20 on panel 1 and takes it on panel 2.
      database.insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"NODETYPE", panel == 1 ? 1 : 2}});
      for (int number = 1; number <= 150; ++number)
        database.insert("AREA", {{"SYSTEMNO", 1},
                                 {"DROVANTEERNO", panel},
                                 {"DEVICENO", number},
                                 {"DESCRIPTION", number == 140 ? "Vault" : "Office"}});
    }
  }
};

TEST_F(ControlsTest, NumberEditRefusesWhenLeftAndTakesTheLastValidTextBack) {
  auto* window = new QWidget;
  auto* layout = new QVBoxLayout(window);
  auto* edit = new TVEdit(VFT_AREA);
  auto* other = new TVEdit;
  layout->addWidget(edit);
  layout->addWidget(other);
  edit->setValue(7);
  workspace.show(window);
  QStringList left;
  QObject::connect(edit, &TVEdit::left, [&] { left += edit->text(); });

  edit->setFocus();
  edit->selectAll();
  // Must leave the selection alone: the 300 typed next replaces the 7, and the box below shows 300
  // and not a mixture of both.
  edit->setValue(7);  // something else in the record has changed
  type("300");
  press(Qt::Key_Tab);
  EXPECT_TRUE(comesTrue([&] { return boxes.texts.size() == 1; }));
  EXPECT_EQ(boxes.takeTexts().front(), "Area No. out of Range.\nAllowed Range 1 to 16 or 0 : 300");
  // After a refusal the last valid text is back, and selected as well: the next 300 is typed
  // without selectAll() and still replaces it.
  EXPECT_EQ(edit->text(), "7");
  EXPECT_TRUE(edit->hasFocus());

  type("300");
  EXPECT_FALSE(edit->finish());  // as a key of the editor has it
  EXPECT_EQ(boxes.takeTexts().size(), 1);
  type("12");
  press(Qt::Key_Tab);
  // The signal comes for accepted text alone, so the two refusals have left no entry.
  EXPECT_TRUE(comesTrue([&] { return left == QStringList{"12"}; }));
  other->setFocus();
  edit->setFocus();
  press(Qt::Key_Tab);
  // Gives a late signal time to arrive. Passing through the field without a change must not report
  // it again.
  QTest::qWait(20);
  EXPECT_EQ(left.size(), 1);
  for (const Qt::FocusReason reason : {Qt::OtherFocusReason, Qt::MenuBarFocusReason}) {
    other->setFocus();
    edit->setFocus(reason);
    EXPECT_EQ(edit->selectedText(), "12") << "what is typed now is another number";
  }
  edit->clear();
  edit->setMandatory(true);
  // An empty mandatory field can be left, so finish() lets it pass; ValidateValue() is the check
  // that refuses it.
  EXPECT_TRUE(edit->finish());
  EXPECT_FALSE(edit->ValidateValue());
  EXPECT_EQ(boxes.takeTexts().front(), "Area No. is a mandatory Field : ");
}

TEST_F(ControlsTest, ANumberDateOrPinIsTypedAnewAfterTheFirstClickInIt) {
  auto* window = new QWidget;
  auto* layout = new QVBoxLayout(window);
  auto* name = new TVEdit;
  auto* number = new TVEdit(VFT_AREA);
  auto* date = new TED_DateTime(DF_Date);
  auto* pin = new TVEdit;
  for (TVEdit* edit : {name, number, static_cast<TVEdit*>(date), pin}) layout->addWidget(edit);
  name->setValue("Hall");
  number->setValue(1);
  date->setValue(QDate(2060, 1, 1));
  pin->setValue("1201");
  workspace.show(window);

  // Each step holds the field, what is typed and what it shows then. The 3 replaces the 1 in
  // number, while name is plain text and is only added to. In the last two steps number is clicked
  // twice in a row: the first click selects all, so 1 replaces 3, and the second leaves the cursor
  // behind it, so 2 makes 12.
  const std::vector<std::tuple<TVEdit*, QString, QString>> steps{
      {number, "3", "3"},     {date, "31.3.27", "31.3.27"}, {pin, "4711", "4711"},
      {name, " 2", "Hall 2"}, {number, "1", "1"},           {number, "2", "12"}};  // to correct what was just typed
  const auto typeAfterClick = [](TVEdit* edit, const QString& text) {
    // The middle of the field lies to the right of these short texts, so a click that selects
    // nothing puts the cursor at their end.
    QTest::mouseClick(edit, Qt::LeftButton, {}, {edit->width() / 2, edit->height() / 2});
    type(text);
  };
  for (const auto& [edit, typed, text] : steps) {
    typeAfterClick(edit, typed);
    EXPECT_EQ(edit->text(), text);
  }
  // Moves on from number to date by keyboard, so the click that follows isn't what brings the
  // focus.
  press(Qt::Key_Tab);
  typeAfterClick(date, "01/04/2027");  // the keyboard was there already
  EXPECT_EQ(date->text(), "01/04/2027");
  // A new value in a focused field makes it start anew: the next typing replaces all of it.
  date->setValue(QDate(2027, 4, 1));  // as its record is saved
  type("2.4.27");
  EXPECT_EQ(date->text(), "2.4.27");
  QContextMenuEvent menu(QContextMenuEvent::Mouse, {8, 8}, pin->mapToGlobal(QPoint(8, 8)));
  pin->setFocus(Qt::MouseFocusReason);
  QApplication::sendEvent(pin, &menu);  // Paste would put another one behind it
  EXPECT_EQ(pin->selectedText(), pin->text());
  // An open menu would keep taking the keys and clicks meant for the fields.
  QApplication::activePopupWidget()->close();
  date->setValue(QDate(2030, 12, 31));
  // A double click must keep its narrower selection. The full date typed next replaces only the
  // day, month and year stay behind it, and the text is no valid date.
  QTest::mouseDClick(date, Qt::LeftButton, {}, {8, date->height() / 2});  // selects the day alone
  type("25/11/2027");
  EXPECT_FALSE(date->isValid()) << date->text().toStdString();
  pin->setValue("1201");
  // Pressed at 2 and released at 6, with one digit selected on the way: that still counts as a
  // click, and the whole PIN gets selected.
  QTest::mousePress(pin, Qt::LeftButton, {}, {2, 5});
  pin->setSelection(0, 1);  // as a hand that trembles does
  QTest::mouseRelease(pin, Qt::LeftButton, {}, {6, 5});
  EXPECT_EQ(pin->selectedText(), "1201");
  name->setValue("0171 55");  // the rest of a telephone number
  typeAfterClick(name, " 12");
  EXPECT_EQ(name->text(), "0171 55 12");
}

TEST_F(ControlsTest, PickListFindsWhatIsTypedInAnyPageAndWidensItsFilter) {
  // pickRecord returns only when its dialog has closed, so the keys have to be arranged before it
  // is called.
  withDialog([](QDialog& dialog) {
    type("vau");
    press(Qt::Key_Down);  // moves the list
    // The search has gone to area 140; Down continues from there.
    EXPECT_EQ(static_cast<TGenSrchLstobjFrm&>(dialog).chosen().front().device, 141);
    press(Qt::Key_F8);
    QTest::mouseClick(dialog.findChildren<QCheckBox*>().at(1), Qt::LeftButton);
    EXPECT_EQ(dialog.windowTitle(), "Area List");
    // The rows arrive while the dialog goes on working. Both waits are needed, as a key pressed
    // too early would meet the former rows.
    EXPECT_TRUE(comesTrue([&] { return static_cast<TGenSrchLstobjFrm&>(dialog).chosen().front().panel == 1; }));
    EXPECT_TRUE(comesTrue([&] { return !static_cast<TGenSrchLstobjFrm&>(dialog).isSearching(); }));
    press(Qt::Key_F8);
    press(Qt::Key_F7);
    press(Qt::Key_Return);
  });
  const auto picked = pickRecord(workspace, TAreaSrchlst, 2, nullptr);
  ASSERT_TRUE(picked);
  // The list was opened for panel 2. With the filter widened, the first Vault is that of panel 1.
  EXPECT_EQ(picked->panel, 1);
  EXPECT_EQ(picked->device, 140);
}

TEST_F(ControlsTest, EnterBehindAFilterShowsItsRowsBeforeOneIsChosen) {
  withDialog([](QDialog& dialog) {
    TVEdit* panel = dialog.findChildren<TVEdit*>().at(1);
    panel->setFocus();
    panel->selectAll();
    type("1");
    press(Qt::Key_Return);
    // This Return only applies the new filter. Down then goes from the first row to the second,
    // and the next Return chooses area 2.
    EXPECT_TRUE(dialog.isVisible());
    press(Qt::Key_Down);
    press(Qt::Key_Return);
  });
  const auto picked = pickRecord(workspace, TAreaSrchlst, 2, nullptr);
  ASSERT_TRUE(picked);
  EXPECT_EQ(picked->panel, 1);
  EXPECT_EQ(picked->device, 2);
}

TEST_F(ControlsTest, EnterBehindAnUnknownNameChoosesNothing) {
  withDialog([](QDialog& dialog) {
    type("vaxt");
    EXPECT_TRUE(comesTrue([&] { return !static_cast<TGenSrchLstobjFrm&>(dialog).isSearching(); }));
    press(Qt::Key_Return);
    EXPECT_TRUE(dialog.isVisible());
    press(Qt::Key_Backspace);
    press(Qt::Key_Backspace);
    // The two Backspaces leave "va", which fits Vault again. Return follows without a wait for the
    // search, and must still choose by this text.
    press(Qt::Key_Return);
  });
  const auto picked = pickRecord(workspace, TAreaSrchlst, 2, nullptr);
  ASSERT_TRUE(picked);
  EXPECT_EQ(picked->device, 140);
}

// Also when it is typed in place of another one, or when the filter had hidden it.
TEST_F(ControlsTest, EnterChoosesTheNameThatWasTypedLast) {
  workspace.database->update("AREA", {1, 1, 7}, {{"DESCRIPTION", "Kitchen"}});
  // Unfiltered, the list opens on panel 1, which has the Kitchen. Filtered, it opens on panel 2,
  // and the click on the check box lets the row of panel 1 in.
  for (const bool isFiltered : {false, true}) {
    withDialog([=](QDialog& dialog) {
      auto* find = dialog.findChild<QLineEdit*>("Find");
      type("vault");
      EXPECT_TRUE(comesTrue([&] { return !static_cast<TGenSrchLstobjFrm&>(dialog).isSearching(); }));
      find->selectAll();
      type("k");
      if (isFiltered) dialog.findChildren<QCheckBox*>().at(1)->click();
      // Pressed right after the change of text: the answer has to be 7, not the 140 that was found
      // for "vault".
      press(Qt::Key_Return);
    });
    const auto picked = pickRecord(workspace, TAreaSrchlst, isFiltered ? 2 : 1, nullptr);
    ASSERT_TRUE(picked);
    EXPECT_EQ(picked->device, 7);
  }
}

TEST_F(ControlsTest, SeveralAreasArePickedAtOnce) {
  TGenSrchLstobjFrm dialog(workspace, TAreasSrchlst, 1, nullptr);
  dialog.show();
  static_cast<void>(QTest::qWaitForWindowActive(&dialog));
  // Goes from the first row to area 2; the two steps with Shift extend the selection to 4.
  press(Qt::Key_Down);
  press(Qt::Key_Down, Qt::ShiftModifier);
  press(Qt::Key_Down, Qt::ShiftModifier);
  std::vector<int> numbers;
  for (const SearchRow& row : dialog.chosen()) numbers.push_back(row.device);
  EXPECT_THAT(numbers, ElementsAre(2, 3, 4));

  type("vault");
  press(Qt::Key_Return);
  EXPECT_TRUE(comesTrue([&] { return !dialog.isVisible(); }));
  // The search has replaced the selection of three, and chosen() can still be read after the
  // dialog has closed.
  EXPECT_EQ(dialog.chosen().front().device, 140);
}

TEST_F(ControlsTest, RangeDialogChecksWhenAccepted) {
  const RangeQuestion question{.caption = "Control", .title = "Control", .v8 = VFT_AREA, .drovanteer10 = VFT_AREA_V10};
  boxes.answers = {QMessageBox::Ok, QMessageBox::Ok, QMessageBox::Ok};
  // Fields 0, 2 and 3 are panel, first and last number. From 9 to 3 gives the first box. The 7
  // then replaces the selected 9, but 20 is over the 16 of panel 1, which gives the second box.
  // With panel 2 the range 7 to 20 is accepted.
  withDialog([](QDialog& dialog) {
    const auto edits = dialog.findChildren<TVEdit*>();
    edits[2]->setText("9");
    edits[3]->setText("3");
    press(Qt::Key_Return);
    EXPECT_TRUE(edits[2]->hasFocus());
    type("7");  // in place of the 9
    edits[3]->setText("20");
    press(Qt::Key_Return);
    edits[0]->setText("2");
    // Entered again, as a refused number doesn't stay in its field.
    edits[3]->setText("20");
    press(Qt::Key_Return);
  });
  const auto range = askRange(workspace.data, question, {.panel = 1}, nullptr);
  ASSERT_TRUE(range);
  EXPECT_EQ(range->panel, 2);
  EXPECT_EQ(range->first, 7);
  EXPECT_EQ(range->last, 20);
  EXPECT_THAT(boxes.texts, ElementsAre(QString("Please specify a range where From No isn't greater than To No"),
                                       QString("Area No. out of Range.\nAllowed Range 1 to 16 : 20")));
}

// What each control shows is what it stores.
TEST_F(ControlsTest, FieldsOfSeveralColumnsAndOddTypesComeBackAsTheyWere) {
  const std::vector<PageSpec> pages{
      {"", {{"", {fields::ipAddress("GATEWAY_IP", "Gateway"), fields::keyBytes("ENCRYPTION_KEY", "Key")}}}}};
  // GATEWAY_IP3 is the first number of the address, so this is 10.0.200.7. The key contains a zero
  // byte, which would end it early if its length of 16 weren't given.
  const Row stored{{"GATEWAY_IP3", 10},
                   {"GATEWAY_IP2", 0},
                   {"GATEWAY_IP1", 200},
                   {"GATEWAY_IP0", 7},
                   {"ENCRYPTION_KEY", QByteArray("\x01\xff\x00 0123456789ab", 16)}};
  RecordPages shown(pages, Schema::instance().table("IPCFG"), *workspace.database);
  shown.load(stored);
  EXPECT_EQ(shown.values(), stored);
  // Makes the values shown the base of comparison, so changes() returns only the column of the
  // last number, 7 to 8.
  shown.keepAsShown();
  shown.control<OctetsEdit>("GATEWAY_IP3")->setValue("10.0.200.8");
  EXPECT_EQ(shown.changes(), Row({{"GATEWAY_IP0", 8}}));

  TAreasPanel boxes({{"A", 0}, {"B", 31}, {"C", 2, "MORE"}}, 3);
  boxes.bind({"FLAGS", "MORE"});
  // The 0x10 is bit 4, for which there is no box; it has to survive the storing. Setting bit 31
  // makes 0x80000010, a negative int. MORE holds 4, which is bit 2 alone, so clearing its box
  // leaves 0.
  boxes.load({{"FLAGS", 0x10}, {"MORE", 4}});
  boxes.box(31)->click();
  boxes.box(2)->click();
  Row record;
  boxes.store(record);
  EXPECT_EQ(record, Row({{"FLAGS", int(0x80000010)}, {"MORE", 0}}));

  // QTime knows no 24:00, so it is stored as 23:59:59 but still shown as 24:00:00. The format with
  // hours and minutes alone doesn't accept 24. Refused text stays as typed, and its time is null,
  // as it is for an empty field.
  const struct {
    const char* typed;
    QTime time;
    const char* shown;
    DateFormatType format = DF_Time;
  } times[] = {{"8:30", {8, 30}, "08:30:00"},
               {"7", {7, 0}, "07:00:00"},
               {"7", {7, 0}, "07:00", DF_HourMinute},
               {"24:00", {23, 59, 59}, "24:00:00"},
               {"24", {23, 59, 59}, "24:00:00"},
               {"24", {}, "24", DF_HourMinute},
               {"25:00", {}, "25:00"},
               {"", {}, ""}};
  for (const auto& [typed, time, text, format] : times) {
    TED_DateTime edit(format);
    edit.setText(typed);
    edit.finish();
    EXPECT_EQ(edit.text(), text);
    EXPECT_EQ(edit.value().toTime(), time);
  }
}

TEST_F(ControlsTest, WhatIsTypedOnAGermanKeyboardIsUnderstood) {
  TED_DateTime day(DF_Date), time(DF_HourMinute);
  day.setText("24,12,27");
  time.setText("8.30");
  EXPECT_EQ(day.value().toDate(), QDate(2027, 12, 24));
  EXPECT_EQ(time.value().toTime(), QTime(8, 30));

  auto* address = new OctetsEdit(OctetsEdit::Address);
  workspace.show(address);
  address->setFocus();
  // Typed one by one, so that the comma goes through the handling of keys.
  for (const QChar key : QString("192,168.1.20")) type(key);
  EXPECT_EQ(address->value(), "192.168.1.20");

  QLineEdit name;
  typeCapitals(&name);
  // One letter can become two: ß turns into SS, and the next piece has to follow behind both.
  for (const char* key : {"Gro", "ß", "mann"}) name.insert(key);
  EXPECT_EQ(name.text(), "GROSSMANN");
}

TEST_F(ControlsTest, KeysGoOnFromTheChoiceAlsoInTheNextRecord) {
  auto* window = new QWidget;
  auto* layout = new QVBoxLayout(window);
  auto* before = new QLineEdit;
  auto* mode = new TRadioGroup_M("Mode", numbered({"None", "Direct", "Modem"}), 1);
  layout->addWidget(before);
  layout->addWidget(mode);
  workspace.show(window);
  // The second round sets 0 after the keys had moved to 2. Tab has to enter at the value now
  // shown, so that Down leads to 1.
  for (const int shown : {1, 0}) {
    mode->setValue(shown);
    before->setFocus();
    press(Qt::Key_Tab);
    press(Qt::Key_Down);
    EXPECT_EQ(mode->value(), shown + 1);
  }
}

TEST_F(ControlsTest, APhotoOfAnySizeIsStoredSmall) {
  const QTemporaryDir folder;
  const QString file = folder.filePath("phone.jpg");
  QImage photo(8000, 6000, QImage::Format_RGB32);
  photo.fill(Qt::darkGreen);
  ASSERT_TRUE(photo.save(file));
  Timage_m image({200, 200});
  image.show();
  // Arranged before the key, because the file dialog keeps keyClick() from returning.
  QTimer::singleShot(0, [&] {
    auto* chooser = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
    ASSERT_TRUE(chooser);
    chooser->findChild<QLineEdit*>("fileNameEdit")->setText(file);
    static_cast<QDialog*>(chooser)->accept();
  });
  QTest::keyClick(&image, Qt::Key_Space);
  EXPECT_EQ(boxes.texts, QStringList());
  // 8000 x 6000 is brought down to 1024 x 768, with its proportion of 4 to 3 kept.
  EXPECT_EQ(QImage::fromData(image.value().toByteArray()).size(), QSize(1024, 768));
}

TEST_F(ControlsTest, AStoredPhotoIsReadAsSmallAsItIsShown) {
  Timage_m image({202, 202});
  const auto shown = [&](const QByteArray& photo) {
    image.setValue(photo);
    return image.pixmap().size();
  };
  const auto file = [](QSize size, const char* format) {
    QImage photo(size, QImage::Format_RGB32);
    photo.fill(Qt::darkGreen);
    QBuffer buffer;
    QImageWriter writer(&buffer, format);
    // Makes the JPEG a progressive one, whose frame header is marked FF C2; the search for that
    // marker below depends on it.
    writer.setProgressiveScanWrite(true);
    EXPECT_TRUE(writer.write(photo));
    return buffer.data();
  };
  // The frame takes a part of the 202 pixels, so the expected sizes are reckoned from what is
  // left.
  const int side = image.contentsRect().width();
  EXPECT_EQ(shown(file({20, 40}, "BMP")), QSize(side / 2, side));
  {
    // The limit holds for the whole process, so it is put back for the tests that follow.
    const auto usual =
        qScopeGuard([limit = QImageReader::allocationLimit()] { QImageReader::setAllocationLimit(limit); });
    QImageReader::setAllocationLimit(1);  // megabyte
    // Read in full, the photo would take 2000 x 1000 x 4 = 8,000,000 bytes, far beyond the limit,
    // yet it has to appear.
    for (const char* format : {"JPEG", "PNG"}) EXPECT_EQ(shown(file({2000, 1000}, format)), QSize(side, side / 2));
  }

  // It would take a gigabyte all the same.
  QByteArray vast = file({16, 16}, "JPEG");
  // Two bytes of marker, two of length and one of precision come before height and width, which
  // have two bytes each.
  constexpr int kSizeInFrame = 5;
  // Four bytes replace four, so the rest of the file stays in place. 0x4E20 is 20,000.
  vast.replace(vast.indexOf("\xFF\xC2") + kSizeInFrame, 4, "\x4E\x20\x4E\x20");  // 20,000 x 20,000
  // Such a photo is left out and the control stays empty.
  EXPECT_TRUE(shown(vast).isEmpty());
}

}  // namespace
