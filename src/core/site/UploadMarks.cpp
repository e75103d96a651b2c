/*
 * Sets and clears TAG on the stored records of a type, to mark changes that are pending. Both
 * operations let Marked work out the table and the condition, then run a single UPDATE. Types
 * whose table is unknown or has no TAG field are passed over silently.
 */
#include "core/site/UploadMarks.h"

#include "database/TMyDatabase.h"

namespace {

RecordType completedAs(RecordType type) {
  return type == RecordType::DoorGroupLow || type == RecordType::DoorGroupHigh ? RecordType::DoorGroup : type;
}

// The marked records of one panel, or of the whole system when the table knows no panels.
struct Marked {
  // Conditions and values must grow in step, since the question marks are filled by position:
  // system first, then the panel if the table has one, then what the caller adds.
  Marked(int system, RecordType type, int panel) : table(recordType(completedAs(type)).table) {
    const TableSchema* schema = table.isEmpty() ? nullptr : Schema::instance().find(table);
    canBeMarked = schema && schema->field("TAG");
    if (!canBeMarked) return;
    values = {system};
    if (schema->field("DROVANTEERNO")) {
      where += R"( AND "DROVANTEERNO" = ?)";
      values += panel;
    }
    hasNumbers = schema->field("DEVICENO");
  }

  QString table;
  QString where = R"( WHERE "SYSTEMNO" = ?)";
  QVariantList values;
  bool canBeMarked = false;
  bool hasNumbers = false;
};

}  // namespace

// Any of the three door group types yields all three, as they share one table.
QList<RecordType> uploadedWith(RecordType type) {
  if (completedAs(type) == RecordType::DoorGroup)
    return {RecordType::DoorGroup, RecordType::DoorGroupLow, RecordType::DoorGroupHigh};
  return {type};
}

void MarkPendingChanges(TMyDatabase& database, int system, RecordType type, int panel, int from, int master) {
  Marked records(system, type, panel);
  if (!records.canBeMarked) return;
  if (records.hasNumbers) {
    // Without a master, the records from a number upwards are marked: from 5 takes 5, 6 and so on.
    // With master 12, only 12 is marked and from is ignored.
    records.where += master == 0 ? R"( AND "DEVICENO" >= ?)" : R"( AND "DEVICENO" = ?)";
    records.values += master == 0 ? from : master;
  }
  database.execute(records.table, "UPDATE \"" + records.table + R"(" SET "TAG" = 'T')" + records.where, records.values);
}

void ClearPendingChanges(TMyDatabase& database, int system, RecordType type, int panel) {
  const Marked records(system, type, panel);
  if (!records.canBeMarked) return;
  // The condition on TAG keeps the update to marked rows, leaving the others unwritten.
  database.execute(records.table,
                   "UPDATE \"" + records.table + R"(" SET "TAG" = 'F')" + records.where + R"( AND "TAG" = 'T')",
                   records.values);
}
