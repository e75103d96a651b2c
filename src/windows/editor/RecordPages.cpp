/*
 * Builds tab pages of controls from their specifications and moves records between those controls
 * and rows. The constructor creates the widgets and appends one entry per field to a list, which
 * the other methods then walk or search. To find changes, load() fills the controls, keepAsShown()
 * remembers what they then give back, and changes() compares with that. While controls are filled
 * by the code, a shared flag holds back the changed signal. The entries point into the page
 * specifications, which must therefore outlive this widget.
 */
#include "windows/editor/RecordPages.h"

#include <QGroupBox>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

#include "database/TMyDatabase.h"
#include "windows/editor/DetailRows.h"
#include "windows/editor/FieldControls.h"
#include "windows/widgets/ScrollingPage.h"
#include "windows/widgets/TAreasPanel.h"
#include "windows/widgets/TVEdit.h"

namespace {

bool hasLabelBeside(FieldControl control) {
  return control != FieldControl::Check && control != FieldControl::Radio && control != FieldControl::Note &&
         control != FieldControl::Detail;
}

// So that the controls of all groups without a frame stand below each other.
int widestLabel(const PageSpec& page) {
  int width = 0;
  for (const GroupSpec& group : page.groups) {
    // Groups with a caption or headings are laid out without this common width, so their labels
    // don't count.
    if (!group.caption.isEmpty() || !group.headings.isEmpty()) continue;
    // Fields run down the columns, so the first column holds the first rows fields, rounded up: 5
    // fields in 2 columns give (5 + 2 - 1) / 2 = 3.
    const size_t rows = (group.fields.size() + size_t(group.columns) - 1) / size_t(group.columns);
    for (size_t i = 0; i < rows; ++i)
      if (hasLabelBeside(group.fields[i].control))
        width = std::max(width, QLabel(group.fields[i].label).sizeHint().width());
  }
  return width;
}

}  // namespace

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
    bool isTall = false;
    for (const GroupSpec& group : page.groups) {
      // A group with detail rows takes the spare height of the page. Without such a group, the
      // stretch added after the loop takes it, which keeps the groups at the top.
      const bool hasRows = std::any_of(group.fields.begin(), group.fields.end(),
                                       [](const FieldSpec& field) { return field.control == FieldControl::Detail; });
      column->addWidget(createGroup(group, labelWidth), hasRows ? 1 : 0);
      isTall |= hasRows;
    }
    if (!isTall) column->addStretch(1);
    addTab(new ScrollingPage(widget), page.caption);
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
  // Each field column takes three grid columns: label, control and gap. Headings therefore stand
  // at 1, 4, 7, above the controls, and the gaps are at 2, 5 and so on.
  for (int i = 0; i < group.headings.size(); ++i) grid->addWidget(new QLabel(group.headings[i]), 0, i * 3 + 1);
  for (int i = 1; i < group.columns; ++i) grid->setColumnMinimumWidth(i * 3 - 1, isTable ? 0 : 12);

  // Columns are filled from top to bottom, the rows of a table from left to
  // right.
  const int count = int(group.fields.size());
  const int rows = (count + group.columns - 1) / group.columns;
  for (int i = 0; i < count; ++i) {
    // With 5 fields in 2 columns, field 3 goes to row 0 of column 1. In a table it goes to row 3 /
    // 2 + 1 = 2 of column 1, as row 0 holds the headings. Without fields rows is 0, but then the
    // loop doesn't divide by it.
    const int row = isTable ? i / group.columns + 1 : i % rows;
    const int column = isTable ? i % group.columns : i / rows;
    addField(*grid, row, column * 3, group.fields[size_t(i)], isTable);
  }
  // The grid column after the last field column takes the spare width, so the controls stay
  // together at the left.
  grid->setColumnStretch(group.columns * 3, 1);
  return frame;
}

void RecordPages::addField(QGridLayout& grid, int row, int column, const FieldSpec& spec, bool isTable) {
  const auto [widget, control] = createControl(
      spec, table_, database_, [this](TVEdit& edit, const SearchListInfo& list) { emit pickWanted(edit, list); });
  Field field{.spec = &spec, .control = control, .widget = widget, .around = {}, .button = nullptr};
  field.widget->setObjectName(spec.name());
  if (!spec.hintText.isEmpty()) field.widget->setToolTip(spec.hintText);

  auto* cell = new QHBoxLayout;
  cell->setSpacing(6);
  cell->addWidget(field.widget);
  if (!spec.unitText.isEmpty()) {
    auto* unit = new QLabel(spec.unitText);
    cell->addWidget(unit);
    field.around.push_back(unit);
  }
  if (!spec.buttonText.isEmpty()) {
    field.button = new QPushButton(spec.buttonText);
    cell->addWidget(field.button);
    field.around.push_back(field.button);
  }
  if (!isTable && spec.control != FieldControl::Note) cell->addStretch(1);
  // A control without a label beside it starts in the label's place and covers both label and
  // control columns.
  if (!hasLabelBeside(spec.control)) {
    grid.addLayout(cell, row, column, 1, spec.control == FieldControl::Note ? -1 : 2);  // a note runs to the edge
  } else {
    auto* label = new QLabel(spec.label);
    label->setBuddy(field.widget);
    const bool isTall = spec.control == FieldControl::Boxes || spec.control == FieldControl::Memo ||
                        spec.control == FieldControl::Picture || spec.control == FieldControl::KeyBytes;
    grid.addWidget(label, row, column, Qt::AlignLeft | (isTall ? Qt::AlignTop : Qt::AlignVCenter));
    field.around.push_back(label);
    grid.addLayout(cell, row, column + 1);
  }
  if (field.control) {
    field.control->bind(spec.columns);
    // The name is captured by value, and the flag is read when the signal comes, so that load()
    // can silence controls connected long before.
    field.control->whenChanged([this, name = spec.name()] {
      if (!loading_) emit changed(name);
    });
  }
  fields_.push_back(std::move(field));
}

// Finds the field by any of its columns, not just by the one it is named after. An unknown column
// throws.
const RecordPages::Field& RecordPages::field(const QString& column) const {
  for (const Field& field : fields_)
    if (field.spec->columns.contains(column)) return field;
  throw std::logic_error("No control for " + column.toStdString());
}

void RecordPages::load(const Row& record) {
  loading_ = true;
  for (const Field& field : fields_)
    if (field.control) field.control->load(record);
  loading_ = false;
}

// Controls first write their values into a scratch row, then each value is converted to its
// column's type. Both sides of the comparison in changes() come from here, so a mere difference in
// type doesn't count as a change.
Row RecordPages::values() const {
  Row controls;
  for (const Field& field : fields_)
    if (field.control) field.control->store(controls);
  Row record;
  record.reserve(size_t(controls.size()));
  for (const auto& [column, value] : controls) record.append(column, typed(table_, column, value));
  return record;
}

// Compares with what the controls gave back when keepAsShown() was called, not with the loaded
// record. Without that call after load(), the comparison uses an older state.
Row RecordPages::changes() const {
  Row changed;
  for (const auto& [column, value] : values())
    if (value != shown_.value(column)) changed.append(column, value);
  return changed;
}

Row RecordPages::defaults(PanelModel model) const {
  Row record;
  for (const Field& field : fields_) {
    const FieldSpec& spec = *field.spec;
    // A V8 panel falls back to the common initial value when it has none of its own. A field with
    // neither is left out of the row.
    const QVariant value = model == PanelModel::V8 && !spec.initialV8.isNull() ? spec.initialV8 : spec.initial;
    if (!value.isNull()) record.set(spec.name(), value);
  }
  return record;
}

void RecordPages::showPageOf(const QWidget* widget) {
  // The parameter hides QTabWidget::widget(), hence this->. A widget on none of the pages leaves
  // the current page as it is.
  for (int i = 0; i < count(); ++i)
    if (this->widget(i)->isAncestorOf(widget)) setCurrentIndex(i);
}

// Reads the control itself, so it gives what is shown now, posted or not. The column must belong
// to a field that has a control, which a label doesn't.
int RecordPages::number(const QString& column, int whenNothing) const {
  Row record;
  field(column).control->store(record);
  return record.integer(column, whenNothing);
}

QString RecordPages::text(const QString& column) const {
  Row record;
  field(column).control->store(record);
  return record.value(column).toString();
}

void RecordPages::setValue(const QString& column, const QVariant& value) {
  field(column).control->setValue(value);
}

// All conditions must hold, and an empty list does. With numbers 1 and 2 and a control showing 2,
// a condition passes if wanted is true and fails if it is false.
bool RecordPages::holds(const std::vector<Condition>& conditions) const {
  for (const Condition& condition : conditions) {
    // The fallback is -1 so that a control without a number isn't taken for one showing 0.
    const int shown = number(condition.column, -1);
    const bool isOne = std::find(condition.numbers.begin(), condition.numbers.end(), shown) != condition.numbers.end();
    if (isOne != condition.wanted) return false;
  }
  return true;
}

void RecordPages::showStates(PanelModel model, bool readOnly,
                             const std::function<bool(const QString& column)>& isEnabled) {
  for (const Field& field : fields_) {
    const FieldSpec& spec = *field.spec;
    const bool hasIt = spec.models.testFlag(model);
    const bool enabled = hasIt && holds(spec.enabledIf) && isEnabled(spec.name());
    // A field that the model lacks stays visible but disabled, unless it is marked as hidden
    // elsewhere.
    const bool visible = (hasIt || !spec.hiddenElsewhere) && holds(spec.visibleIf);
    field.widget->setVisible(visible);
    for (QWidget* widget : field.around) {
      widget->setVisible(visible);
      // Label and unit follow the field, but the button needs more: the editor must not be
      // read-only and its own conditions must hold.
      widget->setEnabled(enabled && (widget != field.button || (!readOnly && holds(spec.buttonIf))));
    }
    if (!field.control) continue;
    if (auto* edit = dynamic_cast<TVEdit*>(field.widget); edit && spec.control == FieldControl::Number)
      if (const ValueKind& kind = spec.kind.of(model); edit->kind().code != kind.code) edit->SetValidateNo(kind);
    if (auto* detail = dynamic_cast<DetailRows*>(field.widget)) detail->setModel(model);
    // Enabling comes before the read-only state and disabling after it, so that disabling has the
    // last word.
    if (enabled) field.widget->setEnabled(true);
    field.control->setReadOnlyState(enabled && (readOnly || spec.readOnly));
    if (!enabled) field.widget->setEnabled(false);
    if (!enabled && spec.emptyWhenDisabled) {
      // Emptying a disabled field is not the operator's change, so the signal is held back.
      // Conditions of later fields in this loop already see it empty.
      loading_ = true;
      field.control->load({});
      loading_ = false;
    }
  }
}
