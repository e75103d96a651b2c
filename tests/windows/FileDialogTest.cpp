#include "windows/dialogs/FileDialog.h"

#include <sys/stat.h>

#include <QFileSystemModel>

#include "support/Files.h"
#include "support/TestDatabase.h"
#include "support/Waiting.h"
#include "windows/TestWorkspace.h"

namespace {

// Whether this program holds any lock on the file, as the system tells others.
bool isLocked(const QString& file) {
  struct stat status {};
  ::stat(qPrintable(file), &status);
  return fileContent("/proc/locks").contains(':' + QByteArray::number(quint64(status.st_ino)) + ' ');
}

TEST(FileDialogTest, TheDatabaseStaysLockedWhileItsFolderIsShown) {
  TestDatabase database(DatabaseAlias::Engine::SQLite);
  const QString file = database.alias().database;
  database->find("CONFIG", {1});
  ASSERT_TRUE(isLocked(file));

  FileDialog dialog(nullptr, "Open", QFileInfo(file).path());
  dialog.show();
  const auto* model = dialog.findChild<QFileSystemModel*>();
  ASSERT_TRUE(comesTrue([&] { return model->lastModified(model->index(file)).isValid(); }));
  ASSERT_TRUE(comesTrue([&] { return !model->type(model->index(file)).isEmpty(); }));
  EXPECT_TRUE(isLocked(file));
}

TEST(FileDialogTest, TheDatabaseCanBeNeitherOpenedNorWrittenOver) {
  TestDatabase database(DatabaseAlias::Engine::SQLite);
  const QString file = database.alias().database;
  BoxAnswers boxes;
  for (const auto mode : {QFileDialog::AcceptOpen, QFileDialog::AcceptSave}) {
    FileDialog dialog(nullptr, "Choose", QFileInfo(file).path());
    dialog.setAcceptMode(mode);
    dialog.setOption(QFileDialog::DontConfirmOverwrite);
    dialog.show();
    dialog.findChild<QLineEdit*>("fileNameEdit")->setText(file);
    dialog.findChild<QLineEdit*>("fileNameEdit")->setFocus();
    press(Qt::Key_Return);
    EXPECT_EQ(boxes.takeTexts(), QStringList{QFileInfo(file).fileName() + " is in use by this program."});
    EXPECT_TRUE(dialog.isVisible());
  }
}

TEST(FileDialogTest, OnlyMaintenanceReplacesFilesOfAnotherKind) {
  const QTemporaryDir folder;
  for (const char* name : {"settings.json", "Report.PDF"}) putFile(folder.filePath(name), "old");
  const struct {
    const char* name;
    bool isMaintenance, isChosen;
  } cases[] = {{"settings.json", false, false}, {"Report.PDF", false, true}, {"settings.json", true, true}};
  BoxAnswers boxes;
  for (const auto& [name, isMaintenance, isChosen] : cases) {
    FileDialog dialog(nullptr, "Save", folder.path(), "PDF (*.pdf)");
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setOption(QFileDialog::DontConfirmOverwrite);
    dialog.setOption(QFileDialog::ReadOnly, !isMaintenance);
    dialog.show();
    dialog.findChild<QLineEdit*>("fileNameEdit")->setText(name);
    dialog.findChild<QLineEdit*>("fileNameEdit")->setFocus();
    press(Qt::Key_Return);
    EXPECT_EQ(boxes.takeTexts().size(), isChosen ? 0 : 1) << name;
    EXPECT_EQ(dialog.isVisible(), !isChosen) << name;
  }
}

TEST(FileDialogTest, WhoOpensOrSavesAFileCanDeleteNone) {
  for (const auto mode : {QFileDialog::AcceptOpen, QFileDialog::AcceptSave}) {
    FileDialog dialog(nullptr, "Choose", {});
    dialog.setAcceptMode(mode);
    dialog.show();
    EXPECT_TRUE(dialog.testOption(QFileDialog::ReadOnly));
    EXPECT_TRUE(dialog.findChild<QFileSystemModel*>()->isReadOnly());
  }
}

}  // namespace
