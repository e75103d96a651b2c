/*
 * Shows the operators on the left and the rights of the selected one on the right, and writes a
 * change to the database at once. Selecting an operator runs showRights; activating a right runs
 * toggle, which asks CanChangeMenuState first. Other workplaces may change the same tables, so
 * isStillThere compares the selection with the database before a change to an existing operator.
 * ALUSER holds the operators, and ALUMENU a row for each operator and CMD. Dialogs run an event
 * loop in which this window may go, hence the QPointer checks after them.
 */
#include "zeltlite/shell/operators/TSecurityFrm.h"

#include <QCheckBox>
#include <QHeaderView>
#include <QPointer>
#include <QRegularExpression>
#include <QTreeWidget>
#include <QVBoxLayout>
#include <algorithm>

#include "core/site/TDataModule1.h"
#include "core/site/rights/MainMenu.h"
#include "core/site/rights/Operators.h"
#include "core/site/rights/Rights.h"
#include "windows/Workspace.h"
#include "windows/dialogs/Questions.h"
#include "windows/widgets/RecordTools.h"
#include "zeltlite/shell/operators/TOperatorFrm.h"

namespace {

constexpr int kMayViewPins = 1;  // bit of OPTIONS
constexpr int kNumber = Qt::UserRole;
// What a new operator gets even with "All False", so that he can still log off and exit.
const QStringList kAlwaysAllowed{"File1", "Logout1", "FileExitItem"};

// Without the marks of the accelerator letters; two of them stand for one "&".
QString shown(const QString& caption) {
  // "Save && E&xit" becomes "Save & Exit": a match takes the mark together with the letter behind
  // it, so the second "&" isn't taken for a mark of its own.
  static const QRegularExpression mark("&(.)");
  return QString(caption).replace(mark, "\\1");
}

int cmdOf(const QString& menuItem) {
  // The name must exist in the main menu, as the result of find is used without a test.
  return MainMenu::instance().find(menuItem)->cmd;
}

// A "Yes" below a forbidden menu gives nothing, and must not look as if it did.
void greyWhatIsOutOfReach(QTreeWidget& rights) {
  static const QRegularExpression firstLetter(R"(\S)");
  const QBrush grey = rights.palette().brush(QPalette::PlaceholderText);
  const QTreeWidgetItem* menu = nullptr;  // the forbidden one that the row stands in
  for (int row = 0; row < rights.topLevelItemCount(); ++row) {
    QTreeWidgetItem* right = rights.topLevelItem(row);
    const qsizetype indent = right->text(0).indexOf(firstLetter);
    // The depth is the number of blanks before the caption. If "File" at 0 is forbidden, "  Open"
    // at 2 stands in it, and the next caption at 0 ends it.
    if (menu && indent <= menu->text(0).indexOf(firstLetter)) menu = nullptr;
    for (int column : {0, 1}) {
      // Top captions keep the white that showRights gave them. An empty QVariant takes the grey
      // away again when a menu is allowed once more.
      if (indent > 0) right->setData(column, Qt::ForegroundRole, menu ? QVariant(grey) : QVariant());
      right->setToolTip(column, menu ? '"' + menu->text(0).trimmed() + "\" is forbidden, and with it this item." : "");
    }
    // Only outside a forbidden menu, so that for nested ones the tooltip names the outermost.
    if (!menu && right->text(1) == "No") menu = right;
  }
}

}  // namespace

TSecurityFrm::TSecurityFrm(Workspace& workspace) : workspace_(workspace) {
  setWindowTitle("Security Menu");
  auto* layout = new QVBoxLayout(this);
  // Needs the layout from above, since it adds the bar through layout().
  createToolbar();
  auto* lists = new QHBoxLayout;
  layout->addLayout(lists);

  operators_ = new QTreeWidget(this);
  operators_->setObjectName("operators");
  operators_->setHeaderLabels({"Name"});
  operators_->setRootIsDecorated(false);
  operators_->setFixedWidth(230);
  lists->addWidget(operators_);
  rights_ = new QTreeWidget(this);
  rights_->setObjectName("rights");
  rights_->setHeaderLabels({"Menu Item", "Enabled"});
  rights_->setRootIsDecorated(false);
  rights_->setUniformRowHeights(true);
  rights_->setAlternatingRowColors(true);
  rights_->setToolTip("Double Click to change State");
  rights_->header()->setStretchLastSection(false);
  rights_->header()->setSectionResizeMode(0, QHeaderView::Stretch);
  lists->addWidget(rights_, 1);
  layout->addWidget(pins_ = new QCheckBox("View user pin codes", this));
  pins_->setEnabled(viewer() == kMasterOperator);

  connect(operators_, &QTreeWidget::currentItemChanged, this, &TSecurityFrm::showRights);
  connect(rights_, &QTreeWidget::itemActivated, this, &TSecurityFrm::toggle);
  // clicked and not toggled: showRights also sets the box, and that must not write to the
  // database.
  connect(pins_, &QCheckBox::clicked, this, &TSecurityFrm::setPins);
  // Comes after the connections, because selecting the first operator is what fills the rights.
  loadOperators(viewer());
}

void TSecurityFrm::createToolbar() {
  auto* bar = new RecordTools(this);
  layout()->addWidget(bar);
  bar->add(
      Picture::New, [this] { add(); }, "New Operator");
  bar->add(
      Picture::Edit, [this] { edit(); }, "Edit Operator");
  bar->add(
      Picture::Delete, [this] { remove(); }, "Delete Operator");
  bar->addSeparator();
  // Going by the whole count overshoots on purpose; move() stops at the first or last row.
  bar->add(Picture::First, [this] { move(-operators_->topLevelItemCount()); });
  bar->add(Picture::Prior, [this] { move(-1); });
  bar->add(Picture::Next, [this] { move(1); });
  bar->add(Picture::Last, [this] { move(operators_->topLevelItemCount()); });
  bar->addSeparator();
  bar->add(Picture::Help, [this] { workspace_.showHelp(kHelp); });
}

int TSecurityFrm::viewer() const {
  return workspace_.site().session.OperatorUserId;
}

int TSecurityFrm::selected() const {
  // Needs a selected operator: currentItem() is used without a test.
  return operators_->currentItem()->data(0, kNumber).toInt();
}

// When that one is gone, the next is selected, or the last.
void TSecurityFrm::loadOperators(int select) {
  operators_->clear();
  for (const Row& user : workspace_.site().database.rows("ALUSER")) {
    auto* item = new QTreeWidgetItem({user.text("NAME")});
    item->setData(0, kNumber, user.integer("USERID"));
    operators_->addTopLevelItem(item);
    // Moves on while the number is too low. With 0, 1, 3 and 5 in rising order, 3 selects 3, 4
    // selects 5, and 9 stays on 5. The item must be in the tree before it can become the current
    // one.
    if (!operators_->currentItem() || selected() < select) operators_->setCurrentItem(item);
  }
}

// Another workplace may have deleted the selected one, and given his number to somebody else.
bool TSecurityFrm::isStillThere() {
  const auto user = workspace_.site().database.find("ALUSER", {selected()});
  // The name is compared too, so an operator who was renamed elsewhere also counts as changed.
  if (user && user->text("NAME") == operators_->currentItem()->text(0)) return true;
  loadOperators(selected());
  showError(this, "The operators have changed meanwhile. Please choose again.");
  return false;
}

void TSecurityFrm::move(int by) {
  const int place = operators_->indexOfTopLevelItem(operators_->currentItem()) + by;
  operators_->setCurrentItem(operators_->topLevelItem(std::clamp(place, 0, operators_->topLevelItemCount() - 1)));
}

void TSecurityFrm::showRights() {
  rights_->clear();
  if (!operators_->currentItem()) return;
  TMyDatabase& database = workspace_.site().database;
  for (const Row& right : database.rows("ALUMENU", {selected()})) {
    auto* item = new QTreeWidgetItem({shown(right.text("NAME")), right.boolean("ENABLED", true) ? "Yes" : "No"});
    item->setData(0, kNumber, right.integer("CMD"));
    // Captions without a leading blank are the top menus and are coloured as headings.
    if (!right.text("NAME").startsWith(' '))
      for (int column : {0, 1}) {
        item->setBackground(column, QColor(0, 128, 128));
        item->setForeground(column, Qt::white);
      }
    rights_->addTopLevelItem(item);
  }
  greyWhatIsOutOfReach(*rights_);
  const auto user = database.find("ALUSER", {selected()});
  // & binds before &&, so this tests the bit of an operator who was found; OPTIONS 3 ticks the
  // box, 2 doesn't.
  pins_->setChecked(user && user->integer("OPTIONS") & kMayViewPins);
}

bool TSecurityFrm::isEnabled(int user, const QString& menuItem) const {
  const auto right = workspace_.site().database.find("ALUMENU", {user, cmdOf(menuItem)});
  return right && right->boolean("ENABLED", true);
}

// A viewer whom another workplace has deleted has no rows any more, and no right.
bool TSecurityFrm::CanEditOperator(int user) const {
  if (viewer() == kMasterOperator) return true;
  // Selects the rights that the other has and the viewer lacks; no row means he may edit. If the
  // viewer has 10 and 20, an operator with 10 passes, but one with 10 and 30 doesn't, because of
  // 30. His own rows are joined to themselves and never differ.
  return workspace_.site()
      .database
      .select("ALUMENU", R"(SELECT "his"."CMD" FROM "ALUMENU" "his"
                            LEFT JOIN "ALUMENU" "own" ON "own"."CMD" = "his"."CMD" AND "own"."USERID" = ?
                            WHERE "his"."USERID" = ? AND "his"."ENABLED" = 'T'
                              AND ("own"."CMD" IS NULL OR "own"."ENABLED" = 'F'))",
              {viewer(), user})
      .empty();
}

QString TSecurityFrm::CanChangeMenuState(int user, int cmd, bool enable) const {
  if (!CanEditOperator(user)) return "You do not have permission to edit this operator";
  const auto own = workspace_.site().database.find("ALUMENU", {viewer(), cmd});
  // A right he has just switched off for himself would fail the next test, as he no longer has it.
  // The set lets him switch it on again while this form lives.
  const bool takesBack = user == viewer() && takenFromSelf_.contains(cmd);
  if (viewer() != kMasterOperator && !takesBack && (!own || !own->boolean("ENABLED", true)))
    return "You do not have permission to change this menu option\nYou can only change menu options you have access "
           "to.";
  if (user == kMasterOperator)
    return "Operator 0 (the master operator, usually PELAR MASTER)\ncannot have their menu options changed.";
  if (cmd == cmdOf("File1")) return "Cannot disable \"File\" menu item.\nThis may prevent users from exiting MORVA.";
  // "Log off" and "Exit" are each other's way out; for other items this stays empty. One may be
  // disabled only while the other is enabled for that user.
  const QString other = cmd == cmdOf("Logout1") ? "FileExitItem" : cmd == cmdOf("FileExitItem") ? "Logout1" : "";
  if (!enable && !other.isEmpty() && !isEnabled(user, other))
    return "Cannot disable both \"Exit\" and \"Log off\" menu items.\nThis would cause user to be permanently logged "
           "on.";
  return {};
}

void TSecurityFrm::toggle(QTreeWidgetItem* right) {
  // If the operators were loaded again, showRights has cleared the list and right is deleted, so
  // nothing below may touch it.
  if (!isStillThere()) return;
  const int cmd = right->data(0, kNumber).toInt();
  const bool enable = right->text(1) == "No";
  if (const QString why = CanChangeMenuState(selected(), cmd, enable); !why.isEmpty()) return showError(this, why);
  workspace_.site().database.update("ALUMENU", {selected(), cmd}, {{"ENABLED", enable}});
  // Noted only after the update, so that an exception there leaves the set as it was.
  if (enable)
    takenFromSelf_.erase(cmd);
  else if (selected() == viewer())
    takenFromSelf_.insert(cmd);
  right->setText(1, enable ? "Yes" : "No");
  // The whole list again, since one menu decides on the rows below it.
  greyWhatIsOutOfReach(*rights_);
}

void TSecurityFrm::setPins(bool mayView) {
  if (!isStillThere()) return;
  const auto user = workspace_.site().database.find("ALUSER", {selected()});
  // The other bits must survive: with OPTIONS 6, ticking stores 7 and unticking stores 6 again.
  const int others = user ? user->integer("OPTIONS") & ~kMayViewPins : 0;
  workspace_.site().database.update("ALUSER", {selected()}, {{"OPTIONS", others | (mayView ? kMayViewPins : 0)}});
}

bool TSecurityFrm::isNameTaken(const QString& name, int except) const {
  // except is the number that may bear the name: the operator's own while editing, and -1, which
  // nobody has, for a new one.
  return !workspace_.site()
              .database
              .select("ALUSER", R"(SELECT "USERID" FROM "ALUSER" WHERE "NAME" = ? AND "USERID" <> ?)", {name, except})
              .empty();
}

void TSecurityFrm::add() {
  const QPointer<TSecurityFrm> self(this);
  TOperatorFrm dialog({}, window());
  if (dialog.exec() != QDialog::Accepted || !self) return;
  if (isNameTaken(dialog.name(), -1)) return showError(this, "An operator with this name already exists");

  TMyDatabase& database = workspace_.site().database;
  Transaction transaction(database);
  // Takes the lowest free number from 1 up: with 0, 1, 2 and 4 in use it is 3. Numbers of deleted
  // operators are thus given out again.
  int id = 1;
  while (database.exists("ALUSER", {id})) ++id;
  database.insert("ALUSER",
                  {{"USERID", id}, {"NAME", dialog.name()}, {"PASSWD", dialog.passwordHash()}, {"OPTIONS", 0}});
  for (Row right : Rights::allRights(id)) {
    const int cmd = right.integer("CMD");
    const auto own = database.find("ALUMENU", {viewer(), cmd});
    // Copies the viewer's rights as they are in the database now; a right for which he has no row
    // becomes "No".
    right.set("ENABLED", dialog.copiesRights() ? own && own->boolean("ENABLED", true)
                                               : std::ranges::any_of(kAlwaysAllowed, [cmd](const QString& item) {
                                                   return cmdOf(item) == cmd;
                                                 }));
    database.insert("ALUMENU", right);
  }
  // Only after the last right, so that the operator and his rights are stored together.
  transaction.commit();
  loadOperators(id);
}

void TSecurityFrm::edit() {
  if (!isStillThere()) return;
  const int id = selected();
  if (!CanEditOperator(id)) return showError(this, "Insufficient rights to edit this user");
  const QPointer<TSecurityFrm> self(this);
  TMyDatabase& database = workspace_.site().database;
  TOperatorFrm dialog(database.find("ALUSER", {id}), window());
  // Asked a second time, because another workplace may have changed the operator while the dialog
  // was open.
  if (dialog.exec() != QDialog::Accepted || !self || !isStillThere()) return;
  if (isNameTaken(dialog.name(), id)) return showError(this, "An operator with this name already exists");
  database.update("ALUSER", {id}, {{"NAME", dialog.name()}, {"PASSWD", dialog.passwordHash()}});
  loadOperators(id);
}

void TSecurityFrm::remove() {
  const int id = selected();
  TMyDatabase& database = workspace_.site().database;
  if (!CanEditOperator(id)) return showError(this, "You do not have permission to delete this operator");
  // The box shows the selected operator's bit, while the session holds that of the viewer.
  if (pins_->isChecked() && !(workspace_.site().session.OperatorOptions & kMayViewPins))
    return showError(this, "You cannot delete this operator as the operator can view PIN code while you cannot.");
  if (id == kMasterOperator) return showError(this, "You cannot delete the Master Operator.");
  if (id == viewer()) return showError(this, "You cannot delete yourself.");
  const QPointer<TSecurityFrm> self(this);
  if (!confirmed(this, "Are you sure you want to delete this operator?", Buttons::NoByDefault) || !self) return;
  // The question may have stood open for long, so the operator is looked up again just before
  // deleting.
  if (!isStillThere()) return;
  Transaction transaction(database);
  // A key of the number alone covers all the rights of this operator. They go in one transaction
  // with him, or whoever gets his number next would find them.
  database.remove("ALUMENU", {id});
  database.remove("ALUSER", {id});
  transaction.commit();
  loadOperators(id);
}
