/*
 * Puts a backup job's questions about disks to the operator. The job calls the functions that
 * diskQuestions returns; those that need an answer wait in askWindow while the box runs on the
 * window's thread. The answer is the folder to go on with, or none when the operator gives up or
 * the window has closed. Both kinds of question share askForDisk, and a further volume is also
 * checked for files that it would replace.
 */
#include "zeltlite/monitoring/DiskQuestions.h"

#include <QMessageBox>
#include <QPointer>
#include <QPushButton>

#include "machine/zip/Zip.h"
#include "windows/dialogs/FileDialog.h"
#include "windows/dialogs/Questions.h"

namespace {

using Folder = std::optional<QString>;

struct Operator {
  // Checked again after each box.
  QPointer<QWidget> window;  // which may close while a box is open
  bool mayDelete;
};

QString labelText(const BackupDisks::Label& label) {
  return QString("LABEL DISK\r\nStart Date -> %1\r\nEnd Date -> %2")
      .arg(dateTimeText(label.oldest), dateTimeText(label.newest));
}

// Asks until there is a folder or the operator gives up. Ok takes the proposed folder only if it
// exists; otherwise it opens the folder choice, just as the other button does. Leaving that choice
// without a folder brings the box back.
Folder askForDisk(const Operator& who, QMessageBox::Icon icon, const QString& text, QMessageBox::StandardButton giveUp,
                  const QString& folder) {
  const QPointer<QWidget>& window = who.window;
  while (window) {
    QMessageBox box(icon, icon == QMessageBox::Warning ? "Warning" : "Confirm", text, QMessageBox::Ok | giveUp,
                    window->window());
    box.setTextFormat(Qt::PlainText);
    box.setInformativeText("Folder: " + folder);
    // Escape counts as giving up, so closing the box can't be taken for Ok.
    box.setEscapeButton(giveUp);
    const QPushButton* other = box.addButton("Other &Folder...", QMessageBox::ActionRole);
    box.exec();
    const bool isOk = box.clickedButton() == box.button(QMessageBox::Ok);
    if (!window || (!isOk && box.clickedButton() != other)) break;
    if (isOk && QFileInfo(folder).isDir()) return folder;
    const QString chosen = chosenFolder(window, "Folder on the Next Disk", folder, who.mayDelete);
    if (!chosen.isEmpty()) return chosen;
  }
  return std::nullopt;
}

Folder askAfterFullDisk(const Operator& who, const QString& folder, const BackupDisks::Label& label) {
  const QString text = "Disk Full!\r\nIf Spanned Backup, please INSERT next Disk! then OK\r\n\r\n" + labelText(label) +
                       "\r\n\r\nOtherwise ABORT!";
  return askForDisk(who, QMessageBox::Warning, text, QMessageBox::Abort, folder);
}

Folder askForVolume(const Operator& who, Folder folder, const BackupTarget& target, int volume) {
  const QString text = QString("Please Insert Disk (%1) of the Multi-disk Set.").arg(volume);
  // Each folder chosen becomes the proposal of the next round. It can be dereferenced there,
  // because the loop ends as soon as there is none.
  while ((folder = askForDisk(who, QMessageBox::Question, text, QMessageBox::Cancel, *folder)) && who.window) {
    // Without the right to delete, older files can only be avoided by another folder; with it, the
    // operator may agree to replace them. A refusal asks for the disk again.
    const QStringList older = zipVolumes(QDir(*folder).filePath(target.archiveName()), volume);
    if (!older.isEmpty() && !who.mayDelete)
      showInformation(who.window, "File Exists. Please choose another folder.");
    else if (mayReplace(who.window, older))
      return folder;
  }
  return std::nullopt;
}

}  // namespace

BackupDisks diskQuestions(LongJob::Worker& worker, QWidget* window, const BackupTarget& target, bool mayDelete) {
  return {
      .room = BackupDisks::roomIn,
      .afterFullDisk =
          [&worker, window, mayDelete](const QString& folder, const BackupDisks::Label& label) {
            // Folder and label are captured by value: a cancelled job leaves askWindow while the
            // box may still be open, and its own variables are then gone.
            return askWindow<Folder>(worker, [=](auto answer) {
              answer(askAfterFullDisk({window, mayDelete}, folder, label));
            });
          },
      .afterLastDisk =
          [&worker, window](const BackupDisks::Label& label) {
            // Only a message, so no answer is waited for.
            worker.post([=] { showInformation(window, "Backup Complete!\r\n\r\n" + labelText(label)); });
          },
      .forVolume =
          [&worker, window, mayDelete, target](const QString& folder, int volume) {
            return askWindow<Folder>(worker, [=](auto answer) {
              answer(askForVolume({window, mayDelete}, folder, target, volume));
            });
          },
  };
}

QString chosenFolder(QWidget* window, const QString& title, const QString& start, bool mayDelete) {
  auto* dialog = new FileDialog(window->window(), title, start);
  dialog->setFileMode(QFileDialog::Directory);
  dialog->setOption(QFileDialog::ShowDirsOnly);
  dialog->setOption(QFileDialog::ReadOnly, !mayDelete);  // else it renames and deletes
  return chosenBy(dialog);
}

// Without files nothing is asked. No is the default, so a hasty Enter replaces nothing.
bool mayReplace(const QWidget* window, const QStringList& files) {
  return files.isEmpty() || confirmed(window, "File Exists. Replace!", Buttons::NoByDefault);
}
