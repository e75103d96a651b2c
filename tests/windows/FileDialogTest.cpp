/*
 * Shows real file dialogs and judges them by what can be seen from outside: the locks the system
 * lists, the message boxes that come up, whether the dialog stays open and which files it returns.
 * Where a name is needed, it goes into the field fileNameEdit and Return is pressed, so that the
 * dialog's own way of accepting a name runs.
 */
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
  // Starts zeroed, so that a failed stat looks for inode 0 instead of a random number.
  struct stat status {};
  ::stat(qPrintable(file), &status);
  // The colon and the space enclose the whole inode number: 5678 is found in "08:01:5678 0", but
  // not in "08:01:15678 0".
  return fileContent("/proc/locks").contains(':' + QByteArray::number(quint64(status.st_ino)) + ' ');
}

TEST(FileDialogTest, TheDatabaseStaysLockedWhileItsFolderIsShown) {
  TestDatabase database(DatabaseAlias::Engine::SQLite);
  const QString file = database.alias().database;
  // Reading makes the engine open the file, so that there is a lock to lose. POSIX drops all locks
  // a process has on a file when it closes any descriptor of it, so a dialog that only looked into
  // the file would unlock it.
  database->find("CONFIG", {1});
  ASSERT_TRUE(isLocked(file));

  FileDialog dialog(nullptr, "Open", QFileInfo(file).path());
  dialog.show();
  const auto* model = dialog.findChild<QFileSystemModel*>();
  // The model collects a file's details in the background. Before date and type are there, the
  // last check would prove nothing.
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
    // Without Qt's own question about overwriting, the only box that can come is the one about the
    // file in use.
    dialog.setOption(QFileDialog::DontConfirmOverwrite);
    dialog.show();
    dialog.findChild<QLineEdit*>("fileNameEdit")->setText(file);
    dialog.findChild<QLineEdit*>("fileNameEdit")->setFocus();
    press(Qt::Key_Return);
    EXPECT_EQ(boxes.takeTexts(), QStringList{QFileInfo(file).fileName() + " is in use by this program."});
    EXPECT_TRUE(dialog.isVisible());
  }
}

TEST(FileDialogTest, EveryFileThatIsSavedHasItsEnding) {
  const QTemporaryDir folder;
  for (const char* name : {"settings.json", "Report.PDF"}) putFile(folder.filePath(name), "old");
  // What follows the last dot counts as an ending only if a filter names it. "Muster 29.12" gets
  // .pdf although "12" looks like an ending, and so does the existing settings.json. "Report.PDF"
  // stays because case doesn't matter, "list.txt" because of the second filter.
  const std::pair<const char*, const char*> cases[] = {{"Muster", "Muster.pdf"},
                                                       {"Muster 29.12", "Muster 29.12.pdf"},
                                                       {"settings.json", "settings.json.pdf"},
                                                       {"Report.PDF", "Report.PDF"},
                                                       {"list.txt", "list.txt"}};
  for (const auto& [typed, saved] : cases) {
    FileDialog dialog(nullptr, "Save", folder.path(), "PDF (*.pdf);;Text (*.txt)");
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setDefaultSuffix("pdf");
    dialog.setOption(QFileDialog::DontConfirmOverwrite);
    dialog.show();
    dialog.findChild<QLineEdit*>("fileNameEdit")->setText(typed);
    dialog.findChild<QLineEdit*>("fileNameEdit")->setFocus();
    press(Qt::Key_Return);
    EXPECT_FALSE(dialog.isVisible()) << typed;
    EXPECT_EQ(dialog.selectedFiles(), QStringList{folder.filePath(saved)});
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
