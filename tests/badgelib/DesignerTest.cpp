/*
 * Drives the card editor inside this process with mouse and key events, and checks the draft, the
 * saved files, the message boxes and the print jobs. The fixture installs the library on a test
 * workspace with two users; open brings up the editor with a new or a given layout, and the tests
 * then act through click, drag, push and command. Message boxes are answered from boxes, and
 * callback events gather in the global heard. Some work ends later in the event loop, hence the
 * waits with comesTrue.
 */
#include <QCheckBox>
#include <QComboBox>
#include <QDoubleSpinBox>
#include <QFileDialog>
#include <QToolButton>

#include "Cards.h"
#include "badgelib/cards/CardPages.h"
#include "badgelib/designer/CardView.h"
#include "badgelib/designer/TBadgeEditorFrm.h"
#include "machine/TRegistryKey.h"
#include "reports/BadgeExports.h"
#include "reports/windows/TQRStandardPreview.h"
#include "windows/TestWorkspace.h"

extern "C" {
BadgeExports::InstallDLL InstallDLL;
BadgeExports::DeinstallDLL DeinstallDLL;
BadgeExports::DisplayCardEditor DisplayCardEditor;
BadgeExports::IssueCard IssueCard;
BadgeExports::EditCard EditCard;
BadgeExports::NewCard NewCard;
BadgeExports::AddCallback AddCallback;
}

namespace {

// Global because the callback is a plain function pointer, whose lambda can capture nothing; the
// fixture clears it for each test.
QStringList heard;

template <class Window>
Window* shown() {
  for (QWidget* widget : QApplication::topLevelWidgets())
    if (auto* window = qobject_cast<Window*>(widget); window && window->isVisible()) return window;
  return nullptr;
}

struct DesignerTest : testing::Test {
  QTemporaryDir site;
  TestPrinters printers;
  TestWorkspace workspace;
  BoxAnswers boxes;
  QPointer<TBadgeEditorFrm> window;

  DesignerTest() {
    TRegistryKey().Write("DatabasePath", site.path());
    addUser(7, "Ada Winter", "Staff");
    addUser(8, "Ben Okafor", "Staff");
    InstallDLL(&workspace);
    heard.clear();
    AddCallback(
        [](int code, const char* data) { heard += QString("%1 %2").arg(code).arg(QFileInfo(data).fileName()); });
  }
  ~DesignerTest() override {
    DeinstallDLL();
    bool hasEnded = false;
    // The end is reported later through a reference to a local, so the wait has to come before the
    // destructor returns.
    LongJob::stopAll(&boxes, [&] { hasEnded = true; });
    EXPECT_TRUE(comesTrue([&] { return hasEnded; }));
  }

  void addUser(int number, const QString& name, const QString& department) {
    workspace.database->insert(
        "USERS", {{"SYSTEMNO", 1}, {"DEVICENO", number}, {"DESCRIPTION", name}, {"DEPARTMENT", department}});
  }
  static QString file(const QString& name) { return dataFile(DataFolder::CardFormat, name); }
  // A given layout is saved as Card.QR but opened as card.qr, so the lookup has to ignore case.
  // The window must be active first, or key presses would not reach it.
  void open(const std::optional<CardLayout>& layout = {}) {
    DisplayCardEditor(1, "", nullptr);
    window = shown<TBadgeEditorFrm>();
    ASSERT_TRUE(QTest::qWaitForWindowActive(window));
    if (layout) writeLayout(*layout, file("Card.QR"));
    layout ? EditCard("card.qr") : NewCard();
    QApplication::processEvents();
  }
  Draft& draft() { return window->designer().draft(); }
  CardView& view() { return *window->findChild<CardView*>(); }
  CardItem item() { return draft().design().item(); }
  // The name must be the object name of an existing control of that class, as the pointer is
  // dereferenced at once.
  template <class Control>
  Control& control(const QString& name) {
    return *window->findChild<Control*>(name);
  }
  void command(const char* name) { control<QAction>(name).trigger(); }
  // Unlike command, which triggers an action directly, this needs a visible button; pending events
  // run first so that controls for a new selection have appeared.
  void push(const char* name) {
    QApplication::processEvents();
    ASSERT_TRUE(control<QAbstractButton>(name).isVisible()) << name;
    QTest::mouseClick(&control<QAbstractButton>(name), Qt::LeftButton, {}, {8, 10});
  }
  // Side 0 is the front and 1 the back; the point is in millimetres on that side, from its top
  // left corner.
  void click(int side, QPointF at) {
    QTest::mouseClick(view().viewport(), Qt::LeftButton, {}, view().pixelOf(side, at));
  }
  void drag(int side, QPointF from, QPointF to) {
    QTest::mousePress(view().viewport(), Qt::LeftButton, {}, view().pixelOf(side, from));
    for (const QPointF at : {(from + to) / 2, to}) QTest::mouseMove(view().viewport(), view().pixelOf(side, at));
    QTest::mouseRelease(view().viewport(), Qt::LeftButton, {}, view().pixelOf(side, to));
  }
  static void chooseFile(const QString& name) {
    withDialog([name](QDialog& dialog) {
      dialog.findChild<QLineEdit*>("fileNameEdit")->setText(name);
      press(Qt::Key_Return);
    });
  }
  // Waits until no modal window is left, so that the next clicks reach the editor. Taking the
  // texts empties the list; several boxes come back joined by '|'.
  QString nextBox() {
    EXPECT_TRUE(comesTrue([&] { return !boxes.texts.isEmpty() && !qApp->activeModalWidget(); }));
    return boxes.takeTexts().join('|');
  }
};

TEST_F(DesignerTest, ACardIsDrawnWithClicksSavedAndIssued) {
  // Takes the first name, in other case, so the new card has to become Layout2.QR.
  writeLayout({}, file("layout1.qr"));
  putFile(site.filePath("logo.BMP"), pictureBytes({40, 20}, "BMP"));
  open();
  EXPECT_EQ(window->windowTitle(), "Morva Card Layout Editor : Layout2.QR");
  push("Two sided");
  command("Add db field");
  click(0, {8, 60});
  EXPECT_EQ(item().text, "_FIRST_NAME + ' ' + _LAST_NAME") << "the short name of Ada Winter is WinterA";
  type("'Name: ' + _user_description\r");
  push("Bold");
  command("Add a database image");
  click(0, {12, 10});
  command("Add label");
  click(1, {8, 60});
  type("Return me");  // counts without Enter
  command("Add a shape");
  drag(1, {5, 5}, {49, 80});
  EXPECT_EQ(item().place, QRectF(5, 5, 44, 75));
  click(1, {12, 62});
  EXPECT_EQ(item().text, "Return me") << "seen through the frame";
  command("Add an image/background");
  click(1, {15, 15});
  push("Load Image...");
  chooseFile(site.filePath("logo.BMP"));
  ASSERT_TRUE(comesTrue([&] { return !item().picture.isEmpty(); }));
  EXPECT_EQ(item().place.size(), QSizeF(20, 10));

  // Set up before the command, since the file is read back straight after it; the typed name gets
  // its .QR ending from the editor.
  chooseFile("Staff");
  command("Save Card Layout");
  EXPECT_TRUE(readLayout(file("Staff.QR")) == draft().layout());
  EXPECT_TRUE(draft().layout().bands[0].items[0].font.bold);
  window->close();
  EXPECT_TRUE(comesTrue([] { return heard == QStringList{"1 Staff.QR", "3 "}; }));

  // IssueCard goes from the user's DEPARTMENT text to the row with that DESCRIPTION, whose
  // CARDFRONT names the layout, here again in other case.
  workspace.database->insert("DEPARTMENT",
                             {{"SYSTEMNO", 1}, {"DEVICENO", 1}, {"DESCRIPTION", "Staff"}, {"CARDFRONT", "staff.qr"}});
  IssueCard(1, 8, nullptr);
  auto* print = shown<TQRStandardPreview>()->findChild<QAction*>("Print");
  ASSERT_TRUE(comesTrue([&] { return print->isEnabled(); }));
  print->trigger();
  ASSERT_TRUE(comesTrue([&] { return printers.jobs().size() == 1; }));
  EXPECT_EQ(printers.paper(), "Name: Ben Okafor Return me");
  EXPECT_TRUE(
      printers.jobs()[0].contains("-o media=Custom.54x85.6mm -o print-scaling=none -o sides=two-sided-long-edge"));
  EXPECT_EQ(boxes.texts, QStringList());
}

TEST_F(DesignerTest, ItemsMoveResizeAndStayOnTheirSide) {
  open(twoSidedCard("_MEMBER"));
  // The drag asks for 80 mm to the right, but the photo stops at 24, where 24 + 30 reaches the
  // card's width of 54.
  drag(0, {20, 20}, {100, 20});
  EXPECT_EQ(item().place, QRectF(24, 10, 30, 33));
  // An arrow key moves by 0.5 mm, with Ctrl by 0.1; with Shift it resizes, so 29.5 wide gives 29.5
  // * 1.1 = 32.45 high.
  press(Qt::Key_Left);
  press(Qt::Key_Down, Qt::ControlModifier);
  EXPECT_EQ(item().place, QRectF(23.5, 10.1, 30, 33));
  press(Qt::Key_Left, Qt::ShiftModifier);
  EXPECT_EQ(item().place.size(), QSizeF(29.5, 32.45)) << "a photo is a tenth higher than wide";
  // Here the height leads: 22 / 1.1 = 20 wide.
  control<QDoubleSpinBox>("Height").setValue(22);
  EXPECT_EQ(item().place.size(), QSizeF(20, 22));

  click(1, {10, 22});
  drag(1, {38.3, 25.3}, {44, 32});
  EXPECT_NEAR(item().place.right(), 44, 0.5);
  EXPECT_NEAR(item().place.bottom(), 32, 0.5);
  press(Qt::Key_Delete);
  EXPECT_TRUE(draft().layout().bands[1].items.isEmpty());
  // Five steps: the move, the three arrow keys together, the height, the corner drag and the
  // delete.
  for (int step = 0; step < 5; ++step) press(Qt::Key_Z, Qt::ControlModifier);
  EXPECT_FALSE(draft().isModified()) << "a drag, and a row of keys, is one step";
}

TEST_F(DesignerTest, UndoEndsADrag) {
  open(twoSidedCard("_MEMBER"));
  click(0, {20, 20});
  press(Qt::Key_Left);
  QTest::mousePress(view().viewport(), Qt::LeftButton, {}, view().pixelOf(0, {7, 52}));
  QTest::mouseMove(view().viewport(), view().pixelOf(0, {12, 60}));
  for (int step = 0; step < 2; ++step) press(Qt::Key_Z, Qt::ControlModifier);
  // The button is still down after the undos. A drag still going would put its item back into the
  // design.
  QTest::mouseMove(view().viewport(), view().pixelOf(0, {12, 64}));
  EXPECT_FALSE(draft().isModified()) << "the photo is no copy of the text";
}

TEST_F(DesignerTest, OnlyRealChangesCount) {
  CardLayout layout = twoSidedCard("_MEMBER");
  layout.bands[0].items[0].autoSize = true;
  open(layout);
  // Selecting must leave the design alone, also for an item that sizes itself. The second click
  // leaves the text selected for the controls below.
  for (const QPointF at : {QPointF(20, 20), QPointF(7, 52)}) click(0, at);
  push("Align left");
  auto& size = control<QComboBox>("Font size");
  size.setEditText("0");
  QTest::keyClick(&size, Qt::Key_Return);
  EXPECT_EQ(size.currentText(), "10");
  control<QLineEdit>("Expression").setText("PINCARDNO");
  QTest::keyClick(&control<QLineEdit>("Expression"), Qt::Key_Return);
  EXPECT_EQ(nextBox(), "There is no field PINCARDNO.");
  EXPECT_FALSE(draft().isModified());

  click(1, {20, 70});
  push("Two sided");
  EXPECT_TRUE(draft().isModified());
  push("Two sided");
  EXPECT_TRUE(draft().layout() == layout) << "the back has kept its items";
}

TEST_F(DesignerTest, NothingIsLostWithoutAnAnswer) {
  open();
  push("Two sided");
  const QString question = "Save current card layout?";
  boxes.answers = {QMessageBox::Cancel, QMessageBox::Yes};
  EXPECT_FALSE(window->close());
  // The dialog gets no file name, so Yes ends without a save and the draft must stay.
  withDialog([](QDialog&) {});
  command("New Card Layout");
  EXPECT_EQ(nextBox(), question + '|' + question);

  putFile(file("Cut.QR"), "{\"format\": ");
  EditCard("Cut.QR");
  // No question comes with the error: the file is read before the changed draft is given up, so a
  // damaged file costs nothing.
  EXPECT_EQ(nextBox(), "Error loading report\nIt is no card layout of this system, or it is damaged.");
  EXPECT_TRUE(draft().layout().isTwoSided);

  // A missing file opens as a new layout under that path. Its folder does not exist, so the later
  // Yes fails to save and the window has to stay open.
  boxes.answers = {QMessageBox::No};
  EditCard(qPrintable(site.filePath("nowhere/New.QR")));
  EXPECT_EQ(nextBox(), question);
  push("Two sided");
  boxes.answers = {QMessageBox::Yes};
  EXPECT_FALSE(window->close());
  EXPECT_TRUE(comesTrue([&] { return boxes.texts.value(1).startsWith("The card layout was not saved."); }));
  EXPECT_EQ(heard, QStringList());
  EXPECT_EQ(QDir(dataFolder(DataFolder::CardFormat)).entryList(QDir::Files), QStringList{"Cut.QR"});
}

TEST_F(DesignerTest, AnotherSizeKeepsEverythingOnTheCard) {
  open(twoSidedCard("_MEMBER"));
  command("Layout");
  QWidget* dialog = qApp->activeModalWidget();
  type("60");  // in place of the width that stands there
  dialog->findChild<QComboBox*>()->setCurrentText("Landscape");
  static_cast<QDialog*>(dialog)->accept();
  command("Save Card Layout");
  const CardLayout saved = readLayout(file("Card.QR"));
  // 60 by 85.6 turned to landscape is 85.6 wide and 60 high; less 5 at each edge, that leaves 75.6
  // by 50. The item below moves up until 35 + 25 ends at the card's lower edge of 60.
  EXPECT_EQ(saved.bandPlace(1), QRectF(5, 5, 75.6, 50));
  EXPECT_EQ(saved.bands[0].items[0].place, QRectF(5, 35, 44, 25));
}

TEST_F(DesignerTest, AChildBandTakesTheFootOfItsBand) {
  open();
  click(0, {20, 75});
  push("Child band");
  // The same point now hits the child band at the foot, so the frame goes to that band.
  click(0, {20, 75});
  push("Top frame");
  control<QDoubleSpinBox>("Child band's height").setValue(20);
  const Page page = cardPage(draft().layout(), 0, {});
  ASSERT_EQ(page.marks.size(), 1u);
  EXPECT_EQ(page.marks[0].place, QRectF(5, 60, 44, 0));
}

TEST_F(DesignerTest, PicturesOfAnotherKindAreRefused) {
  putFile(site.filePath("text.jpg"), "text");
  open();
  command("Add an image/background");
  click(0, {10, 10});
  // The checks run in this order: a.gif is missing too but fails by its ending, a.JPEG passes that
  // in capitals and is missing, text.jpg exists but holds no picture.
  for (const auto& [name, told] : {std::pair("a.gif", "Image not of expected type. "),
                                   {"a.JPEG", "Image file doesn't exist. "},
                                   {"text.jpg", "Image can't be read, or is too large. "}}) {
    push("Load Image...");
    chooseFile(site.filePath(name));
    EXPECT_EQ(nextBox(), told + site.filePath(name));
  }
}

TEST_F(DesignerTest, PrintIsForTheUserWhoseNumberIsShown) {
  open(twoSidedCard("_USER_DESCRIPTION"));
  auto& number = control<QLineEdit>("EUserNo");
  EXPECT_EQ(number.text(), "7");
  for (const char* wrong : {"", "9"}) {
    number.setText(wrong);
    command("Print Preview");
    EXPECT_EQ(nextBox(), "Invalid user number for preview");
  }
  QTest::mouseClick(&number, Qt::LeftButton, {}, number.rect().center());
  QTest::keyClicks(&number, "8");  // in place of the 9
  press(Qt::Key_P, Qt::ControlModifier);
  ASSERT_TRUE(comesTrue([&] { return printers.jobs().size() == 1; }));
  EXPECT_EQ(printers.paper(), "Ben Okafor Return <b>me");

  printers.script("lpstat", "echo The scheduler is off. >&2; exit 1");
  command("Print");
  EXPECT_TRUE(comesTrue(
      [&] { return boxes.texts == QStringList{"Card Layout options will not work. The scheduler is off."}; }));
}

TEST_F(DesignerTest, IssuingTellsWhatIsMissing) {
  addUser(9, "Clara Lind", "Gone");
  workspace.database->insert("DEPARTMENT",
                             {{"SYSTEMNO", 1}, {"DEVICENO", 1}, {"DESCRIPTION", "Staff"}, {"CARDFRONT", "Staff.QR"}});
  const auto told = [&](int user) {
    IssueCard(1, user, nullptr);
    return nextBox();
  };
  // Each case gets one step further: no such user, a department without a row, a row whose file is
  // missing, a file that is no layout.
  EXPECT_EQ(told(5), "ERROR issuing card: user 1.5 does not exist.");
  EXPECT_EQ(told(9).section('\n', 0, 0), "ERROR issuing card: User 1.9 has an invalid department");
  EXPECT_EQ(told(7), "Could not find required Card Format file.");
  putFile(file("Staff.QR"), "TPF0");
  EXPECT_TRUE(told(7).startsWith("Card Format File could not be loaded: It is no card layout"));
}

}  // namespace
