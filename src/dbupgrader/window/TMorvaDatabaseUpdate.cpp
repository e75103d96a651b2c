/*
 * Shows an update and runs it as a job on another thread, so that the window keeps responding. The
 * constructor either starts at once, when the first argument names the kind of database, or offers
 * the choice and waits for Start. During the run a WindowOperator passes text and percentages to
 * ShowStatus() and showProgress(), and the outcome arrives in end(), which closes the window or
 * shows the errors. Between start() and end() isRunning_ is true, and a request to close becomes a
 * request to stop.
 */
#include "dbupgrader/window/TMorvaDatabaseUpdate.h"

#include <QApplication>
#include <QBoxLayout>
#include <QCloseEvent>
#include <QFormLayout>
#include <QLabel>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QRadioButton>
#include <QScreen>
#include <QStatusBar>

#include "dbupgrader/window/TError_Form.h"
#include "dbupgrader/window/UpdateHelp.h"
#include "dbupgrader/window/WindowOperator.h"
#include "machine/programs/Programs.h"
#include "machine/secrets/AccessCode.h"
#include "windows/EscapeKey.h"
#include "windows/program/Box.h"
#include "windows/program/Help.h"
#include "windows/program/MorvaApplication.h"
#include "windows/widgets/Labels.h"

namespace {

using Result = DatabaseUpdate::Result;

QString versionLabel() {
  QStringList parts;
  // Numbers are padded to two places with a space: 2, 6 and 13 become " 2. 6.13".
  for (const QString& part : ReadProgramVersion()) parts += QString("%1").arg(part.toInt(), 2);
  return parts.join('.');
}

// Nothing: the operator chooses.
std::optional<bool> isMultiUserKind(const QString& argument) {
  if (argument != "SINGLE_USER" && argument != "MULTI_USER") return std::nullopt;
  return argument == "MULTI_USER";
}

QProgressBar* newGauge() {
  auto* gauge = new QProgressBar;
  gauge->setValue(0);
  return gauge;
}

}  // namespace

TMorvaDatabaseUpdate::TMorvaDatabaseUpdate(const QStringList& arguments, bool& hasFailed, const QString& folder)
    : hasFailed_(hasFailed),
      folder_(folder),
      mainMemo(new QPlainTextEdit),
      pStatus(new QLabel),
      _Overallprogress(newGauge()),
      _progress(newGauge()),
      RecordCopyProgress(newGauge()) {
  setWindowTitle("Morva Database Update");
  setWindowFlags(Qt::Window | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowSystemMenuHint |
                 Qt::WindowCloseButtonHint);
  offerHelp(this, kUpdateHelp);
  closedByEscape(this);
  mainMemo->setReadOnly(true);
  pStatus->setTextFormat(Qt::PlainText);
  // Ignored keeps a long status line from widening the window; it is cut off instead.
  pStatus->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
  statusBar()->setSizeGripEnabled(false);

  setCentralWidget(new QWidget);
  auto* layout = new QVBoxLayout(centralWidget());
  layout->addLayout(makeHeading());
  layout->addWidget(mainMemo, 1);
  layout->addWidget(pStatus);
  gauges_ = new QFormLayout;
  gauges_->addRow("Overall:", _Overallprogress);
  gauges_->addRow("This step:", _progress);
  gauges_->addRow("Records:", RecordCopyProgress);
  layout->addLayout(gauges_);
  // This creates the buttons that offer(), start() and end() use, so it must come before them.
  // Their pointers have no value until then.
  QWidget* Panel2 = makeChoice();
  layout->addWidget(Panel2);
  gauges_->setRowVisible(RecordCopyProgress, false);
  // ShowStatus() fills the log whether it is visible or not.
  mainMemo->setVisible(arguments.contains(DebugAccessCode()));

  const std::optional<bool> kind = isMultiUserKind(arguments.value(0));
  closesAfterRun_ = kind.has_value();
  Panel2->setHidden(closesAfterRun_);
  // The height is asked for after rows have been shown or hidden, because hidden ones don't count
  // in sizeHint().
  resize(560, sizeHint().height());
  move(screen()->availableGeometry().center() - rect().center());

  const KnownDatabases known = KnownDatabases::find();
  if (!kind) offer(known);
  // "SINGLE_USER" can't do without the single-user database. In the other cases either database
  // will do, so only the lack of both is an error. A missing kind is not equal to false here.
  if (!known.singleUser && (kind == false || !known.multiUser)) {
    hasFailed_ = true;
    // The window isn't on the screen while its constructor runs, so the box waits for the event
    // loop.
    QTimer::singleShot(0, this, [this, kind] {
      showBox(this, QMessageBox::Critical, missingAliasText(kind), QMessageBox::Abort, [this](auto) { close(); });
    });
  } else if (kind) {
    start(*kind);
  }
}

QLayout* TMorvaDatabaseUpdate::makeHeading() {
  auto* logo = new QLabel;
  logo->setPixmap(QApplication::windowIcon().pixmap(48));
  auto* heading = new QHBoxLayout;
  heading->addWidget(logo);
  heading->addWidget(boldLabel("Morva Database Update", 1.5), 1);
  heading->addWidget(new QLabel(versionLabel()));
  return heading;
}

QWidget* TMorvaDatabaseUpdate::makeChoice() {
  SU_RBut = new QRadioButton("Single User");
  MU_RBut = new QRadioButton("Multi User");
  Start = new QPushButton("Start");
  Cancel = new QPushButton("Cancel");
  connect(Start, &QPushButton::clicked, this, [this] { start(MU_RBut->isChecked()); });
  connect(Cancel, &QPushButton::clicked, this, &QWidget::close);

  auto* panel = new QWidget;
  auto* row = new QHBoxLayout(panel);
  row->setContentsMargins({});
  row->addWidget(SU_RBut);
  row->addWidget(MU_RBut);
  row->addStretch();
  row->addWidget(Start);
  row->addWidget(Cancel);
  return panel;
}

// There is no way back from a server. The way there is long, so the window says when Start would take it.
void TMorvaDatabaseUpdate::offer(const KnownDatabases& known) {
  const bool hasServer = known.multiUser.has_value();
  connect(MU_RBut, &QRadioButton::toggled, this, [this, hasServer](bool isMultiUser) {
    pStatus->setText(!isMultiUser ? "Start updates the database on this computer."
                     : hasServer  ? "Start updates the database on the server."
                                  : "Start moves the database from this computer to the database server.");
  });
  // Checking this button first makes toggled fire, so pStatus gets its text in either case.
  // Without a server the next line checks the other button, which unchecks this one and replaces
  // the text. With a server the next line changes nothing.
  MU_RBut->setChecked(true);
  SU_RBut->setChecked(!hasServer);
  SU_RBut->setEnabled(!hasServer);
}

void TMorvaDatabaseUpdate::start(bool isMultiUser) {
  // The run counts as failed until end() knows better, so the caller's flag is right even if end()
  // is never reached.
  isRunning_ = hasFailed_ = true;
  setFocus();  // or the keyboard would pass from a grey button to Cancel, and a stray space would stop the update
  for (QWidget* control : std::initializer_list<QWidget*>{Start, SU_RBut, MU_RBut}) control->setEnabled(false);
  pStatus->clear();
  statusBar()->showMessage("Updating MORVA database please wait...");
  // A job that stops with an error hasn't got to the post at its end, so end() is called from here
  // in its place.
  connect(&job_, &LongJob::finished, this, [this](const LongJob::Outcome& outcome) {
    if (outcome.error) end(Result::Failed, {outcome.error->message()}, {});
  });
  job_.start([this, isMultiUser, folder = folder_](LongJob::Worker& worker) {
    WindowOperator watcher(worker, this);
    DatabaseUpdate update(watcher, isMultiUser, folder);
    const Result result = update.RunDatabaseUpdate();
    // Widgets belong to the window's thread, so end() is posted. The errors are copied into the
    // lambda because `update` may be gone when it runs.
    worker.post([this, result, errors = update.errors(), inUse = update.inUse()] { end(result, errors, inUse); });
  });
}

void TMorvaDatabaseUpdate::end(Result result, const QStringList& errors, const QString& inUse) {
  isRunning_ = false;
  hasFailed_ = result != Result::Updated;
  statusBar()->showMessage(hasFailed_ ? "The database was not updated." : "Database update complete.");
  // Unknown hides the row of the records. The other two get a definite value, since an unknown one
  // would leave them moving as if the run went on.
  showProgress(UpdateOperator::Gauge::Records, kUnknown);
  for (const auto gauge : {UpdateOperator::Gauge::Overall, UpdateOperator::Gauge::Step})
    showProgress(gauge, hasFailed_ ? 0 : 100);
  if (hasFailed_) pStatus->clear();  // the last line tells of the saved log, and sounds like success
  Cancel->setText("Close");
  const auto closeIfDue = [this] {
    if (closesAfterRun_)
      close();
    else
      activateWindow();
  };
  const MorvaApplication* application = MorvaApplication::instance();
  // Only a failure has errors to show. A run that was stopped, or an application that is ending,
  // gets no further box to answer.
  if (result != Result::Failed || (application && application->isEnding())) return closeIfDue();
  // A database in use is explained in a plain box, without the log and its advice to call support.
  if (!inUse.isEmpty())
    return showBox(this, QMessageBox::Warning, "The database was not updated.\n\n" + inUse, QMessageBox::Ok,
                   [closeIfDue](auto) { closeIfDue(); });
  auto* form = new TError_Form(errors, this);
  form->setAttribute(Qt::WA_DeleteOnClose);
  // Queued, because the form is a child of this window: it should be done with its own closing
  // before the window closes.
  connect(form, &QDialog::finished, this, closeIfDue, Qt::QueuedConnection);
  form->open();
}

void TMorvaDatabaseUpdate::showProgress(UpdateOperator::Gauge which, int percent) {
  // The order must match the values of UpdateOperator::Gauge, which serve as the index.
  QProgressBar* gauge = std::array{_Overallprogress, _progress, RecordCopyProgress}[size_t(which)];
  // With minimum and maximum both 0 Qt draws a busy bar without a percentage.
  gauge->setMaximum(percent == kUnknown ? 0 : 100);
  gauge->setValue(percent);
  if (gauge == RecordCopyProgress) gauges_->setRowVisible(gauge, percent != kUnknown);
}

void TMorvaDatabaseUpdate::ShowStatus(const QString& text) {
  // The label has one line, so line breaks and runs of spaces become single spaces. The log keeps
  // the text as it came.
  pStatus->setText(text.simplified());
  mainMemo->appendPlainText(text);
}

// The window stays until the run has stopped, so that it can tell how that ended.
void TMorvaDatabaseUpdate::closeEvent(QCloseEvent* event) {
  if (!isRunning_) return event->accept();
  event->ignore();
  // This makes end() close the window once the job has stopped, so the user needn't ask twice.
  closesAfterRun_ = true;
  job_.cancel();
  statusBar()->showMessage("Stopping...");
}
