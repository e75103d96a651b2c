/*
 * Turns the changed fields into a sorted set of type and number pairs, so that two fields naming
 * the same record cause one question. Pairs that are taken to exist everywhere are dropped. For
 * each of the others one query covers the whole span of panel numbers, and its rows are narrowed
 * to the panels asked about. What is left becomes one line of text per reference.
 */
#include "windows/editor/MissingReferences.h"

#include "base/Texts.h"
#include "core/records/AlarmGroupOptions.h"
#include "core/records/UnseenRecords.h"
#include "core/site/TDataModule1.h"

namespace {

using Reference = std::pair<RecordType, int>;

RecordType typeOfTimeZone(int number) {
  // Soft and plain time zones share one run of numbers but are separate record types, so the
  // number alone decides which table is searched.
  const bool isSoft = recordType(RecordType::SoftTimeZone).drovanteer10.contains(number);
  return isSoft ? RecordType::SoftTimeZone : RecordType::TimeZone;
}

std::set<Reference> referencesIn(const EditorSpec& spec, const Row& changes) {
  std::set<Reference> all;
  for (const FieldSpec* field : spec.allFields()) {
    const int number = changes.integer(field->name());
    if (field->look.list == &TTimeZoneSrchlst) all.emplace(typeOfTimeZone(number), number);
    if (field->look.list == &TAlarmGrpSrchlst) all.emplace(RecordType::AlarmGroup, number);
    // The named column tells the two apart and the last one holds the number: 1 with 5 means area
    // group 5, 0 with 5 means area 5.
    if (field->control == FieldControl::AreaOrGroup)
      all.emplace(number != 0 ? RecordType::AreaGroup : RecordType::Area, changes.integer(field->columns.back()));
  }
  return all;
}

bool isInEveryPanel(const Reference& reference) {
  constexpr int kAlways = 0, kService = 25, kAllAreas = 1;
  const auto [type, number] = reference;
  // The limits differ by type: area group 1 passes without a lookup, while area 1 is looked up.
  return type == RecordType::AlarmGroup  ? number <= kFixedAlarmGroups
         : type == RecordType::AreaGroup ? number <= kAllAreas
         : type == RecordType::Area      ? number == 0
                                         : number == kAlways || number == kService;
}

// V8 panels have no area groups, and name areas in another way.
bool isSentTo(PanelModel model, RecordType type) {
  // Areas borrow the models of area groups, so a model without area groups isn't reported for
  // areas either.
  return recordType(type == RecordType::Area ? RecordType::AreaGroup : type).models.testFlag(model);
}

// One question for all panels.
std::set<int> panelsWithout(const Reference& reference, TDataModule1& site, int system, const std::set<int>& panels) {
  const auto [type, number] = reference;
  const QString question = QString(R"(SELECT "DROVANTEERNO", "UNSEEN" FROM "DROVA" "P"
      WHERE "SYSTEMNO" = ? AND "DROVANTEERNO" BETWEEN ? AND ?
      AND NOT EXISTS (SELECT 1 FROM "%1" "R" WHERE "R"."SYSTEMNO" = "P"."SYSTEMNO"
                      AND "R"."DROVANTEERNO" = "P"."DROVANTEERNO" AND "R"."DEVICENO" = ?))")
                               .arg(recordType(type).table);
  std::set<int> without;
  // The query spans the lowest to the highest panel: for panels 2 and 7 it can also return 5,
  // which contains() drops below.
  for (const Row& row : site.database.select("DROVA", question, {system, *panels.begin(), *panels.rbegin(), number})) {
    const int panel = row.integer("DROVANTEERNO");
    if (panels.contains(panel) && isSentTo(site.model(panel), type) && wasUploaded(row, type)) without.insert(panel);
  }
  return without;
}

QString nameOf(RecordType type) {
  return type == RecordType::AlarmGroup  ? "alarm group"
         : type == RecordType::AreaGroup ? "area group"
         : type == RecordType::Area      ? "area"
                                         : "time zone";
}

}  // namespace

QString missingReferences(const EditorSpec& spec, const Row& changes, TDataModule1& site, int system,
                          const std::set<int>& panels) {
  QString missing;
  // panelsWithout() reads the first and last panel of the set, so an empty set must not get that
  // far.
  if (panels.empty()) return missing;
  for (const Reference& reference : referencesIn(spec, changes)) {
    if (isInEveryPanel(reference)) continue;
    const std::set<int> without = panelsWithout(reference, site, system, panels);
    if (!without.empty())
      missing +=
          QString("Drovanteer %1 has no %2 %3.\n").arg(listed(without), nameOf(reference.first)).arg(reference.second);
  }
  return missing;
}
