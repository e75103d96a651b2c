/*
 * Shows a verification as one gauge for each phase, with a line for status messages. Reports reach
 * tell(), which uses the phase as index into gauges_; when the verification ends, the window hides
 * and is reset for the next run.
 */
#include "windows/dialogs/TFormVerifyStatus.h"

#include <QFormLayout>
#include <QLabel>
#include <QProgressBar>

TFormVerifyStatus::TFormVerifyStatus(TTUtility& utility, QWidget* parent)
    : ProgressWindow("TUtility Verify", parent), LabelStatus(new QLabel), secondary_(new QLabel) {
  auto* form = new QFormLayout(this);
  form->setSizeConstraint(QLayout::SetFixedSize);
  form->addRow(LabelStatus);
  size_t phase = 0;
  // The order has to be that of the phases in TVerifyCBData, and there can be no more names than
  // gauges_ has places. The names repeat because the second group is for the secondary index,
  // below its own heading.
  for (const char* name : {"Header", "Index", "Data", "Header", "Index", "Data", "Integrity"}) {
    if (phase == TVerifyCBData::SecondaryHeader) form->addRow(secondary_);
    gauges_[phase] = new QProgressBar;
    gauges_[phase]->setFixedWidth(243);
    form->addRow(name, gauges_[phase++]);
  }
  clear();
  connect(&utility, &TTUtility::OnInfoVerify, this, &TFormVerifyStatus::tell);
  connect(&utility, &TTUtility::verified, this, [this] {
    end();
    clear();
  });
}

void TFormVerifyStatus::clear() {
  LabelStatus->setText(" ");
  secondary_->setText("Secondary Index");
  for (QProgressBar* gauge : gauges_) setGauge(*gauge, 0);
}

void TFormVerifyStatus::tell(const TVerifyCBData& progress) {
  begin();
  // Status is the size of gauges_, so as an index it would lie just past the end.
  if (progress.phase == TVerifyCBData::Status)
    LabelStatus->setText(progress.message);
  else
    setGauge(*gauges_[progress.phase], progress.percent);
  // Only these reports change the count in the heading: index 1 of 3 gives "Secondary Index  1 of
  // 3".
  if (progress.phase == TVerifyCBData::Integrity)
    secondary_->setText(QString("Secondary Index  %1 of %2").arg(progress.index).arg(progress.indexes));
}
