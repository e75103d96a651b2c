/*
 * Runs a dialog in which the operator finds a record by typing, narrows the list by system and
 * panel, and takes one row or several. Typed text goes through find() to search(), which runs it
 * in searching_; searchEnded() then hands search_.found to the continuation kept in afterSearch_,
 * which moves the list. Changed filters go through applyFilters(), which reloads the list and
 * searches anew. Accepting passes through done(), which can put it off until the running search
 * has ended. The pick functions at the end run the dialog modally and turn its selection into
 * their result.
 */
#include "windows/lists/PickList.h"

#include <QCheckBox>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>
#include <QSignalBlocker>
#include <QToolButton>
#include <QVBoxLayout>

#include "core/records/SystemNumber.h"
#include "core/site/TDataModule1.h"
#include "core/work/defaults/DefaultRecords.h"
#include "windows/Workspace.h"
#include "windows/editor/RecordWindow.h"
#include "windows/widgets/Buttons.h"
#include "windows/widgets/EmptyHint.h"
#include "windows/widgets/Pictures.h"
#include "windows/widgets/bound/TVEdit.h"

namespace {

QToolButton* findButton(Picture picture, const QString& hint) {
  auto* button = new QToolButton;
  button->setIcon(icon(picture));
  button->setToolTip(hint);
  // A click must not take the focus away from the field or the list where the operator is working.
  button->setFocusPolicy(Qt::NoFocus);
  return button;
}

// Keys that a one-line field has no use for, so keyPressEvent can give them to the list during
// typing.
bool isStepInList(int key) {
  return key == Qt::Key_Up || key == Qt::Key_Down || key == Qt::Key_PageUp || key == Qt::Key_PageDown;
}

}  // namespace

TGenSrchLstobjFrm::TGenSrchLstobjFrm(TMyDatabase& database, int system, const SearchListInfo& list, int panel,
                                     QWidget* from)
    : QDialog(from ? from->window() : nullptr),
      list_(new SearchListView(TSearchList(database, list))),
      find_(new QLineEdit),
      prior_(findButton(Picture::Prior, "Find Prior Match (F7)")),
      next_(findButton(Picture::Next, "Find Next Match (F8)")),
      bySystem_(new QCheckBox("Filter By System")),
      system_(new TVEdit(kSystemNumber)),
      byPanel_(new QCheckBox("Filter By Drovanteer")),
      panel_(new TVEdit(VFT_REPORT_DROVANTEERNO)),
      searching_(database) {
  setWindowTitle(list.caption);
  list_->setSelectionMode(list.severalAtOnce ? QAbstractItemView::ExtendedSelection
                                             : QAbstractItemView::SingleSelection);
  auto* hint = new EmptyHint("There is nothing to choose from.", list_);
  hint->setFont(QFont(font().family()));  // not that of the rows

  auto* findRow = new QHBoxLayout;
  auto* findLabel = new QLabel("&Find");
  findLabel->setBuddy(find_);
  find_->setObjectName("Find");
  findRow->addWidget(findLabel);
  findRow->addWidget(find_, 1);
  findRow->addWidget(prior_);
  findRow->addWidget(next_);
  auto* filterRow = new QHBoxLayout;
  for (QWidget* widget : {static_cast<QWidget*>(bySystem_), static_cast<QWidget*>(system_),
                          static_cast<QWidget*>(byPanel_), static_cast<QWidget*>(panel_)})
    filterRow->addWidget(widget);
  // Index 2 lies behind the system's box and number, so the gap parts the two filters.
  filterRow->insertSpacing(2, 16);
  filterRow->addStretch(1);
  auto* buttons = dialogButtons(this);
  new_ = buttons->addButton("&New", QDialogButtonBox::ActionRole);
  // An auto-default button could take Enter for itself, which here is to accept the dialog.
  new_->setAutoDefault(false);
  // The constructor that gets a Workspace shows it again, since opening an editor needs one.
  new_->hide();
  auto* all = new QVBoxLayout(this);
  all->addWidget(list_, 1);
  all->addLayout(findRow);
  all->addLayout(filterRow);
  all->addWidget(buttons);
  resize(520, 440);

  const bool hasPanels = Schema::instance().table(list.table).isKey("DROVANTEERNO");
  // For users the panel's box and field hold the user number instead, and applyFilters passes that
  // to SetPanelNo.
  const bool isUsers = QString(list.table) == "Users";
  if (isUsers) {
    byPanel_->setText("Filter by User No.");
    panel_->SetValidateNo(VFT_KVZ_USER);
    find_->setPlaceholderText("Last name");
  }
  byPanel_->setVisible(hasPanels || isUsers);
  panel_->setVisible(hasPanels || isUsers);
  // Hidden filters still count: their boxes and numbers are set below, and applyFilters goes by
  // them.
  if (*list.source) hideFilters();
  bySystem_->setChecked(list.filterBySystem);
  system_->setNumber(system);
  byPanel_->setChecked(panel > 0);
  if (panel > 0) panel_->setNumber(panel);
  applyFilters();

  connect(list_, &QAbstractItemView::doubleClicked, this, [this] {
    // While a search runs, done() would put the acceptance off and take the row found later, not
    // the one clicked.
    searching_.cancel();
    accept();
  });
  // Connected to clicked, which setChecked doesn't emit, so applyFilters can clear a box without
  // calling itself again.
  for (QCheckBox* box : {bySystem_, byPanel_})
    connect(box, &QCheckBox::clicked, this, &TGenSrchLstobjFrm::applyFilters);
  for (TVEdit* edit : {system_, panel_}) connect(edit, &TVEdit::left, this, &TGenSrchLstobjFrm::applyFilters);
  connect(find_, &QLineEdit::textEdited, this, &TGenSrchLstobjFrm::find);
  connect(list_, &SearchListView::typed, this, [this](const QString& text) {
    // The first letter typed in the list replaces the old text, as it is selected; the letters
    // after it are added, since the field has the focus by then.
    if (!find_->hasFocus()) find_->selectAll();
    find_->setFocus();
    find_->insert(text);
    find(find_->text());
  });
  // The cursor changes only once a search reports progress; searchEnded sets it back.
  connect(&searching_, &Steps::progressed, this, [this] { setCursor(Qt::BusyCursor); });
  connect(&searching_, &Steps::finished, this, &TGenSrchLstobjFrm::searchEnded);
  // Who picks a row by hand has found what he wanted.
  connect(list_->selectionModel(), &QItemSelectionModel::currentChanged, &searching_, &Steps::cancel);
  connect(prior_, &QToolButton::clicked, this, [this] { findNeighbour(false); });
  connect(next_, &QToolButton::clicked, this, [this] { findNeighbour(true); });
  if (list.severalAtOnce)
    list_->setFocus();
  else
    find_->setFocus();
}

TGenSrchLstobjFrm::TGenSrchLstobjFrm(Workspace& workspace, const SearchListInfo& list, int panel, QWidget* from)
    : TGenSrchLstobjFrm(workspace.site().database, workspace.site().system(), list, panel, from) {
  // The fixed alarm groups are in every panel, whether or not their editor was ever opened.
  if (Schema::tableName(list.table) == "ALRMGRP") {
    CreateDefaultAlarmGroups(workspace.site());
    // The constructor delegated to has filled the list already, before these groups were made.
    list_->reload();
  }
  new_->show();
  EnableNew(mayOpenEditorOf(workspace, list.table));
  connect(new_, &QPushButton::clicked, this, [this, &workspace, table = QString(list.table)] {
    // The new record gets the panel of the filter, or 0 without one. Once the editor is open the
    // dialog closes with nothing chosen.
    if (OpenEditorByName(workspace, table, byPanel_->isChecked() ? panel_->number().value_or(0) : 0)) reject();
  });
}

void TGenSrchLstobjFrm::hideFilters() {
  for (QWidget* widget : {static_cast<QWidget*>(bySystem_), static_cast<QWidget*>(system_),
                          static_cast<QWidget*>(byPanel_), static_cast<QWidget*>(panel_)})
    widget->hide();
}

void TGenSrchLstobjFrm::EnableNew(bool enable) {
  new_->setEnabled(enable);
}

// Asks a copy of the list for the device, so that the one on show isn't narrowed to a single
// record. When the first row found is of another device, the current row stays.
void TGenSrchLstobjFrm::preselect(int device) {
  TSearchList one = list_->list();
  one.SetDeviceNo(device);
  if (const SearchRows found = one.first(1); !found.empty() && found.front().device == device)
    list_->goTo(found.front());
}

void TGenSrchLstobjFrm::applyFilters() {
  searching_.cancel();
  // A box without a number is cleared first, because the two lines that pass the filters on read
  // the number of any box still checked.
  if (!system_->number()) bySystem_->setChecked(false);
  if (!panel_->number()) byPanel_->setChecked(false);
  list_->list().SetSystemNo(bySystem_->isChecked() ? *system_->number() : 0);
  list_->list().SetPanelNo(byPanel_->isChecked() ? *panel_->number() : 0);
  list_->reload();
  // With found_ empty, find() can't take the text for a shortened one, and so searches the
  // reloaded list.
  found_.clear();
  find(find_->text());  // which may be among these
}

// Taking letters away doesn't move the list, unless nothing was found with them.
void TGenSrchLstobjFrm::find(const QString& text) {
  // After "BOILER", the text "BOI" counts as shorter, and so does the same text again. "BOX"
  // doesn't, and is searched for.
  const bool shorter = found_.startsWith(text);
  found_ = text;
  if (text.isEmpty()) return searching_.cancel();
  // An empty selection is the mark of a failed search, set by clearSelection below; then even a
  // shorter text is worth a new search.
  if (shorter && !searching_.isRunning() && !chosen().empty()) return;
  search({.start = text}, [this](const auto& row) {
    if (row) return list_->goTo(*row);
    list_->goToLast();
    list_->clearSelection();
  });
}

// Searches from the current row, not from the last match, so a row picked by hand is a new
// starting point. When nothing is found, the button of that direction goes off and the list stays;
// the opposite one comes on either way.
void TGenSrchLstobjFrm::findNeighbour(bool next) {
  using enum TSearchList::Direction;
  const auto from = list_->current();
  if (!from) return;
  search({find_->text(), next ? Forward : Back, from->position}, [this, next](const auto& row) {
    if (row) list_->goTo(*row);
    (next ? prior_ : next_)->setEnabled(true);
    (next ? next_ : prior_)->setEnabled(row.has_value());
  });
}

// Keeps the search and its continuation in members, since both are needed after this method has
// returned: the job works on search_, and searchEnded reads the result there.
void TGenSrchLstobjFrm::search(TSearchList::Search search, std::function<void(const std::optional<SearchRow>&)> then) {
  search_ = std::move(search);
  afterSearch_ = std::move(then);
  // An Enter that waited for the previous search doesn't count for this one.
  acceptsWhenFound_ = false;
  searching_.read([this] { return list_->list().searchOn(search_); });
}

void TGenSrchLstobjFrm::searchEnded(const LongJob::Outcome& outcome) {
  unsetCursor();
  // Cleared before the returns below, so that a cancelled or failed search leaves no acceptance
  // behind.
  const bool accepts = std::exchange(acceptsWhenFound_, false);
  if (outcome.cancelled) return;
  if (outcome.error) throw *outcome.error;
  // Moves the list first, since accept() makes callers read the selection. Without a match the
  // dialog stays open.
  afterSearch_(search_.found);
  if (accepts && search_.found) accept();
}

// Enter behind a typed name means the record of that name, not the one that is marked while the search goes on.
void TGenSrchLstobjFrm::done(int result) {
  acceptsWhenFound_ = result == Accepted && searching_.isRunning();
  // A current row with nothing selected is what find() leaves when no name fits, so Enter doesn't
  // close the dialog then. An empty list has no current row and can be accepted; choice() turns
  // that into no record.
  const bool isNameUnknown = result == Accepted && list_->current() && chosen().empty();
  if (acceptsWhenFound_ || isNameUnknown) return;
  searching_.cancel();
  QDialog::done(result);
}

void TGenSrchLstobjFrm::keyPressEvent(QKeyEvent* event) {
  const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
  // The number field that has the focus, if either has it.
  auto* filter = focusWidget() == system_ ? system_ : focusWidget() == panel_ ? panel_ : nullptr;
  // It ends the number, and doesn't choose the row that is marked so far.
  if (isEnter && filter) {
    // When finish() returns false, the focus stays in the number.
    if (filter->finish()) list_->setFocus();
  } else if (event->key() == Qt::Key_F7)
    findNeighbour(false);
  else if (event->key() == Qt::Key_F8)
    findNeighbour(true);
  else if (focusWidget() == find_ && isStepInList(event->key()))
    static_cast<QObject*>(list_)->event(event);  // not sent: what it doesn't take would come back here
  else
    QDialog::keyPressEvent(event);
}

// Selects the device before the dialog opens, and returns the first selected row. Cancelling and
// an empty selection both give nothing.
static std::optional<SearchRow> choice(TGenSrchLstobjFrm& dialog, int device) {
  if (device > 0) dialog.preselect(device);
  if (dialog.exec() != QDialog::Accepted) return std::nullopt;
  const auto chosen = dialog.chosen();
  return chosen.empty() ? std::nullopt : std::optional(chosen.front());
}

std::optional<SearchRow> pickRecord(Workspace& workspace, const SearchListInfo& list, int panel, QWidget* from,
                                    int device) {
  TGenSrchLstobjFrm dialog(workspace, list, panel, from);
  return choice(dialog, device);
}

std::optional<SearchRow> pickFixed(Workspace& workspace, const SearchListInfo& list, int panel, QWidget* from,
                                   int device) {
  TGenSrchLstobjFrm dialog(workspace, list, panel, from);
  dialog.hideFilters();
  // The constructor may have enabled the button, so this has to come after it.
  dialog.EnableNew(false);
  return choice(dialog, device);
}

std::vector<SearchRow> pickSeveral(Workspace& workspace, SearchListInfo list, int panel, QWidget* from) {
  // Set before the dialog is built, as its constructor takes the selection mode and the first
  // focus from it. The list came by value, so the caller's stays as it was.
  list.severalAtOnce = true;
  TGenSrchLstobjFrm dialog(workspace, list, panel, from);
  dialog.hideFilters();
  return dialog.exec() == QDialog::Accepted ? dialog.chosen() : std::vector<SearchRow>();
}
