/*
 * Provides a small SQLite site and a window on it that tests can work as an operator would. SetUp
 * only fills the site; a test calls open() itself, and can damage or exchange the database before
 * that. Boxes and log-ins are answered by event filters on the whole application, from lists that
 * must be filled before the click that needs them.
 */
#pragma once

#include <gmock/gmock.h>

#include <QAction>
#include <QComboBox>
#include <QDateTimeEdit>
#include <QTabWidget>

#include "backupkeeper/RunJob.h"
#include "backupkeeper/window/Backupkeeper_frm.h"
#include "backupkeeper/window/JobTab.h"
#include "core/site/rights/Rights.h"
#include "machine/secrets/OperatorPassword.h"
#include "support/Desktop.h"
#include "windows/TestWorkspace.h"
#include "windows/dialogs/TPasswordDlg.h"

// Stands at the operator check, and types the next of its names with the password SESAME; without one it cancels.
class Logins : public QObject {
 public:
  Logins() { qApp->installEventFilter(this); }

  QStringList names;
  int asked = 0;

 protected:
  bool eventFilter(QObject* object, QEvent* event) override {
    auto* dialog = event->type() == QEvent::Show ? qobject_cast<TPasswordDlg*>(object) : nullptr;
    // The answer waits for the event loop, since keys sent during the Show event would come too
    // early. With the dialog as its context, the timer is dropped if the dialog has gone by then.
    if (dialog) QTimer::singleShot(0, dialog, [this, dialog] { answer(*dialog); });
    return false;
  }

 private:
  void answer(QDialog& dialog) {
    ++asked;
    if (names.isEmpty()) return dialog.reject();
    QTest::keyClicks(dialog.findChild<QLineEdit*>("Name"), names.takeFirst());
    // Typed in small letters, although the site has the hash of SESAME; the names are given in
    // small letters as well.
    QTest::keyClicks(dialog.findChild<QLineEdit*>("Password"), "sesame");
    QTest::keyClick(&dialog, Qt::Key_Return);
  }
};

// A site with the systems 1, which has the panels 3 and 4, and 2, which is live. GUARD may maintain it, PORTER may not.
struct KeeperFixture : testing::Test {
  TestDatabase database{DatabaseAlias::Engine::SQLite};
  QTemporaryDir folder;
  BoxAnswers boxes;
  Logins logins;
  // The last member, so it is destroyed first, while the database and the answers still exist.
  std::optional<TBackupkeeper_Form> form;

  void SetUp() override {
    // What an earlier test has set must not count here, so this comes before the folders are
    // written.
    QFile::remove(Settings::file());
    for (const char* setting : {"DatabasePath", "BackupDir", "ExportDir", "FullBackupDir"})
      TRegistryKey().Write(setting, folder.path());
    fill(*database);
  }

  static void fill(TMyDatabase& site) {
    static const QString password = HashOperatorPassword("SESAME");
    site.insert("ALRMSYS", {{"SYSTEMNO", 1}, {"DESCRIPTION", "Depot"}});
    site.insert("ALRMSYS", {{"SYSTEMNO", 2}, {"DESCRIPTION", "Works"}, {"LIVESYSTEM", true}});
    for (const int panel : {3, 4}) site.insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}});
    site.insert("ALUSER", {{"USERID", 1}, {"NAME", "GUARD"}, {"PASSWD", password}});
    site.insert("ALUSER", {{"USERID", 2}, {"NAME", "PORTER"}, {"PASSWD", password}});
    // Comes after the operators are in, and before the entry of PORTER, who is operator 2, is
    // switched off.
    Rights(site).RebuildMenuRights();
    site.update("ALUMENU", {2, 1}, {{"ENABLED", false}});  // the File menu
  }

  void open(const DatabaseAlias& alias) {
    // Destroys a form that is already open, and with it every control that a test still refers to.
    form.emplace(alias);
    form->show();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&*form));
  }

  template <class Widget = QWidget>
  Widget& the(const QString& name) {
    // Both wizards have the same controls: that of the tab in front is meant.
    auto* widget = form->findChild<QTabWidget*>()->currentWidget()->findChild<Widget*>(name);
    if (!widget) widget = form->findChild<Widget*>(name);
    if (!widget) throw std::logic_error("There is no " + name.toStdString());
    return *widget;
  }

  QString shownTab() {
    const auto* tabs = form->findChild<QTabWidget*>();
    return tabs->tabText(tabs->currentIndex());
  }

  QString text(const QString& name) { return the<QLineEdit>(name).text(); }
  // Takes the first entry that begins with the text. When none does, nothing is selected.
  void pick(const QString& name, const QString& start) {
    the<QComboBox>(name).setCurrentIndex(the<QComboBox>(name).findText(start, Qt::MatchStartsWith));
  }
  // Has no effect on a disabled button.
  void click(const QString& name) { the<QAbstractButton>(name).click(); }

  // The text has to match as a whole, with its "&" if it has one.
  static void trigger(QWidget& owner, const QString& item) {
    for (QAction* action : owner.actions())
      if (action->text() == item) return action->trigger();
    FAIL() << "There is no item " << item.toStdString();
  }
};
