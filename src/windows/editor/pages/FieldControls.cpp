/*
 * Turns a field's declaration into the widget that edits it, and brings the widget's value into
 * the type of its column. createControl() chooses by spec.control and leaves the kinds that need
 * more setting up to the small functions above it. The result names one object twice, as a widget
 * to lay out and as a BoundControl to load and store; labels, notes and buttons have the widget
 * alone. The widgets are made without a parent, so the caller has to place them.
 */
#include "windows/editor/pages/FieldControls.h"

#include <QLabel>
#include <QPushButton>

#include "database/TMyDatabase.h"
#include "windows/editor/rows/DetailRows.h"
#include "windows/widgets/Capitals.h"
#include "windows/widgets/OneLine.h"
#include "windows/widgets/bound/AreaOrGroupEdit.h"
#include "windows/widgets/bound/KeyEdit.h"
#include "windows/widgets/bound/OctetsEdit.h"
#include "windows/widgets/bound/TAreasPanel.h"
#include "windows/widgets/bound/TComboBox_M.h"
#include "windows/widgets/bound/TED_DateTime.h"
#include "windows/widgets/bound/TMemo_M.h"
#include "windows/widgets/bound/TRadioGroup_M.h"
#include "windows/widgets/bound/TTxtColor.h"
#include "windows/widgets/bound/TVEdit.h"
#include "windows/widgets/bound/Timage_m.h"
#include "windows/widgets/bound/tCheckBox_M.h"

namespace {

constexpr int kNoteWidth = 480;

// Carries a column's value through load and store without showing it, so that such a field is
// handled like the others.
class HiddenValue : public QWidget, public BoundControl {
 public:
  void setValue(const QVariant& value) override {
    // The new value is in place before tellChange(), so a listener that reads value() gets the new
    // one. Setting an equal value tells nothing.
    if (std::exchange(value_, value) != value) tellChange();
  }
  QVariant value() const override { return value_; }
  void setReadOnlyState(bool) override {}

 private:
  QVariant value_;
};

TVEdit* createText(const FieldSpec& spec, const TableSchema& table) {
  auto* edit = new TVEdit;
  const FieldSchema* field = table.field(spec.name());
  const int width = field && field->type == FieldType::Text ? field->width : 0;
  // The declared length comes first, then the width of a text column, then 32767, which is
  // QLineEdit's own default. With no declared length, a text column of width 24 gives 24, and a
  // memo column 32767.
  edit->setMaxLength(spec.look.length > 0 ? spec.look.length : width > 0 ? width : 32767);
  // The first character is tested, so a field without a pattern needs an empty string, not a null
  // pointer. The edit owns the validator.
  if (*spec.pattern) edit->setValidator(new OneLine(QRegularExpression(spec.pattern), edit));
  if (spec.inCapitals) typeCapitals(edit);
  edit->setSecret(spec.isSecret);
  return edit;
}

// As wide as the longest number that it may come to take.
TVEdit* createNumber(const FieldSpec& spec, const PickWanted& pick) {
  auto* edit = new TVEdit;
  for (const FieldSpec::Variant& variant : spec.variants) edit->SetValidateNo(variant.look.kind.drovanteer10);
  edit->SetValidateNo(spec.look.kind.v8);
  edit->SetValidateNo(spec.look.kind.drovanteer10);
  edit->setRefusal(spec.refusalText);
  edit->setSecret(spec.isSecret);
  // pick is copied into the lambda, because the reference may be gone by the time the operator
  // opens the list.
  if (spec.look.list) edit->setPick([pick, edit, list = spec.look.list] { pick(*edit, *list); });
  return edit;
}

TAreasPanel* createBoxes(const FieldSpec& spec) {
  std::vector<TAreasPanel::Box> boxes;
  // The order has to stay that of spec.boxes: RecordField::showBoxes() addresses the boxes by
  // their place in it.
  for (const BitBox& box : spec.boxes) boxes.push_back({box.caption, box.bit, box.column});
  return new TAreasPanel(std::move(boxes), spec.columnsOfItems);
}

TRadioGroup_M* createRadio(const FieldSpec& spec) {
  auto* group = new TRadioGroup_M(spec.look.label, spec.look.items, spec.columnsOfItems);
  group->layout()->setAlignment(Qt::AlignLeft);
  if (spec.look.label.isEmpty()) group->layout()->setContentsMargins(4, 0, 4, 0);  // it stands among single lines
  return group;
}

}  // namespace

// The value is the first column of the key. In a table with a longer key, rows that differ in
// later parts alone would give equal values.
ListItems itemsOf(TMyDatabase& database, const QString& table) {
  const TableSchema& schema = Schema::instance().table(table);
  ListItems items;
  for (const Row& row : database.rows(table)) items.push_back({row.value(schema.key.front()), row.text("DESCRIPTION")});
  return items;
}

MadeControl createControl(const FieldSpec& spec, const TableSchema& table, TMyDatabase& database,
                          const PickWanted& pick) {
  // The two conversions are made here, where the concrete class is still known: QWidget and
  // BoundControl are separate bases, so the two pointers can hold different addresses.
  const auto made = [](auto* widget) { return MadeControl{widget, widget}; };
  switch (spec.control) {
    case FieldControl::Text:
      return made(createText(spec, table));
    case FieldControl::Number:
      return made(createNumber(spec, pick));
    case FieldControl::Check:
      return made(new tCheckBox_M(spec.look.label));
    case FieldControl::Combo:
      // A lookup table takes precedence over the declared items. It is read once, when the control
      // is made.
      return made(new TComboBox_M(*spec.lookup ? itemsOf(database, spec.lookup) : spec.look.items));
    case FieldControl::Radio:
      return made(createRadio(spec));
    case FieldControl::Boxes:
      return made(createBoxes(spec));
    case FieldControl::Time:
      return made(new TED_DateTime(DF_Time));
    case FieldControl::HourMinute:
      return made(new TED_DateTime(DF_HourMinute));
    case FieldControl::Date:
      return made(new TED_DateTime(DF_Date, spec.yearRange));
    case FieldControl::DateTime:
      return made(new TED_DateTime(DF_DateTime, spec.yearRange));
    case FieldControl::AreaOrGroup: {
      auto* areas = new AreaOrGroupEdit;
      // isGroup() is asked when the list is opened, not now, since the operator can switch between
      // area and group until then.
      areas->numberEdit()->setPick(
          [pick, areas] { pick(*areas->numberEdit(), areas->isGroup() ? TAreaGroupSrchlst : TAreaSrchlst); });
      return made(areas);
    }
    case FieldControl::Address:
      return made(new OctetsEdit(OctetsEdit::Address));
    case FieldControl::SubnetMask:
      return made(new OctetsEdit(OctetsEdit::SubnetMask));
    case FieldControl::KeyBytes:
      return made(new KeyEdit(spec.hasText, spec.isSecret));
    case FieldControl::Picture:
      return made(new Timage_m({160, 200}));
    case FieldControl::Colour:
      return made(new TTxtColor);
    case FieldControl::Memo:
      return made(new TMemo_M(spec.look.length));
    case FieldControl::Detail:
      return made(new DetailRows(spec, database, pick));
    case FieldControl::Hidden:
      return made(new HiddenValue);
    case FieldControl::Label:
    case FieldControl::RecordName: {
      auto* label = new QLabel;
      // Otherwise QLabel would guess the format, and a text with tags in it could be shown as rich
      // text.
      label->setTextFormat(Qt::PlainText);
      return {label};
    }
    case FieldControl::Button:
      return {new QPushButton(spec.look.label)};
    case FieldControl::Note: {
      auto* note = new QLabel(spec.look.label);
      note->setWordWrap(true);
      note->setMaximumWidth(kNoteWidth);
      return {note};
    }
  }
  return {};
}

QVariant typed(const TableSchema& table, const QString& column, const QVariant& value) {
  // Null has to stay null: toInt() would turn an empty number into 0, and toBool() into false.
  if (value.isNull()) return {};
  // Such columns aren't looked up in the table. Any other column must be one of its fields, as the
  // result of field() is used untested.
  if (column.startsWith('_')) return value;
  switch (table.field(column)->type) {
    case FieldType::Integer:
      return value.toInt();
    case FieldType::Boolean:
      return value.toBool();
    case FieldType::Text:
    case FieldType::Memo:
      return value.toString();
    default:
      return value;
  }
}
