/*
 * Shows one job that is about to run and holds it back while other programs are still listed as
 * connected. Calling open stores the job and fills the list. Pressing Execute reads the list anew,
 * and passed goes out with the stored job only if it is empty. The widget disconnects nobody
 * itself: it emits disconnectAsked once for each selected row. On a single-user site list_ stays
 * null, so refreshclientlist succeeds at once and Execute passes the job straight on.
 */
#include "backupkeeper/window/ClientWizard.h"

#include <QAction>
#include <QBoxLayout>
#include <QGroupBox>
#include <QLabel>
#include <QListWidget>
#include <QShortcut>

#include "backupkeeper/jobs/OtherPrograms.h"
#include "windows/dialogs/Questions.h"
#include "windows/widgets/Buttons.h"
#include "windows/widgets/EmptyHint.h"
#include "windows/widgets/Labels.h"

ClientWizard::ClientWizard(SiteLink& site, const QString& clients) : site_(site), heading_(boldLabel({})) {
  const bool hasClients = isMultiUser(site.alias());
  QLabel* instructions = paragraph((hasClients ? clients : "Morva") +
                                   " must be shut down and remain shut down while performing a delete of a system.\n\n"
                                   "There must be no connections to the database while performing this action.");
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(heading_);
  layout->addWidget(instructions);
  layout->addSpacing(fontMetrics().height());
  // Without a list the stretch takes up the spare height, so the buttons stay at the bottom either
  // way.
  hasClients ? layout->addWidget(makeList(), 1) : layout->addStretch(1);

  QPushButton* next = pushButton("E&xecute", this, [this] { this->next(); });
  QPushButton* cancel = pushButton("Cancel", this, [this] { emit cancelled(); });
  next->setObjectName("Next");
  new QShortcut(QKeySequence::Cancel, this, this, &ClientWizard::cancelled);
  auto* buttons = new QHBoxLayout;
  buttons->addStretch();
  buttons->addWidget(next);
  buttons->addWidget(cancel);
  layout->addLayout(buttons);
  // open calls setFocus, which lands on Cancel through this proxy, so a stray key press doesn't
  // execute the job.
  setFocusProxy(cancel);
}

QWidget* ClientWizard::makeList() {
  list_ = new QListWidget;
  list_->setToolTip("Right mouse click to disconnect or refresh");
  list_->setContextMenuPolicy(Qt::ActionsContextMenu);
  QAction* disconnect = list_->addAction("Disconnect", this, [this] {
    // The part before the first " - " is sent: a row "PC1 - Ann" asks for "PC1", and a row without
    // the separator is sent whole.
    for (const QListWidgetItem* client : list_->selectedItems())
      emit disconnectAsked(client->text().section(" - ", 0, 0));
  });
  disconnect->setEnabled(false);
  connect(list_, &QListWidget::itemSelectionChanged, disconnect,
          [=, this] { disconnect->setEnabled(!list_->selectedItems().isEmpty()); });
  list_->addAction("Refresh", this, &ClientWizard::refreshclientlist);
  new EmptyHint("No other program is connected.", list_);
  auto* group = new QGroupBox("Connected Morva Clients");
  (new QVBoxLayout(group))->addWidget(list_);
  return group;
}

void ClientWizard::open(const TJob& job) {
  job_ = job;
  heading_->setText(job.Description);
  // Takes away the red that an earlier refused Execute may have left.
  paintList(false);
  setFocus();
  refreshclientlist();
}

bool ClientWizard::refreshclientlist() try {
  if (!list_) return true;
  site_.use([this](TMyDatabase& database) {
    // Read before the list is cleared, so a DatabaseError here leaves the former rows standing.
    const QStringList clients = GetClientList(database);
    list_->clear();
    list_->addItems(clients);
  });
  return true;
} catch (const DatabaseError& error) {
  showWarning(this, "Backupkeeper_frm - TBackupkeeper_Form:GetClientList Auto Generated Error: " + error.message());
  return false;
}

void ClientWizard::next() {
  // After a failed read nobody knows who is still connected, so the job doesn't pass.
  if (!refreshclientlist()) return;
  const bool clientsRemain = list_ && list_->count() > 0;
  paintList(clientsRemain);
  if (!clientsRemain) emit passed(job_);
}

void ClientWizard::paintList(bool isRed) {
  // A fresh palette sets no colours of its own, so applying it without red brings back the
  // inherited ones.
  QPalette colours;
  if (isRed) colours.setColor(QPalette::Text, Qt::red);
  if (list_) list_->setPalette(colours);
}
