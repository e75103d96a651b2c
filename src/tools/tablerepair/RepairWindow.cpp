/*
 * Lets the user tick tables and runs one repair task at a time on them in a long job. A button
 * reaches start() directly or through a question; start() copies the ticked names and hands them
 * to a TableRepair on the job's thread, whose signals come back through relay() to the log, the
 * gauges and the stored report. finished() then gives the lock back and opens a report that has
 * just come. showState() has to follow each change of the job, because it derives from job_ which
 * controls can be used.
 */
#include "tools/tablerepair/RepairWindow.h"

#include <QCloseEvent>
#include <QListWidget>
#include <QStatusBar>

#include "database/Schema.h"
#include "machine/DatabaseAliases.h"
#include "machine/ServerPlace.h"
#include "machine/files/Folders.h"
#include "machine/files/WholeFile.h"
#include "machine/secrets/AccessCode.h"
#include "tools/common/HelpTopics.h"
#include "tools/common/LogView.h"
#include "tools/tablerepair/RepairGauges.h"
#include "tools/tablerepair/VerifyReport.h"
#include "windows/EscapeKey.h"
#include "windows/WithinScreen.h"
#include "windows/dialogs/FileDialog.h"
#include "windows/dialogs/Questions.h"
#include "windows/program/Box.h"
#include "windows/program/BringToFront.h"
#include "windows/program/Help.h"
#include "windows/widgets/Buttons.h"

namespace {

const QString kStartQuestion =
    "Proceding may result in the loss of data. You may wish to back up your database. Do you want to continue ?";
const QString kEmergencyQuestion =
    "Warning: This function should only be executed as a last attempt to rebuild a db.\n"
    "Only do this if you have already tried \"Verify Only\" and/or \"Verify and Rebuild\".\n"
    "Backup the database before continuing.\n"
    "Do you wish to continue";

// Hands a signal of the work to a function on the window's thread, which may be gone before the work is.
template <class Sender, class... Arguments>
void relay(LongJob::Worker& worker, Sender& sender, void (Sender::*signal)(Arguments...), auto show) {
  // No receiver is given, so the outer function runs at once on the thread that emits. Only the
  // inner one is posted, and it holds copies of the arguments, because what a signal passes by
  // reference may be gone when the window gets to it.
  QObject::connect(&sender, signal,
                   [&worker, show](Arguments... arguments) { worker.post([=] { show(arguments...); }); });
}

}  // namespace

RepairWindow::RepairWindow(const QString& accessCode)
    : alias_(siteDatabase()),
      tables_(new QListWidget),
      gauges_(new RepairGauges),
      ListBoxStatus(new LogView),
      status_(new QLabel) {
  setWindowTitle("MORVA Verify and Rebuild Utility");
  offerHelp(this, kRepairHelp);
  closedByEscape(this);
  fillTables();
  setCentralWidget(new QWidget);
  auto* grid = new QGridLayout(centralWidget());
  grid->addWidget(tables_, 0, 0, 2, 1);
  grid->addWidget(gauges_, 0, 1);
  // The code is compared without regard to case; a match adds the buttons for experts.
  grid->addWidget(buttons(accessCode.toUpper() == DebugAccessCode().toUpper()), 0, 2, 2, 1);
  grid->addWidget(ListBoxStatus, 1, 1);
  grid->setColumnStretch(1, 1);
  grid->setRowStretch(1, 1);
  statusBar()->addWidget(status_, 1);
  resizeWithinScreen(*this, {980, 620});

  // Here the window only tells this: showState() keeps the task buttons grey for such an alias, so
  // no job can begin.
  if (isMultiUser(alias_)) ListBoxStatus->add("This site's database is on a server. dbupgrader checks that database.");
  connect(&job_, &LongJob::finished, this, &RepairWindow::finished);
  // These reports come from TableRepair::renew(): the table being copied and a percentage. They
  // share the gauge of the rebuilds but aren't added to the log.
  connect(&job_, &LongJob::progressed, this, [this](const LongJob::Progress& renewal) {
    gauges_->showRebuild({.percent = int(renewal.done)});
    gauges_->showRebuild({.message = renewal.text});
  });
  showState();
}

// The names come from the declared schema, not from the database, so a table that the file lacks
// is listed too. All start checked, which gives the full batch that TableRepair recognises by its
// size.
void RepairWindow::fillTables() {
  for (const TableSchema& table : Schema::instance().tables()) tables_->addItem(table.name);
  tables_->sortItems();
  checkAll(Qt::Checked);
  // Measured after checkAll(), so that the widest row counts with its check box.
  tables_->setFixedWidth(tables_->sizeHintForColumn(0) + 2 * style()->pixelMetric(QStyle::PM_ScrollBarExtent));
  tables_->setContextMenuPolicy(Qt::ActionsContextMenu);
  tables_->addAction("Select All", this, [this] { checkAll(Qt::Checked); });
  tables_->addAction("De-Select All", this, [this] { checkAll(Qt::Unchecked); });
  whenIdle_ += tables_;
}

void RepairWindow::checkAll(Qt::CheckState state) {
  for (int row = 0; row < tables_->count(); ++row) tables_->item(row)->setCheckState(state);
}

QStringList RepairWindow::batch() const {
  QStringList names;
  for (int row = 0; row < tables_->count(); ++row)
    if (tables_->item(row)->checkState() == Qt::Checked) names += tables_->item(row)->text();
  return names;
}

QWidget* RepairWindow::buttons(bool isExpert) {
  auto* panel = new QWidget;
  auto* column = new QVBoxLayout(panel);
  column->setContentsMargins({});
  // Gives the button back so that the caller can put it into whenIdle_. Close is left out of that
  // list: it must work during a job, since closing is the way to stop one.
  const auto add = [&](const QString& caption, const std::function<void()>& action) {
    QPushButton* button = pushButton(caption, this, action);
    column->addWidget(button);
    return button;
  };
  whenIdle_ += add("&Start", [this] { askAndStart(kStartQuestion, Task::VerifyAndRebuild); });
  add("&Close", [this] { close(); });
  column->addStretch();
  if (!isExpert) return panel;
  whenIdle_ += add("&Rebuild", [this] { askAndStart(kStartQuestion, Task::AlwaysRebuild); });
  // Asks no question, as verifying doesn't rebuild anything.
  whenIdle_ += add("&Verify Only", [this] { start(Task::VerifyOnly); });
  whenIdle_ += add("Rebuild, no Verify", [this] { askAndStart(kEmergencyQuestion, Task::RebuildOnly); });
  // Shows the last report again; report_ is kept until another job delivers one.
  whenIdle_ += add("View Error Table", [this] { showVerifyReport(this, report_); });
  whenIdle_ += add("Save Batch Log", [this] { saveLog(); });
  whenIdle_ += add("Clear Cmd &Que", [this] { start(Task::ClearCommandQueue); });  // Alt+C closes
  return panel;
}

void RepairWindow::askAndStart(const QString& question, Task task) {
  if (confirmed(this, question, Buttons::NoByDefault)) start(task);
}

void RepairWindow::start(Task task) {
  // Clearing the queue doesn't use the tables, so it may start with none checked.
  if (task != Task::ClearCommandQueue && batch().isEmpty())
    return showBox(this, QMessageBox::Information, "No table is checked.");
  // A task that writes holds the main program's lock until finished(). If that program runs
  // already there is no lock to take, and requireAlone() in the job decides whether work may
  // begin.
  if (task != Task::VerifyOnly) {
    keepsMorvaOut_ =
        InstanceLock::isTaken(kMainProgramRuns) ? nullptr : std::make_unique<InstanceLock>(kMainProgramRuns);
    if (keepsMorvaOut_)
      connect(keepsMorvaOut_.get(), &InstanceLock::startedAgain, this, [this] { bringToFront(this); });
  }
  // The alias, task and batch are copied, so ticks that change later don't reach the running job.
  // TableRepair is made inside the function and so lives on the job's thread; the relays must be
  // connected before run(), which emits from its first steps.
  job_.start(alias_, [this, alias = alias_, task, batch = batch()](LongJob::Worker& worker) {
    TableRepair repair(worker, alias);
    TTUtility& utility = repair.TUtilityVerReb;
    relay(worker, repair, &TableRepair::logged, [this](const QString& line) { ListBoxStatus->add(line); });
    relay(worker, repair, &TableRepair::tableBegins, [this](const TableDetails& table) { gauges_->showTable(table); });
    // Only stored here. finished() shows it once the job is over, and the flag tells a new report
    // from one that an earlier job left.
    relay(worker, repair, &TableRepair::found, [this](const std::vector<Finding>& report) {
      report_ = report;
      hasNewReport_ = true;
    });
    relay(worker, utility, &TTUtility::OnInfoVerify, [this](const TVerifyCBData& told) { gauges_->showVerify(told); });
    relay(worker, utility, &TTUtility::OnInfoRebuild, [this](const TRebuildCBData& told) {
      gauges_->showRebuild(told);
      if (!told.message.isEmpty()) ListBoxStatus->add(told.message);
    });
    relay(worker, utility, &TTUtility::OnInfoVerReb, [this](const QString& message, TTUtility::Process process) {
      gauges_->showPhase(process);
      ListBoxStatus->add(message);
    });
    repair.run(task, batch);
  });
  // After job_.start(), since showState() asks whether the job is running.
  showState(task == Task::ClearCommandQueue ? "Clearing Command Queue.." : QString());
}

void RepairWindow::finished(const LongJob::Outcome& outcome) {
  // Given back first, so that the main program isn't kept out while the report or the error box is
  // open.
  keepsMorvaOut_.reset();
  gauges_->clear();
  showState();
  // The exchange also clears the flag. A job that refused to begin sends no report, and the old
  // one must not open as if it were its result.
  if (std::exchange(hasNewReport_, false)) showVerifyReport(this, report_);
  if (!outcome.error) return;
  ListBoxStatus->add(outcome.error->message());
  showBox(nullptr, QMessageBox::Critical, outcome.error->message());  // above the report
}

void RepairWindow::showState(const QString& doing) {
  if (job_.isRunning()) ListBoxStatus->setFocus();  // or the keyboard would pass from a grey button to Close
  for (QWidget* control : std::as_const(whenIdle_)) control->setEnabled(!job_.isRunning() && !isMultiUser(alias_));
  // The path on a server is only cut, not made absolute, since this machine's folders mean nothing
  // there: host "srv" and "/data/site.db" give "srv:/data".
  const QString place = alias_.isEmbedded() ? QFileInfo(alias_.database).absolutePath()
                                            : alias_.host + ':' + QFileInfo(alias_.database).path();
  status_->setText(doing.isEmpty() ? "Current Database Path :" + place : doing);
}

// Work that is stopped still has its report: records may be lost by then.
void RepairWindow::closeEvent(QCloseEvent* event) {
  // Without a job the event stays accepted and the window closes. With one it stays open, and the
  // job ends at its next stopIfCancelled(), between two tables or during the copying of the file;
  // the user then closes again.
  if (!job_.isRunning()) return;
  event->ignore();
  job_.cancel();
  showState("Stopping after this table..");
}

void RepairWindow::saveLog() {
  auto* dialog = new FileDialog(this, "Create New Batch Table", dataFolder(), "Text Files(*.txt)");
  dialog->setAcceptMode(QFileDialog::AcceptSave);
  dialog->setDefaultSuffix("txt");
  const QString chosen = chosenBy(dialog);
  if (chosen.isEmpty()) return;
  WholeFile file(chosen);
  // The chain ends at the first step that fails, and write() tells failure by a negative number.
  // The log can be cleared only after commit() has succeeded.
  if (!file.open(QFile::WriteOnly) || file.write(ListBoxStatus->toPlainText().toUtf8() + '\n') < 0 || !file.commit())
    return showBox(this, QMessageBox::Critical, file.fileName() + " can't be written: " + file.errorString());
  if (confirmed(this, "Do you want to clear the message log?", Buttons::NoByDefault)) ListBoxStatus->clear();
}
