/*
 * Lists the journal of user changes, with the groups of the current entry in a tree below. The
 * number in user_ limits the list through entries, and an empty edit shows the whole system. When
 * the current row changes, showGroups fetches that entry's groups, which aren't among the fields
 * of the list, and looks up their names. print starts the report for the same number.
 */
#include "zeltlite/editors/access/users/TE_CrdJnlFrm.h"

#include <QHeaderView>
#include <QShortcut>
#include <QTreeWidget>
#include <QVBoxLayout>

#include "core/site/TDataModule1.h"
#include "core/users/UserGroups.h"
#include "windows/EscapeKey.h"
#include "windows/HelpKey.h"
#include "windows/WindowRegistry.h"
#include "windows/Workspace.h"
#include "windows/lists/RowTable.h"
#include "windows/widgets/EmptyHint.h"
#include "windows/widgets/RecordTools.h"
#include "windows/widgets/bound/TVEdit.h"
#include "zeltlite/shell/libraries/TReportFactory.h"

namespace {

constexpr int kJournalHelp = 1011;
const QString kReport = "DoUserJournal_Report";

// Day and time of day are kept apart.
auto moment(const char* date, const char* time) {
  // The two pointers are captured, not the text, so they must outlive the table. The string
  // literals passed in columns do.
  return [=](const Row& entry) {
    if (entry.isNothing(date)) return QString();
    // If the time gives no text, trimmed removes the blank that is left after the date.
    return (entry.dateTime(date).toString("dd/MM/yyyy ") + entry.dateTime(time).toString("HH:mm")).trimmed();
  };
}

std::vector<RowColumn> columns(TMyDatabase& database) {
  // Read once, when the window is built, and copied into the column's function. A status without a
  // record shows as an empty cell.
  QHash<int, QString> statuses;
  for (const Row& status : database.rows("USRSTATUS"))
    statuses[status.integer("STATUSID")] = status.text("DESCRIPTION");
  return {{"User No.", "DEVICENO", 65},
          {"Date", "CHANGEDATE", 140},
          {"Operator", "OPERATORNAME", 110},
          {"FirstName", "FIRST_NAME", 100},
          {"LastName", "LAST_NAME", 100, true},
          {"Department", "DEPARTMENT", 100},
          {"Status", "STATUS", 65, false, [statuses](const Row& entry) { return statuses[entry.integer("STATUS")]; }},
          {"Start", "START_DATE", 125, false, moment("START_DATE", "START_TIME")},
          {"End", "END_DATE", 125, false, moment("END_DATE", "END_TIME")}};
}

TFlushTable entries(TDataModule1& site, std::optional<int> user) {
  TFlushTable table(site.database, "USRJRNL");
  table.setFields({"OPERATORNAME", "FIRST_NAME", "LAST_NAME", "DEPARTMENT", "STATUS", "START_DATE", "START_TIME",
                   "END_DATE", "END_TIME"});
  // The range is a prefix of the key: system and user, or the system alone.
  table.setRange(user ? QVariantList{site.system(), *user} : QVariantList{site.system()});
  return table;
}

// System, user number and time of change pick out the entry. If it is gone by now, the empty array
// stands for no groups.
UserGroups groupsOf(TMyDatabase& database, const Row& entry) {
  const Rows found = database.select(
      "USRJRNL", R"(SELECT "GROUPS" FROM "USRJRNL" WHERE "SYSTEMNO" = ? AND "DEVICENO" = ? AND "CHANGEDATE" = ?)",
      {entry.value("SYSTEMNO"), entry.value("DEVICENO"), entry.value("CHANGEDATE")});
  return UserGroups(found.empty() ? QByteArray() : found.front().bytes("GROUPS"));
}

// With the name that it has today.
QString numberAndName(TMyDatabase& database, const QString& table, const QVariantList& key) {
  // The last part of the key is the number itself. 0 means no group and leaves the cell blank,
  // while 7 without a record still shows as 7 with no name.
  if (key.back() == 0) return {};
  return key.back().toString() + "  " + database.find(table, key).value_or(Row()).text("DESCRIPTION");
}

}  // namespace

TE_CrdJnlFrm::TE_CrdJnlFrm(Workspace& workspace)
    : workspace_(workspace),
      user_(new TVEdit(VFT_KVZ_USER)),
      entries_(new RowTable(entries(workspace.site(), {}), columns(workspace.site().database))),
      groups_(new QTreeWidget) {
  setWindowTitle("User Journal");
  user_->setPlaceholderText("all");
  new EmptyHint("Every change that the user editor saves is listed here.", entries_);
  groups_->setHeaderLabels({"Drovanteer #", "Alarm Group", "Door Group", "Floor Group"});
  groups_->header()->setSectionResizeMode(QHeaderView::Stretch);
  groups_->setRootIsDecorated(false);
  groups_->setUniformRowHeights(true);

  auto* tools = new RecordTools(this);
  tools->add(Picture::Print, [this] { print(); })->setEnabled(workspace.allowed(kReport));
  tools->addSeparator();
  tools->add(Picture::First, [this] { entries_->goToFirst(); });
  tools->add(Picture::Prior, [this] { entries_->goToPrevious(); });
  tools->add(Picture::Next, [this] { entries_->goToNext(); });
  tools->add(Picture::Last, [this] { entries_->goToLast(); });
  tools->addSeparator();
  tools->add(Picture::Help, [this] { workspace_.showHelp(kJournalHelp); });
  withHelp(workspace, kJournalHelp, closedByEscape(this));

  auto* top = new QHBoxLayout;
  top->addWidget(tools);
  top->addSpacing(12);
  top->addWidget(new QLabel("User No."));
  top->addWidget(user_);
  top->addStretch(1);
  auto* all = new QVBoxLayout(this);
  all->setContentsMargins(4, 0, 4, 4);
  all->addLayout(top);
  all->addWidget(entries_, 5);
  all->addWidget(groups_, 2);
  // The tree's own height hint is ignored, so the stretch factors 5 and 2 decide how it shares the
  // window with the list.
  groups_->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored);

  // An empty edit has no number and so brings back the entries of all users. showGroups is called
  // here too, so the tree doesn't depend on the new rows causing a currentRowChanged.
  connect(user_, &QLineEdit::textChanged, this, [this] {
    entries_->setRows(entries(workspace_.site(), user_->number()));
    showGroups();
  });
  connect(entries_, &RowTable::currentRowChanged, this, &TE_CrdJnlFrm::showGroups);
  connect(&workspace.site().refresh, &TStdRefreshMsgSender::refresh, entries_, &RowTable::refresh);
  connect(&workspace.site().database, &TMyDatabase::changedElsewhere, entries_, &RowTable::refresh);
  // A row that became current before the connections above was not reported, so the tree is filled
  // once directly.
  showGroups();
}

// The order matters: setNumber changes the text, whose signal limits the list to the user, and
// only then does goToLast look for the last row of that list.
void TE_CrdJnlFrm::showUser(int user) {
  user_->setNumber(user);
  entries_->goToLast();
  entries_->setFocus();
}

void TE_CrdJnlFrm::print() {
  TReportFactory* reports = TReportFactory::of(workspace_);
  // The right is asked for again here, besides the button's state, and there may be no report
  // factory. An empty edit is passed as user 0.
  if (reports && workspace_.allowed(kReport))
    reports->StartReportIntInt(workspace_.site().system(), user_->number().value_or(0));
}

void TE_CrdJnlFrm::showGroups() {
  // Clearing comes before the check, so the groups of a former entry don't stay when there is no
  // current row.
  groups_->clear();
  const auto entry = entries_->currentRow();
  if (!entry) return;
  TMyDatabase& database = workspace_.site().database;
  const QVariant system = entry->value("SYSTEMNO");
  const UserGroups groups = groupsOf(database, *entry);
  for (int panel = 1; panel <= UserGroups::kPanels; ++panel) {
    if (!groups.hasAnyOn(panel)) continue;
    QStringList texts{numberAndName(database, "DROVA", {system, panel})};
    // The texts must follow the header labels, so kGroupKinds has to run in the order alarm, door,
    // floor.
    for (const GroupKind kind : kGroupKinds)
      texts += numberAndName(database, groupKind(kind).table, {system, panel, groups.at(panel, kind)});
    // The tree is the parent of the item and deletes it with the next clear.
    new QTreeWidgetItem(groups_, texts);
  }
}

// A const object is local to its source file by default; extern lets code elsewhere refer to it.
extern const WindowSpec kUserJournal{
    .key = "TE_CrdJnlFrm", .create = [](Workspace& workspace) -> QWidget* { return new TE_CrdJnlFrm(workspace); }};
