#include "zeltlite/editors/site/TSysOp.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QProgressBar>
#include <QTimer>
#include <QVBoxLayout>

#include "core/site/TDataModule1.h"
#include "database/DatabaseError.h"
#include "windows/dialogs/Questions.h"

TSysOp::TSysOp(TDataModule1& site, SystemWork work, const QString& what, bool canCancel, QWidget* window)
    : QDialog(window->window()),
      work_(std::move(work)),
      steps_(site.database),
      canCancel_(canCancel),
      progress_(new QProgressBar),
      table_(new QLabel) {
  setWindowTitle("Operation in progress...");
  progress_->setMaximum(work_.CountTables());
  auto* all = new QVBoxLayout(this);
  all->addWidget(new QLabel(what));
  all->addWidget(progress_);
  all->addWidget(table_);
  if (canCancel) {
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Cancel);
    all->addWidget(buttons);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
  }
  setMinimumWidth(360);
  connect(&steps_, &Steps::progressed, this, [this] {
    progress_->setValue(work_.tablesDone());
    table_->setText("Table : " + work_.table());
  });
  connect(&steps_, &Steps::finished, this, &TSysOp::ended);
  connect(this, &QDialog::finished, &steps_, &Steps::cancel);
  QTimer::singleShot(0, this, &TSysOp::goOn);
}

void TSysOp::goOn() {
  if (isVisible()) steps_.write([this] { return work_.step(); });
}

void TSysOp::ended(const LongJob::Outcome& outcome) {
  if (outcome.cancelled) return;
  if (!outcome.error) return accept();
  asking_ = true;
  if (outcome.error->kind() == DatabaseError::Kind::Damaged)
    damage_ = std::make_exception_ptr(*outcome.error);
  else
    showError(this, outcome.error->message());
  done(Rejected);
}

// A damaged database is the program's business, and nothing more is written to it.
int TSysOp::exec() {
  const int result = QDialog::exec();
  if (damage_) std::rethrow_exception(damage_);
  return result;
}

void TSysOp::reject() {
  if (!canCancel_ || asking_) return;
  asking_ = true;
  steps_.cancel();
  const bool stop = confirmed(this, "Cancel System Operation", Buttons::NoByDefault);
  asking_ = false;
  stop ? done(Rejected) : goOn();
}

bool TSysOp::CopySystem(TDataModule1& site, int from, int to, const QString& description, QWidget* window) {
  TSysOp copy(site, SystemWork::copySystem(site, from, to, description),
              QString("Copying system %1 to system %2").arg(from).arg(to), true, window);
  if (copy.exec() == Accepted) return true;
  DeleteSystem(site, to, window);
  return false;
}

bool TSysOp::DeleteSystem(TDataModule1& site, int system, QWidget* window) {
  return TSysOp(site, SystemWork::deleteSystem(site, system), QString("Deleting system %1").arg(system), false, window)
             .exec() == Accepted;
}

bool TSysOp::DeletePanel(TDataModule1& site, int system, int panel, QWidget* window) {
  return TSysOp(site, SystemWork::deletePanel(site, system, panel),
                QString("Deleting Drovanteer %1 of system %2").arg(panel).arg(system), false, window)
             .exec() == Accepted;
}
