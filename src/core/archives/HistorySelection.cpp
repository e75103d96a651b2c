/*
 * Turns a system, a kind of history and two times into SQL, and counts, pages through or deletes
 * the rows that match. The condition comes from where(), so counting, reading and deleting agree
 * on the limits; deleting also spares events that still have a row in ALARMAC. Deleting goes by
 * age and reading by key, and both continue from the last row seen instead of counting an offset.
 */
#include "core/archives/HistorySelection.h"

#include "base/LocalTime.h"
#include "database/TMyDatabase.h"
#include "database/TableFields.h"
#include "database/engines/Dialect.h"
#include "database/longwork/Steps.h"

namespace {

constexpr int kEventsAtOnce = 50;

using Sql = HistorySelection::Sql;

Sql where(const HistorySelection& selection, const QString& date) {
  Sql sql{R"( WHERE "SYSTEMNO" = ?)", {selection.system}};
  if (!selection.from.isNull()) {
    sql.text += " AND " + date + " >= ?";
    sql.values += onTheWall(selection.from);
  }
  if (!selection.to.isNull()) {
    sql.text += " AND " + date + " <= ?";
    // Stretches the limit to the last millisecond of its second: 18:00:05.250 gets 749 ms more and
    // becomes 18:00:05.999.
    sql.values += onTheWall(selection.to).addMSecs(999 - selection.to.time().msec());
  }
  return sql;
}

Sql where(const HistorySelection& selection) {
  return where(selection, Dialect::quoted(selection.table().date));
}

// Compares a compound key field by field. For fields A, B and key 5, 7 it gives "A" >= ? AND ("A"
// > ? OR "B" > ?) with 5, 5, 7, so the first value is bound twice. Needs at least one field, and a
// value for each.
Sql laterThan(const QStringList& fields, const QVariantList& key) {
  const QString first = Dialect::quoted(fields.first());
  if (fields.size() == 1) return {first + " > ?", key};
  const Sql rest = laterThan(fields.mid(1), key.mid(1));
  return {QString("%1 >= ? AND (%1 > ? OR %2)").arg(first, rest.text), QVariantList(2, key.first()) + rest.values};
}

// With "AGE" as the engine stores it, to go on from there.
Rows oldestToRemove(TMyDatabase& database, const HistorySelection& selection, const QVariant& since) {
  const HistoryTable& table = selection.table();
  const QString age = Dialect::quoted(table.byAge);
  HistorySelection rest = selection;
  // Dropping `from` loses nothing: `since` is the age of a row that had already met it.
  if (!since.isNull() && table.byAge == table.date) rest.from = {};  // of two limits an index takes only one
  Sql sql = where(rest);
  if (!since.isNull()) {
    // Not ">": rows of the same age may have been left behind when the chunk was full.
    sql.text += " AND " + age + " >= ?";
    sql.values += since;
  }
  // Left out by the query itself; a chunk full of spared rows would come back unchanged at the
  // same age.
  if (selection.history == History::Events)
    sql.text += R"( AND NOT EXISTS (SELECT 1 FROM "ALARMAC" "P" WHERE "P"."SYSTEMNO" = "ALARM"."SYSTEMNO"
                                    AND "P"."ALARMNUMBER" = "ALARM"."ALARMNUMBER"))";
  const QString select = QString(R"(SELECT %1, %2 AS "AGE" FROM "%3" %4 ORDER BY "SYSTEMNO", %2)")
                             .arg(Dialect::quoted(table.schema().key), age, table.name, sql.text);
  return database.select(table.name, database.limited(select, kEventsAtOnce), sql.values);
}

}  // namespace

// For events `byAge` and `date` are one field, on which oldestToRemove() bases its choice of
// limits. The journal goes by DEVICENO, and so keeps both time limits.
const HistoryTable& historyTable(History history) {
  static const HistoryTable events{"ALARM", "ALARMDATE", "ALARMDATE", "", "events", 1000};
  static const HistoryTable journal{"USRJRNL", "CHANGEDATE", "DEVICENO", "jrnl_", "user journals", 100};  // photos
  return history == History::Events ? events : journal;
}

QVariantList HistoryTable::keyOf(const Row& row) const {
  return ::keyOf(schema(), row);
}

qint64 HistorySelection::count(TMyDatabase& database) const {
  const Sql sql = where(*this);
  return database
      .select(table().name, R"(SELECT COUNT(*) AS "N" FROM )" + Dialect::quoted(table().name) + sql.text, sql.values)
      .front()
      .integer("N");
}

bool HistorySelection::holdsPendingAlarms(TMyDatabase& database) const {
  if (history != History::Events) return false;
  const Sql sql = where(*this);
  return !database
              .select("ALARMAC", database.limited(R"(SELECT "ALARMNUMBER" FROM "ALARMAC")" + sql.text, 1), sql.values)
              .empty();
}

qint64 HistorySelection::remove(LongJob::Worker& worker) const {
  TMyDatabase& database = worker.database();
  const qint64 total = count(database);
  worker.report("Deleting Records from main table...");
  qint64 removed = 0;
  QVariant since;
  Steps::write(worker, [&] {
    const Rows rows = oldestToRemove(database, *this, since);
    for (const Row& row : rows) database.remove(table().name, table().keyOf(row));
    if (!rows.empty()) since = rows.back().value("AGE");
    worker.report(removed += qint64(rows.size()), total);
    // Only a full chunk asks for another step: 120 rows go as 50, 50 and 20, and 100 rows need a
    // third, empty one.
    return rows.size() == kEventsAtOnce;
  });
  return removed;
}

HistorySelection::Sql HistorySelection::behind(const QVariantList& key) const {
  // A bare date would make the engine take the index by date, and sort the whole selection for every chunk.
  Sql sql = where(*this, QString("COALESCE(%1, NULL)").arg(Dialect::quoted(table().date)));
  const QStringList& fields = table().schema().key;
  // The key's first field is skipped, since where() already holds the rows to one system.
  if (!key.isEmpty()) {
    const Sql later = laterThan(fields.mid(1), key.mid(1));
    sql.text += " AND " + later.text;
    sql.values += later.values;
  }
  sql.text += " ORDER BY " + Dialect::quoted(fields);
  return sql;
}

QString dateTimeText(const QDateTime& time) {
  // Midnight means 00:00:00.000 exactly; half a second later the time is shown.
  return time.toString(time.time() == QTime(0, 0) ? "dd/MM/yyyy" : "dd/MM/yyyy HH:mm:ss");
}
