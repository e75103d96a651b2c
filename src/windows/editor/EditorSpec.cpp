#include "windows/editor/EditorSpec.h"

#include "core/work/TextWords.h"

namespace fields {

FieldSpec text(const QString& column, const QString& label, int length) {
  return {.control = FieldControl::Text, .columns = {column}, .label = label, .length = length};
}

FieldSpec secret(const QString& column, const QString& label, int length) {
  FieldSpec field = text(column, label, length);
  field.isSecret = true;
  return field;
}

FieldSpec number(const QString& column, const QString& label, KindByModel kind) {
  return {.control = FieldControl::Number, .columns = {column}, .label = label, .kind = std::move(kind)};
}

FieldSpec reference(const QString& column, const QString& label, KindByModel kind, const SearchListInfo& list) {
  FieldSpec field = number(column, label, std::move(kind));
  field.list = &list;
  return field;
}

FieldSpec eventFlag(const QString& column, const QString& label) {
  FieldSpec field = reference(column, label, VFT_EVENT, TEventSrchlst);
  field.isEventFlag = true;
  return field.hint("Click Right Mouse Button or Double Click to Select an Event : Range 0 to 255");
}

FieldSpec check(const QString& column, const QString& label) {
  return {.control = FieldControl::Check, .columns = {column}, .label = label};
}

FieldSpec combo(const QString& column, const QString& label, ListItems items) {
  return {.control = FieldControl::Combo, .columns = {column}, .label = label, .items = std::move(items)};
}

FieldSpec lookup(const QString& column, const QString& label, const char* table) {
  return {.control = FieldControl::Combo, .columns = {column}, .label = label, .lookup = table};
}

FieldSpec radio(const QString& column, const QString& label, ListItems items, int inRow) {
  return {.control = FieldControl::Radio,
          .columns = {column},
          .label = label,
          .items = std::move(items),
          .columnsOfItems = inRow};
}

FieldSpec boxes(const QString& column, const QString& label, std::vector<BitBox> boxes, int inRow) {
  QStringList columns{column};
  for (const BitBox& box : boxes)
    if (!box.column.isEmpty() && !columns.contains(box.column)) columns += box.column;
  return {.control = FieldControl::Boxes,
          .columns = columns,
          .label = label,
          .boxes = std::move(boxes),
          .columnsOfItems = inRow};
}

FieldSpec areas(const QString& column, const QString& label) {
  std::vector<BitBox> all;
  for (int area = 1; area <= 16; ++area) all.push_back({QString::number(area), area - 1});
  FieldSpec field = boxes(column, label, std::move(all), 8);
  field.areAreas = true;
  return field;
}

FieldSpec areaOrGroup(const QString& type, const QString& number, const QString& label) {
  return {.control = FieldControl::AreaOrGroup, .columns = {type, number}, .label = label};
}

FieldSpec time(const QString& column, const QString& label) {
  return {.control = FieldControl::Time, .columns = {column}, .label = label};
}

FieldSpec date(const QString& column, const QString& label) {
  return {.control = FieldControl::Date, .columns = {column}, .label = label};
}

static QStringList octets(const QString& prefix) {
  return {prefix + '3', prefix + '2', prefix + '1', prefix + '0'};
}

FieldSpec ipAddress(const QString& prefix, const QString& label) {
  return {.control = FieldControl::Address, .columns = octets(prefix), .label = label};
}

FieldSpec subnetMask(const QString& prefix, const QString& label) {
  return {.control = FieldControl::SubnetMask, .columns = octets(prefix), .label = label};
}

FieldSpec keyBytes(const QString& column, const QString& label) {
  return {.control = FieldControl::KeyBytes, .columns = {column}, .label = label};
}

FieldSpec picture(const QString& column, const QString& label) {
  return {.control = FieldControl::Picture, .columns = {column}, .label = label};
}

FieldSpec colour(const QString& column, const QString& label) {
  return {.control = FieldControl::Colour, .columns = {column}, .label = label};
}

FieldSpec memo(const QString& column, const QString& label) {
  return {.control = FieldControl::Memo, .columns = {column}, .label = label};
}

FieldSpec detail(const QString& table, const QString& label, std::vector<FieldSpec> fields) {
  return {.control = FieldControl::Detail,
          .columns = {'_' + table},
          .label = label,
          .detailTable = table,
          .detail = std::move(fields)};
}

FieldSpec label(const QString& name, const QString& label) {
  return {.control = FieldControl::Label, .columns = {name}, .label = label};
}

FieldSpec note(const QString& text) {
  return {.control = FieldControl::Note, .columns = {"_NOTE"}, .label = text};
}

}  // namespace fields

SaveCheck legalText(const QString& column) {
  return {column, [column](const Row& record, TDataModule1&) {
            return HasIllegalCharacters(record.text(column)) ? kIllegalCharactersMessage : QString();
          }};
}

SaveCheck notEmpty(const QString& column, const QString& message) {
  return {column, [column, message](const Row& record, TDataModule1&) {
            return record.isNothing(column) ? message : QString();
          }};
}
