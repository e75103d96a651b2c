/*
 * Changes the records of the one panel under conversion, either one by one through a function or
 * all at once in SQL.
 */
#include "core/conversion/Migration.h"

#include "database/TableFields.h"

void Migration::changeEach(const QString& table, const std::function<Row(const Row& record)>& change) {
  for (const Row& record : rows(table)) {
    const Row fields = change(record);
    if (!fields.isEmpty()) site.database.update(table, keyOf(Schema::instance().table(table), record), fields);
  }
}

// The values are those of the assignments, then those of the condition.
void Migration::updateAll(const QString& table, const QString& assignments, const QString& condition,
                          const QVariantList& values) {
  // The condition gets no brackets here. One with an OR must bring its own, or the AND with the
  // panel's key would bind to its last part alone and records of other panels would change.
  site.database.execute(table,
                        QString(R"(UPDATE "%1" SET %2 WHERE %3 "SYSTEMNO" = ? AND "DROVANTEERNO" = ?)")
                            .arg(table, assignments, condition.isEmpty() ? QString() : condition + " AND"),
                        values + key());
}
