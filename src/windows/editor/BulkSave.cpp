/*
 * Copies fields to the records of a system, a panel or a range of numbers, or creates the records
 * of that range. count() tells how many to expect, and each call of step() handles the next
 * portion in one transaction and returns the total so far. Both ways through step() end in
 * apply(), which leaves out what the panel's model lacks, runs the checks and hands the rest to
 * the store.
 */
#include "windows/editor/BulkSave.h"

#include "database/Dialect.h"

namespace {
constexpr int kRecordsOfStep = 200;
}

BulkSave::BulkSave(TDataModule1& site, const EditorSpec& spec, const QString& table, int system,
                   const BulkSaveOptions& options, const Row& fields, Store store)
    : site_(site),
      spec_(spec),
      schema_(Schema::instance().table(table)),
      system_(system),
      options_(options),
      fields_(fields),
      store_(std::move(store)),
      table_(site.database, table),
      next_(options.FirstNo) {
  QVariantList prefix{system_};
  if (options_.isRange && schema_.isKey("DROVANTEERNO")) prefix += options_.PanelNo;
  // With a key of SYSTEMNO, DROVANTEERNO and DEVICENO the prefix has two values and the range
  // limits the third. If system and panel are the whole key, nothing is left to limit.
  if (options_.isRange && prefix.size() < schema_.key.size())
    table_.setRange(prefix, options_.FirstNo, options_.LastNo);
  else
    table_.setRange(prefix);
}

int BulkSave::count() {
  // Both ends count: 5 to 8 are 4 records. Numbers in a gap are included, as step() counts them
  // too.
  if (options_.CreateNew) return options_.LastNo - options_.FirstNo + 1;
  QString sql = "SELECT COUNT(*) AS \"N\" FROM " + Dialect::quoted(schema_.name) + R"( WHERE "SYSTEMNO" = ?)";
  QVariantList values{system_};
  if (options_.isRange && schema_.isKey("DROVANTEERNO")) {
    sql += R"( AND "DROVANTEERNO" = ?)";
    values += options_.PanelNo;
  }
  if (options_.isRange && schema_.isKey("DEVICENO")) {
    sql += R"( AND "DEVICENO" BETWEEN ? AND ?)";
    values += {options_.FirstNo, options_.LastNo};
  }
  return site_.database.select(schema_.name, sql, values).front().begin()->second.toInt();
}

int BulkSave::step() {
  // Holds the keys of one step, so a caller has to read them before the next.
  lastChanged_.clear();
  Transaction transaction(site_.database);
  if (options_.CreateNew) {
    const ValueKind& kind = spec_.number.of(site_.model(options_.PanelNo));
    // From 1 to 450 the steps end at 200, 400 and 450. next_ outlives the loop and is where the
    // next step goes on.
    for (const int last = std::min(next_ + kRecordsOfStep - 1, options_.LastNo); next_ <= last; ++next_, ++done_) {
      QVariantList key{system_};
      if (schema_.isKey("DROVANTEERNO")) key += options_.PanelNo;
      key += next_;
      // A number in a gap is passed over. One without a record starts from an empty row, so the
      // checks then see just the new fields.
      if (!kind.gap.contains(next_)) apply(key, site_.database.find(schema_.name, key).value_or(Row()));
    }
  } else {
    for (int i = 0; i < kRecordsOfStep && table_.next(); ++i, ++done_) {
      QVariantList key;
      for (const QString& field : schema_.key) key += table_.row().value(field);
      apply(key, table_.row());
    }
  }
  transaction.commit();
  return done_;
}

// A panel gets only the fields that its model has.
Row BulkSave::fieldsFor(PanelModel model) const {
  Row fields = fields_;
  for (const PageSpec& page : spec_.pages)
    for (const GroupSpec& group : page.groups)
      for (const FieldSpec& field : group.fields)
        if (!field.models.testFlag(model))
          for (const QString& column : field.columns) fields.remove(column);
  return fields;
}

void BulkSave::apply(const QVariantList& key, const Row& record) {
  // The panel has to be the second value of the key. Tables without a panel are treated as
  // Drovanteer10.
  const Row fields =
      fieldsFor(schema_.isKey("DROVANTEERNO") ? site_.models.model(system_, key[1].toInt()) : PanelModel::Drovanteer10);
  Row merged = record;
  // The checks judge the whole record as it would become, while the store gets the new fields
  // alone.
  merged.merge(fields);
  for (const SaveCheck& check : spec_.checks)
    if (const QString fault = check.fault(merged, site_); !fault.isEmpty()) {
      // Later faults aren't kept. A refused record still counts in done_, which is how report()
      // finds the number left: 10 done and 7 changed make 3.
      if (refusal_.isEmpty()) refusal_ = fault;
      return;
    }
  store_(key, fields);
  lastChanged_.push_back(key);
  ++changed_;
}

QString BulkSave::report() const {
  QString text = QString("%1 records were changed.").arg(changed_);
  if (!refusal_.isEmpty()) text += QString("\n%1 were left as they are: %2").arg(done_ - changed_).arg(refusal_);
  return text;
}
