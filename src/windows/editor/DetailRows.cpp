/*
 * Edits the rows of a detail table in a grid whose last shown line is empty and takes the next
 * entry. Lines are created when first needed and later hidden and used again; shown_ tells how
 * many of them count. setValue() fills them and value() collects them, sorted by number. Typing in
 * the last line appends another, and leaving a number runs numberTyped(), which turns away
 * duplicates. setValue() doesn't look up the names beside the numbers: showNames() has to follow
 * it.
 */
#include "windows/editor/DetailRows.h"

#include <QHeaderView>
#include <QPushButton>
#include <QScrollBar>
#include <QTableWidget>
#include <QVBoxLayout>
#include <algorithm>

#include "database/TMyDatabase.h"
#include "windows/widgets/TVEdit.h"

namespace {
constexpr int kNameWidth = 190;
constexpr int kLinesInSight = 9;
}  // namespace

DetailRows::DetailRows(const FieldSpec& spec, TMyDatabase& database, const PickWanted& pick)
    : spec_(spec),
      database_(database),
      pick_(pick),
      table_(new QTableWidget),
      assign_(new QPushButton("Assign")),
      remove_(new QPushButton("Remove")) {
  QStringList headings;
  for (const FieldSpec& field : spec.detail) {
    headings += field.label;
    // A field with a list takes a second column, without heading, for the name that belongs to its
    // number.
    if (field.list) headings += "";
  }
  table_->setColumnCount(int(headings.size()));
  table_->setHorizontalHeaderLabels(headings);
  table_->horizontalHeader()->setSectionsClickable(false);
  // The first field's name column stretches, or the field itself if it has no list.
  table_->horizontalHeader()->setSectionResizeMode(spec.detail.front().list ? 1 : 0, QHeaderView::Stretch);
  table_->verticalHeader()->hide();
  table_->setSelectionMode(QAbstractItemView::NoSelection);
  table_->setFocusPolicy(Qt::NoFocus);  // its controls take it
  table_->setTabKeyNavigation(false);

  auto* buttons = new QHBoxLayout;
  for (QPushButton* button : {assign_, remove_}) {
    // A click on a button leaves the focus where it was.
    button->setFocusPolicy(Qt::NoFocus);
    buttons->addWidget(button);
  }
  buttons->addStretch(1);
  assign_->setVisible(spec.detail.front().list);
  connect(assign_, &QPushButton::clicked, this, &DetailRows::assignWanted);
  connect(remove_, &QPushButton::clicked, this, &DetailRows::removeCurrent);
  auto* all = new QVBoxLayout(this);
  all->setContentsMargins(0, 0, 0, 0);
  all->addWidget(table_, 1);
  all->addLayout(buttons);

  // The sizes below are measured on real controls, so one line has to exist first.
  showLines(1);
  int width = table_->verticalScrollBar()->sizeHint().width() + 2 * table_->frameWidth();
  for (size_t i = 0; i < spec.detail.size(); ++i) {
    const int column = columnOf(i);
    table_->setColumnWidth(column, std::max(table_->cellWidget(0, column)->sizeHint().width(),
                                            table_->horizontalHeader()->sectionSizeHint(column)));
    width += table_->columnWidth(column);
    if (!spec.detail[i].list) continue;
    table_->setColumnWidth(column + 1, kNameWidth);
    width += kNameWidth;
  }
  table_->setMinimumSize(width, table_->horizontalHeader()->sizeHint().height() + kLinesInSight * table_->rowHeight(0));
}

// Each field with a list before this one moves it a column further. If the first and third of
// three fields have lists, they start at columns 0, 2 and 3, and the names are in 1 and 4.
int DetailRows::columnOf(size_t field) const {
  return int(field) + int(std::count_if(spec_.detail.begin(), spec_.detail.begin() + long(field),
                                        [](const FieldSpec& before) { return before.list != nullptr; }));
}

// The first detail field has to be one whose control is a TVEdit: its number identifies the line,
// and callers use the result unchecked.
TVEdit* DetailRows::numberEdit(size_t line) const {
  return dynamic_cast<TVEdit*>(lines_[line].controls.front());
}

void DetailRows::createLine() {
  const size_t line = lines_.size();
  table_->insertRow(int(line));
  Line& made = lines_.emplace_back();
  for (size_t i = 0; i < spec_.detail.size(); ++i) {
    FieldSpec field = spec_.detail[i];
    field.label.clear();  // it stands above
    const auto [widget, control] = createControl(field, Schema::instance().table(spec_.detailTable), database_, pick_);
    // The line is captured by its index, which stays right because lines are added at the end and
    // afterwards just hidden.
    control->whenChanged([this, line] {
      // With 4 lines shown, typing in the one with index 3 brings a fifth; a change in an earlier
      // line adds none.
      if (line + 1 == shown_ && !numberEdit(line)->text().isEmpty()) {
        showLines(shown_ + 1);
        showNames(line + 1);
      }
      tellChange();
    });
    control->setReadOnlyState(readOnly_);
    made.controls.push_back(control);
    table_->setCellWidget(int(line), columnOf(i), widget);
    if (auto* edit = dynamic_cast<TVEdit*>(widget)) {
      edit->setFrame(false);
      edit->SetValidateNo(field.kind.of(model_));
      // Leaving the first field checks for duplicates before the name is looked up; the others
      // just show their name.
      connect(edit, &TVEdit::left, this, [this, line, i] { i == 0 ? numberTyped(line) : showName(line, i); });
    }
    if (!field.list) continue;
    auto* name = new QTableWidgetItem;
    // Enabled and nothing more: the name can be neither selected nor edited.
    name->setFlags(Qt::ItemIsEnabled);
    table_->setItem(int(line), columnOf(i) + 1, name);
  }
  table_->setRowHeight(int(line), numberEdit(line)->sizeHint().height() + 2);
}

// The last one of them is the empty one.
void DetailRows::showLines(size_t count) {
  while (lines_.size() < count) createLine();
  for (size_t line = 0; line < lines_.size(); ++line) table_->setRowHidden(int(line), line >= count);
  // Lines that come into sight get their initial values, and those shown before keep theirs.
  // shown_ still has the old count here, so whenChanged can't take a line being filled for the
  // last one and append another.
  for (size_t line = shown_; line < count; ++line) {
    lines_[line].number = {};
    for (size_t i = 0; i < spec_.detail.size(); ++i) lines_[line].controls[i]->setValue(spec_.detail[i].initial);
  }
  shown_ = count;
}

void DetailRows::setValue(const QVariant& value) {
  const QVariantList rows = value.toList();
  // From 0, all lines count as new and are reset, so nothing of the former record stays in them.
  shown_ = 0;
  showLines(size_t(rows.size()) + 1);
  for (size_t line = 0; line + 1 < shown_; ++line) {
    const QVariantList fields = rows[qsizetype(line)].toList();
    // Each row holds its fields in the order of spec_.detail, the number first. It is remembered
    // so that numberTyped() can put it back.
    lines_[line].number = fields.front();
    for (size_t i = 0; i < spec_.detail.size(); ++i) lines_[line].controls[i]->setValue(fields[qsizetype(i)]);
  }
  tellChange();
}

QVariant DetailRows::value() const {
  const TableSchema& table = Schema::instance().table(spec_.detailTable);
  std::vector<QVariantList> rows;
  for (size_t line = 0; line < shown_; ++line) {
    // Drops the empty last line, and any other whose number was cleared.
    if (!numberEdit(line)->number()) continue;
    QVariantList fields;
    for (size_t i = 0; i < spec_.detail.size(); ++i)
      fields += typed(table, spec_.detail[i].name(), lines_[line].controls[i]->value());
    rows.push_back(fields);
  }
  // Numbers typed as 7, 2, 5 come out as 2, 5, 7, so the order of typing makes no difference to
  // the value.
  std::sort(rows.begin(), rows.end(),
            [](const QVariantList& a, const QVariantList& b) { return a.front().toInt() < b.front().toInt(); });
  QVariantList all;
  // Without the QVariant around it, += would append the row's fields one by one and the rows would
  // run together.
  for (const QVariantList& row : rows) all += QVariant(row);
  return all;
}

void DetailRows::add(int number) {
  for (size_t line = 0; line < shown_; ++line)
    if (numberEdit(line)->number() == number) return;
  // This is the empty line. Its index is taken first, as setting the number can append a line and
  // raise shown_.
  const size_t line = shown_ - 1;
  numberEdit(line)->setNumber(number);
  numberEdit(line)->RememberText();
  lines_[line].number = number;
  showName(line, 0);
}

void DetailRows::numberTyped(size_t line) {
  TVEdit* edit = numberEdit(line);
  for (size_t other = 0; other < shown_; ++other)
    if (other != line && edit->number() && numberEdit(other)->number() == edit->number()) {
      edit->setValue(lines_[line].number);
      edit->setFocus();
      edit->selectAll();
      emit numberTaken();
      return;
    }
  lines_[line].number = edit->value();
  showName(line, 0);
}

void DetailRows::removeCurrent() {
  const int current = table_->currentRow();
  // No line is current, or it is the empty one, which has to stay.
  if (current < 0 || current + 1 >= int(shown_)) return;
  QVariantList rows;
  for (size_t line = 0; line + 1 < shown_; ++line) {
    QVariantList fields;
    for (const BoundControl* control : lines_[line].controls) fields += control->value();
    if (int(line) != current) rows += QVariant(fields);
  }
  setValue(rows);
  showNames();
}

void DetailRows::showName(size_t line, size_t field) {
  const SearchListInfo* list = spec_.detail[field].list;
  if (!list) return;
  const QVariant number = lines_[line].controls[field]->value();
  // The text is emptied when there is no number or nameOf isn't set, so no old name stays beside a
  // changed number.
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
  // Hidden lines are included, since they are used again. Those created later take model_ in
  // createLine().
  for (const Line& line : lines_)
    for (size_t i = 0; i < spec_.detail.size(); ++i)
      if (auto* edit = dynamic_cast<TVEdit*>(line.controls[i])) edit->SetValidateNo(spec_.detail[i].kind.of(model));
}

void DetailRows::setReadOnlyState(bool readOnly) {
  // Kept for lines that createLine() makes afterwards.
  readOnly_ = readOnly;
  for (const Line& line : lines_)
    for (BoundControl* control : line.controls) control->setReadOnlyState(readOnly);
  assign_->setEnabled(!readOnly);
  remove_->setEnabled(!readOnly);
}
