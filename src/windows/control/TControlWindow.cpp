#include "windows/control/TControlWindow.h"

#include <QAction>
#include <QCheckBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QHeaderView>
#include <QInputDialog>
#include <QLabel>
#include <QLineEdit>
#include <QListView>
#include <QMenu>
#include <QPointer>
#include <QPushButton>
#include <QShortcut>
#include <QTabWidget>
#include <QTreeView>
#include <set>

#include "base/ByteReader.h"
#include "core/site/TDataModule1.h"
#include "database/TFlushTable.h"
#include "windows/StatusReplies.h"
#include "windows/Workspace.h"
#include "windows/control/StatusLines.h"
#include "windows/dialogs/Questions.h"
#include "windows/dialogs/RangeDialog.h"
#include "windows/lists/RowTable.h"
#include "windows/widgets/EmptyHint.h"
#include "windows/widgets/TVEdit.h"

namespace {

QPushButton* button(const QString& caption, QWidget* parent) {
  auto* made = new QPushButton(caption, parent);
  made->setAutoDefault(false);
  return made;
}

// Asks until the operator gives a number in the range, or gives up.
std::optional<int> ask(const ControlArgument& argument, QWidget* from) {
  constexpr int kWidth = 300;  // the caption fits
  const QPointer<QInputDialog> question(new QInputDialog(from));
  question->setWindowTitle(argument.caption);
  question->setLabelText(argument.prompt);
  question->setTextValue(QString::number(argument.proposed));
  question->adjustSize();  // makes the edit, which alone decides the width
  question->findChild<QLineEdit*>()->setMinimumWidth(kWidth);
  std::optional<int> answer;
  while (question && !answer && question->exec() == QDialog::Accepted && !question->textValue().isEmpty()) {
    bool isNumber = false;
    const int number = question->textValue().toInt(&isNumber);
    if (isNumber && number >= argument.minimum && number <= argument.maximum)
      answer = number;
    else
      showInformation(from, argument.refusal);
  }
  delete question;
  return answer;
}

QString GetDeviceFieldText(const std::optional<Row>& device, const QString& field) {
  if (!device) return ".... Not In Database";
  const QString text = device->text(field);
  return text.isEmpty() ? ".... Unnamed" : text;
}

}  // namespace

TControlWindow::TControlWindow(Workspace& workspace, const ControlKind& kind)
    : workspace_(workspace), site_(workspace.site()), kind_(kind), pages_(new QTabWidget(this)) {
  setWindowTitle(kind.caption);
  selection_ = new ControlSelection([this](const auto& entry) { return describe(entry); }, this);
  lines_ = new StatusLines(kind.noun, this);
  pages_->addTab(commandPage(), "Command");
  pages_->addTab(statusPage(), kind.statusPage);
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(pages_);

  connect(new QShortcut(QKeySequence::HelpContents, this), &QShortcut::activated, this,
          [this] { workspace_.showHelp(kind_.helpTopic); });
  connect(&site_.refresh, &TStdRefreshMsgSender::refresh, this, [this] {
    descriptions_.clear();
    list_->refresh();
  });
  workspace_.replies().subscribe(this, kind.recordType, [this](const QByteArray& reply) { ParseResponse(reply); });
  applyFilter();
  list_->setFocus();
}

QWidget* TControlWindow::commandPage() {
  auto* page = new QWidget;
  const auto key = [this](const Row& record) {
    const ControlTarget target = targetOf(record);
    const QString panel = QString("%1.%2").arg(site_.system()).arg(target.panel);
    return kind_.digits > 0 ? panel + QString(".%1").arg(target.device) : panel;
  };
  list_ = new RowTable(devices(), {{.width = 80, .text = key}, {.field = "DESCRIPTION", .width = 120, .grows = true}});
  list_->setToolTip("Double Click to Select");
  new EmptyHint(
      "Nothing to choose from here. Devices appear when they are stored in their editor or uploaded "
      "from a panel; \"Add\" also takes numbers without a record.",
      list_);
  byPanel_ = new QCheckBox("Drovanteer");
  panel_ = new TVEdit(VFT_DROVANTEER);
  auto* filter = new QGroupBox("Filter");
  auto* filterLayout = new QHBoxLayout(filter);
  filterLayout->addWidget(byPanel_);
  filterLayout->addWidget(panel_);
  filterLayout->addStretch();

  auto* selected = new QListView;
  selected->setModel(selection_);
  selected->setUniformItemSizes(true);
  selected->setToolTip("Double Click to Remove");
  auto* all = button("All", page);
  auto* add = button("Add...", page);
  auto* clear = button("Clear All", page);

  auto* layout = new QGridLayout(page);
  auto* choose = new QVBoxLayout;
  for (QPushButton* each : {all, add, clear}) choose->addWidget(each);
  choose->addStretch();
  layout->addWidget(new QLabel(kind_.caption), 0, 0);
  layout->addWidget(new QLabel("Selected"), 0, 2);
  layout->addWidget(list_, 1, 0);
  layout->addLayout(choose, 1, 1);
  layout->addWidget(selected, 1, 2);
  layout->addWidget(filter, 2, 0);
  layout->setColumnStretch(0, 1);
  layout->setColumnStretch(2, 1);

  auto* commands = new QVBoxLayout;
  for (const ControlCommand& command : kind_.commands) {
    auto* made = button(command.caption, page);
    made->setToolTip(command.description);
    connect(made, &QPushButton::clicked, this, [this, &command] { run(command); });
    commands->addWidget(made);
  }
  commands->addStretch();
  auto* status = button("&Status", page);
  auto* close = button("&Close", page);
  auto* help = button("Help", page);
  for (QPushButton* each : {status, help, close}) commands->addWidget(each);
  layout->addLayout(commands, 1, 3, 2, 1);

  const auto toggleChosen = [this](const Row& record) { selection_->toggle(targetOf(record)); };
  const auto removeCurrent = [this, selected] {
    const int row = selected->currentIndex().row();
    if (row >= 0) selection_->remove(selection_->entries()[size_t(row)].target);
  };
  connect(list_, &RowTable::chosen, this, toggleChosen);
  connect(selected, &QListView::doubleClicked, this, removeCurrent);
  auto* removeKey = new QShortcut(QKeySequence::Delete, selected);
  removeKey->setContext(Qt::WidgetShortcut);
  connect(removeKey, &QShortcut::activated, this, removeCurrent);
  connect(byPanel_, &QCheckBox::clicked, this, &TControlWindow::applyFilter);
  connect(panel_, &TVEdit::left, this, &TControlWindow::applyFilter);
  connect(panel_, &TVEdit::textEdited, this, [this](const QString& text) { byPanel_->setChecked(!text.isEmpty()); });
  connect(all, &QPushButton::clicked, this, &TControlWindow::selectAll);
  connect(add, &QPushButton::clicked, this, &TControlWindow::addRange);
  connect(clear, &QPushButton::clicked, selection_, &ControlSelection::clear);
  connect(status, &QPushButton::clicked, this, &TControlWindow::requestStatus);
  connect(help, &QPushButton::clicked, this, [this] { workspace_.showHelp(kind_.helpTopic); });
  connect(close, &QPushButton::clicked, this, &QWidget::close);
  return page;
}

QWidget* TControlWindow::statusPage() {
  auto* page = new QWidget;
  answers_ = new QTreeView;
  answers_->setModel(lines_);
  answers_->setRootIsDecorated(false);
  answers_->setUniformRowHeights(true);
  answers_->setAllColumnsShowFocus(true);
  answers_->setContextMenuPolicy(Qt::CustomContextMenu);
  answers_->setToolTip("Click right mouse button to get control options");
  answers_->header()->setSectionsMovable(false);
  answers_->setColumnWidth(0, 140);
  answers_->setColumnWidth(1, 300);
  new EmptyHint("The panels' answers appear here.", answers_);

  filter_ = button("All", page);
  filter_->setMenu(filterMenu());
  auto* status = button("&Status", page);
  auto* help = button("Help", page);
  auto* buttons = new QHBoxLayout;
  buttons->addWidget(new QLabel("Filter"));
  buttons->addWidget(filter_);
  buttons->addStretch();
  buttons->addWidget(status);
  buttons->addWidget(help);
  auto* layout = new QVBoxLayout(page);
  layout->addWidget(answers_);
  layout->addLayout(buttons);

  connect(answers_, &QWidget::customContextMenuRequested, this, &TControlWindow::openLineMenu);
  connect(status, &QPushButton::clicked, this, &TControlWindow::requestStatus);
  connect(help, &QPushButton::clicked, this, [this] { workspace_.showHelp(kind_.helpTopic); });
  return page;
}

QMenu* TControlWindow::filterMenu() {
  auto* menu = new QMenu("Filter", this);
  const auto add = [this, menu](const QString& caption, const std::function<bool(const TStatusRespType&)>& passes) {
    connect(menu->addAction(caption), &QAction::triggered, this, [this, caption, passes] {
      lines_->filter(passes);
      filter_->setText(caption);
    });
  };
  add("All", {});
  for (const StatusFilter& filter : kind_.filters) {
    if (filter.newGroup) menu->addSeparator();
    add(filter.caption, filter.passes);
  }
  return menu;
}

void TControlWindow::openLineMenu(const QPoint& position) {
  QMenu menu(this);
  menu.addMenu(filter_->menu());
  menu.addSeparator();
  for (const ControlCommand& command : kind_.menuCommands) {
    QAction* action = menu.addAction(command.caption);
    action->setEnabled(answers_->currentIndex().isValid());
    connect(action, &QAction::triggered, this, [this, &command] { runForLine(command); });
  }
  menu.exec(answers_->viewport()->mapToGlobal(position));
}

TFlushTable TControlWindow::devices() const {
  TFlushTable devices(site_.database, kind_.table);
  devices.setFields({"DESCRIPTION"});
  QVariantList range{site_.system()};
  if (byPanel_ && byPanel_->isChecked() && panel_->number()) range.append(*panel_->number());
  devices.setRange(range);
  return devices;
}

ControlTarget TControlWindow::targetOf(const Row& record) const {
  return {record.integer("DROVANTEERNO"), kind_.digits > 0 ? record.integer("DEVICENO") : 0};
}

QString TControlWindow::describe(const ControlSelection::Entry& entry) const {
  const QString key = FormatDeviceKey(site_.system(), entry.target, kind_.digits);
  if (!entry.hadRecord) return key + " - Not in Database";
  const qint64 place = qint64(entry.target.panel) << 32 | entry.target.device;
  if (const QString* known = descriptions_.object(place)) return *known;
  QVariantList record{site_.system(), entry.target.panel};
  if (kind_.digits > 0) record.append(entry.target.device);
  const auto found = site_.database.find(kind_.table, record);
  if (!found) return key;  // deleted since
  const QString text = key + " - " + found->text("DESCRIPTION");
  descriptions_.insert(place, new QString(text));
  return text;
}

void TControlWindow::applyFilter() {
  if (panel_->text().isEmpty()) byPanel_->setChecked(false);
  list_->setRows(devices());
}

void TControlWindow::ResetFilter() {
  if (panel_->text().isEmpty()) return;
  panel_->clear();
  applyFilter();
}

void TControlWindow::SelectDevice(int panel, int device) {
  QVariantList key{site_.system(), panel};
  if (kind_.digits > 0) key.append(device);
  selection_->clear();  // the next command must not reach what was selected before
  pages_->setCurrentIndex(0);
  if (site_.database.exists(kind_.table, key)) selection_->add({{panel, kind_.digits > 0 ? device : 0}});
}

void TControlWindow::selectAll() {
  const bool one = byPanel_->isChecked() && panel_->number();
  const QString device = kind_.digits > 0 ? R"(, "DEVICENO")" : "";
  const Rows rows = site_.database.select(
      kind_.table,
      QString(R"(SELECT "DROVANTEERNO"%1 FROM "%2" WHERE "SYSTEMNO" = ? %3 ORDER BY "SYSTEMNO", "DROVANTEERNO"%1)")
          .arg(device, kind_.table, one ? R"(AND "DROVANTEERNO" = ?)" : ""),
      one ? QVariantList{site_.system(), *panel_->number()} : QVariantList{site_.system()});
  std::vector<ControlSelection::Entry> entries;
  entries.reserve(rows.size());
  for (const Row& row : rows) entries.push_back({targetOf(row)});
  selection_->assign(std::move(entries));
}

void TControlWindow::addRange() {
  const bool panels = kind_.digits == 0;
  const int shownPanel = list_->currentRow().value_or(Row()).integer("DROVANTEERNO");
  const QPointer<TControlWindow> self(this);
  const auto range = askRange(site_,
                              {.caption = "Control",
                               .title = panels ? "Drovanteer Range" : "Control",
                               .v8 = panels ? VFT_DROVANTEER : kind_.v8Numbers,
                               .drovanteer10 = panels ? VFT_DROVANTEER : kind_.numbers,
                               .panel = !panels,
                               .wrongOrder = panels ? "Please specify Range where \"From No\" > \"To No\""
                                                    : "Please specify Range where From No > To No"},
                              {.panel = panel_->number().value_or(shownPanel)}, this);
  if (!self || !range) return;
  std::vector<ControlSelection::Entry> more;
  for (int number = range->first; number <= range->last; ++number) {
    const ControlTarget target = panels ? ControlTarget{number, 0} : ControlTarget{range->panel, number};
    QVariantList key{site_.system(), target.panel};
    if (!panels) key.append(number);
    more.push_back({target, site_.database.exists(kind_.table, key)});
  }
  selection_->merge(more);
}

// Takes devices out of the selection whose records were deleted since they were selected.
std::vector<ControlSelection::Entry> TControlWindow::takeVanished() {
  std::vector<ControlSelection::Entry> vanished;
  std::vector<ControlSelection::Entry> left;
  int panel = -1;
  std::set<int> stored;
  for (const auto& entry : selection_->entries()) {
    if (entry.target.panel != panel) {
      panel = entry.target.panel;
      stored.clear();
      const QString device = kind_.digits > 0 ? "DEVICENO" : "DROVANTEERNO";
      for (const Row& row : site_.database.select(
               kind_.table,
               QString(R"(SELECT "%1" FROM "%2" WHERE "SYSTEMNO" = ? AND "DROVANTEERNO" = ?)").arg(device, kind_.table),
               {site_.system(), panel}))
        stored.insert(kind_.digits > 0 ? row.integer("DEVICENO") : 0);
    }
    (entry.hadRecord && !stored.contains(entry.target.device) ? vanished : left).push_back(entry);
  }
  if (!vanished.empty()) selection_->assign(std::move(left));
  return vanished;
}

Command TControlWindow::commandFor(const ControlCommand& command, const ControlTarget& target,
                                   std::optional<int> argument) const {
  Command made{.request = command.request,
               .record = kind_.recordType,
               .panel = target.panel,
               .first = target.device,
               .last = argument.value_or(target.device),
               .description = command.description};
  if (kind_.address) kind_.address(made, site_.model(target.panel), target, argument);
  return made;
}

void TControlWindow::QueueSelection(const ControlCommand& command, std::optional<int> argument) {
  const auto vanished = takeVanished();
  std::vector<Command> commands;
  commands.reserve(selection_->entries().size());
  for (const auto& entry : selection_->entries()) {
    commands.push_back(commandFor(command, entry.target, argument));
    if (site_.session.DebugMode && entry.hadRecord)
      site_.shell.AddLine(
          describe(entry) +
          QString("%1, %2, %3 ").arg(entry.target.panel).arg(commands.back().master).arg(commands.back().first));
  }
  site_.queue.AddCommands(commands);
  if (vanished.empty()) return;

  constexpr size_t kTold = 10;
  QStringList messages;
  for (const auto& entry : vanished) {
    if (messages.size() == kTold) {
      messages += QString("... and %1 more.").arg(vanished.size() - kTold);
      break;
    }
    messages += QString("Drovanteer %1 %2 %3 has been deleted elsewhere so it will be deleted from the selection list.")
                    .arg(entry.target.panel)
                    .arg(kind_.deletedNoun.isEmpty() ? kind_.noun : kind_.deletedNoun, describe(entry));
  }
  showInformation(this, messages.join('\n'));
}

void TControlWindow::run(const ControlCommand& command) {
  ResetFilter();
  if (!isSomethingSelected()) return;
  std::optional<int> argument;
  if (command.argument) {
    const QPointer<TControlWindow> self(this);
    argument = ask(*command.argument, this);
    if (!self || !argument) return;
  }
  QueueSelection(command, argument);
}

bool TControlWindow::isSomethingSelected() {
  if (!selection_->entries().empty()) return true;
  showInformation(this, "Select what the command is for first: double click it in the list.");
  return false;
}

void TControlWindow::runForLine(const ControlCommand& command) {
  const TStatusRespType& status = lines_->reply(answers_->currentIndex().row()).status;
  const ControlTarget target{status.DrovaNo, kind_.digits > 0 ? status.DeviceNo : 0};
  std::optional<int> argument;
  if (command.argument) {
    const QPointer<TControlWindow> self(this);
    argument = ask(*command.argument, this);
    if (!self || !argument) return;
  }
  site_.queue.AddCommand(commandFor(command, target, argument));
  if (!command.thenStatus) return;
  if (!selection_->entries().empty()) {
    requestStatus();
    return;
  }
  // The line answers another window's request.
  lines_->clear();
  site_.queue.AddCommand(commandFor(kind_.status, target, std::nullopt));
}

void TControlWindow::requestStatus() {
  ResetFilter();
  if (!isSomethingSelected()) return;
  pages_->setCurrentIndex(1);
  lines_->clear();
  filter_->setText("All");
  QueueSelection(kind_.status, std::nullopt);
}

void TControlWindow::ParseResponse(const QByteArray& reply) {
  ByteReader reader(reply);
  TStatusRespType status{
      .Value = reader.byte().value_or(0), .DrovaNo = reader.word().value_or(0), .DeviceNo = reader.word().value_or(0)};
  for (const ReplyField& field : kind_.reply) {
    const auto value = reader.number(field.bytes);
    if (!value) return;  // cut short on its way
    status.*field.field = int(*value);
  }
  const ControlTarget target{status.DrovaNo, kind_.digits > 0 ? status.DeviceNo : 0};
  QVariantList key{site_.system(), target.panel};
  if (kind_.digits > 0) key.append(target.device);
  const auto record = site_.database.find(kind_.table, key);
  lines_->add({status, FormatDeviceKey(site_.system(), target, kind_.digits), GetDeviceFieldText(record, "DESCRIPTION"),
               kind_.states(status, record)});
}
