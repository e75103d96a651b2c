#include "zeltlite/monitoring/DiskQuestions.h"

#include <QFileDialog>
#include <QMessageBox>
#include <QPointer>
#include <QPushButton>

#include "machine/zip/Zip.h"
#include "windows/dialogs/Questions.h"

namespace {

using Folder = std::optional<QString>;

QString labelText(const BackupDisks::Label& label) {
  return QString("LABEL DISK\r\nStart Date -> %1\r\nEnd Date -> %2")
      .arg(dateTimeText(label.oldest), dateTimeText(label.newest));
}

// The window may close while a box is open.
Folder askForDisk(const QPointer<QWidget>& window, QMessageBox::Icon icon, const QString& text,
                  QMessageBox::StandardButton giveUp, const QString& folder) {
  while (window) {
    QMessageBox box(icon, icon == QMessageBox::Warning ? "Warning" : "Confirm", text, QMessageBox::Ok | giveUp,
                    window->window());
    box.setTextFormat(Qt::PlainText);
    box.setInformativeText("Folder: " + folder);
    box.setEscapeButton(giveUp);
    const QPushButton* other = box.addButton("Other &Folder...", QMessageBox::ActionRole);
    box.exec();
    const bool isOk = box.clickedButton() == box.button(QMessageBox::Ok);
    if (!window || (!isOk && box.clickedButton() != other)) break;
    if (isOk && QFileInfo(folder).isDir()) return folder;
    const QString chosen = QFileDialog::getExistingDirectory(window->window(), "Folder on the Next Disk", folder);
    if (!chosen.isEmpty()) return chosen;
  }
  return std::nullopt;
}

Folder askAfterFullDisk(QWidget* window, const QString& folder, const BackupDisks::Label& label) {
  const QString text = "Disk Full!\r\nIf Spanned Backup, please INSERT next Disk! then OK\r\n\r\n" + labelText(label) +
                       "\r\n\r\nOtherwise ABORT!";
  return askForDisk(window, QMessageBox::Warning, text, QMessageBox::Abort, folder);
}

Folder askForVolume(const QPointer<QWidget>& window, Folder folder, const BackupTarget& target, int volume) {
  const QString text = QString("Please Insert Disk (%1) of the Multi-disk Set.").arg(volume);
  while ((folder = askForDisk(window, QMessageBox::Question, text, QMessageBox::Cancel, *folder)) && window)
    if (mayReplace(window, zipVolumes(QDir(*folder).filePath(target.archiveName()), volume))) return folder;
  return std::nullopt;
}

}  // namespace

BackupDisks diskQuestions(LongJob::Worker& worker, QWidget* window, const BackupTarget& target) {
  return {
      .room = BackupDisks::roomIn,
      .afterFullDisk =
          [&worker, window](const QString& folder, const BackupDisks::Label& label) {
            return askWindow<Folder>(worker, [=](auto answer) { answer(askAfterFullDisk(window, folder, label)); });
          },
      .afterLastDisk =
          [&worker, window](const BackupDisks::Label& label) {
            worker.post([=] { showInformation(window, "Backup Complete!\r\n\r\n" + labelText(label)); });
          },
      .forVolume =
          [&worker, window, target](const QString& folder, int volume) {
            return askWindow<Folder>(worker,
                                     [=](auto answer) { answer(askForVolume(window, folder, target, volume)); });
          },
  };
}

bool mayReplace(const QWidget* window, const QStringList& files) {
  return files.isEmpty() || confirmed(window, "File Exists. Replace!", Buttons::NoByDefault);
}
