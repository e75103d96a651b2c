#include "zeltlite/shell/dialogs/TCheckIndicies_Form.h"

#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QVBoxLayout>

#include "database/DatabaseVersion.h"
#include "database/TMyDatabase.h"
#include "database/repair/TIdxUtl.h"
#include "database/repair/TTUtility.h"
#include "database/repair/TableCheck.h"

namespace {

constexpr int kBuffer = 256 * 1024;  // an index is compared with its table in any order: fast while both are in memory

void rebuildIndexes(LongJob::Worker& worker, const DatabaseAlias& alias, const QString& table) {
  TIdxUtl indexes(alias);
  indexes.SetTableName(table);
  QString inWork;
  indexes.onInfoIdxRegen = [&](const QString& index, bool isUpToDate, bool&) {
    if (isUpToDate) return;
    inWork = (index == kPrimaryIndex ? "Primary Index on " : "Secondary Indices on ") + table;
    worker.report("Re-Building " + inWork);
  };
  try {
    indexes.RegenIndexes();
  } catch (const DatabaseError& error) {
    if (!inWork.startsWith("Secondary")) throw;
    throw DatabaseError(error.kind(), "Re-Build of Secondary Indicies on " + table + " Failed\n" + error.message());
  }
  worker.report("Re-Build of " + inWork + " Complete");
}

// A table whose index alone is damaged is mended here.
void checkTable(LongJob::Worker& worker, const DatabaseAlias& alias, const QString& table) {
  TTUtility utility(alias);
  utility.SetTableName(table);
  if (utility.Verify() == 1) {
    rebuildIndexes(worker, alias, table);
    utility.Verify();
  }
  if (utility.ErrorLevel() == 0) return;
  worker.report(
      "Morva database is corrupt. Please try repairing it using Morva Verify & Rebuild or contact support.\n Problem "
      "Table: " +
      table);
  throw DatabaseError(DatabaseError::Kind::Damaged, "Problem Table: " + table);
}

// Such a database could be neither updated nor brought back from its backups.
void checkVersionRow(TMyDatabase& database) {
  if (const auto text = storedVersionText(database); text && !versionFromText(*text))
    throw DatabaseError(
        DatabaseError::Kind::Damaged,
        QString("Problem Table: CONFIG\nThe version in its row %1 is no number: '%2'").arg(kVersionRow).arg(*text));
}

void check(LongJob::Worker& worker, const DatabaseAlias& alias) {
  const auto& tables = Schema::instance().tables();
  int checked = 0;
  for (const TableSchema& table : tables) {
    worker.stopIfCancelled();
    worker.report("Checking Indices on " + table.name);
    if (alias.engine == DatabaseAlias::Engine::Firebird)
      worker.database().exists(table.name, {});
    else
      checkTable(worker, alias, table.name);
    worker.report(++checked, qint64(tables.size()));
  }
  checkVersionRow(worker.database());
}

}  // namespace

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
  connect(&job_, &LongJob::progressed, this, &TCheckIndicies_Form::showProgress);
  connect(&job_, &LongJob::finished, this, &TCheckIndicies_Form::end);
}

void TCheckIndicies_Form::RunCheck() {
  if (!isOver_) job_.start(alias_, [alias = alias_](LongJob::Worker& worker) { check(worker, alias); });
}

void TCheckIndicies_Form::showProgress(const LongJob::Progress& progress) {
  Log_Lbl->setText(progress.text);
  ProgressBar1->setValue(int(progress.done));
}

void TCheckIndicies_Form::skip() {
  job_.cancel();
  if (!std::exchange(isOver_, true)) emit finished(Result::Usable, {});
}

void TCheckIndicies_Form::end(const LongJob::Outcome& outcome) {
  if (std::exchange(isOver_, true) || outcome.cancelled) return;
  if (!outcome.error) return emit finished(Result::Usable, {});
  const bool damaged = outcome.error->kind() == DatabaseError::Kind::Damaged;
  emit finished(damaged ? Result::Corrupt : Result::Unreachable, outcome.error->message());
}
