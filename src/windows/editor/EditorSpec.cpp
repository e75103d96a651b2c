/*
 * Holds what the declarations of editors share: ready-made save checks, the texts asked or told
 * before records are lost, and searches through an editor's fields. A check is a function kept in
 * a SaveCheck that answers with the message, or with an empty text if the record may be saved.
 * faultOfNumbers() tests a record without any controls, taking the value kind of each field from
 * the declaration.
 */
#include "windows/editor/EditorSpec.h"

#include <algorithm>

#include "base/Texts.h"
#include "core/records/UnseenRecords.h"
#include "core/work/TextWords.h"
#include "windows/widgets/bound/AreaOrGroupEdit.h"

SaveCheck legalText(const QString& column) {
  // The column is captured by value, because the function outlives this call.
  return {column, [column](const Row& record, TDataModule1&) {
            return HasIllegalCharacters(record.text(column)) ? kIllegalCharactersMessage : QString();
          }};
}

SaveCheck notEmpty(const QString& column, const QString& message) {
  return {column, [column, message](const Row& record, TDataModule1&) {
            // A detail without rows is an empty list, which is compared for separately from a
            // column that holds nothing.
            return record.isNothing(column) || record.value(column) == QVariant(QVariantList()) ? message : QString();
          }};
}

QString questionBeforeDelete(int panel, const std::vector<Followers>& followers) {
  constexpr int kNamed = 10;
  QString uses;
  for (const auto& [name, numbers] : followers)
    if (!numbers.isEmpty())  // 0 is no number: a panel has one such record
      uses += name + (numbers == QList{0} ? QString() : ' ' + listedAtMost(kNamed, numbers)) + '\n';
  // For panel 2 with followers under "Inputs" and none under "Outputs", the heading names
  // Drovanteer 2, one line names the inputs, and the question follows after an empty line. Without
  // followers the question stands alone.
  if (!uses.isEmpty()) uses = QString("Drovanteer %1 still uses it for:\n").arg(panel) + uses + '\n';
  return uses + "Confirm Delete";
}

QString notUploaded(const std::set<int>& panels, const QString& upload, const QString& consequence) {
  if (panels.empty()) return {};
  return QString("Not all of Drovanteer %1 has been uploaded yet (%2).\n%3").arg(listed(panels), upload, consequence);
}

// The pointers lead into pages and hold as long as the spec and its vectors stay unchanged. Fields
// of a detail's rows aren't in the list.
std::vector<const FieldSpec*> EditorSpec::allFields() const {
  std::vector<const FieldSpec*> all;
  for (const PageSpec& page : pages)
    for (const GroupSpec& group : page.groups)
      for (const FieldSpec& field : group.fields) all.push_back(&field);
  return all;
}

// Settings that every panel has are uploaded alone. From a panel that has taken the place of a V8 one, an upload of all
// would bring its empty memory in place of what was converted.
QString EditorSpec::notUploaded(const std::set<int>& panels, const QString& consequence) const {
  // The :: is needed, as the member of the same name hides the free function.
  return ::notUploaded(panels, isFilledIn(recordType) ? "Ctrl+U" : "File, Upload from Drovanteer(s), Installer & Users",
                       consequence);
}

QString EditorSpec::faultOfNumbers(const Row& fields, const Shown& record) const {
  for (const FieldSpec* field : allFields()) {
    // A field is tested if at least one of its columns is among those to be written.
    if (std::ranges::none_of(field->columns, [&](const QString& column) { return fields.has(column); })) continue;
    // Which range holds can depend on the record: on its area or group number, or on the look that
    // the field has in it.
    const ValueKind kind = field->control == FieldControl::AreaOrGroup
                               ? AreaOrGroupEdit::kindOf(record.number(field->name()))
                               : field->lookIn(record).kind.of(record.model);
    // The number is read from the record and not from fields, so the record has to contain the new
    // values already. Of several columns the last one is tested.
    const QString fault = check(kind, record.value(field->columns.back()).toString());
    if (!fault.isEmpty()) return fault;
  }
  return {};
}
