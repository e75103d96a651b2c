#include "windows/control/PanelDialog.h"

#include <QBoxLayout>
#include <QGridLayout>
#include <QLabel>
#include <QListView>
#include <QPushButton>
#include <QTreeView>

#include "base/ByteReader.h"
#include "core/site/TDataModule1.h"
#include "windows/EscapeKey.h"
#include "windows/HelpKey.h"
#include "windows/StatusReplies.h"
#include "windows/Workspace.h"
#include "windows/control/ControlParts.h"
#include "windows/control/ControlSelection.h"
#include "windows/control/ResultLines.h"
#include "windows/dialogs/Questions.h"
#include "windows/lists/RowTable.h"
#include "windows/widgets/Buttons.h"

namespace {

TFlushTable panelsOfSite(TDataModule1& site) {
  TFlushTable panels(site.database, "DROVA");
  panels.setFields({"DESCRIPTION"});
  panels.setRange({site.system()});
  return panels;
}

QString keyOf(const Row& panel) {
  return FormatDeviceKey(panel.integer("SYSTEMNO"), {panel.integer("DROVANTEERNO")}, 0);
}

}  // namespace

PanelDialog::PanelDialog(Workspace& workspace, const PanelDialogSpec& spec)
    : workspace_(workspace), spec_(spec), controls_(new QVBoxLayout), buttons_(new QHBoxLayout) {
  setWindowTitle(spec.caption);
  selection_ = new ControlSelection([this](const auto& entry) { return describe(entry.target.panel); }, this);
  QStringList titles;
  for (const ResultColumn& column : spec.columns) titles += column.title;
  results_ = new ResultLines(titles, this);

  auto* panels = new RowTable(panelsOfSite(workspace.site()),
                              {{.width = 90, .text = keyOf}, {.field = "DESCRIPTION", .width = 120, .grows = true}});
  panels->setToolTip("Double Click to Select");
  QListView* selected = selectionList(selection_);
  QTreeView* answers = answerList(results_, "The panels' answers appear here.");
  for (int column = 0; column < titles.size(); ++column)
    answers->setColumnWidth(column, spec.columns[size_t(column)].width);
  const auto showHelp = [this] { workspace_.showHelp(spec_.helpTopic); };

  auto* choose = new QVBoxLayout;
  choose->addWidget(pushButton("All", this, [this] { selectAll(); }));
  choose->addWidget(pushButton("Clear All", this, [this] { selection_->clear(); }));
  choose->addStretch();
  auto* bottom = new QHBoxLayout;
  bottom->addLayout(buttons_);
  bottom->addStretch();
  bottom->addWidget(pushButton("Close", this, [this] { close(); }));
  bottom->addWidget(pushButton("Help", this, showHelp));

  auto* layout = new QGridLayout(this);
  layout->addWidget(new QLabel("Drovanteers"), 0, 0);
  layout->addWidget(selectionTitle("Selected Drovanteers", selection_), 0, 2);
  layout->addWidget(panels, 1, 0);
  layout->addLayout(choose, 1, 1);
  layout->addWidget(selected, 1, 2);
  layout->addLayout(controls_, 2, 0, 1, 3);
  layout->addWidget(answers, 3, 0, 1, 3);
  layout->addLayout(bottom, 4, 0, 1, 3);
  layout->setRowStretch(1, 2);
  layout->setRowStretch(3, 3);
  lastControl_ = selected;
  lastButton_ = answers;

  connect(panels, &RowTable::chosen, this,
          [this](const Row& row) { selection_->toggle({row.integer("DROVANTEERNO")}); });
  connect(panels, &RowTable::clicked, selection_, &ControlSelection::dropCommanded);
  connect(panels, &RowTable::currentRecordChanged, selection_, &ControlSelection::dropCommanded);
  connect(&workspace.site().refresh, &TStdRefreshMsgSender::refresh, panels, &RowTable::refresh);
  withHelp(workspace, spec.helpTopic, closedByEscape(this));
  if (spec.more) spec.more(*this);
  if (spec.question) {
    addButton("Re&call", [this] { recall(); });
    workspace.replies().subscribe(this, spec.question->command.record,
                                  [this](const QByteArray& reply) { ParseResponse(reply); });
  }
  panels->setFocus();
}

QSize PanelDialog::sizeHint() const {
  return QSize(640, 400 + controls_->sizeHint().height()).expandedTo(minimumSizeHint());
}

void PanelDialog::addControls(QWidget* controls) {
  controls_->addWidget(controls);
  for (QWidget* control : controls->findChildren<QWidget*>())
    if (control->focusPolicy() & Qt::TabFocus && !control->focusProxy() && control->window() == window())
      setTabOrder(std::exchange(lastControl_, control), control);
}

QPushButton* PanelDialog::addButton(const QString& caption, std::function<void()> pressed) {
  QPushButton* button = pushButton(caption, this, std::move(pressed));
  button->setFocusPolicy(Qt::TabFocus);  // or a stray space would set the clocks again
  buttons_->addWidget(button);
  setTabOrder(std::exchange(lastButton_, button), button);
  return button;
}

QString PanelDialog::describe(int panel) const {
  TDataModule1& site = workspace_.site();
  const auto record = site.database.find("DROVA", {site.system(), panel});
  return FormatDeviceKey(site.system(), {panel}, 0) + " - " +
         (record ? record->text("DESCRIPTION") : "Not In Database");
}

void PanelDialog::selectAll() {
  std::vector<ControlSelection::Entry> entries;
  for (TFlushTable panels = panelsOfSite(workspace_.site()); panels.next();)
    entries.push_back({{panels.row().integer("DROVANTEERNO")}});
  selection_->assign(std::move(entries));
}

// A panel that was deleted since it was selected is selected no more.
bool PanelDialog::NeedsSelection() {
  TDataModule1& site = workspace_.site();
  for (const ControlSelection::Entry& entry : std::vector(selection_->entries()))
    if (!site.database.exists("DROVA", {site.system(), entry.target.panel})) selection_->remove(entry.target);
  if (!selection_->entries().empty()) return false;
  showInformation(this, spec_.nothingSelected);
  return true;
}

std::set<int> PanelDialog::selectedPanels() const {
  return selection_->panels();
}

void PanelDialog::QueueSelection(Command command) {
  std::vector<Command> commands;
  for (const ControlSelection::Entry& entry : selection_->entries()) {
    command.panel = entry.target.panel;
    commands.push_back(command);
  }
  workspace_.site().queue.AddCommands(commands);
  if (command.request == RequestType::Download) selection_->commandGiven();  // to read ends no selection
}

void PanelDialog::recall() {
  if (NeedsSelection()) return;
  if (spec_.question->emptiesResults) results_->clear();
  QueueSelection(spec_.question->command);
}

void PanelDialog::ParseResponse(const QByteArray& reply) {
  ByteReader reader(reply);
  reader.skip(1);
  const auto panel = reader.word();
  const auto answer = panel ? spec_.question->answer(reader) : std::nullopt;
  if (!answer) return;
  TDataModule1& site = workspace_.site();
  const auto record = site.database.find("DROVA", {site.system(), *panel});
  results_->replace({FormatDeviceKey(site.system(), {*panel}, 0),
                     record ? record->text("DESCRIPTION") : spec_.question->unknownPanel, *answer});
}
