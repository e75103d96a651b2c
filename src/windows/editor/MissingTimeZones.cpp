/*
 * Gathers time zone numbers from the changed fields and from the rows inside detail fields, then
 * looks each up panel by panel. A set holds the numbers, so one used in several rows gives one
 * line.
 */
#include "windows/editor/MissingTimeZones.h"

#include "base/Texts.h"
#include "core/records/UnseenRecords.h"
#include "core/site/TDataModule1.h"

namespace {

bool isTimeZone(const FieldSpec& field) {
  return field.look.list == &TTimeZoneSrchlst;
}

std::set<int> timeZonesIn(const EditorSpec& spec, const Row& changes) {
  std::set<int> numbers;
  for (const FieldSpec* field : spec.allFields()) {
    if (isTimeZone(*field)) numbers.insert(changes.integer(field->name()));
    // A detail value is a list of rows, each a list by column. If the second column is a time
    // zone, i is 1 and each row gives its second value; a row too short gives 0, which is skipped
    // later.
    for (qsizetype i = 0; i < qsizetype(field->detail.size()); ++i)
      if (isTimeZone(field->detail[size_t(i)]))
        for (const QVariant& row : changes.value(field->name()).toList()) numbers.insert(row.toList().value(i).toInt());
  }
  return numbers;
}

}  // namespace

QString missingTimeZones(const EditorSpec& spec, const Row& changes, TDataModule1& site, int system,
                         const std::set<int>& panels) {
  constexpr int kAlways = 0, kService = 25;  // every panel has these
  QString missing;
  for (const int number : timeZonesIn(spec, changes)) {
    if (number == kAlways || number == kService) continue;
    std::set<int> without;
    // A number is missing when neither table has it, whichever of the two kinds it belongs to.
    for (const int panel : panels)
      if (wasUploaded(site.database.find("DROVA", {system, panel}).value_or(Row()), RecordType::TimeZone) &&
          !site.database.exists("TIMEZONE", {system, panel, number}) &&
          !site.database.exists("SOFTTZ", {system, panel, number}))
        without.insert(panel);
    if (!without.empty()) missing += QString("Drovanteer %1 has no time zone %2.\n").arg(listed(without)).arg(number);
  }
  return missing;
}
