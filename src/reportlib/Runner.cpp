#include "reportlib/Runner.h"

#include <QCollator>
#include <functional>

#include "database/TFlushTable.h"
#include "database/TMyDatabase.h"

namespace {

// The report of the systems themselves is the only one that goes beyond the current system.
bool isOfOneSystem(const TableSchema& table) {
  return table.key.size() > 1 && table.key.first() == "SYSTEMNO";
}

QVariantList prefixOf(const TableSchema& table, const ReportRun& run) {
  QVariantList prefix;
  if (isOfOneSystem(table)) prefix += run.system;
  if (run.panel != 0 && table.key.value(1) == "DROVANTEERNO") prefix += run.panel;
  return prefix;
}

// What the key can answer becomes the cursor's range, the rest its filter.
void narrow(TFlushTable& cursor, const ReportRun& run) {
  const TableSchema& table = cursor.table();
  QVariantList values;
  QStringList conditions;
  cursor.setRange(prefixOf(table, run));
  if (table.isKey("DEVICENO") && (run.first > 0 || run.last < ReportRun::kLastNumber)) {
    // With "+ 0" the index goes on from the cursor's place, and doesn't search from the lower end at every step.
    conditions += R"("DEVICENO" + 0 >= ? AND "DEVICENO" <= ?)";
    values << run.first << run.last;
  }
  if (!run.department.isEmpty() && table.field("DEPARTMENT")) {
    conditions += R"("DEPARTMENT" = ?)";
    values += run.department;
  }
  if (!run.condition.sql.isEmpty()) {
    conditions += '(' + run.condition.sql + ')';
    values += run.condition.values;
  }
  cursor.setFilter(conditions.join(" AND "), values);
}

QStringList orderOf(const ReportSpec& spec, const ReportRun& run, const TableSchema& table) {
  QStringList order = spec.order;
  if (run.sortByDepartment && table.field("DEPARTMENT")) order += "DEPARTMENT";
  if (run.sortByName && table.field("LAST_NAME"))
    order << "LAST_NAME"
          << "FIRST_NAME";
  return order;
}

QStringList fieldsToRead(const ReportSpec& spec, const TableSchema& table) {
  QStringList fields = table.key;
  for (const report::FieldUse& use : spec.fields())
    if (use.table == table.name) fields += use.field;
  fields.removeDuplicates();
  return fields;
}

void walkByKey(ReportData& data, const QString& table, const QStringList& fields, const EachRow& each) {
  TFlushTable cursor(data.database, table);
  narrow(cursor, data.run);
  cursor.setFields(fields);
  const QVariantList prefix = prefixOf(cursor.table(), data.run);
  const bool canJump = data.run.first > 0 && cursor.table().key.value(prefix.size()) == "DEVICENO";
  for (bool isOnRow = canJump ? cursor.findNearest(prefix + QVariantList{data.run.first}) : cursor.first(); isOnRow;
       isOnRow = cursor.next()) {
    data.stopIfCancelled();
    each(cursor.row());
  }
}

// Nothing comes first, and texts count without regard to case.
bool comesBefore(const QCollator& texts, const QVariantList& a, const QVariantList& b) {
  for (qsizetype i = 0; i < a.size(); ++i) {
    if (a[i].typeId() == QMetaType::QString || b[i].typeId() == QMetaType::QString) {
      if (const int order = texts.compare(a[i].toString(), b[i].toString())) return order < 0;
    } else if (a[i].isNull() != b[i].isNull()) {
      return a[i].isNull();
    } else if (!a[i].isNull() && a[i] != b[i]) {
      return QVariant::compare(a[i], b[i]) == QPartialOrdering::Less;
    }
  }
  return false;
}

struct Place {
  QVariantList key;
  Row row;
};

// No index has these orders, and a sort by the database would keep one read open for the whole report. So the keys are
// sorted here. Small rows are kept with them; those with photos or memos would take too much memory, and are read again
// one by one.
void walkSorted(ReportData& data, const TableSchema& table, const QStringList& order, const QStringList& fields,
                const EachRow& each) {
  const QStringList sortKey = order + table.key;
  const bool areSmall = std::ranges::none_of(fields, [&](const QString& name) {
    const FieldType type = table.field(name)->type;
    return type == FieldType::Blob || type == FieldType::Memo;
  });
  QStringList first = areSmall ? sortKey + fields : sortKey;
  first.removeDuplicates();
  std::vector<Place> places;
  walkByKey(data, table.name, first, [&](const Row& row) {
    Place& place = places.emplace_back();
    for (const QString& field : sortKey) place.key += row.value(field);
    if (areSmall) place.row = row;
  });
  QCollator texts;  // whoever looks for an "Ö" looks beside the "O"
  texts.setCaseSensitivity(Qt::CaseInsensitive);
  std::ranges::sort(places, std::bind_front(comesBefore, std::cref(texts)), &Place::key);

  TFlushTable cursor(data.database, table.name);
  cursor.setFields(fields);
  for (const Place& place : places) {
    data.stopIfCancelled();
    if (areSmall)
      each(place.row);
    else if (cursor.find(place.key.last(table.key.size())))
      each(cursor.row());
  }
}

}  // namespace

void walkRows(const ReportSpec& spec, ReportData& data, const EachRow& each) {
  const TableSchema& table = Schema::instance().table(spec.table);
  const QStringList order = orderOf(spec, data.run, table), fields = fieldsToRead(spec, table);
  const EachRow kept = [&](const Row& row) {
    if (spec.keeps.holds(Record::of(row, data))) each(row);
  };
  if (order.isEmpty())
    walkByKey(data, table.name, fields, kept);
  else
    walkSorted(data, table, order, fields, kept);
}

void runReport(const ReportSpec& spec, ReportData& data, PageFile& pages) {
  report::Composer composer(spec.layout, data, pages);
  bool isEmpty = true;
  (spec.rows ? spec.rows : walkRows)(spec, data, [&](const Row& row) {
    isEmpty = false;
    composer.add(row);
  });
  if (!isEmpty || !data.run.leavesOutEmpty) composer.finish();
}
