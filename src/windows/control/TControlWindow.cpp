/*
 * Builds a two-page window for commanding devices on panels and reading their status, with tables,
 * captions, commands and reply layout taken from a ControlKind. Lists, "All" and "Add" fill
 * selection_; a command button leads through run(), QueueSelection(), queue() and send() to
 * queueInSteps(), while the status page's menu enters at runForLines(). Replies arrive at
 * ParseResponse() and go into lines_, and asked_ remembers the targets of the last status request.
 * Questions run their own event loop, during which the window may be destroyed, so members are
 * used afterwards only where that has been ruled out.
 */
#include "windows/control/TControlWindow.h"

#include <QAction>
#include <QCheckBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QListView>
#include <QMenu>
#include <QPointer>
#include <QPushButton>
#include <QTabWidget>
#include <QTreeView>
#include <set>

#include "base/ByteReader.h"
#include "core/site/Failures.h"
#include "core/site/TDataModule1.h"
#include "database/TFlushTable.h"
#include "windows/EscapeKey.h"
#include "windows/HelpKey.h"
#include "windows/StatusReplies.h"
#include "windows/Workspace.h"
#include "windows/control/ControlInputs.h"
#include "windows/control/ControlParts.h"
#include "windows/control/FloorList.h"
#include "windows/control/QueueInSteps.h"
#include "windows/control/StatusLines.h"
#include "windows/dialogs/Questions.h"
#include "windows/dialogs/RangeDialog.h"
#include "windows/lists/RowTable.h"
#include "windows/widgets/Buttons.h"
#include "windows/widgets/EmptyHint.h"
#include "windows/widgets/TypeAnew.h"
#include "windows/widgets/bound/TVEdit.h"

namespace {

// Asks until the operator gives a number in the range, or gives up.
std::optional<int> ask(const ControlArgument& argument, QWidget* from) {
  const QPointer<QDialog> question(new QDialog(from));
  question->setWindowTitle(argument.caption);
  auto* edit = new TVEdit;
  edit->setNumber(argument.proposed);
  auto* layout = new QVBoxLayout(question);
  for (QWidget* part : QWidgetList{new QLabel(argument.prompt), edit, dialogButtons(question)}) layout->addWidget(part);
  std::optional<int> answer;
  while (question && !answer) {
    typeAnew(edit);
    if (question->exec() != QDialog::Accepted || edit->text().isEmpty()) break;
    const auto number = edit->number();
    if (number && *number >= argument.minimum && *number <= argument.maximum)
      answer = number;
    else
      showInformation(from, argument.refusal);
  }
  delete question;
  return answer;
}

RangeQuestion TControlRange(const ControlKind& kind) {
  return {.caption = "Control", .title = "Control", .v8 = kind.v8Numbers, .drovanteer10 = kind.numbers};
}

RangeQuestion TDrovaRangeForm() {
  return {.caption = "Control",
          .title = "Drovanteer Range",
          .v8 = VFT_DROVANTEER,
          .drovanteer10 = VFT_DROVANTEER,
          .panel = false};
}

// The same on both pages: the key that asks on one must not set a relay or secure a floor on the other.
QString statusCaption(const ControlKind& kind) {
  return kind.status.caption.isEmpty() ? "&Status" : kind.status.caption;
}

QString controlHelp(const ControlKind& kind) {
  return QString(
             "**To choose**, double-click %1; a second time takes it out again. *All* and *Add* take several. "
             "A command is for all that are selected. After one that changes something, the next double click begins "
             "a new selection.\n\n"
             "**What was done** stands in the event log. *Status* asks the Drovanteers, and their answers appear "
             "on the page *%2*.")
      .arg(kind.one, kind.statusPage);
}

}  // namespace

// selection_ and lines_ must exist before the pages are built, because commandPage() and
// statusPage() hand them to their views. The replies are subscribed to after that, so
// ParseResponse() finds everything it uses.
TControlWindow::TControlWindow(Workspace& workspace, const ControlKind& kind)
    : workspace_(workspace),
      site_(workspace.site()),
      kind_(kind),
      reading_(site_.database),
      pages_(new QTabWidget(this)) {
  setWindowTitle(kind.caption);
  selection_ = new ControlSelection([this](const auto& entry) { return describe(entry); }, this);
  lines_ = new StatusLines(
      kind.hasFloors ? kind.caption : kind.noun, [this](const auto& target) { return nameOf(target); }, this);
  pages_->addTab(commandPage(), "Command");
  pages_->addTab(statusPage(), kind.statusPage);
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(pages_);

  // A million inputs take a second.
  connect(&reading_, &Steps::progressed, this, [this] { pages_->setEnabled(false); });
  connect(&reading_, &Steps::finished, this, [this](const LongJob::Outcome& outcome) {
    if (!pages_->isEnabled()) list_->setFocus();
    pages_->setEnabled(true);
    if (outcome.error) tellFailure(site_.shell, *outcome.error);
  });
  withHelp(workspace, kind.helpTopic, closedByEscape(this), controlHelp(kind));
  const auto showAnew = [this] {
    // Cached descriptions may be out of date once records have changed here or elsewhere, so they
    // go before anything is drawn anew.
    descriptions_.clear();
    list_->refresh();
    showFloors();
  };
  connect(&site_.refresh, &TStdRefreshMsgSender::refresh, this, showAnew);
  connect(&site_.database, &TMyDatabase::changedElsewhere, this, showAnew);
  workspace_.replies().subscribe(this, kind.recordType, [this](const QByteArray& reply) { ParseResponse(reply); });
  // Gives the lists their rows and, for lifts, shows the floors of the current one.
  applyFilter();
  list_->setFocus();
}

QWidget* TControlWindow::commandPage() {
  auto* page = new QWidget;
  auto* choose = new QVBoxLayout;
  choose->addWidget(pushButton("All", this, [this] { selectAll(); }));
  // floors_ is still null at this point, as deviceLists() creates it further down. The lambda
  // reads the member when clicked, not now.
  choose->addWidget(kind_.hasFloors ? pushButton("Add", this, [this] { floors_->chooseCurrent(); })
                                    : pushButton("Add...", this, [this] { addRange(); }));
  choose->addWidget(pushButton("Clear All", this, [this] { selection_->clear(); }));
  choose->addStretch();

  auto* layout = new QGridLayout(page);
  layout->addWidget(new QLabel(kind_.hasFloors ? kind_.noun : kind_.caption), 0, 0);
  layout->addWidget(selectionTitle("Selected", selection_), 0, 2);
  layout->addWidget(deviceLists(), 1, 0);
  layout->addLayout(choose, 1, 1);
  QListView* selected = selectionList(selection_);
  selected->setMinimumWidth(fontMetrics().averageCharWidth() * 52);  // a long number and a name
  layout->addWidget(selected, 1, 2);
  layout->addWidget(filterBox(), 2, 0);
  // inputs_ stays null for a kind without inputs, and run() tests for that.
  if (!kind_.inputs.empty()) layout->addWidget(inputs_ = new ControlInputs(kind_.inputs), 2, 1, 1, 2, Qt::AlignBottom);
  layout->addLayout(commandButtons(), 1, 3, 2, 1);
  layout->setRowStretch(1, 1);
  layout->setColumnStretch(0, 1);
  layout->setColumnStretch(2, 1);
  return page;
}

QWidget* TControlWindow::deviceLists() {
  // On system 1, device 3 of panel 12 reads "1.12.3". A kind with no digits has the panel itself
  // as its device and reads "1.12".
  const auto key = [this](const Row& record) {
    const ControlTarget target = targetOf(record);
    const QString panel = QString("%1.%2").arg(site_.system()).arg(target.panel);
    return kind_.digits > 0 ? panel + QString(".%1").arg(target.device) : panel;
  };
  if (!kind_.hasFloors) {
    list_ =
        new RowTable(devices(), {{.width = 80, .text = key}, {.field = "DESCRIPTION", .width = 120, .grows = true}});
    list_->setToolTip("Double Click to Select");
    new EmptyHint(
        "Nothing to choose from here. Devices appear when they are stored in their editor or uploaded "
        "from a panel; \"Add\" also takes numbers without a record.",
        list_);
    connect(list_, &RowTable::chosen, this, [this](const Row& record) { selection_->toggle(targetOf(record)); });
    // A click or a move to another record calls dropCommanded(), the counterpart of commandGiven()
    // in QueueSelection().
    connect(list_, &RowTable::clicked, selection_, &ControlSelection::dropCommanded);
    connect(list_, &RowTable::currentRecordChanged, selection_, &ControlSelection::dropCommanded);
    return list_;
  }
  const auto lift = [key](const Row& record) { return key(record) + " - " + record.text("DESCRIPTION"); };
  list_ = new RowTable(devices(), {{.title = "Lift Description", .width = 120, .grows = true, .text = lift}});
  list_->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored);
  list_->setMinimumHeight(4 * lineHeight());
  new EmptyHint("Lifts appear when they are stored in their editor or uploaded from a panel.", list_);
  // From here on a non-null floors_ marks a window that works on floors; describe(), nameOf(),
  // selectAll() and ParseResponse() choose their way by it.
  floors_ = new FloorList(site_);
  connect(list_, &RowTable::currentRowChanged, this, &TControlWindow::showFloors);
  connect(floors_, &FloorList::chosen, selection_, &ControlSelection::toggle);
  connect(floors_, &FloorList::clicked, selection_, &ControlSelection::dropCommanded);
  connect(floors_, &FloorList::currentItemChanged, selection_, &ControlSelection::dropCommanded);
  connect(list_, &RowTable::currentRecordChanged, selection_, &ControlSelection::dropCommanded);
  auto* both = new QWidget;
  auto* layout = new QVBoxLayout(both);
  layout->setContentsMargins({});
  layout->addWidget(list_, 1);
  layout->addWidget(floors_, 3);
  return both;
}

QWidget* TControlWindow::filterBox() {
  auto* box = new QGroupBox("Filter");
  auto* row = new QHBoxLayout(box);
  byPanel_ = addFilter(row, "Drovanteer", VFT_DROVANTEER);
  if (kind_.hasFloors) byLift_ = addFilter(row, kind_.noun, kind_.numbers);
  row->addStretch();
  return box;
}

TControlWindow::NumberFilter TControlWindow::addFilter(QHBoxLayout* row, const QString& caption,
                                                       const ValueKind& kind) {
  const NumberFilter filter{new QCheckBox(caption), new TVEdit(kind)};
  row->addWidget(filter.box);
  row->addWidget(filter.edit);
  // clicked comes from the operator alone, not from setChecked(), so the box ticked by typing
  // below doesn't reload the list at every key. The list follows when the field is left.
  connect(filter.box, &QCheckBox::clicked, this, &TControlWindow::applyFilter);
  connect(filter.edit, &TVEdit::left, this, &TControlWindow::applyFilter);
  connect(filter.edit, &TVEdit::textEdited, this,
          [filter](const QString& text) { filter.box->setChecked(!text.isEmpty()); });
  return filter;
}

// The box may be null: deviceLists() asks devices() for rows before filterBox() has made the
// filters, and byLift_ is made just for kinds with floors. Null, unticked and unreadable numbers
// all mean no filter.
std::optional<int> TControlWindow::NumberFilter::number() const {
  return box && box->isChecked() ? edit->number() : std::nullopt;
}

QLayout* TControlWindow::commandButtons() {
  auto* buttons = new QVBoxLayout;
  for (const ControlCommand& command : kind_.commands) {
    // The lambda holds a reference into kind_.commands, so that container must not change while
    // the button exists.
    QPushButton* button = pushButton(command.caption, this, [this, &command] { run(command); });
    button->setToolTip(command.description);
    button->setFocusPolicy(Qt::TabFocus);  // or a stray space would give the last command again
    buttons->addWidget(button);
  }
  buttons->addStretch();
  buttons->addWidget(pushButton(statusCaption(kind_), this, [this] { requestStatus(); }));
  buttons->addWidget(pushButton("&Close", this, [this] { close(); }));
  buttons->addWidget(pushButton("Help", this, [this] { showHelp(); }));
  return buttons;
}

void TControlWindow::showHelp() {
  workspace_.showHelp(kind_.helpTopic, controlHelp(kind_));
}

QWidget* TControlWindow::statusPage() {
  auto* page = new QWidget;
  answers_ = answerList(lines_, "\"Status\" asks the panels. Their answers appear here.");
  if (kind_.hasFloors) answers_->setSelectionMode(QAbstractItemView::ExtendedSelection);
  answers_->setContextMenuPolicy(Qt::CustomContextMenu);
  answers_->setToolTip("Highlight the item to be controlled");
  connect(answers_->selectionModel(), &QItemSelectionModel::selectionChanged, this,
          [this] { answers_->setToolTip("Click right mouse button to get control options"); });
  answers_->setColumnWidth(0, 140);
  answers_->setColumnWidth(1, 300);

  // The button does nothing itself: a click opens its menu, and its text tells which filter is on.
  filter_ = pushButton("All", this, [] {});
  filter_->setMenu(filterMenu());
  auto* buttons = new QHBoxLayout;
  buttons->addWidget(new QLabel("Filter"));
  buttons->addWidget(filter_);
  buttons->addStretch();
  buttons->addWidget(pushButton(statusCaption(kind_), this, [this] { requestStatus(); }));
  buttons->addWidget(pushButton("Help", this, [this] { showHelp(); }));
  auto* layout = new QVBoxLayout(page);
  layout->addWidget(answers_);
  layout->addLayout(buttons);

  connect(answers_, &QWidget::customContextMenuRequested, this, &TControlWindow::openLineMenu);
  return page;
}

// One menu serves both the button and the context menu of the answers. An empty function stands
// for no filter, which is how "All" is made.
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
  // The set also sorts, and send() needs ascending targets for its binary search.
  std::set<ControlTarget> highlighted;  // several lines may tell of one
  for (const QModelIndex& line : answers_->selectionModel()->selectedRows())
    highlighted.insert(lines_->target(line.row()));
  const std::vector<ControlTarget> targets(highlighted.begin(), highlighted.end());
  // Captions taken from a record come from the first highlighted target, even when several are
  // highlighted.
  const Row record = targets.empty() ? Row() : site_.database.find(kind_.table, keyOf(targets.front())).value_or(Row());

  auto* menu = new QMenu(this);
  menu->setAttribute(Qt::WA_DeleteOnClose);
  menu->addMenu(filter_->menu());
  menu->addSeparator();
  for (const ControlCommand& command : kind_.menuCommands) {
    QString own = command.captionField.isEmpty() ? QString() : record.text(command.captionField);
    // A single "&" in a stored text would be taken for a shortcut mark and vanish, so it is
    // doubled.
    QAction* action = menu->addAction(own.isEmpty() ? command.caption : own.replace('&', "&&"));
    action->setEnabled(!targets.empty());
    // The targets are copied, since answers may change the lines while the menu is open. The
    // queued connection lets the menu finish closing before runForLines() opens a question.
    connect(
        action, &QAction::triggered, this, [this, &command, targets] { runForLines(command, targets); },
        Qt::QueuedConnection);
  }
  menu->popup(answers_->viewport()->mapToGlobal(position));
}

TFlushTable TControlWindow::devices() const {
  TFlushTable devices(site_.database, kind_.table);
  devices.setFields({"DESCRIPTION"});
  // The range is the beginning of the key: {1} takes in all panels of system 1, and {1, 12} just
  // panel 12. The lift number is a separate filter, because it can be set without a panel.
  QVariantList range{site_.system()};
  if (const auto panel = byPanel_.number()) range.append(*panel);
  devices.setRange(range);
  if (const auto lift = byLift_.number()) devices.setFilter(R"("DEVICENO" = ?)", {*lift});
  return devices;
}

// Where the panel itself is the device, the device number is 0. The overload for replies does the
// same, so an answer meets the target it was asked for.
ControlTarget TControlWindow::targetOf(const Row& record) const {
  return {record.integer("DROVANTEERNO"), kind_.digits > 0 ? record.integer("DEVICENO") : 0};
}

ControlTarget TControlWindow::targetOf(const TStatusRespType& status) const {
  return {status.DrovaNo, kind_.digits > 0 ? status.DeviceNo : 0, status.FloorNo};
}

// The floor is left out: the floors of a lift share one record.
QVariantList TControlWindow::keyOf(const ControlTarget& target) const {
  QVariantList key{site_.system(), target.panel};
  if (kind_.digits > 0) key.append(target.device);
  return key;
}

QString TControlWindow::describe(const ControlSelection::Entry& entry) const {
  if (floors_) return floors_->describe(entry.target);
  const QString key = FormatDeviceKey(site_.system(), entry.target, kind_.digits);
  if (!entry.hadRecord) return key + " - Not in Database";
  // Panel and device are packed into one cache key, the panel in the upper 32 bits: panel 2,
  // device 5 gives 2 * 4294967296 + 5 = 8589934597. So device 5 of another panel can't take its
  // place.
  const qint64 place = qint64(entry.target.panel) << 32 | entry.target.device;
  if (const QString* known = descriptions_.object(place)) return *known;
  const auto found = site_.database.find(kind_.table, keyOf(entry.target));
  // This answer isn't cached, so a record stored again later is found by the next call.
  if (!found) return key;  // deleted since
  const QString text = key + " - " + found->text("DESCRIPTION");
  descriptions_.insert(place, new QString(text));
  return text;
}

// As the status page shows it.
QStringList TControlWindow::nameOf(const ControlTarget& target) const {
  const auto record = site_.database.find(kind_.table, keyOf(target));
  QString key = FormatDeviceKey(site_.system(), target, kind_.digits);
  // Floors get two digits, so floor 3 ends in ".03".
  if (floors_) key += QString(".%1").arg(target.floor, 2, 10, QChar('0'));
  return {key, kind_.describe ? kind_.describe(target, record, site_) : GetDeviceFieldText(record, "DESCRIPTION")};
}

void TControlWindow::applyFilter() {
  // An emptied field unticks its box, so the tick doesn't suggest a filter that isn't there.
  for (const NumberFilter& filter : {byPanel_, byLift_})
    if (filter.box && filter.edit->text().isEmpty()) filter.box->setChecked(false);
  list_->setRows(devices());
  showFloors();
}

void TControlWindow::showFloors() {
  if (!floors_) return;
  const auto lift = list_->currentRow();
  // Without a current lift the floor list is given nothing, so it doesn't keep floors of a lift
  // that was filtered away.
  floors_->showLift(lift ? std::optional(targetOf(*lift)) : std::nullopt);
}

void TControlWindow::SelectDevice(int panel, int device) {
  const ControlTarget target{panel, kind_.digits > 0 ? device : 0};
  // A reading begun by "All" would otherwise replace the single device with its own result when it
  // finishes.
  reading_.cancel();
  selection_->clear();  // the next command must not reach what was selected before
  pages_->setCurrentIndex(0);
  // A device without a record leaves the selection empty.
  if (site_.database.exists(kind_.table, keyOf(target))) selection_->add({target});
}

void TControlWindow::selectAll() {
  std::vector<ControlSelection::Entry> entries;
  if (floors_) {
    for (const ControlTarget& floor : floors_->floors()) entries.push_back({floor});
    return selection_->assign(std::move(entries));
  }
  TFlushTable all = devices();
  all.setFields({"DROVANTEERNO"});
  // Reads a page of 1000 per step, and a short page is the last: 2500 records take pages of 1000,
  // 1000 and 500, while 2000 take a third, empty one. The selection is replaced at the very end,
  // so a cancelled reading leaves it as it was.
  reading_.read([this, all, entries]() mutable {
    constexpr int kPage = 1000;
    const Rows page = all.next(kPage);
    for (const Row& row : page) entries.push_back({targetOf(row)});
    if (int(page.size()) == kPage) return true;
    selection_->assign(std::move(entries));
    return false;
  });
}

void TControlWindow::addRange() {
  const bool panels = kind_.digits == 0;
  const int shownPanel = list_->currentRow().value_or(Row()).integer("DROVANTEERNO");
  // askRange() waits for the operator, and the window may be gone when it returns. So self is
  // tested before any member is used.
  const QPointer<TControlWindow> self(this);
  const auto range = askRange(site_, panels ? TDrovaRangeForm() : TControlRange(kind_),
                              {.panel = byPanel_.edit->number().value_or(shownPanel)}, this);
  if (!self || !range) return;
  // Such a panel would be sent nothing, without a word.
  if (const RecordTypeInfo& type = recordType(kind_.recordType); !type.models.testFlag(site_.model(range->panel)))
    return showInformation(this, QString("Drovanteer %1 has no %2.").arg(range->panel).arg(type.name));
  const NumberRange gap = (site_.isV8(range->panel) ? kind_.v8Numbers : kind_.numbers).gap;
  std::vector<ControlSelection::Entry> more;
  for (int number = range->first; number <= range->last; ++number) {
    const ControlTarget target = panels ? ControlTarget{number, 0} : ControlTarget{range->panel, number};
    const bool hasRecord = site_.database.exists(kind_.table, keyOf(target));
    // Numbers in the gap are taken if they have a record: with a gap of 17 to 32, number 20 joins
    // only when it is stored. Outside the gap a number joins either way, and hasRecord notes which
    // it was.
    if (hasRecord || !gap.contains(number)) more.push_back({target, hasRecord});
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
    // The stored numbers are read once per run of entries with the same panel. Entries grouped by
    // panel therefore cost one query each panel; in another order the result is the same, with
    // more queries.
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
  // An unchanged selection isn't assigned again.
  if (!vanished.empty()) selection_->assign(std::move(left));
  return vanished;
}

// What can be carried out now doesn't wait for the question about the rest. After false the window may be gone.
bool TControlWindow::queue(const ControlCommand& command, std::vector<ControlTarget> targets,
                           std::optional<int> argument) {
  std::set<int> away;
  if (command.request == RequestType::Status) {
    // ParseResponse() and runForLines() go by this set, so it is replaced by status requests and
    // not by other commands. A status request skips the test for reach: away stays empty and
    // everything is sent in the first go.
    asked_ = {targets.begin(), targets.end()};
  } else {
    for (const ControlTarget& target : targets) away.insert(target.panel);
    away = outOfReach(workspace_, std::move(away));
  }
  // Must be stable, as both parts have to stay sorted for send() and queueInSteps(). With panels
  // 1, 2 and 3 and panel 2 away, the order becomes 1, 3, 2: 1 and 3 are sent before the question,
  // 2 after it.
  const auto rest =
      std::ranges::stable_partition(targets, [&](const auto& target) { return !away.contains(target.panel); });
  send(command, {targets.begin(), rest.begin()}, argument);
  if (!mayBeQueued(workspace_, this, away)) return false;
  send(command, rest, argument);
  return true;
}

// A lift tells of all its floors at once, so it is asked once.
void TControlWindow::send(const ControlCommand& command, std::span<const ControlTarget> targets,
                          std::optional<int> argument) {
  // The followers go right behind the command itself for the same target, not after the whole
  // list. 300 targets with one follower make 600 commands.
  std::vector<ControlRequest> requests{{command.description, command.request}};
  requests.insert(requests.end(), command.followers.begin(), command.followers.end());
  std::vector<Command> commands;
  commands.reserve(targets.size() * requests.size());
  ControlTarget before;
  for (const ControlTarget& target : targets) {
    // Works because floors of one lift are neighbours in the sorted targets: floors 1, 2 and 3 of
    // lift 5 give one status request. Other commands go out for each floor.
    const bool isSameDevice = target.panel == before.panel && target.device == before.device;
    before = target;
    if (isSameDevice && command.request == RequestType::Status) continue;
    for (const ControlRequest& request : requests) {
      // An argument takes the place of the last number; without one, first and last are both the
      // device.
      commands.push_back({.request = request.request,
                          .record = kind_.recordType,
                          .panel = target.panel,
                          .first = target.device,
                          .last = argument.value_or(target.device),
                          .data = command.data,
                          .description = request.description});
      // The kind adjusts the finished command here, as it needs the panel's model and the floor,
      // which the general fields above don't hold.
      if (kind_.address) kind_.address(commands.back(), site_.model(target.panel), target, argument);
    }
    if (site_.session.DebugMode)
      site_.shell.AddLine(
          describe({target}) +
          QString("%1, %2, %3 ").arg(target.panel).arg(commands.back().master).arg(commands.back().first));
  }
  // Must come before the commands are moved away, and needs targets in ascending order for the
  // binary search. The shortcut mark is taken out of the caption, so "&Secure" is shown as
  // "Secure".
  if (command.request != RequestType::Status)
    lines_->outdate([&](const auto& target) { return std::ranges::binary_search(targets, target); },
                    QString(command.caption).remove('&'));
  if (commands.empty() || !queueInSteps(site_, std::move(commands))) return;
  // Lines reading "No answer yet" appear once the requests are queued, so none waits for an answer
  // that wasn't asked for.
  if (command.request == RequestType::Status) lines_->expect(targets);
  if (command.queued) command.queued(*this);
}

void TControlWindow::QueueSelection(const ControlCommand& command, std::optional<int> argument) {
  // Of a million inputs no command can wait, and to look for deleted ones first would take a second.
  CommandCount count;
  count.add({.request = command.request, .record = kind_.recordType, .description = command.description},
            selection_->rowCount());
  // The room is judged by the number of selected rows, before deleted records are taken out, so
  // the count may be slightly too high but not too low for this one request per row.
  if (!site_.queue.checkRoom(count)) return;
  const auto vanished = takeVanished();
  std::vector<ControlTarget> targets;
  // The targets are copied before commandGiven(), so the list to be sent doesn't depend on what
  // happens to the selection afterwards.
  for (const auto& entry : selection_->entries()) targets.push_back(entry.target);
  if (command.request != RequestType::Status) selection_->commandGiven();
  // The order of the test matters: after false from queue() the window may be gone, and
  // tellVanished() would use it.
  if (queue(command, targets, argument) && !vanished.empty()) tellVanished(vanished);
}

void TControlWindow::tellVanished(const std::vector<ControlSelection::Entry>& vanished) {
  constexpr size_t kTold = 10;
  QStringList messages;
  for (const auto& entry : vanished) {
    // Of 13 deleted devices ten are named, followed by "... and 3 more."; with exactly ten, the
    // loop ends before this line is added.
    if (messages.size() == kTold) {
      messages += QString("... and %1 more.").arg(vanished.size() - kTold);
      break;
    }
    messages += QString("Drovanteer %1 %2 %3 has been deleted elsewhere so it will be deleted from the selection list.")
                    .arg(entry.target.panel)
                    .arg(kind_.noun, describe(entry));
  }
  showInformation(this, messages.join('\n'));
}

void TControlWindow::run(const ControlCommand& command) {
  if (!isSomethingSelected()) return;
  std::optional<int> argument;
  // Comes before inputs_ is read: a false answer also covers a window destroyed during the
  // question.
  if (!askArgument(command, argument)) return;
  // The data typed into the window goes into a copy, so the command in kind_ stays as it was for
  // the next click.
  ControlCommand filled = command;
  if (inputs_) {
    const auto data = inputs_->dataOf(command);
    // No data means the inputs gave nothing to send, and the command is dropped.
    if (!data) return;
    filled.data = *data;
  }
  QueueSelection(filled, argument);
}

// False when the operator gives up, or the window has gone meanwhile.
bool TControlWindow::askArgument(const ControlCommand& command, std::optional<int>& argument) {
  if (!command.argument) return true;
  // A command without an argument passes above without a question; here self tells whether the
  // window outlived it.
  const QPointer<TControlWindow> self(this);
  argument = ask(*command.argument, this);
  return self && argument;
}

bool TControlWindow::isSomethingSelected() {
  if (!selection_->entries().empty()) return true;
  showInformation(this, "Double-click " + kind_.one + " first.");
  return false;
}

// Then asks again for all that was listed: what is selected may be something else by now.
void TControlWindow::runForLines(const ControlCommand& command, const std::vector<ControlTarget>& targets) {
  std::optional<int> argument;
  // Each test guards the next: a question given up sends nothing, and after a failed queue() no
  // member is touched.
  if (!askArgument(command, argument) || !queue(command, targets, argument) || !command.thenStatus) return;
  // Copied before the status request below replaces asked_. If 1, 2 and 3 were asked for and 2 and
  // 9 are highlighted, then 1, 2, 3 and 9 are asked again.
  std::set<ControlTarget> again = asked_;
  again.insert(targets.begin(), targets.end());  // a line may answer another window's request
  clearAnswers();
  queue(kind_.status, {again.begin(), again.end()}, std::nullopt);
}

void TControlWindow::clearAnswers() {
  lines_->clear();
  // The button must agree with the list, as expect() shows the new devices without a filter.
  filter_->setText("All");
}

void TControlWindow::requestStatus() {
  if (!isSomethingSelected()) return;
  // The page is shown and emptied before queueing, because QueueSelection() can end with the
  // window gone.
  pages_->setCurrentIndex(1);
  clearAnswers();
  QueueSelection(kind_.status, std::nullopt);
}

void TControlWindow::ParseResponse(const QByteArray& reply) {
  ByteReader reader(reply);
  reader.skip(1);
  // The braces evaluate from left to right, so the first word read is the panel and the second the
  // device. Swapping the two would swap the numbers.
  TStatusRespType status{.DrovaNo = reader.word().value_or(0), .DeviceNo = reader.word().value_or(0)};
  // The fields must be listed in the order in which they stand in the reply, since each read moves
  // the reader on by its number of bytes. Values reach lines_ after the last field was read, so a
  // short reply leaves the list unchanged.
  for (const ReplyField& field : kind_.reply) {
    const auto value = reader.number(field.bytes);
    if (!value) return;  // cut short on its way
    status.*field.field = int(*value);
  }
  const ControlTarget target = targetOf(status);
  // A lift reports floors nobody asked for, and those are dropped. For kinds without floors an
  // answer to another window's request is shown too.
  if (floors_ && !asked_.contains(target)) return;
  lines_->add(target, status, kind_.states(status, site_.database.find(kind_.table, keyOf(target))));
}
