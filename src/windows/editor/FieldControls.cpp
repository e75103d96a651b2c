#include "windows/editor/FieldControls.h"

#include <QLabel>
#include <QRegularExpressionValidator>

#include "database/TMyDatabase.h"
#include "windows/editor/DetailRows.h"
#include "windows/widgets/AreaOrGroupEdit.h"
#include "windows/widgets/OctetsEdit.h"
#include "windows/widgets/TComboBox_M.h"
#include "windows/widgets/TMemo_M.h"
#include "windows/widgets/TRadioGroup_M.h"
#include "windows/widgets/TTxtColor.h"
#include "windows/widgets/TVEdit.h"
#include "windows/widgets/Timage_m.h"
#include "windows/widgets/tCheckBox_M.h"

namespace {

constexpr int kNoteWidth = 480;

// The rows of a lookup table: a number and its text.
ListItems itemsOf(TMyDatabase& database, const QString& table) {
  const TableSchema& schema = Schema::instance().table(table);
  ListItems items;
  for (const Row& row : database.rows(table)) items.push_back({row.value(schema.key.front()), row.text("DESCRIPTION")});
  return items;
}

}  // namespace

MadeControl createControl(const FieldSpec& spec, const TableSchema& table, TMyDatabase& database,
                          const PickWanted& pick) {
  const auto made = [](auto* widget) { return MadeControl{widget, widget}; };
  switch (spec.control) {
    case FieldControl::Text: {
      auto* edit = new TVEdit;
      const FieldSchema* field = table.field(spec.name());
      const int width = field && field->type == FieldType::Text ? field->width : 0;
      edit->setMaxLength(spec.length > 0 ? spec.length : width > 0 ? width : 32767);
      if (spec.isSecret) edit->setEchoMode(QLineEdit::PasswordEchoOnEdit);
      if (spec.onlyDigits) edit->setValidator(new QRegularExpressionValidator(QRegularExpression("\\d*"), edit));
      return made(edit);
    }
    case FieldControl::Number: {
      auto* edit = new TVEdit(spec.kind.v8);
      edit->SetValidateNo(spec.kind.drovanteer10);
      if (spec.list) edit->setPick([pick, edit, list = spec.list] { pick(*edit, *list); });
      return made(edit);
    }
    case FieldControl::Check:
      return made(new tCheckBox_M(spec.label));
    case FieldControl::Combo:
      return made(new TComboBox_M(*spec.lookup ? itemsOf(database, spec.lookup) : spec.items));
    case FieldControl::Radio:
      return made(new TRadioGroup_M(spec.label, spec.items, spec.columnsOfItems));
    case FieldControl::Boxes:
      return made(new TAreasPanel(spec.boxes, spec.columnsOfItems));
    case FieldControl::Time:
      return made(new TED_DateTime(DF_Time));
    case FieldControl::Date:
      return made(new TED_DateTime(DF_Date));
    case FieldControl::AreaOrGroup: {
      auto* areas = new AreaOrGroupEdit;
      areas->numberEdit()->setPick(
          [pick, areas] { pick(*areas->numberEdit(), areas->isGroup() ? TAreaGroupSrchlst : TAreaSrchlst); });
      return made(areas);
    }
    case FieldControl::Address:
      return made(new OctetsEdit(OctetsEdit::Address));
    case FieldControl::SubnetMask:
      return made(new OctetsEdit(OctetsEdit::SubnetMask));
    case FieldControl::KeyBytes:
      return made(new OctetsEdit(OctetsEdit::Key));
    case FieldControl::Picture:
      return made(new Timage_m({160, 200}));
    case FieldControl::Colour:
      return made(new TTxtColor);
    case FieldControl::Memo:
      return made(new TMemo_M);
    case FieldControl::Detail:
      return made(new DetailRows(spec, database, pick));
    case FieldControl::Label:
      return {new QLabel};
    case FieldControl::Note: {
      auto* note = new QLabel(spec.label);
      note->setWordWrap(true);
      note->setMaximumWidth(kNoteWidth);
      return {note};
    }
  }
  return {};
}

QVariant typed(const TableSchema& table, const QString& column, const QVariant& value) {
  if (value.isNull()) return {};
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
