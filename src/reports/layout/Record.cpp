/*
 * Gives a report its data while it runs: small tables, descriptions and the row last found in each
 * table are kept, so that printing many rows doesn't repeat the same queries. Record reads the
 * fields of the row being printed and turns them into text.
 */
#include "reports/layout/Record.h"

#include "database/TMyDatabase.h"

ReportData::ReportData(TMyDatabase& database, const ReportRun& run, std::function<void()> stopIfCancelled)
    : database(database), run(run), models(database), stopIfCancelled(std::move(stopIfCancelled)) {}

const Rows& ReportData::list(const QString& table) {
  // Adding to a std::map moves none of its entries, so lists handed out earlier stay valid.
  const auto known = lists_.find(table);
  return known != lists_.end() ? known->second : lists_.emplace(table, database.rows(table)).first->second;
}

QString ReportData::description(const QString& table, int code) {
  if (!descriptions_.contains(table)) {
    const QString key = Schema::instance().table(table).key.first();
    QHash<int, QString> texts;
    for (const Row& row : list(table)) texts[row.integer(key)] = row.text("DESCRIPTION");
    descriptions_[table] = texts;
  }
  // An unknown code gives an empty text.
  return descriptions_[table].value(code);
}

Row ReportData::find(const QString& table, const QVariantList& key) {
  if (const auto last = lastFound_.constFind(table); last != lastFound_.cend() && last->first == key)
    return last->second;
  // A key with a null part can't match, so the database isn't asked. The row then gets all the
  // table's fields as nulls, or Record::value() would throw. Misses are remembered as well.
  const bool isWhole = std::ranges::none_of(key, &QVariant::isNull);
  Row row = isWhole ? database.find(table, key).value_or(Row()) : Row();
  if (row.isEmpty())
    for (const FieldSchema& field : Schema::instance().table(table).fields) row.append(field.name, {});
  lastFound_[table] = {key, row};
  return row;
}

Record Record::of(const Row& row, ReportData& data) {
  // A row that names no panel keeps the default model.
  if (!row.has("DROVANTEERNO")) return {row, data};
  return {row, data, data.models.model(row.integer("SYSTEMNO"), row.integer("DROVANTEERNO"))};
}

const QVariant& Record::value(const QString& field) const {
  const QVariant& found = row.value(field);
  // A null is fine if the row has the field; only a field that was never read is an error.
  if (found.isNull() && !row.has(field)) throw std::logic_error("The field " + field.toStdString() + " wasn't read");
  return found;
}

QString Record::text(const QString& field) const {
  const QVariant& found = value(field);
  if (found.isNull()) return {};
  switch (found.typeId()) {
    case QMetaType::Bool:
      return found.toBool() ? "True" : "False";
    case QMetaType::QDate:
      return found.toDate().toString("dd/MM/yyyy");
    case QMetaType::QTime:
      return found.toTime().toString("HH:mm:ss");
    case QMetaType::QDateTime:
      return found.toDateTime().toString("dd/MM/yyyy HH:mm:ss");
    default:
      return found.toString();
  }
}
