#include "zeltlite/control/TSecCode.h"

#include <QBoxLayout>
#include <QLabel>
#include <QLineEdit>

#include "base/ByteReader.h"
#include "windows/StatusReplies.h"
#include "windows/control/ControlKind.h"
#include "windows/lists/RowTable.h"
#include "windows/widgets/EmptyHint.h"
#include "zeltlite/editors/SecurityPasswordFault.h"

namespace {

constexpr int kCodeHelp = 257;

RowTable* panelList(TDataModule1& site) {
  TFlushTable panels(site.database, "DROVA");
  panels.setFields({"DESCRIPTION", "NODETYPE"});
  panels.setRange({site.system()});
  panels.setFilter(R"("NODETYPE" <> 0)");
  const auto address = [](const Row& panel) {
    return FormatDeviceKey(panel.integer("SYSTEMNO"), {panel.integer("DROVANTEERNO")}, 0);
  };
  auto* list = new RowTable(panels, {{.title = "Address", .width = 100, .text = address},
                                     {.title = "Description", .field = "DESCRIPTION", .width = 160, .grows = true},
                                     {.title = "NodeType", .field = "NODETYPE", .width = 80}});
  new EmptyHint("This system has no Drovanteer whose password can be changed here.", list);
  return list;
}

}  // namespace

TSecCode::TSecCode(Workspace& workspace)
    : ToolbarWindow(workspace, {EditorCommand::Save, EditorCommand::Cancel}),
      panels_(panelList(site())),
      Password(new QLineEdit),
      pStatus(new QLabel) {
  setWindowTitle("Security Password");
  panels_->setMinimumWidth(420);
  Password->setMaxLength(10);
  Password->setEchoMode(QLineEdit::PasswordEchoOnEdit);
  Password->setToolTip("Ten digits");
  pStatus->setObjectName("pStatus");
  pStatus->setFrameShape(QFrame::StyledPanel);
  pStatus->setMargin(3);

  auto* row = new QHBoxLayout;
  row->addWidget(new QLabel("New Security Password :"));
  row->addWidget(Password);
  row->addStretch();
  auto* layout = new QVBoxLayout(this);
  layout->addLayout(toolbar());
  layout->addWidget(panels_);
  layout->addLayout(row);
  layout->addWidget(pStatus);

  connect(panels_, &RowTable::currentRowChanged, this, &TSecCode::showOutcome);
  connect(panels_, &RowTable::chosen, Password, qOverload<>(&QWidget::setFocus));
  connect(&site().refresh, &TStdRefreshMsgSender::refresh, this, [this] {
    const int shown = shownPanel();
    panels_->refresh();
    if (shownPanel() != shown) panels_->setCurrentIndex({});  // the password is for one that has been deleted
  });
  connect(&site().queue, &CommandQueue::changed, this, &TSecCode::noticeGivenUp);
  workspace.replies().subscribe(this, RecordType::SecurityPassword,
                                [this](const QByteArray& reply) { ParseResponse(reply); });
  Password->setFocus();
}

void TSecCode::carryOut(EditorCommand command) {
  switch (command) {
    case EditorCommand::Save:
      return send();
    case EditorCommand::Cancel:
      Password->clear();
      return report(shownPanel(), {});
    case EditorCommand::First:
      return panels_->goToFirst();
    case EditorCommand::Prior:
      return panels_->goToPrevious();
    case EditorCommand::Next:
      return panels_->goToNext();
    case EditorCommand::Last:
      return panels_->goToLast();
    default:
      return workspace().showHelp(kCodeHelp);
  }
}

void TSecCode::focusColumn(const QString&) {
  Password->setFocus();
}

int TSecCode::shownPanel() const {
  return panels_->currentRow().value_or(Row()).integer("DROVANTEERNO");
}

void TSecCode::send() {
  const int panel = shownPanel();
  if (panel == 0) throw Refusal{"Drovanteer must be selected"};
  if (const QString fault = securityPasswordFault(Password->text()); !fault.isEmpty())
    throw Refusal{fault, "SECPASSWD"};
  if (!site().queue.AddCommand({.request = RequestType::Download,
                                .record = RecordType::SecurityPassword,
                                .panel = panel,
                                .data = Password->text(),
                                .description = "Set Security Code"}))
    return;
  awaited_.insert(panel);
  report(panel, "Waiting");
  panels_->setFocus();  // the password can't be read any more
}

// The download of a whole panel gets such replies too; those aren't awaited.
void TSecCode::ParseResponse(const QByteArray& reply) {
  ByteReader reader(reply);
  reader.skip(1);
  const int panel = reader.word().value_or(0);
  const auto isAccepted = reader.byte();
  if (!isAccepted || !awaited_.contains(panel)) return;
  const bool isLast = !site().queue.isChangeWaiting(site().system(), RecordType::SecurityPassword, panel, 0);
  if (isLast) {
    awaited_.erase(panel);
    report(panel, *isAccepted ? "Updated Ok" : "Not Updated");
  }
  if (!*isAccepted) site().shell.showError("Command Failed - Drovanteer Not Found");
}

// An answer comes before the queue tells of its change: what has left the queue by then got none.
void TSecCode::noticeGivenUp() {
  for (const int panel : std::set(awaited_)) {
    if (site().queue.isChangeWaiting(site().system(), RecordType::SecurityPassword, panel, 0)) continue;
    awaited_.erase(panel);
    report(panel, "Not Updated");
    site().shell.showError(
        QString(
            "The new password of Drovanteer %1 was given up without an answer. The stored password stays as it was.")
            .arg(panel));
  }
}

void TSecCode::report(int panel, const QString& outcome) {
  outcomes_[panel] = outcome;
  showOutcome();
}

void TSecCode::showOutcome() {
  pStatus->setText(outcomes_.value(shownPanel()));
}
