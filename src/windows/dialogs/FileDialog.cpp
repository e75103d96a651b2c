/*
 * Runs Qt's own file dialog with further checks on the chosen name. accept() first completes the
 * name, then refuses a file that this process holds open, then asks about a whole set of files to
 * be written, and last hands over to Qt; a refusal returns before that. The ending has to come
 * first, because the later checks read selectedFiles() anew. chosenBy() runs the dialog and copes
 * with its being destroyed meanwhile.
 */
#include "windows/dialogs/FileDialog.h"

#include <sys/stat.h>

#include <QDir>
#include <QFileIconProvider>
#include <QLineEdit>
#include <QMimeDatabase>
#include <QPointer>

#include "windows/dialogs/Questions.h"

namespace {

// Compares device and inode with those behind each entry of /proc/self/fd, so a symbolic or hard
// link to an open file is found too. It uses stat alone: to open and close the file here would
// already drop the locks. A name that doesn't exist, or isn't a regular file, counts as not open.
bool isOpenHere(const QString& path) {
  struct stat wanted, open;
  if (::stat(qPrintable(path), &wanted) != 0 || !S_ISREG(wanted.st_mode)) return false;
  const QDir handles("/proc/self/fd");
  const QStringList all = handles.entryList(QDir::AllEntries | QDir::System | QDir::NoDotAndDotDot);
  return std::ranges::any_of(all, [&](const QString& handle) {
    return ::stat(qPrintable(handles.filePath(handle)), &open) == 0 && open.st_dev == wanted.st_dev &&
           open.st_ino == wanted.st_ino;
  });
}

// Whether it has one of the endings that are named, as in "PDF (*.pdf)".
bool isOfKinds(const QStringList& filters, const QFileInfo& file) {
  return std::ranges::any_of(filters, [&](const QString& filter) {
    // For "PDF (*.pdf)" the part after the last bracket is "*.pdf)", and without its last
    // character "*.pdf". Several patterns are split at the spaces. The match ignores case, so
    // "A.PDF" fits.
    return QDir::match(filter.section('(', -1).chopped(1).split(' '), file.fileName());
  });
}

struct KindsByName : QFileIconProvider {
  QIcon icon(const QFileInfo& file) const override {
    return file.isDir() ? QFileIconProvider::icon(file) : QFileIconProvider::icon(File);
  }
  QString type(const QFileInfo& file) const override {
    // MatchExtension goes by the name alone; the default mode may read the contents, and so open
    // the file.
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
  setOption(ReadOnly);
  setIconProvider(kinds);
}

void FileDialog::accept() {
  if (acceptMode() == AcceptSave && !defaultSuffix().isEmpty()) addEnding();
  for (const QString& path : selectedFiles())
    if (isOpenHere(path)) return showWarning(this, QFileInfo(path).fileName() + " is in use by this program.");
  // A folder is exempt, as accepting it may only mean entering it.
  if (const QString chosen = selectedFiles().value(0); filesOf && !QFileInfo(chosen).isDir()) {
    const QStringList files = filesOf(chosen);
    if (files.size() > 1 && !mayReplace(files)) return;
    // With several files mayReplace() has already asked, so Qt's question is turned off. It is
    // turned on again for a single one, since an earlier attempt in this dialog may have left it
    // off.
    setOption(DontConfirmOverwrite, files.size() > 1);
  }
  QFileDialog::accept();
}

// The base asks for the chosen name alone.
bool FileDialog::mayReplace(const QStringList& files) {
  constexpr qsizetype kNamed = 3;
  QStringList old;
  for (const QString& file : files)
    if (QFile::exists(file)) old += QFileInfo(file).fileName();
  if (old.isEmpty()) return true;
  // At most three names are shown: of five files that exist, the first three and " ...".
  const QString names = old.mid(0, kNamed).join(", ") + (old.size() > kNamed ? " ..." : "");
  // The dialog may be destroyed while the question is open. The result is then false, and accept()
  // returns without touching a member.
  const QPointer open(this);
  return confirmed(this, "Already there: " + names + "\nDo you want to replace what is there?", Buttons::NoByDefault) &&
         open;
}

// The base takes whatever follows a dot for one.
void FileDialog::addEnding() {
  const QFileInfo file(selectedFiles().value(0));
  auto* name = findChild<QLineEdit*>("fileNameEdit");
  // With "pdf" as suffix and only *.pdf offered, "report.v2" becomes "report.v2.pdf", while
  // "report.pdf" stays.
  if (!file.isDir() && !isOfKinds(nameFilters(), file)) name->setText(name->text() + '.' + defaultSuffix());
}

// What is typed takes the place of the proposed name.
void FileDialog::showEvent(QShowEvent* event) {
  QFileDialog::showEvent(event);
  findChild<QLineEdit*>("fileNameEdit")->selectAll();
}

QString chosenBy(FileDialog* dialog) {
  const QPointer open(dialog);
  const bool isChosen = dialog->exec() == QDialog::Accepted;
  if (!open) return {};
  // Deletion waits for the event loop, so the selection can still be read below.
  dialog->deleteLater();
  return isChosen ? dialog->selectedFiles().value(0) : QString();
}

QString chosenFile(QWidget* parent, const QString& title, const QString& start, const QString& filter) {
  auto* dialog = new FileDialog(parent, title, start, filter);
  dialog->setFileMode(QFileDialog::ExistingFile);
  return chosenBy(dialog);
}
