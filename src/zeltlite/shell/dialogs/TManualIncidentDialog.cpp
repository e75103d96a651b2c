#include "zeltlite/shell/dialogs/TManualIncidentDialog.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QPushButton>

#include "core/site/TDataModule1.h"
#include "windows/Workspace.h"
#include "windows/widgets/bound/TMemo_M.h"

namespace {

constexpr int kLength = 150;
constexpr int kDetails = 255;

}  // namespace

TManualIncidentDialog::TManualIncidentDialog(Workspace& workspace) : workspace_(workspace) {
  setWindowTitle("Manual Incident");
  const Session& session = workspace.site().session;
  memo_ = new TMemo_M(kLength);
  memo_->setMinimumSize(360, 110);
  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Cancel | QDialogButtonBox::Help, this);
  connect(buttons->addButton("&Add", QDialogButtonBox::AcceptRole), &QPushButton::clicked, this,
          &TManualIncidentDialog::AddClick);
  connect(buttons, &QDialogButtonBox::rejected, this, &QWidget::close);
  connect(buttons, &QDialogButtonBox::helpRequested, this, [this] { workspace_.showHelp(kHelp); });
  auto* layout = new QFormLayout(this);
  layout->addRow("User",
                 new QLabel(QString("Operator %1 : %2").arg(session.OperatorUserId).arg(session.OperatorName), this));
  layout->addRow("Description", memo_);
  layout->addRow(buttons);
  memo_->setFocus();
}

void TManualIncidentDialog::AddClick() {
  TDataModule1& site = workspace_.site();
  const Session& session = site.session;
  site.events.append({{"DROVANTEERNO", 0},
                      {"USERNAME", session.OperatorName},
                      {"ALARMDETAILS", (session.OperatorName + ": " + memo_->toPlainText()).left(kDetails)},
                      {"DATA1", 255},
                      {"DATA2", 255},
                      {"DATA5", session.OperatorUserId & 0xFF},
                      {"DATA6", session.OperatorUserId >> 8 & 0xFF},
                      {"DEVTYPE", int(RecordType::ManualEvent)}});
  close();
}
