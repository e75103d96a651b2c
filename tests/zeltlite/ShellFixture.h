/*
 * Starts the main window on a test database, with communications that only write down what they
 * are told. open() adds the operator if there is none, builds the window through start() and logs
 * on by typing into the password dialog. Tests then drive the window and read the results from
 * told, boxes, hasClosed and the database. The communications keep a reference to told, which is
 * declared before form and so outlives them.
 */
#pragma once

#include <QAction>
#include <QLineEdit>

#include "core/site/rights/MainMenu.h"
#include "core/site/rights/Operators.h"
#include "core/site/rights/Rights.h"
#include "machine/secrets/OperatorPassword.h"
#include "support/StoppedCommunications.h"
#include "windows/TestWorkspace.h"
#include "windows/dialogs/Questions.h"
#include "windows/dialogs/TPasswordDlg.h"
#include "zeltlite/AllWindows.h"
#include "zeltlite/shell/TMainForm.h"

// Communications that only remember what they were told.
struct ToldCommunications : StoppedCommunications {
  QStringList& told;
  int system = 0;
  std::chrono::milliseconds closing{0};
  std::optional<ModemState> modem;  // of every port
  QHash<int, ModemState> others;    // but these
  std::vector<PanelState> panels;

  explicit ToldCommunications(QStringList& told) : told(told) {}
  void start(int number) override { told += QString("start %1").arg(system = number); }
  // A stop is noted only if a system was running, but then() is called in either case: at once, or
  // after closing when that is above zero.
  void stop(std::function<void()> then) override {
    const bool ran = std::exchange(system, 0);
    if (ran) told += "stop";
    if (ran && closing.count() > 0) return QTimer::singleShot(closing, this, std::move(then));
    then();
  }
  bool isRunning() const override { return system; }
  bool PortExists(int) const override { return modem.has_value(); }
  // An entry in others wins over modem. PortExists looks at modem alone, so a test with others
  // sets modem too.
  std::optional<ModemState> modemState(int port) const override {
    return others.contains(port) ? others.value(port) : modem;
  }
  bool isModemBusy() const override { return modem && modem->readiness == ModemState::Initialising; }
  std::vector<PanelState> SaveState() const override { return panels; }
  void Dial(int panel) override { told += QString("dial %1").arg(panel); }
  void usbArrived(int com) override { told += QString("usb %1").arg(com); }
};

// An editor that asks before it closes.
class Unsaved : public QLineEdit, public UnsavedWork {
 public:
  bool mayClose() override { return text().isEmpty() || confirmed(this, "Discard?"); }
};

// The main window as an operator starts it. One is there already: GUARD with the password SESAME.
struct ShellFixture : testing::Test {
  static constexpr int kGuard = 3;

  TestDatabase database;
  WindowRegistry windows = allWindows();
  QStringList told;  // to the communications
  BoxAnswers boxes;
  std::unique_ptr<TMainForm> form;
  bool hasClosed = false;

  void addGuard() {
    static const QString password = HashOperatorPassword("SESAME");
    database->insert("ALUSER", {{"USERID", kGuard}, {"NAME", "GUARD"}, {"PASSWD", password}, {"OPTIONS", 0}});
    Rights(*database).RebuildMenuRights();
  }
  void addSystem(int number, bool isLive) {
    database->insert("ALRMSYS",
                     {{"SYSTEMNO", number}, {"DESCRIPTION", QString("Site %1").arg(number)}, {"LIVESYSTEM", isLive}});
  }
  // A V8 one and one of the newest, in system 1.
  void addPanels() {
    for (const int model : {1, 2})
      database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", model}, {"NODETYPE", model}});
  }
  void start() {
    form = std::make_unique<TMainForm>(*database, windows,
                                       [this](TDataModule1&) { return std::make_unique<ToldCommunications>(told); });
    // Connected before start(), so that a close during the start is noticed too.
    QObject::connect(form.get(), &TMainForm::closed, form.get(), [this] { hasClosed = true; });
    form->start();
  }
  // Waits until the dialog also has the keyboard, since typed keys go to the focused widget. Null
  // if no password dialog is up in the end.
  static TPasswordDlg* loginDialog() {
    TPasswordDlg* dialog = nullptr;
    static_cast<void>(QTest::qWaitFor([&] {
      dialog = qobject_cast<TPasswordDlg*>(qApp->activeModalWidget());
      return dialog && dialog->isAncestorOf(qApp->focusWidget());
    }));
    return dialog;
  }
  void logOn(const QString& name = "guard", const QString& password = "sesame") {
    // A failed ASSERT leaves only this function, so a test that depends on the window has to wait
    // for it itself.
    ASSERT_TRUE(loginDialog());
    type(name);
    press(Qt::Key_Return);  // to the password
    type(password);
    press(Qt::Key_Return);
  }
  void open() {
    if (!database->exists("ALUSER", {})) addGuard();
    start();
    logOn();
    ASSERT_TRUE(QTest::qWaitForWindowActive(form.get()));
  }
  void forbid(const QString& menuItem) {
    // This changes the operator's own row, so addGuard() has to come first.
    database->update("ALUMENU", {kGuard, MainMenu::instance().find(menuItem)->cmd}, {{"ENABLED", false}});
  }
  // For a question that comes up by itself.
  static void typeOn() {
    type("yn");
    for (const auto* button : QApplication::activeModalWidget()->findChildren<QPushButton*>()) {
      EXPECT_FALSE(button->isDown()) << button->text().toStdString();
      EXPECT_FALSE(button->isDefault() && button->text().contains("Yes"));
    }
  }
  QAction& item(const QString& name) { return *form->findChild<QAction*>(name); }
  QString newestEvent() {
    // The tests count on the lowest number being the newest event.
    return database->select("ALARM", R"(SELECT * FROM "ALARM" ORDER BY "ALARMNUMBER")").front().text("ALARMDETAILS");
  }
};
