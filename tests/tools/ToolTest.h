#pragma once

#include "machine/DatabaseAliases.h"
#include "machine/TRegistryKey.h"
#include "support/BuiltProgram.h"
#include "support/Desktop.h"
#include "support/Files.h"
#include "support/FindButton.h"
#include "support/TestDatabase.h"
#include "tools/common/LogView.h"

// A site with settings of its own, and the means to work a tool on it: as a program, or as a window in the test.
class ToolTest : public testing::Test {
 protected:
  ToolTest() {
    qputenv("MORVA_SETTINGS", folder.filePath("settings/settings.json").toUtf8());
    TRegistryKey().Write("DatabasePath", data);
    storeAlias(kSingleUserAlias, database.alias());
  }

  // Presses a button that is grey for as long as its work lasts.
  static void work(const QWidget& window, const QString& caption) {
    QAbstractButton* pressed = findButton(&window, caption);
    ASSERT_TRUE(comesTrue([=] { return pressed->isEnabled(); }));
    pressed->click();
    ASSERT_TRUE(comesTrue([=] { return pressed->isEnabled(); }));
  }
  // The text of the next box.
  static QString answerBox(QMessageBox::StandardButton answer = QMessageBox::Ok) {
    QMessageBox* box = nullptr;
    if (!comesTrue([&] { return box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget()); })) return {};
    const QString text = box->text();
    box->button(answer)->click();
    return text;
  }
  static std::string logOf(const QWidget& window) {
    QString text;
    for (const auto* log : window.findChildren<QPlainTextEdit*>()) text += log->toPlainText();
    return text.toStdString();
  }

  void addEvents(int count) {
    Transaction transaction(*database);
    for (int event = 1; event <= count; ++event)
      database->insert("ALARM", {{"SYSTEMNO", 1}, {"ALARMNUMBER", -event}, {"ALARMDETAILS", "Door forced"}});
    transaction.commit();
  }
  void setVersion(const QString& version) { database->update("CONFIG", {-1}, {{"DATA", version}}); }
  void putOnServer() {
    storeAlias(kMultiUserAlias, {.engine = DatabaseAlias::Engine::Firebird, .database = "/a.fdb", .host = "server"});
  }

  QTemporaryDir folder;
  const QString data = folder.filePath("data");
  TestDatabase database{DatabaseAlias::Engine::SQLite};
  const QString file = database.alias().database;
  BuiltProgram program;
};
