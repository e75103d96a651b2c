/*
 * Keeps answers by table and question, and goes to the database only for those it lacks. A write
 * drops the answers about its table; a rollback or a change from elsewhere drops them all.
 */
#include "core/records/RememberedRows.h"

#include "database/TMyDatabase.h"

constexpr int kMostAnswers = 10'000;  // about each table

RememberedRows::RememberedRows(TMyDatabase& database) : database_(database) {
  const auto forget = [this] { answers_.clear(); };
  connect(&database, &TMyDatabase::written, this, [this](const QString& table) { answers_.remove(table); });
  connect(&database, &TMyDatabase::rolledBack, this, forget);
  connect(&database, &TMyDatabase::changedElsewhere, this, forget);
}

Rows RememberedRows::select(const QString& table, const QString& sql, const QVariantList& values) {
  QString question = sql;
  // The line break parts the values: 1 and 23 must not make the same question as 12 and 3.
  for (const QVariant& value : values) question += '\n' + value.toString();
  if (const auto& known = answers_[table]; known.contains(question)) return known[question];
  const Rows rows = database_.select(table, sql, values);
  QHash<QString, Rows>& answers = answers_[table];
  // The age of answers isn't known, so a full table starts again from nothing.
  if (answers.size() >= kMostAnswers) answers.clear();
  return *answers.insert(question, rows);
}
