/*
 * Lists the modem strings in an editable grid and hands back the one that was selected. Button
 * handlers, a double click, leaving a row and closing all run through attempt(), which finishes
 * the open cell first and turns database errors into messages. Edited rows reach the table through
 * the grid's store callback, which post() triggers.
 */
#include "zeltlite/editors/site/TModemInitForm.h"

#include <QDialogButtonBox>
#include <QPushButton>
#include <QVBoxLayout>

#include "database/TMyDatabase.h"
#include "windows/dialogs/Questions.h"
#include "windows/editor/rows/RecordGrid.h"

namespace {
constexpr const char* kTable = "MODEMINIT";
}

TModemInitForm::TModemInitForm(TMyDatabase& database, QWidget* from)
    : QDialog(from->window()),
      database_(database),
      grid_(new RecordGrid(
          database, kTable,
          {{"MODEMDESC", "Modem Description", 260, VFT_NONE}, {"INITSTRING", "Initialisation String", 220, VFT_NONE}},
          {})) {
  setWindowTitle("Modem Init Strings");
  auto* buttons = new QDialogButtonBox;
  const auto add = [&](const char* text, QDialogButtonBox::ButtonRole role, void (TModemInitForm::*pressed)()) {
    auto* button = buttons->addButton(text, role);
    // An auto-default button would be pressed by Enter, which the grid needs for editing.
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, this, [this, pressed] { attempt([&] { (this->*pressed)(); }); });
  };
  add("&New", QDialogButtonBox::ActionRole, &TModemInitForm::insert);
  add("&Delete", QDialogButtonBox::ActionRole, &TModemInitForm::remove);
  add("&Select", QDialogButtonBox::ActionRole, &TModemInitForm::choose);
  buttons->addButton(QDialogButtonBox::Cancel)->setAutoDefault(false);
  auto* all = new QVBoxLayout(this);
  all->addWidget(grid_);
  all->addWidget(buttons);
  resize(560, 308);

  // The description is the key, so a changed row is removed under its old name and inserted anew.
  // Both are in one transaction, so a name that is already taken doesn't cost the old row. An
  // empty stored row means a new one, with nothing to remove.
  grid_->store = [this](const Row& stored, Row& row) {
    if (row.isNothing("MODEMDESC"))
      throw DatabaseError(DatabaseError::Kind::Other, "Modem Description cannot be blank");
    Transaction transaction(database_);
    if (!stored.isEmpty()) database_.remove(kTable, {stored.value("MODEMDESC")});
    database_.insert(kTable, row);
    transaction.commit();
  };
  grid_->setEditTriggers(QAbstractItemView::AnyKeyPressed | QAbstractItemView::EditKeyPressed |
                         QAbstractItemView::SelectedClicked);
  connect(grid_, &QAbstractItemView::doubleClicked, this, [this] { attempt([&] { choose(); }); });
  // Finishing the cell before cancel() drops its text too. Otherwise done(), which reject() leads
  // to, would still post it.
  connect(buttons, &QDialogButtonBox::rejected, this, [this] {
    grid_->finishCell();
    grid_->cancel();
    reject();
  });
  // Queued, so the grid is through with changing rows before the post begins.
  connect(
      grid_, &RecordGrid::rowLeft, this, [this] { attempt([&] { grid_->post(); }); }, Qt::QueuedConnection);
  attempt([&] { grid_->first(); });
}

bool TModemInitForm::attempt(const std::function<void()>& step) {
  try {
    grid_->finishCell();
    step();
    return true;
  } catch (const DatabaseError& error) {
    // A damaged database isn't for this dialog to report, so it goes on to the caller.
    if (error.kind() == DatabaseError::Kind::Damaged) throw;
    showError(this, error.kind() == DatabaseError::Kind::KeyViolation ? "There is already a modem of this name."
                                                                      : error.message());
    return false;
  }
}

// Changes that weren't cancelled are kept, whichever way the dialog closes.
void TModemInitForm::done(int result) {
  // A row that can't be stored keeps the dialog open.
  if (attempt([&] { grid_->post(); })) QDialog::done(result);
}

void TModemInitForm::insert() {
  grid_->post();
  QString name = "Unknown";
  // Takes the first free name: with "Unknown" and "Unknown 2" present, it is "Unknown 3".
  for (int i = 2; database_.exists(kTable, {name}); ++i) name = QString("Unknown %1").arg(i);
  database_.insert(kTable, {{"MODEMDESC", name}, {"INITSTRING", "AT&F&D2"}});
  grid_->goTo({name});
}

void TModemInitForm::remove() {
  if (grid_->isEmpty()) return;
  // The key as loaded, since the name in the row may have been edited since.
  database_.remove(kTable, {grid_->loaded().value("MODEMDESC")});
  grid_->cancel();
  grid_->reload();
}

void TModemInitForm::choose() {
  // A failed post throws, so nothing is chosen and the dialog stays.
  grid_->post();
  if (grid_->isEmpty()) return;
  chosen_ = grid_->current().text("INITSTRING");
  accept();
}
