/*
 * Gives the editor tests a workspace with a database, a system with two panels, answers for
 * message boxes, and helpers that work a form by focus and key presses. open() shows an editor,
 * typeInto(), enter() and click() work on it, and stored() and takeQueue() read what came of it.
 * Keys go to the widget that has the focus, so the order of these calls matters.
 */
#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QPushButton>

#include "core/records/UnseenRecords.h"
#include "support/FindButton.h"
#include "windows/TestWorkspace.h"
#include "windows/editor/TZeltForm.h"
#include "windows/widgets/bound/TVEdit.h"
#include "zeltlite/editors/Editors.h"

// Panel numbers as stored in DROVANTEERNO, the second part of keys such as {1, kV8, 4}. The
// constructor below makes panels 1 and 2; the third has to be added with addPanel().
inline constexpr int kV8 = 1;
inline constexpr int kNewest = 2;
inline constexpr int kBefore06 = 3;  // in some tests

// A system with a V8 panel and one of the newest.
struct EditorsTest : testing::Test {
  TestWorkspace workspace;
  BoxAnswers boxes;
  // Declared after workspace, since members are made in this order and this one refers into it.
  TMyDatabase& database = *workspace.database;

  EditorsTest() {
    // Both panels count as fully uploaded, so a row that a test leaves out is taken as missing,
    // not as unknown.
    workspace.windows.add(editorWindows());
    database.insert("ALRMSYS", {{"SYSTEMNO", 1}, {"DESCRIPTION", "Bank"}, {"LIVESYSTEM", false}});
    database.insert(
        "DROVA",
        {{"SYSTEMNO", 1}, {"DROVANTEERNO", kV8}, {"NODETYPE", 1}, {"DESCRIPTION", "Vaults"}, {"UNSEEN", kAllSeen}});
    database.insert("DROVA", {{"SYSTEMNO", 1},
                              {"DROVANTEERNO", kNewest},
                              {"NODETYPE", 2},
                              {"DESCRIPTION", "Offices"},
                              {"UNSEEN", kAllSeen}});
  }

  TZeltForm* open(const QString& key) {
    auto* form = dynamic_cast<TZeltForm*>(workspace.open(key));
    // Opening can write rows of its own. Those without a TAG get one, except on panels whose MODE
    // is set.
    for (const QString table : kFilledInTables)  // as if uploaded
      database.execute(table, QString(R"(UPDATE "%1" SET "TAG" = 'F' WHERE "TAG" IS NULL AND "DROVANTEERNO" IN
                                         (SELECT "DROVANTEERNO" FROM "DROVA" WHERE "MODE" IS NULL))")
                                  .arg(table));
    EXPECT_TRUE(form) << key.toStdString();
    return form;
  }

  // An editor that only the test declares.
  TZeltForm* open(const EditorSpec& spec) {
    auto* form = new TZeltForm(workspace, spec);
    form->start();
    workspace.show(form);
    return form;
  }

  void addPanel(int panel, int nodeType) {
    database.insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"NODETYPE", nodeType}, {"UNSEEN", kAllSeen}});
  }
  void add(const QString& table, int panel, int number, const Row& more = {}) {
    // more is merged last, so it can also replace a key column: {{"SYSTEMNO", 2}} puts the row
    // into another system.
    Row row{{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"DEVICENO", number}};
    row.merge(more);
    database.insert(table, row);
  }

  Row stored(const QString& table, int panel, int number) {
    // A missing row comes back empty and its numbers read as 0, so absence has to be checked with
    // exists().
    return database.find(table, {1, panel, number}).value_or(Row());
  }

  // "Request record panel.first-last" of every waiting command, which are then taken away.
  QStringList takeQueue() {
    QStringList commands;
    for (const Row& row : database.rows("CMDQUE", {1}))
      commands += QString("%1 %2 %3.%4-%5")
                      .arg(row.integer("REQTYPE"))
                      .arg(row.integer("DEVTYPE"))
                      .arg(row.integer("DROVANO"))
                      .arg(row.integer("DEVSTRTNO"))
                      .arg(row.integer("DEVFNSHNO"));
    workspace.data.queue.removeAll(1);
    return commands;
  }

  void typeInto(TZeltForm* form, const QString& column, const QString& text) {
    // Key numbers are outside the pages, so they are tried first. The page has to be shown before
    // its edit can take the focus. The selection makes typing replace the old text, and an empty
    // text needs Delete, as typing nothing would change nothing.
    QWidget* key = form->keyEdit(column);
    auto* edit = dynamic_cast<QLineEdit*>(key ? key : form->pages().field(column).widget);
    form->pages().showPageOf(edit);
    edit->setFocus();
    edit->selectAll();
    text.isEmpty() ? press(Qt::Key_Delete) : type(text);
  }

  // And leaves it, with all that follows from that.
  void enter(TZeltForm* form, const QString& column, const QString& text) {
    typeInto(form, column, text);
    // finish() stands for leaving the edit. The cast is unchecked, so the column must be shown in
    // a TVEdit.
    static_cast<TVEdit*>(form->focusWidget())->finish();
  }

  void click(TZeltForm* form, const QString& button) { findButton(form, button)->click(); }

  void picture(QWidget* window, const QString& name) {
    const QString folder = qEnvironmentVariable("MORVA_PICTURES");
    QWidget* whole = window->isWindow() ? window : window->parentWidget();
    if (!folder.isEmpty()) whole->grab().save(folder + '/' + name + ".png");
  }
};
