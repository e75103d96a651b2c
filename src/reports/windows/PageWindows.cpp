/*
 * Opens the windows that show, print and save pages, and keeps weak pointers to them in windows_
 * so that they can be closed together. Printing first gets a setup through withPrinter(), at once
 * or after asking for the printers, and ends in a Delivery; saving gets its path through askFile()
 * and ends in one as well. Nothing here waits for an answer: each next step is a callback. chosen_
 * is the full setup made in the window chosenIn_, while printer_ is what the other windows start
 * from.
 */
#include "reports/windows/PageWindows.h"

#include <QMdiArea>
#include <QMdiSubWindow>
#include <QRegularExpression>
#include <QScreen>

#include "reports/windows/Delivery.h"
#include "reports/windows/PrinterSetupDialog.h"
#include "reports/windows/TQRStandardPreview.h"
#include "windows/WithinScreen.h"
#include "windows/dialogs/FileDialog.h"
#include "windows/program/Box.h"

namespace {

struct FileType {
  PageFormat format;
  QString name, suffix;
  QString filter() const { return QString("%1 (*.%2)").arg(name, suffix); }
};
const FileType kFileTypes[] = {{PageFormat::Pdf, "PDF", "pdf"},
                               {PageFormat::Text, "Text", "txt"},
                               {PageFormat::Rtf, "Rich text", "rtf"},
                               {PageFormat::Wmf, "Metafile, one for each page", "wmf"}};

const FileType& typeOfFilter(const QString& filter) {
  // Looks for the whole text that filter() builds, such as "Text (*.txt)"; an unknown one counts
  // as PDF.
  const auto found = std::ranges::find(kFileTypes, filter, &FileType::filter);
  return found == std::end(kFileTypes) ? kFileTypes[0] : *found;
}

PrinterSetup withoutCopiesAndPages(const PrinterSetup& setup) {
  // The fields that aren't named here, such as the page range, go back to their defaults.
  return {.printer = setup.printer, .twoSided = setup.twoSided};
}

// In the right half, as far as it fits there: the alarm list stands at the top left. Else below that, which
// would hide the toolbar.
QWidget* showIn(QMdiArea& area, QWidget* preview) {
  QMdiSubWindow* frame = area.addSubWindow(preview);
  // A preview that is closed deletes itself, and would leave an empty frame behind.
  QObject::connect(preview, &QObject::destroyed, frame, &QObject::deleteLater);
  const QSize room = area.viewport()->size();
  // In an area 1600 wide, a frame that needs 900 gets 900 instead of half, and begins at 700. It
  // doesn't get wider than the area.
  const int width = std::min(room.width(), std::max(room.width() / 2, frame->minimumSizeHint().width()));
  QRect place(room.width() - width, 0, width, room.height());
  for (const QMdiSubWindow* other : area.subWindowList()) {
    const bool covers = other->windowFlags().testFlag(Qt::WindowStaysOnTopHint) && other->geometry().intersects(place);
    const int below = other->geometry().bottom() + 1;
    // Moves below a window that stays on top only if the least height of the frame is still left
    // there.
    if (covers && room.height() - below >= frame->minimumSizeHint().height()) place.setTop(below);
  }
  frame->setGeometry(place);
  frame->show();
  area.setActiveSubWindow(frame);
  return frame;
}

}  // namespace

PageWindows::PageWindows(QWidget* mainWindow) : mainWindow_(mainWindow) {}

PageWindows::~PageWindows() {
  // The list is emptied first, so that nothing called during the deletions changes what is walked
  // through. Deliveries are left to the main window, their parent, as long as that exists.
  for (const QPointer<QWidget>& window : std::exchange(windows_, {}))
    if (!mainWindow_ || !qobject_cast<Delivery*>(window)) delete window.data();
}

void PageWindows::adopt(QWidget* window) {
  window->setAttribute(Qt::WA_DeleteOnClose);
  windows_.removeAll(nullptr);
  windows_ += window;
}

void PageWindows::closeAll() {
  // The old object goes, and with it the QPointers to it become null, so that a box answered later
  // opens no printer setup.
  questions_ = std::make_unique<QObject>();
  // Works on a copy, as windows_ may change while windows close. A Delivery isn't closed but goes
  // on to its end.
  for (const QPointer<QWidget>& window : QList(windows_)) {
    if (auto* delivery = qobject_cast<Delivery*>(window))
      disconnect(delivery, &Delivery::refused, this, nullptr);  // which would open a preview
    else if (auto* dialog = qobject_cast<QDialog*>(window))
      dialog->done(QDialog::Rejected);
    else if (window)
      window->close();
  }
}

// Returns what has to be closed: the frame when there is an area, else the window itself.
// preview() tells the two cases apart by that.
QWidget* PageWindows::show(QWidget* window) {
  QWidget* outer = window;
  window->setAttribute(Qt::WA_DeleteOnClose);
  if (auto* area = mainWindow_ ? mainWindow_->findChild<QMdiArea*>() : nullptr) {
    outer = showIn(*area, window);
  } else {
    window->setParent(mainWindow_, Qt::Window);
    resizeWithinScreen(*window, window->sizeHint());
    window->show();
  }
  adopt(outer);
  window->setFocus();
  return outer;
}

void PageWindows::preview(const PageJob& job) {
  auto* preview = new TQRStandardPreview(job, *this);
  // A frame in the area has the same key, and with two of them neither would work.
  if (show(preview) != preview) preview->findChild<QAction*>("Close")->setShortcuts(QList<QKeySequence>());
}

// With a setup the job is printed at once. Without one the setup dialog opens, after a box with
// the reason if the job has a text for that. answered is called in both cases, before any dialog.
void PageWindows::printOrAsk(QWidget* from, const PageJob& job, std::shared_ptr<PageFile> made,
                             std::function<void()> answered) {
  withPrinter(from, [=, this](const std::optional<PrinterSetup>& setup) {
    if (answered) answered();
    const auto send = [=, this](const PrinterSetup& chosen) { print({job}, chosen, made, from); };
    if (setup) return send(*setup);
    if (job.withoutPrinter.isEmpty()) return setUp(from, send);
    const QString& failure = latestPrinters().failure;
    const QString reason = failure.isEmpty() ? "There is no default printer." : failure;
    showBox(from->window(), QMessageBox::Critical, job.withoutPrinter + reason, QMessageBox::Ok,
            [this, send, from = QPointer(from), asking = QPointer(questions_.get())](auto) {
              // The window may have been closed, or closeAll() called, while the box was open.
              if (from && asking) setUp(from, send);
            });
  });
}

void PageWindows::printOrPreview(const PageJob& job) {
  // With this object as context, setupOf() gives printer_, so copies and pages chosen in a window
  // don't apply.
  withPrinter(this, [this, job](const std::optional<PrinterSetup>& setup) {
    if (!setup) return preview(job);
    // After refused() the preview opens beside the Delivery, which goes on trying.
    connect(start(new Delivery({job}, {}, *setup, mainWindow_)), &Delivery::refused, this,
            [this, job] { preview(job); });
  });
}

bool PageWindows::isDelivering() const {
  return std::ranges::any_of(windows_, [](const auto& window) { return qobject_cast<Delivery*>(window); });
}

Delivery* PageWindows::start(Delivery* delivery) {
  adopt(delivery);
  const auto ended = [this] {
    if (!isDelivering()) emit delivered();
  };
  // Queued, so the check runs after the dialog has been destroyed; delivered() is emitted only if
  // no other Delivery is left.
  connect(delivery, &QObject::destroyed, this, ended, Qt::QueuedConnection);
  delivery->show();
  return delivery;
}

// setup must not refer to chosen_ itself, which loses its copies and pages before setup is used.
void PageWindows::print(const QList<PageJob>& jobs, const PrinterSetup& setup, std::shared_ptr<PageFile> made,
                        QWidget* from) {
  if (jobs.isEmpty()) return;
  // Copies and pages were meant for this one; the next report is whole again.
  chosen_ = withoutCopiesAndPages(chosen_);
  const auto deliver = [=, this](const Delivery::Destination& destination) {
    start(new Delivery(jobs, made, destination, mainWindow_));
  };
  if (!setup.printer.isEmpty()) return deliver(setup);
  // An empty printer name means a PDF file. The page range of the setup is carried over into the
  // request.
  askFile(from ? from : mainWindow_.data(), jobs.size() == 1 ? jobs.first().title : "Reports", {PageFormat::Pdf}, 0,
          [=](SaveRequest request) {
            request.firstPage = setup.firstPage;
            request.lastPage = setup.lastPage;
            deliver(request);
          });
}

void PageWindows::save(QWidget* from, const PageJob& job, std::shared_ptr<PageFile> made) {
  askFile(from, job.title, {PageFormat::Pdf, PageFormat::Text, PageFormat::Rtf, PageFormat::Wmf}, made->count(),
          [=, this](const SaveRequest& request) { start(new Delivery({job}, made, request, mainWindow_)); });
}

// Before the window that it is for: else that would go behind the main window, and the dialog may get no keyboard.
void PageWindows::askFile(QWidget* from, const QString& title, const QList<PageFormat>& formats, int pages,
                          std::function<void(SaveRequest)> chosen) {
  auto* dialog = new FileDialog(from ? from->window() : nullptr, "Save " + title, folder_);
  QStringList filters;
  for (const FileType& type : kFileTypes)
    if (formats.contains(type.format)) filters += type.filter();
  dialog->setAcceptMode(QFileDialog::AcceptSave);
  dialog->setNameFilters(filters);
  dialog->setDefaultSuffix(kFileTypes[0].suffix);
  // A slash would be taken for a folder and a dot for the start of a suffix: "Shift 1/2" is
  // suggested as "Shift 1 2".
  dialog->selectFile(QString(title).replace(QRegularExpression(R"([/\\.])"), " "));
  connect(dialog, &QFileDialog::filterSelected, dialog,
          [dialog](const QString& filter) { dialog->setDefaultSuffix(typeOfFilter(filter).suffix); });
  const auto requestFor = [=](const QString& path) {
    PageFormat format = typeOfFilter(dialog->selectedNameFilter()).format;
    // A suffix in the path wins over the selected filter, if its format is on offer: with the PDF
    // filter, "list.RTF" still becomes rich text.
    for (const FileType& type : kFileTypes)
      if (formats.contains(type.format) && QFileInfo(path).suffix().toLower() == type.suffix) format = type.format;
    return SaveRequest{.path = path, .format = format, .title = title};
  };
  dialog->filesOf = [=](const QString& path) { return filesOf(requestFor(path), pages); };
  connect(dialog, &QFileDialog::fileSelected, this, [=, this](const QString& path) {
    folder_ = QFileInfo(path).path();
    chosen(requestFor(path));
  });
  adopt(dialog);
  dialog->open();
}

// Only the window in which the last setup was made gets that one back; others get the printer
// without copies and pages, or nothing if none has been chosen yet.
std::optional<PrinterSetup> PageWindows::setupOf(const QObject* window) const {
  return window == chosenIn_ ? chosen_ : printer_;
}

// then may run before this returns, or later from askPrinters. It gets nothing when there is no
// usual printer, and isn't called at all when the context is gone by then.
void PageWindows::withPrinter(QObject* context, std::function<void(const std::optional<PrinterSetup>&)> then) {
  if (const std::optional<PrinterSetup> chosen = setupOf(context)) return then(chosen);
  askPrinters(questions_.get(), [context = QPointer(context), then](const PrinterList& printers) {
    if (context) then(printers.usual.isEmpty() ? std::nullopt : std::optional(PrinterSetup{printers.usual}));
  });
}

void PageWindows::setUp(QWidget* from, std::function<void(const PrinterSetup&)> chosen) {
  auto* dialog = new PrinterSetupDialog(setupOf(from), from->window());
  connect(dialog, &QDialog::accepted, from, [=, this] {
    chosen_ = dialog->setup();
    chosenIn_ = from;
    // Choosing a file leaves printer_ as it was, so the other windows keep the last real printer.
    if (!chosen_.printer.isEmpty()) printer_ = withoutCopiesAndPages(chosen_);
    // Comes last and gets the setup from the dialog, because print() strips chosen_ of its copies
    // and pages.
    if (chosen) chosen(dialog->setup());
  });
  adopt(dialog);
  dialog->open();
}
