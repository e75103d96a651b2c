/*
 * Takes one job after another through making, writing and, for a printer, sending; each chain of
 * steps comes back to takeNext(), which starts the next job or ends the dialog. Making and writing
 * run as LongJobs, whose outcomes arrive through queued connections. For a file the jobs add to
 * one PageFile, written once after the last of them; for a printer each job that is made gets a
 * PageFile of its own and is written and sent before the next. An empty making_ means that the
 * dialog is over, and late answers stop there.
 */
#include "reports/windows/Delivery.h"

#include <QDialogButtonBox>
#include <QProgressBar>

#include "machine/files/Folders.h"
#include "windows/program/Box.h"

using namespace std::chrono_literals;

// A silent print server keeps lp waiting for minutes, and whoever needs the muster list can't wait.
static constexpr auto kLongestAnswer = 5s;

// The PDF that is handed to the printer. Shared with the thread that writes it, so that it goes after both.
class SpoolFile {
 public:
  ~SpoolFile() {
    if (!folder_.isEmpty()) QDir(folder_).removeRecursively();
  }
  QString path() const { return QDir(folder_).filePath("print.pdf"); }
  // Runs on the writing thread. path() is asked for in written(), after that work has ended, so
  // folder_ needs no lock.
  QString make() {
    folder_ = GetFreeTempDir();
    return path();
  }

 private:
  QString folder_;
};

Delivery::Delivery(QList<PageJob> jobs, std::shared_ptr<PageFile> made, Destination destination, QWidget* parent)
    : QDialog(parent),
      waiting_(std::move(jobs)),
      destination_(std::move(destination)),
      pages_(made ? made : std::make_shared<PageFile>()),
      title_(new QLabel),
      step_(new QLabel),
      gauge_(new QProgressBar) {
  setWindowTitle(isForPrinter() ? "Printing" : "Saving");
  setAttribute(Qt::WA_DeleteOnClose);
  // Whoever types on meanwhile must not cancel it by accident.
  setAttribute(Qt::WA_ShowWithoutActivating);
  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Cancel);
  auto* layout = new QVBoxLayout(this);
  for (QWidget* part : QList<QWidget*>{title_, step_, gauge_, buttons}) layout->addWidget(part);
  gauge_->setMinimumWidth(320);
  gauge_->setTextVisible(false);
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
  connect(&counting_, &QTimer::timeout, this, &Delivery::showProgress);
  waitingForPrinter_.setSingleShot(true);
  connect(&waitingForPrinter_, &QTimer::timeout, this, &Delivery::refused);
  connect(making_.get(), &LongJob::finished, this, &Delivery::made, Qt::QueuedConnection);
  connect(writing_.get(), &LongJob::finished, this, &Delivery::written, Qt::QueuedConnection);
  connect(writing_.get(), &LongJob::progressed, this, [this](const LongJob::Progress& progress) {
    // done counts finished pages, so the one in work is the next: 0 of 3 shows page 1, and 3 of 3
    // still shows page 3.
    step_->setText(
        QString("Writing page %1 of %2").arg(std::min(progress.done + 1, progress.total)).arg(progress.total));
    gauge_->setRange(0, int(progress.total));
    gauge_->setValue(int(progress.done));
  });
  // Without a make function, make() goes straight on to made(), where pagesBefore_ is still 0 and
  // the given pages count as this job's. The list must hold a job here.
  if (made) waiting_.first().make = {};
  // Starts from the event loop, so that whoever creates the dialog can connect to refused() before
  // anything happens.
  QTimer::singleShot(0, this, &Delivery::takeNext);
}

void Delivery::done(int result) {
  making_.reset();
  writing_.reset();
  // Not deleted at once, because sent() can lead here through takeNext() while a callback given
  // with this object is still running.
  if (sending_) sending_.release()->deleteLater();
  counting_.stop();
  waitingForPrinter_.stop();
  if (result == Accepted && !empty_.isEmpty())
    showBox(parentWidget(), QMessageBox::Information, "Nothing is stored for these reports:\n\n" + empty_.join(", "));
  QDialog::done(result);
}

void Delivery::takeNext() {
  if (!making_) return;
  if (!waiting_.isEmpty()) return make();
  // The printer is looked at once, after the last job. The exchange empties sentInTime_, so the
  // next call passes this line and accepts.
  if (const auto wasInTime = std::exchange(sentInTime_, {})) return lookAtPrinter(*wasInTime);
  if (isForPrinter() || pages_->count() == 0) return accept();
  write(std::get<SaveRequest>(destination_));
}

void Delivery::make() {
  current_ = waiting_.takeFirst();
  title_->setText(current_.title);
  if (!current_.make) return made({});
  if (isForPrinter()) pages_ = std::make_shared<PageFile>();
  pagesBefore_ = pages_->count();
  gauge_->setRange(0, 0);
  showProgress();
  counting_.start(200);
  // The work has its own copy of the function and its own share in the pages, so it doesn't depend
  // on current_ or pages_, which belong to the window's thread.
  current_.start(*making_, [make = current_.make, pages = pages_](LongJob::Worker& worker) { make(worker, *pages); });
}

void Delivery::showProgress() {
  step_->setText(QString("Making page %1").arg(pages_->count() - pagesBefore_ + 1));
}

void Delivery::made(const LongJob::Outcome& outcome) {
  counting_.stop();
  if (!making_) return;
  if (outcome.cancelled) return reject();
  if (outcome.error) {
    // Takes back what the failed job had added, so that a common file holds only complete jobs.
    pages_->truncate(pagesBefore_);
    current_.tellFailure(*outcome.error, parentWidget());
  } else if (pages_->count() == pagesBefore_) {
    empty_ += current_.title;
  }
  // For a file, writing waits until takeNext() finds no more jobs. For a printer it follows at
  // once, unless the job failed or made no page.
  if (outcome.error || !isForPrinter() || pages_->count() == 0) return takeNext();
  const auto& setup = std::get<PrinterSetup>(destination_);
  spool_ = std::make_shared<SpoolFile>();
  write({.title = current_.title, .firstPage = setup.firstPage, .lastPage = setup.lastPage});
}

void Delivery::write(SaveRequest request) {
  if (!isForPrinter()) request.permissions = current_.permissions();
  writing_->start([request, pages = pages_, spool = spool_](LongJob::Worker& worker) mutable {
    if (spool) request.path = spool->make();
    savePages(*pages, request, [&](int done, int total) {
      // Cancelling takes effect here, whenever savePages reports how far it is.
      worker.stopIfCancelled();
      worker.report(done, total);
    });
  });
}

void Delivery::written(const LongJob::Outcome& outcome) {
  if (!making_) return;
  if (outcome.cancelled) return reject();
  if (outcome.error) {
    if (isForPrinter()) emit refused();
    tell(outcome.error->message());
  }
  if (!isForPrinter()) return accept();
  if (outcome.error) return takeNext();
  const auto& setup = std::get<PrinterSetup>(destination_);
  step_->setText("Sending to " + setup.printer);
  gauge_->setRange(0, 0);
  // Running out doesn't end the sending: it only emits refused(), and the next job still waits for
  // sent().
  waitingForPrinter_.start(kLongestAnswer);
  sendToPrinter(sending_.get(), spool_->path(), current_.title, setup, current_.printOptions,
                [this](const QString& error) { sent(error); });
}

void Delivery::sent(const QString& error) {
  // While the timer is active, refused() hasn't been emitted for this job. After it has run out it
  // has, so the signal isn't repeated here, nor in lookAtPrinter(), which gets the same answer
  // through sentInTime_.
  const bool isInTime = waitingForPrinter_.isActive();
  waitingForPrinter_.stop();
  if (!making_) return;
  if (error.isEmpty()) {
    sentInTime_ = isInTime;
  } else {
    if (isInTime) emit refused();
    tell(error);
  }
  takeNext();
}

// One that is stopped takes jobs as well, and keeps them.
void Delivery::lookAtPrinter(bool wasInTime) {
  const QString& printer = std::get<PrinterSetup>(destination_).printer;
  askIfStopped(sending_.get(), printer, [=, this](bool isStopped) {
    if (making_ && isStopped) {
      if (wasInTime) emit refused();
      showBox(parentWidget(), QMessageBox::Critical,
              printer + " is stopped. What was sent to it is printed when it is started again.");
    }
    takeNext();
  });
}

void Delivery::tell(const QString& error) {
  const QString what = isForPrinter() ? current_.title + " was not printed: " : "Nothing was saved: ";
  showBox(parentWidget(), QMessageBox::Critical, what + error);
}
