/*
 * Lets an operator type a description and appends it to the event log as one record. The Add
 * button and a close with text still in the memo both lead to add(), which empties the memo once
 * the record is stored. An empty memo is what lets mayClose() pass without a question, so a close
 * after a successful Add goes straight through.
 */
#include "zeltlite/shell/dialogs/TManualIncidentDialog.h"

#include <QCloseEvent>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QPointer>
#include <QPushButton>

#include "core/site/TDataModule1.h"
#include "windows/dialogs/Questions.h"
#include "windows/widgets/bound/TMemo_M.h"

namespace {

constexpr int kLength = 150;
// The operator's name and the ": " after it count towards this limit: beside a full description of
// 150 characters, a name of up to 103 fits before left() cuts the end.
constexpr int kDetails = 255;

}  // namespace

TManualIncidentDialog::TManualIncidentDialog(Workspace& workspace) : workspace_(workspace) {
  setWindowTitle("Manual Incident");
  const Session& session = workspace.site().session;
  memo_ = new TMemo_M(kLength);
  memo_->setMinimumSize(360, 110);
  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Cancel | QDialogButtonBox::Help, this);
  QPushButton* addition = buttons->addButton("&Add", QDialogButtonBox::AcceptRole);
  connect(buttons, &QDialogButtonBox::accepted, this, [this] {
    if (add()) close();
  });
  connect(buttons, &QDialogButtonBox::rejected, this, [this] {
    // Emptied first, or close() would ask whether to store the text that Cancel is meant to drop.
    memo_->clear();
    close();
  });
  connect(buttons, &QDialogButtonBox::helpRequested, this, [this] { workspace_.showHelp(kHelp); });
  auto* room = new QLabel;
  const auto showRoom = [this, room, addition] {
    room->setText(QString("%1 characters left").arg(kLength - memo_->toPlainText().size()));
    addition->setEnabled(!memo_->toPlainText().trimmed().isEmpty());
  };
  connect(memo_, &QPlainTextEdit::textChanged, room, showRoom);
  showRoom();
  auto* layout = new QFormLayout(this);
  layout->addRow("User",
                 new QLabel(QString("Operator %1 : %2").arg(session.OperatorUserId).arg(session.OperatorName), this));
  layout->addRow("Description", memo_);
  layout->addRow("", room);
  layout->addRow(buttons);
  memo_->setFocus();
}

bool TManualIncidentDialog::mayClose() {
  if (memo_->toPlainText().trimmed().isEmpty()) return true;
  const QPointer open(this);
  const Answer answer = askYesNoCancel(this, "Do you want to add the incident to the event log?");
  // The dialog may be gone by the time the question is answered; open is then null, and add() must
  // not run.
  if (!open || answer == Answer::Cancel) return false;
  return answer == Answer::No || add();
}

void TManualIncidentDialog::closeEvent(QCloseEvent* event) {
  event->setAccepted(mayClose());
}

bool TManualIncidentDialog::add() try {
  TDataModule1& site = workspace_.site();
  const Session& session = site.session;
  // The operator's number is split into two bytes: 300 gives 44 in DATA5 and 1 in DATA6, and
  // higher bits are dropped.
  site.events.append({{"DROVANTEERNO", 0},
                      {"USERNAME", session.OperatorName},
                      {"ALARMDETAILS", (session.OperatorName + ": " + memo_->toPlainText()).left(kDetails)},
                      {"DATA1", 255},
                      {"DATA2", 255},
                      {"DATA5", session.OperatorUserId & 0xFF},
                      {"DATA6", session.OperatorUserId >> 8 & 0xFF},
                      {"DEVTYPE", int(RecordType::ManualEvent)}});
  memo_->clear();
  return true;
} catch (const DatabaseError& error) {
  // A damaged database is left to the caller. After another database error the text stays in the
  // memo and the window stays open.
  if (error.kind() == DatabaseError::Kind::Damaged) throw;
  showError(this, error.message());
  return false;
}
