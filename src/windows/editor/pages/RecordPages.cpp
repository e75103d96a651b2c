#include "windows/editor/pages/RecordPages.h"

#include <QCheckBox>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QVBoxLayout>
#include <algorithm>
#include <map>

#include "database/TMyDatabase.h"
#include "windows/editor/rows/DetailRows.h"
#include "windows/widgets/ScrollingPage.h"
#include "windows/widgets/bound/TED_DateTime.h"

namespace {

constexpr int kAllRoom = 1000;  // against the space behind a control, which gets only what that can't use

bool hasLabelBeside(FieldControl control) {
  return control != FieldControl::Check && control != FieldControl::Radio && control != FieldControl::Note &&
         control != FieldControl::Detail && control != FieldControl::Hidden && control != FieldControl::Button;
}

// An empty label would push its control aside.
bool needsLabel(const FieldSpec& field) {
  return hasLabelBeside(field.control) && (!field.look.label.isEmpty() || !field.variants.empty() || field.otherLook);
}

// Of a control with several lines, at the first of which its label stands; 0 of any other.
int firstLineHeight(FieldControl control) {
  using enum FieldControl;
  if (control == Boxes) return QCheckBox("1").sizeHint().height();
  return control == Memo || control == Picture || control == KeyBytes ? QLineEdit().sizeHint().height() : 0;
}

// Frames and tables end where the page does.
bool runsToEdge(const FieldSpec& field, int columns) {
  using enum FieldControl;
  return field.control == Note || (columns == 1 && (field.control == Radio || field.control == Detail));
}

// So that the controls of all groups without a frame stand below each other.
int widestLabel(const PageSpec& page) {
  int width = 0;
  for (const GroupSpec& group : page.groups) {
    if (!group.caption.isEmpty() || !group.headings.isEmpty()) continue;
    const size_t rows = (group.fields.size() + size_t(group.columns) - 1) / size_t(group.columns);
    for (size_t i = 0; i < rows; ++i)
      if (needsLabel(group.fields[i])) width = std::max(width, QLabel(group.fields[i].look.label).sizeHint().width());
  }
  return width;
}

int widthOfColumn(const QGridLayout& grid, int wanted) {
  int width = 0;
  for (int i = 0; i < grid.count(); ++i) {
    int row, column, rows, columns;
    grid.getItemPosition(i, &row, &column, &rows, &columns);
    if (column == wanted && columns == 1) width = std::max(width, grid.itemAt(i)->sizeHint().width());
  }
  return width;
}

// Groups of the same build have their labels and controls below each other. Each column of fields is three of the
// grid: label, control and gap.
void alignGroups(const std::vector<QGridLayout*>& grids, int columns) {
  for (int column = 0; column <= 3 * (columns - 1); ++column) {
    int widest = 0;
    for (const QGridLayout* grid : grids) widest = std::max(widest, widthOfColumn(*grid, column));
    for (QGridLayout* grid : grids)
      if (widthOfColumn(*grid, column) > 0)
        grid->setColumnMinimumWidth(column, std::max(widest, grid->columnMinimumWidth(column)));
  }
}

bool follows(const FieldSpec& field, const FieldSpec& other) {
  return std::ranges::any_of(other.columns, [&](const QString& column) { return field.followed.contains(column); });
}

// Several fields of boxes can give bits to one column.
void addDefault(Row& record, const FieldSpec& spec, const Row& values) {
  for (const auto& [column, value] : values)
    record.set(column, spec.boxes.empty() ? value : record.integer(column) | value.toInt());
}

}  // namespace

// --- the layout

RecordPages::RecordPages(const std::vector<PageSpec>& pages, const TableSchema& table, TMyDatabase& database)
    : table_(table), database_(database) {
  setTabBarAutoHide(true);
  setFocusPolicy(Qt::NoFocus);  // else Tab would end here while the tab bar is hidden
  setDocumentMode(true);
  for (const PageSpec& page : pages) {
    auto* widget = new QWidget;
    auto* column = new QVBoxLayout(widget);
    column->setContentsMargins(0, 8, 0, 0);
    const int labelWidth = widestLabel(page);
    const size_t first = fields_.size();
    bool isTall = false;
    std::map<std::pair<bool, int>, std::vector<QGridLayout*>> alike;  // by frame and number of columns
    for (const GroupSpec& group : page.groups) {
      const bool hasRows = std::any_of(group.fields.begin(), group.fields.end(),
                                       [](const FieldSpec& field) { return field.control == FieldControl::Detail; });
      QWidget* frame = createGroup(group, labelWidth);
      column->addWidget(frame, hasRows ? 1 : 0);
      isTall |= hasRows;
      if (group.headings.isEmpty())
        alike[{group.caption.isEmpty(), group.columns}].push_back(static_cast<QGridLayout*>(frame->layout()));
    }
    for (const auto& [build, grids] : alike)
      if (grids.size() > 1) alignGroups(grids, build.second);
    if (!isTall) column->addStretch(1);
    addTab(new ScrollingPage(widget), page.caption);
    frames_.push_back({this->widget(count() - 1), first, fields_.size()});
  }
}

QWidget* RecordPages::createGroup(const GroupSpec& group, int labelWidth) {
  auto* frame = group.caption.isEmpty() ? new QWidget : new QGroupBox(group.caption);
  auto* grid = new QGridLayout(frame);
  if (group.caption.isEmpty()) grid->setContentsMargins(0, 0, 0, 0);
  grid->setHorizontalSpacing(8);
  grid->setVerticalSpacing(5);
  const bool isTable = !group.headings.isEmpty();
  if (group.caption.isEmpty() && !isTable) grid->setColumnMinimumWidth(0, labelWidth);
  for (int i = 0; i < group.headings.size(); ++i) grid->addWidget(new QLabel(group.headings[i]), 0, i * 3 + 1);
  for (int i = 1; i < group.columns; ++i) grid->setColumnMinimumWidth(i * 3 - 1, isTable ? 0 : 12);
  grid->setColumnStretch(group.columns * 3, 1);

  // Columns are filled from top to bottom, the rows of a table from left to right.
  const int count = int(group.fields.size());
  const int rows = (count + group.columns - 1) / group.columns;
  for (int i = 0; i < count; ++i) {
    const int row = isTable ? i / group.columns + 1 : i % rows;
    const int column = isTable ? i % group.columns : i / rows;
    addField(*grid, row, column * 3, group.fields[size_t(i)], isTable);
  }
  frames_.push_back({frame, fields_.size() - group.fields.size(), fields_.size()});
  return frame;
}

void RecordPages::addField(QGridLayout& grid, int row, int column, const FieldSpec& spec, bool isTable) {
  RecordField& field = fields_.emplace_back(
      spec, table_, database_, [this](TVEdit& edit, const SearchListInfo& list) { emit pickWanted(edit, list); });
  auto* cell = new QHBoxLayout;
  cell->setSpacing(6);
  const bool isWide = !isTable && runsToEdge(spec, grid.columnCount() / 3);
  cell->addWidget(field.widget, isWide ? kAllRoom : 0);
  if (!spec.unitText.isEmpty()) {
    auto* unit = new QLabel(spec.unitText);
    cell->addWidget(unit);
    field.around.push_back(unit);
  }
  if (spec.control == FieldControl::Button) {
    field.button = static_cast<QAbstractButton*>(field.widget);
  } else if (!spec.buttonText.isEmpty()) {
    field.button = new QPushButton(spec.buttonText);
    auto* rows = dynamic_cast<DetailRows*>(field.widget);
    rows ? rows->addButton(field.button) : cell->addWidget(field.button);
  }
  if (field.button) field.around.push_back(field.button);
  if (!isTable) cell->addStretch(1);
  if (!hasLabelBeside(spec.control)) {
    grid.addLayout(cell, row, isTable ? column + 1 : column, 1, isWide ? -1 : isTable ? 1 : 2);
  } else {
    grid.addLayout(cell, row, column + 1);
  }
  const bool followsOtherLabels = column == 0 && grid.columnMinimumWidth(0) > 0 && hasLabelBeside(spec.control);
  if (needsLabel(spec) || followsOtherLabels) {
    field.label = new QLabel(spec.look.label);
    field.label->setBuddy(field.widget);
    const int firstLine = firstLineHeight(spec.control);
    field.label->setMinimumHeight(firstLine);
    grid.addWidget(field.label, row, column, Qt::AlignLeft | (firstLine > 0 ? Qt::AlignTop : Qt::AlignVCenter));
    field.around.push_back(field.label);
  }
  if (field.control) field.control->whenChanged([this, &spec] { fieldChanged(spec); });
}

const RecordField& RecordPages::field(const QString& column) const {
  for (const RecordField& field : fields_)
    if (field.spec->columns.contains(column)) return field;
  throw std::logic_error("No control for " + column.toStdString());
}

void RecordPages::showPageOf(const QWidget* widget) {
  for (int i = 0; i < count(); ++i)
    if (this->widget(i)->isAncestorOf(widget)) setCurrentIndex(i);
}

// --- the record

void RecordPages::setOwner(PanelModel model, const Row& key) {
  model_ = model;
  key_ = key;
}

// While some controls still show the record before, fields follow the row itself.
void RecordPages::load(const Row& record) {
  const QScopedValueRollback loading(loading_, true);
  loaded_ = record;
  Row followed = record;
  followed.merge(key_);
  const Shown shown = shownIn(database_, model_, followed);
  for (const RecordField& field : fields_)
    if (field.spec->inPlaceOfNothing && followed.isNothing(field.spec->name()))
      followed.set(field.spec->name(), field.spec->inPlaceOfNothing(shown));
  for (RecordField& field : fields_) field.load(record, shown);
}

void RecordPages::showInstead(const Row& wanted) {
  const QScopedValueRollback loading(loading_, true);
  for (RecordField& field : fields_) {
    if (!wanted.has(field.spec->name())) continue;
    field.showInstead(wanted);
    for (const auto& [column, value] : field.values()) shown_.set(column, typed(table_, column, value));
  }
}

void RecordPages::keepAsShown() {
  shown_ = values();
  for (RecordField& field : fields_) field.keepAsShown();
}

Row RecordPages::values() const {
  Row controls;
  for (const RecordField& field : fields_)
    if (field.control) field.control->store(controls);
  Row record;
  record.reserve(size_t(controls.size()));
  for (const auto& [column, value] : controls) record.append(column, typed(table_, column, value));
  return record;
}

Row RecordPages::changes() const {
  Row changed;
  for (const auto& [column, value] : values())
    if (value != shown_.value(column)) changed.append(column, value);
  return changed;
}

bool RecordPages::isModified() const {
  const auto isUnreadable = [](const RecordField& field) {
    auto* date = dynamic_cast<TED_DateTime*>(field.widget);
    return date && !date->isValid();
  };
  return std::ranges::any_of(fields_, isUnreadable) || !changes().isEmpty();
}

// Half of an address, or a group's number without the word "group", would mean something else in another record, or in
// one that has been changed elsewhere.
Row RecordPages::wholeChanges() const {
  const Row all = values();
  const Row changed = changes();
  Row whole = changed;
  for (const RecordField& field : fields_) {
    const QStringList& columns = field.spec->columns;
    if (field.spec->boxes.empty() &&
        std::ranges::any_of(columns, [&](const auto& column) { return changed.has(column); }))
      for (const QString& column : columns) whole.set(column, all.value(column));
  }
  return whole;
}

Row RecordPages::toWrite() const {
  const Row all = values();
  Row wanted = wholeChanges();
  for (const RecordField& field : fields_)
    if (field.showsOwnValue())
      for (const QString& column : field.spec->columns)
        if (all.value(column) != loaded_.value(column)) wanted.set(column, all.value(column));
  return wanted;
}

QVariant RecordPages::value(const QString& column) const {
  if (key_.has(column)) return key_.value(column);
  Row record;
  for (const RecordField& field : fields_)
    if (field.control && field.spec->columns.contains(column)) field.control->store(record);
  return record.has(column) ? record.value(column) : loaded_.value(column);
}

void RecordPages::setValue(const QString& column, const QVariant& value) {
  const RecordField& first = field(column);
  if (first.spec->name() == column && first.spec->boxes.empty())
    first.control->setValue(value);
  else
    setValues({{column, value}});
}

void RecordPages::setValues(const Row& wanted) {
  Row record = values();
  record.merge(wanted);
  for (const RecordField& field : fields_)
    if (field.control &&
        std::ranges::any_of(field.spec->columns, [&](const QString& column) { return wanted.has(column); }))
      field.control->load(record);
}

Shown RecordPages::now() const {
  return {database_, model_, [this](const QString& column) { return value(column); }};
}

// --- new records

// A default can go by the key, and by the defaults of the fields before it.
Row RecordPages::defaults(PanelModel model, const Row& key) const {
  Row record = key;
  for (const RecordField& field : fields_) {
    const FieldSpec& spec = *field.spec;
    Row values = spec.isKeptByNew ? field.asShown() : spec.defaultIn(shownIn(database_, model, record));
    if (spec.isKeptByNew && !spec.boxes.empty())
      for (const QString& column : spec.columns) values.set(column, values.integer(column) & int(spec.bitsOf(column)));
    addDefault(record, spec, values);
  }
  return record;
}

void RecordPages::takeDefaultsAnew(const std::function<void()>& showStates) {
  Row record = defaults();
  std::vector<RecordField*> untouched;
  QStringList touched;
  for (RecordField& field : fields_)
    if (field.isChanged())
      touched += field.spec->columns;
    else
      untouched.push_back(&field);
  {
    const QScopedValueRollback loading(loading_, true);
    for (RecordField* field : untouched) {
      if (!field->spec->initial && !field->spec->inPlaceOfNothing) continue;
      if (field->spec->boxes.empty()) record.merge(field->spec->defaultIn(now()));  // which can go by what was typed
      field->load(record, now());
    }
  }
  showStates();
  for (RecordField* field : untouched) field->keepAsShown();
  for (const auto& [column, value] : values())
    if (!touched.contains(column)) shown_.set(column, value);
}

// --- what follows from the record

void RecordPages::fieldChanged(const FieldSpec& spec) {
  if (loading_) return;
  {
    const QScopedValueRollback loading(loading_, true);
    for (RecordField& field : fields_)
      if (follows(*field.spec, spec)) field.followChange(now());
  }
  emit changed(spec.name());
}

void RecordPages::showStates(bool readOnly, const std::function<bool(const QString& column)>& isEnabled) {
  const QScopedValueRollback loading(loading_, true);
  for (RecordField& field : fields_) field.showState(now(), readOnly, isEnabled(field.spec->name()));
  hideEmptyFrames();
}

void RecordPages::hideEmptyFrames() {
  for (const Frame& frame : frames_) {
    const auto isShown = [](const RecordField& field) { return !field.widget->isHidden(); };
    const bool visible = frame.first == frame.end ||
                         std::any_of(fields_.begin() + long(frame.first), fields_.begin() + long(frame.end), isShown);
    if (const int page = indexOf(frame.widget); page < 0)
      frame.widget->setVisible(visible);
    else if (isTabVisible(page) != visible)
      setTabVisible(page, visible);
  }
}

std::vector<TVEdit*> RecordPages::editsToCheck(bool isNew) const {
  std::vector<const FieldSpec*> changed;
  for (const RecordField& field : fields_)
    if (field.isChanged()) changed.push_back(field.spec);
  std::vector<TVEdit*> edits;
  for (const RecordField& field : fields_) {
    const auto concerns = [&](const FieldSpec* other) { return other == field.spec || follows(*field.spec, *other); };
    for (TVEdit* edit : field.editsToCheck(isNew || std::ranges::any_of(changed, concerns))) edits.push_back(edit);
  }
  return edits;
}
