/*
 * Lays out the details, rebuild and verify boxes, and turns the progress reports of a repair into
 * texts and gauges. showTable begins a table by resetting what the last one left; after that
 * showVerify and showRebuild move the gauges, and the label of the phase in work is red. The
 * gauges are made while the boxes are built, so nothing may set one before that.
 */
#include "tools/tablerepair/RepairGauges.h"

#include <QFormLayout>
#include <QGroupBox>
#include <QProgressBar>

namespace {

// A gauge paints each value at once, and the window would fall behind a run of small tables.
void setGauge(QProgressBar& gauge, int percent) {
  // With updates off, the new maximum and value lead to one later repaint.
  gauge.setUpdatesEnabled(false);
  // A maximum of 0 makes Qt show a busy bar without a percentage. The next ordinary percent brings
  // back 100, and a negative one counts as 0.
  gauge.setMaximum(percent == TVerifyCBData::kInWork ? 0 : 100);
  gauge.setValue(std::max(percent, 0));
  gauge.setUpdatesEnabled(true);
}

void setInWork(QLabel& label, bool isInWork) {
  // A fresh palette sets no colour of its own, so the label falls back to the usual one.
  QPalette colours;
  if (isInWork) colours.setColor(QPalette::WindowText, Qt::red);
  label.setPalette(colours);
}

}  // namespace

RepairGauges::RepairGauges() {
  auto* grid = new QGridLayout(this);
  grid->setContentsMargins({});
  grid->addWidget(detailsBox(), 0, 0);
  grid->addWidget(rebuildBox(), 0, 1);
  grid->addWidget(verifyBox(), 1, 0, 1, 2);
  grid->setColumnStretch(0, 1);
  grid->setColumnStretch(1, 1);
  // Must come last, as it sets gauges that verifyBox and rebuildBox make.
  clear();
}

QGroupBox* RepairGauges::detailsBox() {
  auto* box = new QGroupBox;
  auto* form = new QFormLayout(box);
  form->addRow("Table:", place_);
  form->addRow("Number of Records:", records_);
  form->addRow("Number of Fields:", fields_);
  form->addRow("Record Size (bytes):", recordSize_);
  return box;
}

QGroupBox* RepairGauges::verifyBox() {
  auto* box = new QGroupBox;
  auto* grid = new QGridLayout(box);
  // The reference to the pointer makes the loop fill the array itself.
  for (QProgressBar*& gauge : verifyGauges_) gauge = new QProgressBar;
  grid->addWidget(verifying_, 0, 0);
  grid->addWidget(new QLabel("Table"), 0, 1);
  grid->addWidget(secondary_, 0, 2);
  // Relies on the order of the phases: index and data follow the header, for the table and the
  // secondary index alike. Data is part 2, so it stands in row 3 with the gauge two after the
  // header's.
  for (int part = 0; const char* name : {"Header", "Index", "Data"}) {
    grid->addWidget(new QLabel(name), 1 + part, 0);
    grid->addWidget(verifyGauges_[TVerifyCBData::Header + part], 1 + part, 1);
    grid->addWidget(verifyGauges_[TVerifyCBData::SecondaryHeader + part], 1 + part, 2);
    ++part;
  }
  grid->addWidget(new QLabel("Integrity"), 4, 0);
  grid->addWidget(verifyGauges_[TVerifyCBData::Integrity], 4, 1, 1, 2);
  grid->setColumnStretch(1, 1);
  grid->setColumnStretch(2, 1);
  return box;
}

QGroupBox* RepairGauges::rebuildBox() {
  auto* box = new QGroupBox;
  auto* form = new QFormLayout(box);
  form->addRow(rebuilding_);
  form->addRow(rebuildGauge_ = new QProgressBar);
  form->addRow("Packed #", packed_);
  return box;
}

void RepairGauges::showTable(const TableDetails& table) {
  resetGauges();
  showPhase(TTUtility::Process::Verify);
  place_->setText(QString("%1 of %2").arg(table.place).arg(table.tables));
  // A negative number means that the records aren't known.
  records_->setText(table.records < 0 ? "?" : QString::number(table.records));
  fields_->setNum(table.fields);
  recordSize_->setNum(table.recordSize);
}

void RepairGauges::showPhase(TTUtility::Process process) {
  setInWork(*verifying_, process == TTUtility::Process::Verify);
  setInWork(*rebuilding_, process == TTUtility::Process::Rebuild);
}

void RepairGauges::showVerify(const TVerifyCBData& progress) {
  // Status is also the size of the gauge array, so it must not get as far as the index below.
  if (progress.phase == TVerifyCBData::Status) return showPhase(TTUtility::Process::Verify);
  setGauge(*verifyGauges_[progress.phase], progress.percent);
  if (progress.phase == TVerifyCBData::Integrity)
    secondary_->setText(QString("Secondary Index %1 of %2").arg(progress.index).arg(progress.indexes));
}

void RepairGauges::showRebuild(const TRebuildCBData& progress) {
  showPhase(TTUtility::Process::Rebuild);
  // A report with a message changes the text only, and the gauge stays where it is.
  if (progress.message.isEmpty())
    setGauge(*rebuildGauge_, progress.percent);
  else
    packed_->setText(progress.message);
}

// Unlike the reset between two tables, this also empties the details and leaves neither phase red.
void RepairGauges::clear() {
  resetGauges();
  for (QLabel* detail : {place_, records_, fields_, recordSize_}) detail->clear();
  for (QLabel* phase : {verifying_, rebuilding_}) setInWork(*phase, false);
}

void RepairGauges::resetGauges() {
  for (QProgressBar* gauge : verifyGauges_) setGauge(*gauge, 0);
  setGauge(*rebuildGauge_, 0);
  secondary_->setText("Secondary Index");
  packed_->clear();
}
