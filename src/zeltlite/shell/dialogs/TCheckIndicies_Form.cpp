#include "zeltlite/shell/dialogs/TCheckIndicies_Form.h"

#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QThread>
#include <QVBoxLayout>
#include <optional>

#include "database/TMyDatabase.h"
#include "database/TTUtility.h"

constexpr int kBuffer = 256 * 1024;  // an index is compared with its table in any order: fast while both are in memory

TCheckIndicies_Form::TCheckIndicies_Form(const DatabaseAlias& alias)
    : QDialog(nullptr, Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint), alias_(alias) {
  alias_.bufferKilobytes = kBuffer;
  setWindowTitle("Checking Database Integrity");
  Log_Lbl = new QLabel(this);
  Log_Lbl->setMinimumWidth(420);
  ProgressBar1 = new QProgressBar(this);
  ProgressBar1->setMaximum(int(Schema::instance().tables().size()));
  ProgressBar1->setTextVisible(false);
  auto* Skip_btn = new QPushButton("Skip", this);
  connect(Skip_btn, &QPushButton::clicked, this, &TCheckIndicies_Form::skip);
  auto* layout = new QVBoxLayout(this);
  layout->setSpacing(12);
  layout->addWidget(Log_Lbl);
  layout->addWidget(ProgressBar1);
  layout->addWidget(Skip_btn, 0, Qt::AlignRight);
}

TCheckIndicies_Form::~TCheckIndicies_Form() {
  skip_ = true;
  if (thread_) thread_->wait();
}

void TCheckIndicies_Form::RunCheck() {
  thread_.reset(QThread::create([this] {
    QString problem;
    const Result result = check(problem);
    QMetaObject::invokeMethod(this, [this, result, problem] {
      if (!skip_) emit finished(result, problem);
    });
  }));
  thread_->start();
}

void TCheckIndicies_Form::skip() {
  if (!skip_.exchange(true)) emit finished(Result::Usable, {});
}

void TCheckIndicies_Form::tell(const QString& status) {
  QMetaObject::invokeMethod(this, [this, status] { Log_Lbl->setText(status); });
}

TCheckIndicies_Form::Result TCheckIndicies_Form::check(QString& problem) try {
  std::optional<TMyDatabase> server;
  if (alias_.engine == DatabaseAlias::Engine::Firebird) server.emplace(alias_);
  int checked = 0;
  for (const TableSchema& table : Schema::instance().tables()) {
    if (skip_) break;
    tell("Checking Indices on " + table.name);
    if (server) {
      server->exists(table.name, {});
    } else if (!checkTable(table.name)) {
      problem = "Problem Table: " + table.name;
      return Result::Corrupt;
    }
    QMetaObject::invokeMethod(this, [this, place = ++checked] { ProgressBar1->setValue(place); });
  }
  return Result::Usable;
} catch (const DatabaseError& error) {
  problem = error.message();
  return error.kind() == DatabaseError::Kind::Damaged ? Result::Corrupt : Result::Unreachable;
}

// A table whose index alone is damaged is mended here.
bool TCheckIndicies_Form::checkTable(const QString& table) {
  TTUtility utility(alias_);
  utility.SetTableName(table);
  if (utility.Verify() == 1) {
    tell("Re-Building Primary Index on " + table);
    utility.VerifyAndRebuild();
    utility.Verify();
    tell("Re-Build of Primary Index on " + table + " Complete");
  }
  return utility.ErrorLevel() == 0;
}
