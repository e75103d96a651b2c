/*
 * Runs long database work in a LongJob behind a modal dialog that shows its progress. The static
 * functions wrap the work in a lambda, and exec() starts the job and waits in the dialog's event
 * loop until ended() closes it. Work that can be cancelled shares an atomic flag with the dialog:
 * reject() only sets it, and the work has to notice it and finish. Thus the dialog never closes
 * before the job has ended.
 */
#include "zeltlite/editors/site/TSysOp.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QProgressBar>
#include <QVBoxLayout>

#include "core/site/TDataModule1.h"
#include "core/systems/SystemWork.h"
#include "core/users/MoveUsers.h"
#include "windows/dialogs/Questions.h"

TSysOp::TSysOp(TDataModule1& site, const QString& what, LongJob::Work work, Flag isGivenUp, QWidget* window)
    : QDialog(window->window()),
      site_(site),
      work_(std::move(work)),
      isGivenUp_(std::move(isGivenUp)),
      what_(new QLabel(what)),
      progress_(new QProgressBar),
      table_(new QLabel) {
  setWindowTitle("Operation in progress...");
  what_->setTextFormat(Qt::PlainText);
  auto* all = new QVBoxLayout(this);
  all->addWidget(what_);
  all->addWidget(progress_);
  all->addWidget(table_);
  // Without a flag there is nothing to tell the work, so there is no Cancel button.
  if (isGivenUp_) {
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Cancel);
    all->addWidget(buttons);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
  }
  setMinimumWidth(360);
  connect(&job_, &LongJob::progressed, this, [this](const LongJob::Progress& progress) {
    progress_->setMaximum(int(progress.total));
    progress_->setValue(int(progress.done));
    table_->setText(progress.text);
  });
  connect(&job_, &LongJob::finished, this, &TSysOp::ended);
}

void TSysOp::ended(const LongJob::Outcome& outcome) {
  // The question of reject() is still open. Its outcome is kept until that has been answered.
  if (asking_) {
    endedMeanwhile_ = outcome;
    return;
  }
  if (outcome.succeeded()) return accept();
  // Keeps Esc from asking about cancelling while the error message is open. It stays set, as the
  // dialog closes next.
  asking_ = true;
  // Damage is carried to exec() and thrown there, since an exception mustn't pass through Qt's
  // event loop. An error after giving up isn't shown, as the operator wanted the end.
  if (outcome.error && outcome.error->kind() == DatabaseError::Kind::Damaged)
    damage_ = std::make_exception_ptr(*outcome.error);
  else if (outcome.error && !(isGivenUp_ && *isGivenUp_))
    showError(this, outcome.error->message());
  done(Rejected);
}

// The job has a connection of its own. A damaged database is the program's business.
int TSysOp::exec() {
  job_.start(site_.database.alias(), work_);
  const int result = QDialog::exec();
  if (damage_) std::rethrow_exception(damage_);
  // The job wrote through another connection, so the site's own has to look for changes.
  site_.database.lookForOtherWriters();
  return result;
}

// The work goes on during the question.
void TSysOp::reject() {
  // Esc and the window's close box lead here too, and do nothing when the work can't be cancelled,
  // has been given up or a question is open.
  if (!isGivenUp_ || *isGivenUp_ || asking_) return;
  asking_ = true;
  const bool stop = confirmed(this, "Cancel System Operation", Buttons::NoByDefault);
  asking_ = false;
  *isGivenUp_ = stop;
  if (stop) {
    what_->setText(whenGivenUp_);
    findChild<QDialogButtonBox*>(QString(), Qt::FindDirectChildrenOnly)->setEnabled(false);
  }
  // Comes after the flag is set, so that ended() already knows whether the work was given up.
  if (endedMeanwhile_) ended(*endedMeanwhile_);
}

// A copy that became whole while the operator was asked is deleted like any system.
bool TSysOp::CopySystem(TDataModule1& site, int from, int to, const QString& description, QWidget* window) {
  const Flag isGivenUp = std::make_shared<std::atomic<bool>>(false);
  // An empty description is passed as none at all.
  const SystemWork::Copy copy{.target = {to},
                              .description = description.isEmpty() ? std::nullopt : std::optional(description),
                              .isGivenUp = [isGivenUp] { return isGivenUp->load(); }};
  const auto work = [from, copy](LongJob::Worker& worker) {
    SystemWork::copy(worker, std::make_unique<SnapshotSource>(worker.database().alias(), Place{from}), copy);
  };
  TSysOp operation(site, QString("Copying system %1 to system %2").arg(from).arg(to), work, isGivenUp, window);
  operation.whenGivenUp_ = "Removing the copy";
  const bool isWhole = operation.exec() == Accepted;
  // The work finished before it could see the flag, so the whole copy is there and has to go.
  if (isWhole && *isGivenUp) DeleteSystem(site, to, window);
  return isWhole && !*isGivenUp;
}

bool TSysOp::DeleteSystem(TDataModule1& site, int system, QWidget* window) {
  const auto work = [system](LongJob::Worker& worker) { SystemWork::remove(worker, {system}); };
  return TSysOp(site, QString("Deleting system %1").arg(system), work, {}, window).exec() == Accepted;
}

bool TSysOp::DeletePanel(TDataModule1& site, int system, int panel, QWidget* window) {
  const auto work = [=](LongJob::Worker& worker) { SystemWork::remove(worker, {system, panel}); };
  return TSysOp(site, QString("Deleting Drovanteer %1 of system %2").arg(panel).arg(system), work, {}, window).exec() ==
         Accepted;
}

bool TSysOp::MoveUsers(TDataModule1& site, const QString& from, const QString& to, QWidget* window) {
  const Flag isGivenUp = std::make_shared<std::atomic<bool>>(false);
  // The session is copied here, before the job starts, so the work doesn't reach into the site for
  // it.
  const auto work = [=, session = site.session](LongJob::Worker& worker) {
    moveUsers(worker, session, from, to, [&] { return isGivenUp->load(); });
  };
  TSysOp operation(site, QString("Moving the users of %1 to %2").arg(from, to), work, isGivenUp, window);
  return operation.exec() == Accepted && !*isGivenUp;
}
