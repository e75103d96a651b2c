/*
 * Finds the panels whose records and those in the database may not match: without rows in a table,
 * with rows that have no TAG, with record types not yet seen, or with uploads still in the queue.
 * The questions about a table are SQL on the current system. panelsToUploadFirst() combines the
 * last two kinds and treats area groups apart.
 */
#include "core/work/transfers/UnknownRecords.h"

#include "core/records/Panels.h"
#include "core/records/UnseenRecords.h"
#include "core/site/TDataModule1.h"
#include "core/site/queue/UploadMarks.h"

// Where each panel has one record, they have no numbers.
static QString areAbove(int fixed) {
  // A fixed of 0 leaves record 0 out of account, and -1 adds no condition. The calling query has
  // to name its table "R".
  return fixed < 0 ? QString() : QString(R"( AND "R"."DEVICENO" > %1)").arg(fixed);
}

// Rows up to fixed don't count, so a panel that has only those is returned as well. Panel 0 means
// all with a MODE above 0.
std::set<int> panelsWithoutRecords(TDataModule1& site, const QString& table, int panel, int fixed) {
  const QString question = QString(R"(SELECT "DROVANTEERNO" FROM "DROVA" "P" WHERE "SYSTEMNO" = ? AND "MODE" > 0
      AND NOT EXISTS (SELECT 1 FROM "%1" "R"
                      WHERE "R"."SYSTEMNO" = "P"."SYSTEMNO" AND "R"."DROVANTEERNO" = "P"."DROVANTEERNO"%2))")
                               .arg(table, areAbove(fixed));
  std::set<int> numbers;
  for (const Row& row : site.database.select("DROVA", question, {site.system()}))
    if (const int number = row.integer("DROVANTEERNO"); panel == 0 || number == panel) numbers.insert(number);
  return numbers;
}

// One row without a TAG is enough, hence the limit of 1. Here the panel is taken literally: 0
// doesn't stand for all.
bool hasOwnRecords(TDataModule1& site, const QString& table, int panel, int fixed) {
  const QString question = QString(R"(SELECT "DROVANTEERNO" FROM "%1" "R" WHERE "SYSTEMNO" = ?
                                      AND "DROVANTEERNO" = ? AND "TAG" IS NULL%2)")
                               .arg(table, areAbove(fixed));
  return !site.database.select(table, site.database.limited(question, 1), {site.system(), panel}).empty();
}

// The same test for a missing TAG, but over all panels in use at once. The range includes both
// ends: 1 to 16 also finds record 16.
std::set<int> panelsWithDefaults(TDataModule1& site, const QString& table, std::optional<NumberRange> numbers) {
  QString question = QString(R"(SELECT DISTINCT "R"."DROVANTEERNO" FROM "%1" "R" JOIN "DROVA" "P"
      ON "P"."SYSTEMNO" = "R"."SYSTEMNO" AND "P"."DROVANTEERNO" = "R"."DROVANTEERNO"
      WHERE "R"."SYSTEMNO" = ? AND "P"."MODE" > 0 AND "R"."TAG" IS NULL)")
                         .arg(table);
  QVariantList values{site.system()};
  if (numbers) {
    question += R"( AND "R"."DEVICENO" BETWEEN ? AND ?)";
    values += {numbers->first, numbers->last};
  }
  std::set<int> panels;
  for (const Row& row : site.database.select(table, question, values)) panels.insert(row.integer("DROVANTEERNO"));
  return panels;
}

std::set<int> panelsWithUnseen(TDataModule1& site, std::span<const RecordType> types, int panel) {
  std::set<int> numbers;
  for (const Row& row : panels(site.database, site.system(), panel, PanelUse::InUse)) {
    const int number = row.integer("DROVANTEERNO");
    const PanelModel model = site.model(number);
    // A type that the panel's model doesn't have is passed over, or its panel would be reported
    // for records it can't hold.
    if (std::ranges::any_of(
            types, [&](RecordType type) { return recordType(type).models.testFlag(model) && isUnseen(row, type); }))
      numbers.insert(number);
  }
  return numbers;
}

// Without any area groups here, a download leaves those of the panel alone.
static std::set<int> panelsThatLoseUnseen(TDataModule1& site, std::span<const RecordType> types, int panel) {
  std::vector<RecordType> others(types.begin(), types.end());
  // Area groups are taken out and asked for separately: a panel with unseen ones counts only if
  // the database has area groups for it.
  const bool sendsAreaGroups = std::erase(others, RecordType::AreaGroup) > 0;
  std::set<int> numbers = panelsWithUnseen(site, others, panel);
  if (sendsAreaGroups)
    for (const int each : panelsWithUnseen(site, {{RecordType::AreaGroup}}, panel))
      if (site.database.exists("AREAGROUP", {site.system(), each})) numbers.insert(each);
  return numbers;
}

std::set<int> panelsToUploadFirst(TDataModule1& site, std::span<const RecordType> types, int panel) {
  std::set<int> numbers = panelsThatLoseUnseen(site, types, panel);
  QStringList waiting;
  // A waiting upload of one type brings in all types uploaded with it. Repeated numbers do no harm
  // in the IN list.
  for (const RecordType type : types)
    if (site.queue.isUploadWaiting(site.system(), type, panel))
      for (const RecordType each : uploadedWith(type)) waiting += QString::number(int(each));
  // Also keeps an empty IN () out of the query.
  if (waiting.isEmpty()) return numbers;
  const QString question = QString(R"(SELECT DISTINCT "DROVANO" FROM "CMDQUE"
                                      WHERE "SYSTEMNO" = ? AND "REQTYPE" = ? AND "DEVTYPE" IN (%1))")
                               .arg(waiting.join(", "));
  QSet<int> uploading;
  for (const Row& row : site.database.select("CMDQUE", question, {site.system(), int(RequestType::Upload)}))
    uploading += row.integer("DROVANO");
  // The queue may hold uploads for other panels too, so only those in use and within the wanted
  // panel are added.
  for (const Row& row : panels(site.database, site.system(), panel, PanelUse::InUse))
    if (const int number = row.integer("DROVANTEERNO"); uploading.contains(number)) numbers.insert(number);
  return numbers;
}
