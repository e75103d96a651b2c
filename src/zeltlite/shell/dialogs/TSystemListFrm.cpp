/*
 * Lists the systems and lets the operator make one live or inactive. Activating a row calls
 * changeState(), which stores the new state and then tells the workspace by ChangeSystem(). The
 * site's refresh signal runs load() again, so the list follows the database. A system can't be
 * made live here while another one is.
 */
#include "zeltlite/shell/dialogs/TSystemListFrm.h"

#include <QHeaderView>
#include <QPushButton>
#include <QTreeWidget>
#include <QVBoxLayout>

#include "core/site/TDataModule1.h"
#include "windows/Workspace.h"
#include "windows/dialogs/Questions.h"

TSystemListFrm::TSystemListFrm(Workspace& workspace) : workspace_(workspace) {
  setWindowTitle("System List");
  list_ = new QTreeWidget(this);
  list_->setHeaderLabels({"System", "Description", "Active"});
  list_->setRootIsDecorated(false);
  list_->header()->setStretchLastSection(false);
  list_->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
  list_->header()->setSectionResizeMode(1, QHeaderView::Stretch);
  list_->setToolTip("Double Click To Change State");
  list_->setMinimumSize(420, 220);
  connect(list_, &QTreeWidget::itemActivated, this,
          [this](QTreeWidgetItem* item) { changeState(item->text(0).toInt()); });
  connect(&workspace.site().refresh, &TStdRefreshMsgSender::refresh, this, &TSystemListFrm::load);
  auto* button = new QPushButton("&Close", this);
  connect(button, &QPushButton::clicked, this, &QWidget::close);
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(list_);
  layout->addWidget(button, 0, Qt::AlignRight);
  load();
}

void TSystemListFrm::load() {
  // Kept as text, since clear() deletes the items. If that system is no longer listed, no row is
  // current afterwards.
  const QString current = list_->currentItem() ? list_->currentItem()->text(0) : QString();
  list_->clear();
  for (const Row& system : workspace_.site().database.rows("ALRMSYS"))
    list_->addTopLevelItem(new QTreeWidgetItem(
        {system.text("SYSTEMNO"), system.text("DESCRIPTION"), system.boolean("LIVESYSTEM") ? "Yes" : "No"}));
  // The next key must not act on another system.
  list_->setCurrentItem(list_->findItems(current, Qt::MatchExactly).value(0));
}

// The rows in the database decide, not the text in the list. With system 3 live, choosing 5 is
// refused and choosing 3 offers to end it; with none live, choosing 5 makes it live without a
// question.
void TSystemListFrm::changeState(int system) {
  TMyDatabase& database = workspace_.site().database;
  bool becomesLive = true;
  for (const Row& row : database.rows("ALRMSYS")) {
    if (!row.boolean("LIVESYSTEM")) continue;
    if (row.integer("SYSTEMNO") != system)
      return showInformation(this, QString("You must deactivate system %1 first.").arg(row.integer("SYSTEMNO")));
    becomesLive = false;
  }
  const QPointer self(this);
  const QString question =
      QString("Are you sure you want to make system %1 inactive? Nobody watches its Drovanteers then.").arg(system);
  if (!becomesLive && (!confirmed(this, question, Buttons::NoByDefault) || !self)) return;
  // Comes before the update, so that a window which won't close leaves the state as it was. This
  // window may itself be gone after either call, hence the tests of self.
  if (!workspace_.CloseAllChildWindows(this) || !self) return;
  database.update("ALRMSYS", {system}, {{"LIVESYSTEM", becomesLive}});
  workspace_.ChangeSystem(system);
}
