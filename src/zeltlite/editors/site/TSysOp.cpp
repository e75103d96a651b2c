#include "zeltlite/editors/site/TSysOp.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QProgressBar>
#include <QTimer>
#include <QVBoxLayout>

#include "database/DatabaseError.h"
#include "windows/dialogs/Questions.h"

TSysOp::TSysOp(SystemWork work, const QString& what, bool canCancel, QWidget* window)
    : QDialog(window->window()),
      work_(std::move(work)),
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
  auto* timer = new QTimer(this);
  connect(timer, &QTimer::timeout, this, &TSysOp::step);
  timer->start(0);
}

void TSysOp::step() {
  if (asking_) return;
  progress_->setValue(work_.tablesDone());
  table_->setText("Table : " + work_.table());
  try {
    if (!work_.step()) accept();
  } catch (const DatabaseError& error) {
    asking_ = true;
    if (error.kind() == DatabaseError::Kind::Damaged)
      damage_ = std::current_exception();
    else
      showError(this, error.message());
    done(Rejected);
  }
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
  const bool stop = confirmed(this, "Cancel System Operation", Buttons::NoByDefault);
  asking_ = false;
  if (stop) done(Rejected);
}

bool TSysOp::CopySystem(TDataModule1& site, int from, int to, const QString& description, QWidget* window) {
  TSysOp copy(SystemWork::copySystem(site, from, to, description),
              QString("Copying system %1 to system %2").arg(from).arg(to), true, window);
  if (copy.exec() == Accepted) return true;
  DeleteSystem(site, to, window);
  return false;
}

bool TSysOp::DeleteSystem(TDataModule1& site, int system, QWidget* window) {
  return TSysOp(SystemWork::deleteSystem(site, system), QString("Deleting system %1").arg(system), false, window)
             .exec() == Accepted;
}

bool TSysOp::DeletePanel(TDataModule1& site, int system, int panel, QWidget* window) {
  return TSysOp(SystemWork::deletePanel(site, system, panel),
                QString("Deleting Drovanteer %1 of system %2").arg(panel).arg(system), false, window)
             .exec() == Accepted;
}
