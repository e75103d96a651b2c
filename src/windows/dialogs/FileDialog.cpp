#include "windows/dialogs/FileDialog.h"

#include <QFileIconProvider>
#include <QMimeDatabase>
#include <QPointer>

namespace {

struct KindsByName : QFileIconProvider {
  QIcon icon(const QFileInfo& file) const override {
    return file.isDir() ? QFileIconProvider::icon(file) : QFileIconProvider::icon(File);
  }
  QString type(const QFileInfo& file) const override {
    return file.isDir() ? QFileIconProvider::type(file)
                        : QMimeDatabase().mimeTypeForFile(file, QMimeDatabase::MatchExtension).comment();
  }
};

}  // namespace

// The base begins to list at once, but asks for the kinds only in the event loop.
FileDialog::FileDialog(QWidget* parent, const QString& title, const QString& start, const QString& filter)
    : QFileDialog(parent, title, start, filter) {
  static auto* const kinds = new KindsByName;  // never deleted: no dialog owns it
  setOption(DontUseNativeDialog);
  setIconProvider(kinds);
}

QString chosenBy(FileDialog* dialog) {
  const QPointer open(dialog);
  const bool isChosen = dialog->exec() == QDialog::Accepted;
  if (!open) return {};
  dialog->deleteLater();
  return isChosen ? dialog->selectedFiles().value(0) : QString();
}

QString chosenFile(QWidget* parent, const QString& title, const QString& start, const QString& filter) {
  auto* dialog = new FileDialog(parent, title, start, filter);
  dialog->setFileMode(QFileDialog::ExistingFile);
  return chosenBy(dialog);
}
