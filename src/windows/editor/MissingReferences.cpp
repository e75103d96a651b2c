#include "windows/editor/MissingReferences.h"

#include "base/Texts.h"
#include "core/records/AlarmGroupOptions.h"
#include "core/records/UnseenRecords.h"
#include "core/site/TDataModule1.h"

namespace {

using Reference = std::pair<RecordType, int>;

std::set<Reference> referencesIn(const EditorSpec& spec, const Row& changes) {
  std::set<Reference> all;
  const auto add = [&](const FieldSpec& field, int number) {
    if (field.look.list == &TTimeZoneSrchlst) all.emplace(RecordType::TimeZone, number);
    if (field.look.list == &TAlarmGrpSrchlst) all.emplace(RecordType::AlarmGroup, number);
  };
  for (const FieldSpec* field : spec.allFields()) {
    add(*field, changes.integer(field->name()));
    if (field->control == FieldControl::AreaOrGroup && changes.integer(field->name()) != 0)
      all.emplace(RecordType::AreaGroup, changes.integer(field->columns.back()));
    for (size_t i = 0; i < field->detail.size(); ++i)
      for (const QVariant& row : changes.value(field->name()).toList())
        add(field->detail[i], row.toList().value(qsizetype(i)).toInt());
  }
  return all;
}

bool isInEveryPanel(const Reference& reference) {
  constexpr int kAlways = 0, kService = 25, kAllAreas = 1;
  const auto [type, number] = reference;
  return type == RecordType::TimeZone     ? number == kAlways || number == kService
         : type == RecordType::AlarmGroup ? number <= kFixedAlarmGroups
                                          : number <= kAllAreas;
}

bool isMissing(const Reference& reference, TDataModule1& site, int system, int panel) {
  const auto [type, number] = reference;
  const QVariantList key{system, panel, number};
  if (type == RecordType::AreaGroup && site.isV8(panel)) return false;  // it names areas in another way
  if (!wasUploaded(site.database.find("DROVA", {system, panel}).value_or(Row()), type)) return false;
  const bool isSoft = type == RecordType::TimeZone && site.database.exists("SOFTTZ", key);
  return !isSoft && !site.database.exists(recordType(type).table, key);
}

QString nameOf(RecordType type) {
  return type == RecordType::TimeZone ? "time zone" : type == RecordType::AlarmGroup ? "alarm group" : "area group";
}

}  // namespace

QString missingReferences(const EditorSpec& spec, const Row& changes, TDataModule1& site, int system,
                          const std::set<int>& panels) {
  QString missing;
  for (const Reference& reference : referencesIn(spec, changes)) {
    if (isInEveryPanel(reference)) continue;
    std::set<int> without;
    for (const int panel : panels)
      if (isMissing(reference, site, system, panel)) without.insert(panel);
    if (!without.empty())
      missing +=
          QString("Drovanteer %1 has no %2 %3.\n").arg(listed(without), nameOf(reference.first)).arg(reference.second);
  }
  return missing;
}
