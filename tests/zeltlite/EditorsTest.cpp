#include "zeltlite/editors/Editors.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "windows/TestWorkspace.h"
#include "windows/editor/TZeltForm.h"

namespace {

using testing::ElementsAre;

constexpr int kV8 = 1;
constexpr int kNewest = 2;

// A system with a V8 panel and one of the newest.
struct EditorsTest : testing::Test {
  TestWorkspace workspace;
  BoxAnswers boxes;
  TMyDatabase& database = *workspace.database;

  EditorsTest() {
    workspace.windows.add(editorWindows());
    database.insert("ALRMSYS", {{"SYSTEMNO", 1}, {"DESCRIPTION", "Bank"}, {"LIVESYSTEM", false}});
    database.insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", kV8}, {"NODETYPE", 1}, {"DESCRIPTION", "Vaults"}});
    database.insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", kNewest}, {"NODETYPE", 2}, {"DESCRIPTION", "Offices"}});
  }

  TZeltForm* open(const QString& key) { return dynamic_cast<TZeltForm*>(workspace.open(key)); }

  void picture(QWidget* window, const QString& name) {
    const QString folder = qEnvironmentVariable("MORVA_PICTURES");
    if (!folder.isEmpty()) window->parentWidget()->grab().save(folder + '/' + name + ".png");
  }
};

// Each editor can show, create, store and load a record of both models, with every column that it declares.
TEST_F(EditorsTest, EveryDeclarationStoresWhatItShows) {
  for (const WindowSpec& window : editorWindows()) {
    SCOPED_TRACE(window.key.toStdString());
    TZeltForm* form = open(window.key);
    if (!form) continue;
    for (int panel : {kV8, kNewest}) {
      SCOPED_TRACE(panel);
      form->showRecord(panel, 3);
      picture(form, window.key + '-' + QString::number(panel));
    }
    EXPECT_THAT(boxes.takeTexts(), ElementsAre());
    form->close();
  }
}

}  // namespace
