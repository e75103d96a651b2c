/*
 * Shows one of the two halves of the command queue, ordinary or timed, and lets the operator
 * delete single commands or clear that half. The view given to the constructor decides which rows,
 * columns and texts are used, and later which half clear empties. Each change of the queue comes
 * back through its changed signal to refresh, which renews the list and guards the selection;
 * remove relies on that same check before it deletes.
 */
#include "zeltlite/monitoring/CommandQueueWindow.h"

#include <QVBoxLayout>
#include <algorithm>
#include <array>

#include "base/Texts.h"
#include "core/site/TDataModule1.h"
#include "core/site/queue/HeldControls.h"
#include "windows/Workspace.h"
#include "windows/lists/RowTable.h"
#include "windows/widgets/EmptyHint.h"
#include "windows/widgets/RecordTools.h"

const CommandQueueView TCmdQueFrm{
    .caption = "Command Queue",
    .helpTopic = 69,
    .emptyText = "No command is waiting.",
};

const CommandQueueView TCmdQueIdleFrm{
    .caption = "Command Queue Timed",
    .helpTopic = 1001,
    .timed = true,
    .emptyText = "No command is waiting for its time.",
};

namespace {

std::vector<RowColumn> columns(bool timed) {
  std::vector<RowColumn> columns{
      {"Command", "DESCRIPTION", 170, true}, {"Drovanteer", "DROVANO", 80},         {"Start", "DEVSTRTNO", 54},
      {"Finish", "DEVFNSHNO", 54},           {"Master Device", "MASTERDEVNO", 100}, {"Trans. Count", "TRANSCOUNT", 90},
      {"Dev. Type", "DEVTYPE", 75},          {"Req. Type", "REQTYPE", 75},          {"CommandId", "COMMANDID", 80}};
  // Timed commands are listed by their time, so it becomes the first column.
  if (timed) columns.insert(columns.begin(), {"Send Date/Time", "SENDDATETIME", 140});
  return columns;
}

// They alone have a time. To ask for their ids instead would sort all of them anew at each change of the queue.
TFlushTable timedCommands(TDataModule1& site) {
  TFlushTable commands(site.database, "CMDQUE", {"SYSTEMNO", "SENDDATETIME"});
  commands.setRange({site.system()}, {}, {});
  return commands;
}

// Also those that are held back until somebody has answered whether they are still wanted.
TFlushTable ordinaryCommands(TDataModule1& site) {
  TFlushTable commands(site.database, "CMDQUE", {"SYSTEMNO", "SENDDATETIME"});
  // An ordinary command has no SENDDATETIME, so the empty second key value selects just these.
  commands.setRange({site.system(), {}});
  return commands;
}

}  // namespace

// The view is kept by reference and must outlive the window, as the two constants above do.
CommandQueueWindow::CommandQueueWindow(Workspace& workspace, const CommandQueueView& view)
    : workspace_(workspace),
      view_(view),
      list_(new RowTable(view.timed ? timedCommands(workspace.site()) : ordinaryCommands(workspace.site()),
                         columns(view.timed))) {
  setWindowTitle(view.caption);
  new EmptyHint(view.emptyText, list_);

  auto* tools = new RecordTools(this);
  tools->add(Picture::First, [this] { list_->goToFirst(); });
  tools->add(Picture::Prior, [this] { list_->goToPrevious(); });
  tools->add(Picture::Next, [this] { list_->goToNext(); });
  tools->add(Picture::Last, [this] { list_->goToLast(); });
  tools->addSeparator();
  // Without F5: that key asks before it deletes, and here nothing is asked.
  tools->addAction(icon(Picture::Delete), "Delete", this, &CommandQueueWindow::remove);
  connect(tools->addAction("Clear All Commands"), &QAction::triggered, this, &CommandQueueWindow::clear);
  tools->addSeparator();
  tools->add(Picture::Help, [this] { workspace_.showHelp(view_.helpTopic); });

  auto* layout = new QVBoxLayout(this);
  layout->setContentsMargins({});
  layout->setSpacing(0);
  layout->addWidget(tools);
  layout->addWidget(list_);
  connect(&workspace.site().queue, &CommandQueue::changed, this, &CommandQueueWindow::refresh);
}

// Once the selected command has been sent, Delete must not remove the one that took its place, or its id.
void CommandQueueWindow::refresh() {
  // Taken before the list is renewed, since afterwards the current row may hold another command.
  const Row selected = list_->currentRow().value_or(Row());
  list_->refresh();
  const auto now = list_->currentRow();
  const auto isOther = [&](const char* field) { return now->integer(field) != selected.integer(field); };
  // The number alone isn't enough, as it can be given out again: if command 12 for one panel has
  // gone and a new 12 for another stands there, DROVANO differs and the selection is dropped. With
  // no current row the test ends at once, before now is used.
  if (now && std::ranges::any_of(std::array{"COMMANDID", "DROVANO", "DEVTYPE", "REQTYPE", "DEVFNSHNO"}, isOther))
    list_->setCurrentIndex({});
}

void CommandQueueWindow::clear() {
  TDataModule1& site = workspace_.site();
  // What will be lost has to be found out before the queue is cleared; afterwards there would be
  // nothing left to count.
  const bool hadUsers = view_.timed ? site.queue.timedCount(site.system()) > 0
                                    : site.queue.isAnyUserWaiting(site.system(), CommandQueue::Which::Ordinary);
  // Stays empty for the timed queue, so the warning about programming comes only after clearing
  // the ordinary one.
  const std::set<int> unprogrammed = view_.timed ? std::set<int>() : site.queue.panelsToProgram(site.system());
  site.queue.clear(site.system(), view_.timed ? CommandQueue::Which::Timed : CommandQueue::Which::Ordinary);
  // Controls held back for an answer stand in the ordinary list too, so clearing it settles them
  // as well.
  if (!view_.timed) settleHeldControls(site, heldControls(site), false);
  QStringList lost;
  if (hadUsers)
    lost +=
        "Changes of users were cleared. Download all users to all Drovanteers: until then lost cards and deleted or "
        "expired users are still let in where a Drovanteer hasn't been told of them yet.";
  // A download of all records begins by deleting those that the panel has.
  if (!unprogrammed.empty())
    lost +=
        QString(
            "Programming was cleared that Drovanteer %1 hasn't got yet. Download it again before any upload: until "
            "then the panel works with the old records or, where a download of all had begun, without inputs, areas "
            "or doors.")
            .arg(listed(unprogrammed));
  // Both warnings may apply; they then share one message, with a blank line between them. If
  // neither does, clearing ends silently.
  if (!lost.isEmpty()) site.shell.ShowMessageWindow(lost.join("\n\n"));
}

void CommandQueueWindow::remove() {
  TDataModule1& site = workspace_.site();
  Transaction transaction(site.database);  // until it begins another workplace may move the command
  // Renewed inside the transaction: if the selected command has gone or changed by now, the
  // selection is dropped and nothing is deleted.
  refresh();
  const auto command = list_->currentRow();
  if (!command) return;
  // The selection moves on while the row still exists. The number below comes from the row read
  // before the move, so the command that was selected is the one given up.
  list_->goToNext();
  site.queue.giveUp(site.system(), command->integer("COMMANDID"));
  transaction.commit();
}
