/*
 * Walks one table in pages of 500 rows, restricted to rows whose given field is not empty, hands
 * each text to a callback and writes back by key the fields it returns. The total is counted
 * beforehand for the progress display.
 */
#include "dbupgrader/operations/EachRow.h"

#include "database/TFlushTable.h"
#include "database/TMyDatabase.h"
#include "database/TableFields.h"
#include "database/engines/Dialect.h"
#include "dbupgrader/run/UpdateContext.h"

namespace {

constexpr int kPage = 500;

}  // namespace

void changeEachRow(UpdateContext& context, TMyDatabase& database, const TableSchema& table, const QString& field,
                   const std::function<Row(const QString& text)>& changes) {
  const QString hasText = Dialect::quoted(field) + " <> ''";
  const QString count = QString(R"(SELECT COUNT(*) AS "N" FROM %1 WHERE %2)").arg(Dialect::quoted(table.name), hasText);
  const int total = database.select(table.name, count).front().integer("N");
  TFlushTable rows(database, table.name);
  rows.setFields({field});
  rows.setFilter(hasText);
  int done = 0;
  for (Rows page = rows.following(kPage); !page.empty(); page = rows.following(kPage)) {
    // Set before the updates, while the page's last row still matches the filter: a change may
    // empty the field.
    rows.find(keyOf(table, page.back()));
    for (const Row& row : page) {
      context.showStep(++done, total);
      // An empty Row leaves the record as it is.
      if (const Row changed = changes(row.text(field)); !changed.isEmpty())
        database.update(table.name, keyOf(table, row), changed);
    }
  }
  context.showStep(0, 1);
}
