/*
 * Turns the signals of a rebuild into a gauge and a line of text; each report calls begin(), and
 * the end of the rebuild hides the window.
 */
#include "windows/dialogs/TFormRebuildStatus.h"

#include <QFormLayout>
#include <QLabel>
#include <QProgressBar>

TFormRebuildStatus::TFormRebuildStatus(TTUtility& utility, QWidget* parent)
    : ProgressWindow("TUtility Rebuild", parent), gauge_(new QProgressBar), LabelNumPacked(new QLabel) {
  auto* form = new QFormLayout(this);
  form->setSizeConstraint(QLayout::SetFixedSize);
  gauge_->setFixedWidth(243);
  form->addRow("Data", gauge_);
  form->addRow("Pack", LabelNumPacked);
  // Emitted in another thread, the signal is queued to this window's thread, where widgets may be
  // touched.
  connect(&utility, &TTUtility::OnInfoRebuild, this, &TFormRebuildStatus::tell);
  connect(&utility, &TTUtility::rebuilt, this, &TFormRebuildStatus::end);
}

void TFormRebuildStatus::tell(const TRebuildCBData& progress) {
  begin();
  // A report with a message leaves the gauge where it is; one without also clears the line.
  if (progress.message.isEmpty()) setGauge(*gauge_, progress.percent);
  LabelNumPacked->setText(progress.message);
}
