#include "windows/editor/MissingReferences.h"

#include "base/Texts.h"
#include "core/records/AlarmGroupOptions.h"
#include "core/records/Panels.h"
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

// One statement for all panels: a record may be created for a thousand.
std::set<int> panelsWith(TMyDatabase& database, const QString& table, int system, int number, int onlyPanel) {
  QString sql = QString(R"(SELECT "DROVANTEERNO" FROM "%1" WHERE "SYSTEMNO" = ? AND "DEVICENO" = ?)").arg(table);
  QVariantList values{system, number};
  if (onlyPanel != 0) {
    sql += R"( AND "DROVANTEERNO" = ?)";
    values += onlyPanel;
  }
  std::set<int> found;
  for (const Row& row : database.select(table, sql, values)) found.insert(row.integer("DROVANTEERNO"));
  return found;
}

std::set<int> panelsWithout(const Reference& reference, TDataModule1& site, int system, const Rows& panels) {
  const auto [type, number] = reference;
  const int onlyPanel = panels.size() == 1 ? panels.front().integer("DROVANTEERNO") : 0;
  std::set<int> having = panelsWith(site.database, recordType(type).table, system, number, onlyPanel);
  if (type == RecordType::TimeZone) having.merge(panelsWith(site.database, "SOFTTZ", system, number, onlyPanel));
  std::set<int> without;
  for (const Row& row : panels) {
    const int panel = row.integer("DROVANTEERNO");
    const bool namesAreasOtherwise = type == RecordType::AreaGroup && site.isV8(panel);
    if (!having.contains(panel) && !namesAreasOtherwise && wasUploaded(row, type)) without.insert(panel);
  }
  return without;
}

QString nameOf(RecordType type) {
  return type == RecordType::TimeZone ? "time zone" : type == RecordType::AlarmGroup ? "alarm group" : "area group";
}

}  // namespace

QString missingReferences(const EditorSpec& spec, const Row& changes, TDataModule1& site, int system,
                          const std::set<int>& panels) {
  std::set<Reference> references = referencesIn(spec, changes);
  std::erase_if(references, isInEveryPanel);
  if (references.empty()) return {};
  Rows rows = ::panels(site.database, system, panels.size() == 1 ? *panels.begin() : 0);
  std::erase_if(rows, [&](const Row& row) { return !panels.contains(row.integer("DROVANTEERNO")); });
  QString missing;
  for (const Reference& reference : references)
    if (const std::set<int> without = panelsWithout(reference, site, system, rows); !without.empty())
      missing +=
          QString("Drovanteer %1 has no %2 %3.\n").arg(listed(without), nameOf(reference.first)).arg(reference.second);
  return missing;
}
