#include <gmock/gmock.h>

#include <QFileDialog>
#include <QLabel>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QMenu>
#include <QPushButton>
#include <QScrollBar>
#include <QToolButton>
#include <QToolTip>

#include "engine/RunningEngine.h"
#include "machine/files/Folders.h"
#include "panel/Demonstration.h"
#include "support/AsRead.h"
#include "support/FindButton.h"
#include "windows/control/TControlWindow.h"
#include "windows/editor/TZeltForm.h"
#include "windows/lists/RowTable.h"
#include "zeltlite/ShellFixture.h"
#include "zeltlite/maps/MapsViewFrm.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

enum Shape { Input = 1, Panel, Dgp, Station, Door, Relay, Area, Link };

constexpr QSize kLarge(3000, 2000);
constexpr QPoint kMiddle(7, 7);  // of an icon

// Collects what is painted of a widget.
struct Painted : QObject {
  QRegion region;
  explicit Painted(QWidget* widget) { widget->installEventFilter(this); }
  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() == QEvent::Paint) region += static_cast<QPaintEvent*>(event)->region();
    return false;
  }
};

// A ground floor (1) and a large yard (2), on a site of one panel.
struct MapsTest : ShellFixture {
  QPointer<TMapsFrm> window;

  MapsTest() {
    QDir(dataFolder(DataFolder::Images)).removeRecursively();
    addGuard();
    addSystem(1, false);
    database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DESCRIPTION", "Quay"}, {"NODETYPE", 2}});
    for (const auto& [number, name] : {std::pair{1, "Gate"}, {2, "Hall"}, {3, "Roof"}})
      database->insert("INPUTS", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", number}, {"DESCRIPTION", name}});
    addMap(1, "Ground floor", "ground.bmp");
    addMap(2, "Yard", "C:\\plans\\YARD.BMP");
    addPicture("ground.bmp", {300, 200});
    addPicture("yard.bmp", kLarge);
  }

  static QString addPicture(const QString& name, QSize size) {
    QImage picture(size, QImage::Format_Mono);
    picture.setColorTable({qRgb(200, 220, 200), qRgb(0, 0, 0)});
    picture.fill(0);
    const QString file = dataFile(DataFolder::Images, name);
    EXPECT_TRUE(picture.save(file, "BMP"));
    return file;
  }
  void addMap(int id, const QString& description, const QString& picture) {
    database->insert("MAPS", {{"SYSTEMNO", 1}, {"MAPID", id}, {"DESCRIPTION", description}, {"IMAGENAME", picture}});
  }
  void addIcon(int map, Shape shape, int number, QPoint at) {
    database->insert("MAPLIST", {{"SYSTEMNO", 1},
                                 {"MAPID", map},
                                 {"DROVANTEERNO", shape == Link ? 0 : 1},
                                 {"DEVICENO", number},
                                 {"DEVTYPE", iconKind(shape)->DevType},
                                 {"SHAPE", int(shape)},
                                 {"MAPX", at.x()},
                                 {"MAPY", at.y()}});
  }
  // "map: panel.device.type shape x,y"
  QStringList storedIcons() {
    QStringList icons;
    for (const Row& row : database->rows("MAPLIST"))
      icons += QString::asprintf("%d: %d.%d.%d %d %d,%d", row.integer("MAPID"), row.integer("DROVANTEERNO"),
                                 row.integer("DEVICENO"), row.integer("DEVTYPE"), row.integer("SHAPE"),
                                 row.integer("MAPX"), row.integer("MAPY"));
    return icons;
  }
  int raise(RecordType type, int device) {
    form->site().events.append(
        {{"ALARMDETAILS", "Alarm"}, {"DROVANTEERNO", 1}, {"DEVNO", device}, {"DEVTYPE", int(type)}}, true);
    form->site().alarms.refresh();
    return form->site().alarms.newest();
  }
  void refresh() { emit form->site().refresh.refresh(nullptr, 0, 0); }

  void openFromMenu(const char* menuItem, const char* key) {
    if (!form) open();
    item(menuItem).trigger();
    window = qobject_cast<TMapsFrm*>(form->find(key));
    ASSERT_TRUE(window);
    QApplication::processEvents();
  }
  void openView() { openFromMenu("DisplayMaps1", "TMapsFrm"); }
  void openEditor() { openFromMenu("AddEditMap1", "TMapsFrm.Edit"); }

  MapView& view() { return window->view(); }
  QPoint on(QPoint icon) { return view().toViewport(icon + kMiddle); }
  void clickIcon(QPoint icon) { QTest::mouseClick(view().viewport(), Qt::LeftButton, {}, on(icon)); }
  void drag(QPoint icon, QPoint way) {
    const QPoint from = on(icon);
    QTest::mousePress(view().viewport(), Qt::LeftButton, {}, from);
    QTest::mouseMove(view().viewport(), from + way / 2);
    refresh();
    QTest::mouseRelease(view().viewport(), Qt::LeftButton, {}, from + way);
  }
  QColor colourAt(QPoint position) {
    return view().viewport()->grab().toImage().pixelColor(view().toViewport(position));
  }
  bool isRed(QPoint icon) { return colourAt(icon + QPoint(0, 7)) == Qt::red; }
  QList<int> blinking() {
    QList<int> numbers;
    for (const TMyShape& icon : view().icons())
      if (icon.InAlarm) numbers += icon.device.number;
    return numbers;
  }
  QString labels() {
    QString texts;
    for (const QLabel* label : window->findChildren<QLabel*>())
      texts += asRead(label->text(), label->textFormat()) + '|';
    return texts;
  }

  // The maps' buttons come before the alarms' of the same name.
  QAbstractButton* button(const QString& caption, int skip = 0, QWidget* in = nullptr) {
    return findButton(in ? in : window.data(), caption, skip);
  }
  void click(const QString& caption, int skip = 0, QWidget* in = nullptr) {
    QTest::mouseClick(button(caption, skip, in), Qt::LeftButton);
    QApplication::processEvents();
  }

  QMenu* menuOf(QPoint icon) {
    QTest::mousePress(view().viewport(), Qt::RightButton, {}, on(icon));
    auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
    QTest::mouseRelease(view().viewport(), Qt::RightButton, {}, on(icon));
    return menu;
  }
  // Grey items stand in brackets.
  QString itemsOf(QPoint icon) {
    QMenu* menu = menuOf(icon);
    if (!menu) return "none";
    QStringList items;
    for (const QAction* action : menu->actions())
      if (!action->isSeparator()) items += action->isEnabled() ? action->text() : '(' + action->text() + ')';
    menu->close();
    return items.join('|');
  }
  void choose(QPoint icon, const QString& caption) {
    QMenu* menu = menuOf(icon);
    ASSERT_TRUE(menu);
    for (QAction* action : menu->actions())
      if (action->text() == caption) QTest::mouseClick(menu, Qt::LeftButton, {}, menu->actionGeometry(action).center());
    if (menu->isVisible()) menu->close();
    bool hasRun = false;
    QTimer::singleShot(0, window, [&] { hasRun = true; });
    ASSERT_TRUE(comesTrue([&] { return hasRun; }));
  }
  static void pickNext(const QString& start) {
    withDialog([start](QDialog&) {
      type(start);
      press(Qt::Key_Return);
    });
  }
  static void browseTo(const QString& file) {
    withDialog([file](QDialog& dialog) {
      dialog.findChild<QLineEdit*>("fileNameEdit")->setText(file);
      press(Qt::Key_Return);
    });
  }
};

TEST_F(MapsTest, AnAlarmOfAPanelBlinksIsFoundAndIsAcknowledgedFromItsIcon) {
  sim::UdpLine line;
  sim::SimulatedPanel& panel = line.add({.address = 1});
  sim::Demonstration office(panel, 0);
  database->update("ALRMSYS", {1}, {{"LIVESYSTEM", true}, {"POLLRATE", 50}});
  database->insert("PORTS", udpPort());
  database->update("DROVA", {1, 1}, {{"PORT", 1}, {"MODE", int(DialStyle::Udp)}});
  const QPoint far(2700, 1800);
  addIcon(2, Input, 1, far);
  addIcon(2, Input, 2, far + QPoint(30, 0));
  form = std::make_unique<TMainForm>(*database, windows, [](TDataModule1& site) {
    return makePanelCommunications(
        site, {.ownAddress = QHostAddress::LocalHost, .timings = {.second = 20ms, .beforeReopening = 20ms}});
  });
  form->start();
  logOn();
  ASSERT_TRUE(comesTrue([&] { return panel.isLoggedIn() && form->isActiveWindow(); }));
  form->site().preferences.ShowMapOnAlarmCheck = true;
  form->site().preferences.AlarmRespCheck = false;
  form->open("TE_AreaFrm");
  const QWidget* typing = keyboard();

  office.raiseAlarm(1);
  ASSERT_TRUE(comesTrue([&] { return (window = qobject_cast<TMapsFrm*>(form->find("TMapsFrm"))) != nullptr; }));
  EXPECT_EQ(keyboard(), typing);
  EXPECT_EQ(window->mapId(), 2);
  EXPECT_THAT(labels().toStdString(), HasSubstr("Icon Found at Position -> X: 2700, Y: 1800"));
  ASSERT_TRUE(view().viewport()->rect().contains(on(far)));
  EXPECT_FALSE(form->find("TAlarmDlg")->parentWidget()->geometry().intersects(window->parentWidget()->geometry()));
  EXPECT_EQ(colourAt(far - QPoint(5, 5)), Qt::black);
  EXPECT_TRUE(comesTrue([&] { return isRed(far); }));
  EXPECT_FALSE(isRed(far + QPoint(30, 0)));
  EXPECT_TRUE(comesTrue([&] { return !isRed(far); }));

  clickIcon(far);
  ASSERT_TRUE(form->find("TAlarmRespFrm"));
  click("&Ack", 0, form->find("TAlarmRespFrm"));
  EXPECT_THAT(blinking(), IsEmpty());
  EXPECT_FALSE(view().highlighted());

  choose(far + QPoint(30, 0), "Isolate");
  EXPECT_TRUE(comesTrue([&] { return (panel.devices().state(sim::Device::Input, 2)[0] & 7) == 7; }));
  form.reset();
}

TEST_F(MapsTest, AnIconBlinksUntilItsLastAlarmIsDealtWith) {
  addIcon(1, Input, 1, {20, 20});
  addIcon(1, Area, 1, {50, 20});
  addIcon(1, Station, 12, {80, 20});
  addIcon(1, Station, 20, {110, 20});
  addIcon(1, Link, 2, {140, 20});
  addIcon(1, Station, 70, {170, 20});
  openView();
  form->open("TMapsFrm.Edit")->close();
  const int older = raise(RecordType::Input, 1);
  const int newer = raise(RecordType::Input, 1);
  const int atDoor = raise(RecordType::Door, 12);
  raise(RecordType::Door, 20);
  form->site().events.append({{"DROVANTEERNO", 0}, {"DEVNO", 2}, {"DEVTYPE", -1}}, true);
  form->site().alarms.refresh();
  EXPECT_THAT(blinking(), ElementsAre(1, 12));
  EXPECT_FALSE(form->site().alarms.hasMap(form->site().alarms.newest()));
  const int atUpperDoor = raise(RecordType::Door, 70);
  EXPECT_THAT(blinking(), ElementsAre(1, 12, 70));
  EXPECT_TRUE(form->site().alarms.hasMap(atUpperDoor));
  form->site().alarms.acknowledge({atUpperDoor}, false);

  choose({80, 20}, "Acknowledge");
  EXPECT_EQ(form->site().alarms.current(), atDoor);
  clickIcon({20, 20});
  EXPECT_EQ(form->site().alarms.current(), newer);
  form->site().alarms.acknowledge({newer, atDoor}, false);
  EXPECT_THAT(blinking(), ElementsAre(1));
  form->site().alarms.acknowledge({older}, false);
  EXPECT_THAT(blinking(), IsEmpty());
}

TEST_F(MapsTest, TheMapFollowsANewAlarmAlsoForWhoMayNotSeeTheList) {
  addIcon(2, Input, 1, {40, 40});
  forbid("AlarmScreen1");
  openView();
  EXPECT_EQ(window->mapId(), 1);
  raise(RecordType::Input, 1);
  EXPECT_FALSE(form->find("TAlarmDlg"));
  EXPECT_EQ(window->mapId(), 2);
  EXPECT_EQ(view().highlighted(), (AlarmDevice{1, 1, 0}));
  EXPECT_NE(itemsOf({40, 40}), "none");
}

TEST_F(MapsTest, ABlinkRepaintsOnlyItsIcon) {
  addIcon(1, Input, 1, {20, 20});
  addIcon(1, Input, 2, {90, 20});
  openView();
  raise(RecordType::Input, 1);
  Painted painted(view().viewport());
  // The first paints are those of the opening window.
  EXPECT_TRUE(comesTrue([&] { return std::exchange(painted.region, {}) == QRegion(20, 20, 15, 15); }));
}

TEST_F(MapsTest, ThePaneAndTheMapButtonLeadToTheAlarmsIcons) {
  addIcon(1, Input, 1, {20, 20});
  addIcon(2, Input, 1, {40, 40});
  addIcon(2, Input, 2, {2000, 1500});
  open();
  for (int input : {1, 2, 3}) raise(RecordType::Input, input);
  form->site().alarms.setCurrent(form->site().alarms.numbers()[1]);
  QWidget* response = form->open("TAlarmRespFrm");
  click("&Map", 0, response);
  window = qobject_cast<TMapsFrm*>(form->find("TMapsFrm"));
  ASSERT_TRUE(window);
  EXPECT_EQ(window->mapId(), 2);
  const QRect icon = view().highlightOnScreen();
  response->move(icon.center() - response->rect().center());
  click("&Map", 0, response);
  EXPECT_TRUE(comesTrue([&] { return !response->frameGeometry().intersects(icon); }));  // a desktop moves it later

  const QPoint seenAt = on({2000, 1500}) - QPoint(30, 30);
  for (QScrollBar* bar : {view().horizontalScrollBar(), view().verticalScrollBar()}) bar->setValue(bar->value() + 30);
  refresh();
  EXPECT_EQ(on({2000, 1500}), seenAt);
  EXPECT_EQ(view().highlighted(), (AlarmDevice{1, 2, 0}));
  EXPECT_THAT(blinking(), ElementsAre(1, 2));

  click("Previous Record", 1);
  EXPECT_THAT(labels().toStdString(), HasSubstr("Icon for Device Not Found"));
  EXPECT_FALSE(view().highlighted());
  EXPECT_EQ(window->mapId(), 2);
  click("Last Record", 1);
  EXPECT_EQ(window->mapId(), 1);
  auto* pane = window->findChild<RowTable*>();
  QTest::mouseClick(pane->viewport(), Qt::LeftButton, {}, pane->visualRect(pane->model()->index(1, 0)).center());
  EXPECT_EQ(window->mapId(), 2);
  clickIcon({40, 40});
  EXPECT_EQ(window->mapId(), 2) << "acknowledging stays on the map";

  form->showMinimized();
  ASSERT_TRUE(comesTrue([this] { return !QApplication::activeWindow(); }));
  click("&Map", 0, response);
  EXPECT_FALSE(form->isMinimized());
}

TEST_F(MapsTest, TheWindowOfANewAlarmLeavesItsIconInSight) {
  addIcon(2, Input, 1, {1500, 1000});
  open();
  form->open("TAlarmDlg");
  form->site().preferences.ShowMapOnAlarmCheck = true;
  form->site().preferences.AlarmRespCheck = true;
  raise(RecordType::Input, 1);
  window = qobject_cast<TMapsFrm*>(form->find("TMapsFrm"));
  const QWidget* response = form->find("TAlarmRespFrm");
  ASSERT_TRUE(window && response);
  EXPECT_TRUE(comesTrue([&] { return !response->frameGeometry().intersects(view().highlightOnScreen()); }));
}

TEST_F(MapsTest, TheStartShowsTheDefaultMapOrElseTheFirst) {
  TMorvaPreferences preferences;
  preferences.Load(*database);
  preferences.ShowMap = true;
  preferences.Save(*database);
  for (const auto& [stored, shown] : {std::pair{2, 2}, {9, 1}}) {
    database->update("ALRMSYS", {1}, {{"DEFAULTMAP", stored}});
    open();
    window = qobject_cast<TMapsFrm*>(form->find("TMapsFrm"));
    ASSERT_TRUE(window);
    EXPECT_EQ(window->mapId(), shown);
    form.reset();
  }
  EXPECT_THAT(boxes.takeTexts(), IsEmpty());
}

TEST_F(MapsTest, LinksLeadOnAndADeadOneChangesNothing) {
  addMap(3, "Cellar", "");
  addIcon(1, Link, 3, {20, 20});
  addIcon(1, Link, 9, {50, 20});
  addIcon(1, Input, 1, {80, 20});
  openView();
  raise(RecordType::Input, 1);
  clickIcon({50, 20});
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("The Map this link points too, does not exist in the MORVA database.\r\n"
                                             "The Map was probably deleted."));
  EXPECT_THAT(blinking(), ElementsAre(1));
  EXPECT_TRUE(view().hasPicture());
  addIcon(3, Link, 1, {20, 20});
  QTest::mouseDClick(form->windowHandle(), Qt::LeftButton, {}, view().viewport()->mapTo(form.get(), on({20, 20})));
  EXPECT_EQ(window->mapId(), 3) << "a double click doesn't lead back again";
  EXPECT_FALSE(view().hasPicture());
  click("Previous Record");
  EXPECT_EQ(view().ground(), kLarge);

  click("First Record");
  QHelpEvent overInput(QEvent::ToolTip, on({80, 20}), view().viewport()->mapToGlobal(on({80, 20})));
  QApplication::sendEvent(view().viewport(), &overInput);
  EXPECT_THAT(QToolTip::text().toStdString(), HasSubstr("Input: 1.1.1, Gate"));
}

TEST_F(MapsTest, OnlyTheEditWindowAsksAboutAMissingPictureAndOnlyOnce) {
  QFile picture(dataFile(DataFolder::Images, "ground.bmp"));
  ASSERT_TRUE(picture.resize(10));
  addIcon(1, Input, 1, {20, 20});
  addIcon(2, Link, 1, {20, 20});
  openView();
  raise(RecordType::Input, 1);
  EXPECT_TRUE(comesTrue([&] { return isRed({20, 20}); }));
  openEditor();
  EXPECT_THAT(labels().toStdString(), HasSubstr("can't be read: ground.bmp"));

  ASSERT_TRUE(picture.remove());
  openView();
  click("Last Record");
  click("First Record");
  EXPECT_THAT(labels().toStdString(), HasSubstr("Unable to locate map: ground.bmp"));
  EXPECT_THAT(boxes.takeTexts(), IsEmpty()) << "nobody offers to delete a map whose picture is there";

  openEditor();
  click("Last Record");
  click("First Record");
  ASSERT_TRUE(comesTrue([&] { return !boxes.texts.isEmpty(); }));
  refresh();
  click("Next Record");
  EXPECT_THAT(boxes.takeTexts(),
              ElementsAre("Unable to locate map: " + picture.fileName() +
                          "\nMap was most likely deleted.\nWould you like to delete map from MORVA?"));
  boxes.answers = {QMessageBox::Yes, QMessageBox::Yes};
  click("Previous Record");
  ASSERT_TRUE(comesTrue([&] { return !database->exists("MAPS", {1, 1}); }));
  EXPECT_THAT(storedIcons(), ElementsAre("2: 0.1.-1 8 20,20"));
  EXPECT_EQ(window->mapId(), 2);
  EXPECT_TRUE(comesTrue([&] { return qobject_cast<TMapsFrm*>(form->find("TMapsFrm"))->mapId() == 2; }));
}

TEST_F(MapsTest, ThePlanOfALargeSiteCanBeRead) {
  constexpr qint32 kSide = 8200;
  constexpr int kHeader = 54, kSideInHeader = 18;
  QFile plan(dataFile(DataFolder::Images, "ground.bmp"));
  ASSERT_TRUE(QImage(1, 1, QImage::Format_RGB32).save(plan.fileName()));
  ASSERT_TRUE(plan.open(QIODevice::ReadWrite) && plan.seek(kSideInHeader));
  for (int i = 0; i < 2; ++i) plan.write(reinterpret_cast<const char*>(&kSide), sizeof kSide);
  ASSERT_TRUE(plan.resize(kHeader + qint64(kSide) * kSide * 3));
  plan.close();
  EXPECT_EQ(readMapPicture(plan.fileName()).size(), QSize(kSide, kSide));
  EXPECT_TRUE(QImage(plan.fileName()).isNull()) << "other pictures have room for less";
}

TEST_F(MapsTest, MenusOfferWhatTheKindHasAndTheOperatorMayDo) {
  addIcon(1, Input, 1, {20, 20});
  addIcon(1, Panel, 16, {50, 20});
  addIcon(1, Area, 3, {80, 20});
  addIcon(1, Link, 2, {110, 20});
  for (const char* right : {"Input1", "Areas1", "Custom1"}) forbid(right);
  openView();
  raise(RecordType::Dgp, 16);
  EXPECT_EQ(itemsOf({20, 20}),
            "Input : Sys 1, Drova 1,  Input 1 |(Acknowledge)|(Isolate)|(De-Isolate)|(Control)|(History)");
  EXPECT_EQ(itemsOf({50, 20}), "Drovanteer : Sys 1, Drova 1 |Acknowledge|Isolate|De-Isolate|Control|(History)");
  EXPECT_EQ(itemsOf({80, 20}), "Area : Sys 1, Drova 1,  Area 3 |(Acknowledge)|Control|(History)");
  EXPECT_EQ(itemsOf({110, 20}), "none");
  choose({20, 20}, "Isolate");
  EXPECT_THAT(database->rows("CMDQUE"), IsEmpty());
  choose({50, 20}, "De-Isolate");
  EXPECT_THAT(boxes.takeTexts().join(' ').toStdString(), HasSubstr("The system is not active."));
  EXPECT_THAT(database->rows("CMDQUE"), IsEmpty());
  boxes.answers = {QMessageBox::Yes};
  choose({50, 20}, "De-Isolate");
  const Row command = database->rows("CMDQUE").at(0);
  EXPECT_EQ(command.text("DESCRIPTION"), "Deisolate");
  for (const auto& [field, value] :
       {std::pair{"REQTYPE", 8}, {"DEVTYPE", 2}, {"DROVANO", 1}, {"DEVSTRTNO", 16}, {"DEVFNSHNO", 16}})
    EXPECT_EQ(command.integer(field), value) << field;

  openEditor();
  EXPECT_EQ(itemsOf({20, 20}),
            "Input : Sys 1, Drova 1,  Input 1 |Edit|Change|Delete|(Isolate)|(DeIsolate)|(Control)|(History)");
  EXPECT_EQ(itemsOf({80, 20}), "Area : Sys 1, Drova 1,  Area 3 |(Edit)|Change|Delete|Control|(History)");
  EXPECT_EQ(itemsOf({110, 20}), "Map : 2 , Yard|Change|Delete");
}

TEST_F(MapsTest, ASecondWorkplaceShowsAlarmsButSendsNoCommand) {
  database->update("ALRMSYS", {1}, {{"LIVESYSTEM", true}});
  Marks gate(*database, Workplace{"GATE", ""});
  gate.set("claim");
  addIcon(1, Input, 1, {20, 20});
  openView();
  raise(RecordType::Input, 1);
  EXPECT_THAT(blinking(), ElementsAre(1));
  for (const char* command : {"Isolate", "Control"}) {
    choose({20, 20}, command);
    ASSERT_TRUE(comesTrue([&] { return !boxes.texts.isEmpty(); }));
    EXPECT_THAT(boxes.takeTexts().join(' ').toStdString(), HasSubstr("Computer GATE talks to the panels."));
  }
  EXPECT_THAT(database->rows("CMDQUE"), IsEmpty());
  EXPECT_FALSE(form->find("TCommand_Input"));
}

TEST_F(MapsTest, ControlAndEditOpenOnTheIconsDevice) {
  addIcon(1, Input, 1, {20, 20});
  addIcon(1, Input, 3, {50, 20});
  addIcon(1, Panel, 16, {80, 20});
  openEditor();
  choose({20, 20}, "Control");
  const QWidget* control = form->find("TCommand_Input");
  ASSERT_TRUE(control);
  choose({50, 20}, "Control");
  ASSERT_EQ(form->find("TCommand_Input"), control);
  const auto& selected = control->findChild<ControlSelection*>()->entries();
  ASSERT_EQ(selected.size(), 1);
  EXPECT_EQ(selected[0].target.device, 3);

  choose({50, 20}, "Edit");
  auto* editor = dynamic_cast<TZeltForm*>(form->find("TEd_InputFrm"));
  ASSERT_TRUE(editor);
  EXPECT_EQ(dynamic_cast<QLineEdit*>(editor->pages().field("DESCRIPTION").widget)->text(), "Roof");

  choose({80, 20}, "Control");
  EXPECT_TRUE(form->find("TCmd_Drovanteer")->findChild<ControlSelection*>()->contains({1, 0}));
  database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 16}, {"DESCRIPTION", "Other"}});
  choose({80, 20}, "Edit");
  editor = dynamic_cast<TZeltForm*>(form->find("TE_DrovaFrm"));
  ASSERT_TRUE(editor);
  EXPECT_EQ(dynamic_cast<QLineEdit*>(editor->pages().field("DESCRIPTION").widget)->text(), "Quay");
}

TEST_F(MapsTest, EveryKindHasItsWindowsAndClosingThemLeadsBackToTheMap) {
  for (const IconKind& kind : iconKinds())
    addIcon(1, Shape(kind.shape), kind.fixedNumber ? 16 : 1, {30 * kind.shape, 20});
  open();
  form->open("TCmdQueFrm");
  openEditor();
  const auto* area = form->findChild<QMdiArea*>();
  for (const IconKind& kind : iconKinds()) {
    if (kind.isLink()) continue;
    for (const auto& [command, key] :
         {std::pair("Control", QString(kind.controlWindow)), {"Edit", form->editorOf(kind.table)}}) {
      choose({30 * kind.shape, 20}, command);
      ASSERT_TRUE(form->find(key)) << command << ' ' << kind.name;
      form->find(key)->parentWidget()->close();
      ASSERT_TRUE(comesTrue([&, closed = key] { return !form->find(closed); }));
      EXPECT_EQ(area->currentSubWindow(), window->parentWidget()) << command << ' ' << kind.name;
    }
  }
}

TEST_F(MapsTest, ANewMapTakesAPictureOfTheFolderAndTheLowestFreeNumber) {
  addMap(4, "Roof", "ground.bmp");
  const QString longest = addPicture(QString(26, 'a') + ".bmp", {100, 80});
  const QTemporaryDir elsewhere;
  ASSERT_TRUE(QFile::copy(longest, elsewhere.filePath("other.bmp")));
  openEditor();
  browseTo(addPicture(QString(27, 'b') + ".bmp", {100, 80}));
  click("New");
  browseTo(elsewhere.filePath("other.bmp"));
  click("Browse");
  EXPECT_THAT(boxes.takeTexts(),
              ElementsAre("Filename chosen exceeds max. length of 30 characters.\nPlease rename file to compensate.",
                          "Files must be in " + dataFolder(DataFolder::Images)));
  click("Cancel");
  EXPECT_EQ(view().ground(), QSize(300, 200));

  browseTo(longest);
  click("New");
  refresh();
  EXPECT_FALSE(button("Default")->isEnabled());
  ASSERT_TRUE(QTest::qWaitForWindowActive(form.get(), kPatience));
  press(Qt::Key_F3);
  click("Default");
  EXPECT_EQ(database->find("MAPS", {1, 3}).value().text("DESCRIPTION"), QString(26, 'a'));
  EXPECT_EQ(database->find("ALRMSYS", {1})->integer("DEFAULTMAP"), 3);

  auto* description = window->findChild<QLineEdit*>();
  QTest::keyClicks(description, "1");
  boxes.answers = {QMessageBox::No, QMessageBox::Yes};
  click("Last Record");
  QTest::keyClicks(description, "2");
  EXPECT_TRUE(form->CloseAllChildWindows(nullptr));
  EXPECT_THAT(boxes.takeTexts(), testing::Each("Map has changed.\nWould you like to save?"));
  EXPECT_EQ(database->find("MAPS", {1, 3})->text("DESCRIPTION"), QString(26, 'a'));
  EXPECT_EQ(database->find("MAPS", {1, 4})->text("DESCRIPTION"), "Roof2");
}

TEST_F(MapsTest, TheEditorsKeysWorkBeforeThereIsAMap) {
  database->execute("MAPS", R"(DELETE FROM "MAPS")");
  openEditor();
  ASSERT_TRUE(QTest::qWaitForWindowActive(form.get(), 60'000));
  browseTo(addPicture("first.bmp", {100, 80}));
  press(Qt::Key_F2);
  press(Qt::Key_F3);
  EXPECT_EQ(database->find("MAPS", {1, 1}).value().text("DESCRIPTION"), "first");
}

TEST_F(MapsTest, IconsArePlacedOnceAndARefusedChangeLeavesTheIconItsDevice) {
  openEditor();
  for (const auto& [kind, name] :
       {std::pair{"Input", "Gate"}, {"Input", "Hall"}, {"Input", "Gate"}, {"Drovanteer", "Q"}}) {
    pickNext(name);
    click(kind);
  }
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Input : Gate already exists on this map"));
  EXPECT_THAT(storedIcons(), ElementsAre("1: 1.1.0 1 20,20", "1: 1.2.0 1 40,20", "1: 1.16.2 2 60,20"));

  pickNext("Gate");
  choose({40, 20}, "Change");
  ASSERT_TRUE(comesTrue([&] { return boxes.takeTexts().size() == 1; }));
  choose({40, 20}, "Delete");
  pickNext("Roof");
  choose({20, 20}, "Change");
  drag({60, 20}, {0, 50});
  pickNext("Hall");
  click("Input");
  EXPECT_THAT(storedIcons(), ElementsAre("1: 1.2.0 1 60,20", "1: 1.3.0 1 20,20", "1: 1.16.2 2 60,70"));
}

TEST_F(MapsTest, AMapDeletedElsewhereTakesNoIconAndHidesNoAlarm) {
  addIcon(2, Input, 2, {40, 40});
  database->update("MAPS", {1, 1}, {{"DESCRIPTION", "<b>Ground floor"}});
  openEditor();
  database->remove("MAPS", {1, 1});
  pickNext("Hall");
  click("Input");
  EXPECT_THAT(storedIcons(), ElementsAre("2: 1.2.0 1 40,40"));
  EXPECT_THAT(labels().toStdString(), HasSubstr("\"<b>Ground floor\" has been deleted meanwhile."));

  addIcon(1, Input, 2, {20, 20});
  openView();
  form->site().alarms.setCurrent(raise(RecordType::Input, 2));
  EXPECT_EQ(view().highlighted(), (AlarmDevice{1, 2, 0}));
}

TEST_F(MapsTest, DraggingStoresPlacesOnThePictureAndFollowsNoLink) {
  addIcon(2, Link, 1, {2900, 1900});
  openEditor();
  click("Last Record");
  view().scrollTo({2900, 1900, 15, 15});
  drag({2900, 1900}, {-40, 10});
  EXPECT_THAT(storedIcons(), ElementsAre("2: 0.1.-1 8 2860,1910"));
  drag({2860, 1910}, {400, 400});
  EXPECT_THAT(storedIcons(), ElementsAre("2: 0.1.-1 8 2985,1985"));
  EXPECT_EQ(window->mapId(), 2);

  openView();
  click("Last Record");
  view().scrollTo({2985, 1985, 15, 15});
  drag({2985, 1985}, {-40, -40});
  EXPECT_THAT(storedIcons(), ElementsAre("2: 0.1.-1 8 2985,1985"));
}

TEST_F(MapsTest, IconsAreWhereTheyAreStoredOnceTheServerAnswersAgain) {
  addIcon(1, Input, 1, {10, 20});
  openEditor();
  database->execute("MAPLIST", R"(UPDATE "MAPLIST" SET "MAPX" = 100)");
  emit database->answeringChanged(true);
  EXPECT_TRUE(comesTrue([this] { return view().icons().front().place.x() == 100; }));
}

TEST_F(MapsTest, TheMapListFindsAtTheFirstKeyAndGivesNoLinkWithoutAMap) {
  addMap(3, "Workshop", "");
  openEditor();
  pickNext("y");
  click("Map Link");
  EXPECT_THAT(storedIcons(), ElementsAre("1: 0.2.-1 8 20,20"));
  pickNext("nowhere");
  choose({20, 20}, "Change");
  EXPECT_THAT(storedIcons(), ElementsAre("1: 0.3.-1 8 20,20"));

  withDialog([&](QDialog& list) {
    browseTo(dataFile(DataFolder::Images, "yard.bmp"));
    QTest::mouseClick(button("&New", 0, &list), Qt::LeftButton);
  });
  click("Map Link");
  click("Save");
  EXPECT_EQ(database->find("MAPS", {1, 4}).value().text("IMAGENAME"), "yard.bmp");
  EXPECT_EQ(storedIcons().size(), 1);

  database->remove("MAPS", {1});
  withDialog([&](QDialog& list) { EXPECT_FALSE(button("Ok", 0, &list)->isEnabled()); });
  click("Map Link");
  refresh();
  for (const char* caption : {"Delete", "Input", "Default"}) EXPECT_FALSE(button(caption)->isEnabled()) << caption;
}

TEST_F(MapsTest, AMapAndItsIconsGoTogetherOrNotAtAll) {
  addIcon(1, Input, 1, {20, 20});
  database->execute("MAPLIST",
                    R"(CREATE TRIGGER "KEEP" BEFORE DELETE ON "MAPLIST" BEGIN SELECT RAISE(ABORT, 'kept'); END)");
  openEditor();
  boxes.answers = {QMessageBox::Yes};
  click("Delete");
  EXPECT_EQ(boxes.takeTexts().size(), 2);
  EXPECT_TRUE(database->exists("MAPS", {1, 1}));
  EXPECT_EQ(view().icons().size(), 1);
}

}  // namespace
