/*
 * Edits the rows of a detail table in a grid of controls, with an empty line at the end where the
 * next row begins. Setting a value spreads it over the lines, and reading it gathers the lines
 * that have a number, sorted by it. Lines are made once, then hidden and reused, so shown_ and not
 * the size of lines_ tells which of them count. Typing in the last line opens another one, and
 * leaving a number checks it for duplicates. An event filter on the controls turns clicks and keys
 * into a selection of rows.
 */
#include "windows/editor/rows/DetailRows.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QPushButton>
#include <QScrollBar>
#include <QTableWidget>
#include <QVBoxLayout>
#include <algorithm>

#include "database/TMyDatabase.h"
#include "windows/widgets/TypeAnew.h"
#include "windows/widgets/bound/TVEdit.h"

namespace {
constexpr int kNameWidth = 220;
constexpr int kLinesInSight = 9;
constexpr int kLeastLines = 3;  // on a small screen, so that the buttons stay in sight

// The minimum size set by the constructor has room for 3 lines, and the hint adds 6 to reach 9.
// With rows 24 pixels high these are 72 and 144 pixels. Row 0 must exist for its height.
struct Table : QTableWidget {
  QSize sizeHint() const override { return minimumSize() + QSize(0, (kLinesInSight - kLeastLines) * rowHeight(0)); }
};

}  // namespace

// The spec is kept by reference, so it must outlive this widget, while the pick function is
// copied.
DetailRows::DetailRows(const FieldSpec& spec, TMyDatabase& database, const PickWanted& pick)
    : spec_(spec),
      database_(database),
      pick_(pick),
      table_(new Table),
      buttons_(new QHBoxLayout),
      assign_(new QPushButton("Assign")),
      remove_(new QPushButton("Remove")) {
  QStringList headings;
  for (const FieldSpec& field : spec.detail) {
    headings += field.look.label;
    if (field.look.list) headings += "";
  }
  table_->setColumnCount(int(headings.size()));
  table_->setHorizontalHeaderLabels(headings);
  table_->horizontalHeader()->setSectionsClickable(false);
  table_->horizontalHeader()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
  // Spare width goes to the number column here; when the first field has a list, the name columns
  // take it instead.
  if (!spec.detail.front().look.list) table_->horizontalHeader()->setSectionResizeMode(0, QHeaderView::Stretch);
  table_->verticalHeader()->hide();
  table_->setSelectionMode(QAbstractItemView::ExtendedSelection);
  table_->setSelectionBehavior(QAbstractItemView::SelectRows);
  table_->setEditTriggers(QAbstractItemView::NoEditTriggers);
  table_->setFocusPolicy(Qt::NoFocus);  // its controls take it
  table_->setTabKeyNavigation(false);

  for (QPushButton* button : {assign_, remove_}) {
    button->setFocusPolicy(Qt::NoFocus);
    buttons_->addWidget(button);
  }
  buttons_->addStretch(1);
  connect(assign_, &QPushButton::clicked, this, &DetailRows::assignWanted);
  connect(remove_, &QPushButton::clicked, this, &DetailRows::removeWanted);
  auto* all = new QVBoxLayout(this);
  all->setContentsMargins(0, 0, 0, 0);
  all->addWidget(table_, 1);
  all->addLayout(buttons_);
  assign_->setVisible(spec.detail.front().look.list);

  showLines(1);
  int width = table_->verticalScrollBar()->sizeHint().width() + 2 * table_->frameWidth();
  for (size_t i = 0; i < spec.detail.size(); ++i) {
    const int column = columnOf(i);
    table_->setColumnWidth(column, std::max(table_->cellWidget(0, column)->sizeHint().width(),
                                            table_->horizontalHeader()->sectionSizeHint(column)));
    width += table_->columnWidth(column);
    if (!spec.detail[i].look.list) continue;
    table_->horizontalHeader()->setSectionResizeMode(column + 1, QHeaderView::Stretch);
    width += kNameWidth;
  }
  table_->setMinimumSize(width, table_->horizontalHeader()->sizeHint().height() + kLeastLines * table_->rowHeight(0));
}

// A field with a list takes two columns, its control and the name beside it. For three fields of
// which the first and the last have lists, the controls are in columns 0, 2 and 3 and the names in
// 1 and 4.
int DetailRows::columnOf(size_t field) const {
  return int(field) + int(std::count_if(spec_.detail.begin(), spec_.detail.begin() + long(field),
                                        [](const FieldSpec& before) { return before.look.list != nullptr; }));
}

// The first field of a spec must be made as a TVEdit. The cast gives null for another control, and
// the callers use the result unchecked.
TVEdit* DetailRows::numberEdit(size_t line) const {
  return dynamic_cast<TVEdit*>(lines_[line].controls.front());
}

void DetailRows::createLine() {
  const size_t line = lines_.size();
  table_->insertRow(int(line));
  Line& made = lines_.emplace_back();
  for (size_t i = 0; i < spec_.detail.size(); ++i) {
    FieldSpec field = spec_.detail[i];
    field.look.label.clear();  // it stands above
    const auto [widget, control] = createControl(field, Schema::instance().table(spec_.detailTable), database_, pick_);
    // The handler keeps the line as an index, which stays right while lines_ grows; a pointer into
    // the vector would not. Lines are hidden but not erased, so the index keeps its meaning.
    control->whenChanged([this, line] {
      if (line + 1 == shown_ && !numberEdit(line)->text().isEmpty()) {
        showLines(shown_ + 1);
        showNames(line + 1);
      }
      tellChange();
    });
    control->setReadOnlyState(readOnly_);
    made.controls.push_back(control);
    table_->setCellWidget(int(line), columnOf(i), widget);
    widget->removeEventFilter(table_);  // which would select the row alone before a click with Ctrl arrives
    widget->installEventFilter(this);
    if (auto* edit = dynamic_cast<TVEdit*>(widget)) {
      edit->setFrame(false);
      edit->SetValidateNo(field.look.kind.of(model_));
      // The first field is checked for duplicates on leaving it, not while typing, as 1 may be
      // just the start of 12.
      connect(edit, &TVEdit::left, this, [this, line, i] { i == 0 ? numberTyped(line) : showName(line, i); });
    }
    if (!field.look.list) continue;
    auto* name = new QTableWidgetItem;
    name->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable);
    table_->setItem(int(line), columnOf(i) + 1, name);
  }
  table_->setRowHeight(int(line), numberEdit(line)->sizeHint().height() + 2);
}

// The last one of them is the empty one.
void DetailRows::showLines(size_t count) {
  while (lines_.size() < count) createLine();
  // Lines beyond the count keep their controls and wait hidden for their next use.
  for (size_t line = 0; line < lines_.size(); ++line) table_->setRowHidden(int(line), line >= count);
  // These lines may still hold values from an earlier use, so they start anew. shown_ is raised
  // after the loop: otherwise an initial number set in the last line would pass for typing there
  // and open yet another line.
  for (size_t line = shown_; line < count; ++line) {
    lines_[line].number = {};
    for (size_t i = 0; i < spec_.detail.size(); ++i)
      lines_[line].controls[i]->setValue(spec_.detail[i].initial(shownIn(database_, model_, {})));
  }
  shown_ = count;
  // One line in sight is the empty one, which can't be removed.
  remove_->setEnabled(!readOnly_ && shown_ > 1);
}

void DetailRows::setValue(const QVariant& value) {
  const QVariantList rows = value.toList();
  table_->clearSelection();
  // From 0, showLines resets the lines that are in sight already, too. Two rows make three lines,
  // of which the last stays empty.
  shown_ = 0;
  showLines(size_t(rows.size()) + 1);
  for (size_t line = 0; line + 1 < shown_; ++line) {
    const QVariantList fields = rows[qsizetype(line)].toList();
    lines_[line].number = fields.front();
    for (size_t i = 0; i < spec_.detail.size(); ++i) lines_[line].controls[i]->setValue(fields[qsizetype(i)]);
  }
  // The names beside the numbers are still the old ones here; showNames has to follow, as in
  // removeSelected.
  tellChange();
}

// The order of typing doesn't count: lines with 7 and 3 give the rows 3 and 7, so that the same
// rows compare as equal. A line whose number was cleared drops out, which makes it a removed row
// for storeDetail.
QVariant DetailRows::value() const {
  const TableSchema& table = Schema::instance().table(spec_.detailTable);
  std::vector<QVariantList> rows;
  for (size_t line = 0; line < shown_; ++line) {
    if (!numberEdit(line)->number()) continue;
    QVariantList fields;
    for (size_t i = 0; i < spec_.detail.size(); ++i)
      fields += typed(table, spec_.detail[i].name(), lines_[line].controls[i]->value());
    rows.push_back(fields);
  }
  std::sort(rows.begin(), rows.end(),
            [](const QVariantList& a, const QVariantList& b) { return a.front().toInt() < b.front().toInt(); });
  QVariantList all;
  for (const QVariantList& row : rows) all += QVariant(row);
  return all;
}

void DetailRows::add(int number) {
  for (size_t line = 0; line < shown_; ++line)
    if (numberEdit(line)->number() == number) return;
  // Taken before the number is set, because that change can open a new empty line and raise
  // shown_.
  const size_t line = shown_ - 1;
  numberEdit(line)->setNumber(number);
  numberEdit(line)->RememberText();
  // numberTyped notes the accepted number when an edit is left, which doesn't happen here.
  lines_[line].number = number;
  showName(line, 0);
}

void DetailRows::numberTyped(size_t line) {
  TVEdit* edit = numberEdit(line);
  for (size_t other = 0; other < shown_; ++other)
    if (other != line && edit->number() && numberEdit(other)->number() == edit->number()) {
      edit->setValue(lines_[line].number);
      typeAnew(edit);
      emit numberTaken();
      return;
    }
  lines_[line].number = edit->value();
  showName(line, 0);
}

void DetailRows::addButton(QAbstractButton* button) {
  button->setFocusPolicy(Qt::NoFocus);
  // The last item is the stretch, so the button goes before it: with Assign, Remove and the
  // stretch, the count is 3 and the place 2.
  buttons_->insertWidget(buttons_->count() - 1, button);
}

QList<TVEdit*> DetailRows::edits() const {
  QList<TVEdit*> all;
  for (size_t line = 0; line < shown_; ++line)
    for (BoundControl* control : lines_[line].controls)
      if (auto* edit = dynamic_cast<TVEdit*>(control)) all += edit;
  return all;
}

// --- selected rows

void DetailRows::select(size_t line) {
  anchor_ = int(line);
  extendSelection(anchor_);
}

void DetailRows::extendSelection(int line) {
  const QAbstractItemModel& rows = *table_->model();
  const QItemSelection range(rows.index(std::min(anchor_, line), 0), rows.index(std::max(anchor_, line), 0));
  table_->selectionModel()->select(range, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
  table_->scrollTo(rows.index(line, 0));
}

bool DetailRows::takesClick(int line, Qt::KeyboardModifiers modifiers) {
  if (modifiers & Qt::ControlModifier)
    table_->selectionModel()->select(table_->model()->index(line, 0),
                                     QItemSelectionModel::Toggle | QItemSelectionModel::Rows);
  else if (modifiers & Qt::ShiftModifier)
    extendSelection(line);
  else
    select(size_t(line));
  // True keeps the click from the control, so that selecting several rows doesn't move the
  // keyboard focus or open anything. A plain click goes on to the control.
  return modifiers & (Qt::ControlModifier | Qt::ShiftModifier);
}

bool DetailRows::takesKey(int line, int column, const QKeyEvent& key) {
  if (key.key() != Qt::Key_Up && key.key() != Qt::Key_Down) return false;
  // At the first and the last line the focus stays where it is, and the key still counts as used.
  const int next = std::clamp(line + (key.key() == Qt::Key_Up ? -1 : 1), 0, int(shown_) - 1);
  // This gives the focus without a Tab reason, so the event filter doesn't select the row on its
  // own and the anchor can survive Shift.
  table_->cellWidget(next, column)->setFocus();
  if (!(key.modifiers() & Qt::ShiftModifier)) anchor_ = next;
  extendSelection(next);
  return true;
}

bool DetailRows::eventFilter(QObject* object, QEvent* event) {
  const QEvent::Type type = event->type();
  if (type != QEvent::FocusIn && type != QEvent::MouseButtonPress && type != QEvent::KeyPress) return false;
  for (int line = 0; line < int(shown_); ++line)
    for (int column = 0; column < table_->columnCount(); ++column) {
      if (table_->cellWidget(line, column) != object) continue;
      if (type == QEvent::MouseButtonPress) return takesClick(line, static_cast<QMouseEvent*>(event)->modifiers());
      // A combo box needs Up and Down for its own choices.
      if (type == QEvent::KeyPress)
        return !object->inherits("QComboBox") && takesKey(line, column, *static_cast<QKeyEvent*>(event));
      // With a click on a button the keyboard comes back here, too, and the button is meant for all selected rows.
      const Qt::FocusReason reason = static_cast<QFocusEvent*>(event)->reason();
      if (reason == Qt::TabFocusReason || reason == Qt::BacktabFocusReason) select(size_t(line));
    }
  return false;
}

std::vector<size_t> DetailRows::selectedLines() const {
  std::vector<size_t> lines;
  // The empty last line can be highlighted but isn't counted as a row.
  for (size_t line = 0; line + 1 < shown_; ++line)
    if (table_->selectionModel()->rowIntersectsSelection(int(line))) lines.push_back(line);
  return lines;
}

Rows DetailRows::selectedRows() const {
  const TableSchema& table = Schema::instance().table(spec_.detailTable);
  Rows rows;
  for (size_t line : selectedLines()) {
    Row& row = rows.emplace_back();
    for (size_t i = 0; i < spec_.detail.size(); ++i)
      row.set(spec_.detail[i].name(), typed(table, spec_.detail[i].name(), lines_[line].controls[i]->value()));
  }
  return rows;
}

void DetailRows::changeSelected(const Row& fields) {
  for (size_t line : selectedLines())
    for (size_t i = 1; i < spec_.detail.size(); ++i)
      if (const QString& name = spec_.detail[i].name(); fields.has(name)) {
        lines_[line].controls[i]->setValue(fields.value(name));
        showName(line, i);
      }
}

void DetailRows::removeSelected() {
  // The values that remain are set anew rather than lines being deleted, which keeps the indexes
  // in the handlers valid. The selection is read first, because setValue clears it.
  const std::vector<size_t> gone = selectedLines();
  QVariantList rows;
  for (size_t line = 0; line + 1 < shown_; ++line) {
    QVariantList fields;
    for (const BoundControl* control : lines_[line].controls) fields += control->value();
    if (std::ranges::count(gone, line) == 0) rows += QVariant(fields);
  }
  setValue(rows);
  showNames();
}

// --- names and states

void DetailRows::showName(size_t line, size_t field) {
  const SearchListInfo* list = spec_.detail[field].look.list;
  // Without a list there is no name column, and the item used below would be null or belong to
  // another field.
  if (!list) return;
  const QVariant number = lines_[line].controls[field]->value();
  table_->item(int(line), columnOf(field) + 1)
      ->setText(nameOf && !number.isNull() ? nameOf(*list, number.toInt()) : QString());
}

void DetailRows::showNames(size_t from) {
  for (size_t line = from; line < shown_; ++line)
    for (size_t i = 0; i < spec_.detail.size(); ++i) showName(line, i);
}

void DetailRows::setModel(PanelModel model) {
  if (model == model_) return;
  model_ = model;
  // Hidden lines are included, as they come back without being made again; lines made later take
  // model_ in createLine.
  for (const Line& line : lines_)
    for (size_t i = 0; i < spec_.detail.size(); ++i)
      if (auto* edit = dynamic_cast<TVEdit*>(line.controls[i]))
        edit->SetValidateNo(spec_.detail[i].look.kind.of(model));
}

void DetailRows::setReadOnlyState(bool readOnly) {
  readOnly_ = readOnly;
  // As in setModel, hidden lines are set too, and new ones follow readOnly_.
  for (const Line& line : lines_)
    for (BoundControl* control : line.controls) control->setReadOnlyState(readOnly);
  assign_->setEnabled(!readOnly);
  remove_->setEnabled(!readOnly && shown_ > 1);
}
