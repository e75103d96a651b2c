#include "dbupgrader/server/ServerStructure.h"

#include "core/site/Marks.h"
#include "database/CreateDatabase.h"
#include "database/DatabaseVersion.h"
#include "database/TMyDatabase.h"
#include "database/engines/FirebirdDialect.h"
#include "database/server/TDM_IndexRepair.h"
#include "dbupgrader/run/UpdateContext.h"
#include "dbupgrader/server/UpdateScript.h"

namespace {

const QString kRenamedMark = "renamed field";

std::optional<FieldType> typeOf(int code, int subType) {
  constexpr int kBlob = 261, kTextual = 1;
  static const QHash<int, FieldType> types{{8, FieldType::Integer},  {12, FieldType::Date},     {13, FieldType::Time},
                                           {14, FieldType::Boolean}, {35, FieldType::DateTime}, {37, FieldType::Text}};
  if (code == kBlob) return subType == kTextual ? FieldType::Memo : FieldType::Blob;
  return types.contains(code) ? std::optional(types[code]) : std::nullopt;
}

}  // namespace

QMap<QString, ServerStructure::Table> ServerStructure::read() {
  const QString question = R"(
      SELECT R.RDB$RELATION_NAME AS "TABLE", C.RDB$FIELD_NAME AS "FIELD", F.RDB$FIELD_TYPE AS "TYPE",
             F.RDB$FIELD_SUB_TYPE AS "SUBTYPE", F.RDB$CHARACTER_LENGTH AS "WIDTH",
             (SELECT RDB$COLLATION_NAME FROM RDB$COLLATIONS WHERE RDB$CHARACTER_SET_ID = F.RDB$CHARACTER_SET_ID
              AND RDB$COLLATION_ID = COALESCE(C.RDB$COLLATION_ID, F.RDB$COLLATION_ID)) AS "ORDER"
      FROM RDB$RELATIONS R JOIN RDB$RELATION_FIELDS C ON C.RDB$RELATION_NAME = R.RDB$RELATION_NAME
      JOIN RDB$FIELDS F ON F.RDB$FIELD_NAME = C.RDB$FIELD_SOURCE WHERE R.RDB$SYSTEM_FLAG = 0)";
  QMap<QString, Table> tables;
  for (const Row& row : database_.select("CONFIG", question))
    tables[row.text("TABLE").trimmed()][row.text("FIELD").trimmed()] = {
        typeOf(row.integer("TYPE"), row.integer("SUBTYPE")), row.integer("WIDTH"),
        row.text("ORDER").trimmed() == "UNICODE_CI"};
  return tables;
}

QStringList ServerStructure::tableNames() {
  return read().keys();
}

void ServerStructure::complete() {
  const std::vector<TableSchema>& tables = Schema::instance().tables();
  Transaction transaction(database_);
  const QMap<QString, Table> before = read();
  for (qint64 done = 0; const TableSchema& table : tables) {
    context_.showStep(done++, qint64(tables.size()));
    if (before.contains(table.name)) {
      completeFields(table, before[table.name]);
    } else {
      context_.ShowStatus("Adding the table " + table.name);
      createTable(database_, table);
    }
  }
  // A table that the script still has to change gets its indexes afterwards, when all are rebuilt.
  const QMap<QString, Table> after = read();
  for (const TableSchema& table : tables)
    if (differences(table, after[table.name]).isEmpty()) TDM_IndexRepair(database_).RunIndexScript(table);
  transaction.commit();

  for (const TableSchema& table : tables) copyRenamedFields(table, after[table.name]);
}

void ServerStructure::completeFields(const TableSchema& table, const Table& stored) {
  const auto alter = [&](const QString& how) {
    database_.execute(table.name, "ALTER TABLE " + Dialect::quoted(table.name) + ' ' + how);
  };
  for (const FieldSchema& field : table.fields) {
    const auto found = stored.find(field.name);
    if (found == stored.end()) {
      context_.ShowStatus(QString("Adding the field %1.%2").arg(table.name, field.name));
      alter("ADD " + Dialect::quoted(field.name) + ' ' + FirebirdDialect::columnType(field));
    } else if (field.type == FieldType::Text && found->type == field.type && !table.isKey(field.name)) {
      const bool needsAnyCase = field.anyCase && !found->anyCase;
      if (!needsAnyCase && found->width >= field.width) continue;
      context_.ShowStatus(QString("Changing the field %1.%2").arg(table.name, field.name));
      const int width = std::max(field.width, found->width);
      alter("ALTER " + Dialect::quoted(field.name) + " TYPE " +
            (needsAnyCase ? anyCaseText(width) : QString("VARCHAR(%1)").arg(width)));
    }
  }
}

// A field that is there already gets another collation only by way of a domain.
QString ServerStructure::anyCaseText(int width) {
  const QString name = QString("ANY_CASE_%1").arg(width);
  const QString type = FirebirdDialect::columnType({.width = width, .anyCase = true});
  if (database_.select("CONFIG", "SELECT 1 FROM RDB$FIELDS WHERE RDB$FIELD_NAME = ?", {name}).empty())
    database_.execute("CONFIG", "CREATE DOMAIN " + name + " AS " + type);
  return name;
}

// Gives a renamed field the values of the old one, which stays in the table. That is done once, and a mark notes it
// with the version that this update leads to: later it would fill fields that somebody has emptied since. When the
// update fails, programs of the old version go on writing the old field. So the next run copies all anew, unless the
// script has begun and may have changed the copy. The server takes values for a new field only after the commit that
// has made it.
void ServerStructure::copyRenamedFields(const TableSchema& table, const Table& stored) {
  for (const QString& old : stored.keys()) {
    const QString now = context_.mapping.field(table.name, old), subject = table.name + '.' + old;
    if (table.field(old) || !table.field(now)) continue;
    Marks marks(database_);
    Transaction transaction(database_);
    const auto copied = marks.find(kRenamedMark, subject);
    if (copied && (versionFromText(copied->data) <= context_.currentVersion || hasBegunScript(context_, database_)))
      continue;
    context_.ShowStatus(QString("Copying the field %1 to %2").arg(subject, now));
    const QString rows = copied ? "1 = 1" : "%2 IS NULL AND %3 IS NOT NULL";
    database_.execute(table.name, ("UPDATE %1 SET %2 = %3 WHERE " + rows)
                                      .arg(Dialect::quoted(table.name), Dialect::quoted(now), Dialect::quoted(old)));
    marks.set(kRenamedMark, subject, versionText(context_.updates.target));
    transaction.commit();
  }
}

QStringList ServerStructure::differences() {
  const QMap<QString, Table> stored = read();
  QStringList found;
  for (const TableSchema& table : Schema::instance().tables())
    found += stored.contains(table.name) ? differences(table, stored[table.name])
                                         : QStringList{"The table " + table.name + " is missing."};
  for (const QString& old : stored.keys())
    if (const QString now = context_.mapping.table(old);
        !Schema::instance().find(old) && Schema::instance().find(now) && holdsRows(old))
      found += QString("The table %1 is called %2 now, but still holds rows.").arg(old, now);
  return found;
}

QStringList ServerStructure::differences(const TableSchema& table, const Table& stored) {
  QStringList found;
  for (const FieldSchema& field : table.fields) {
    const Field is = stored.value(field.name);
    if (is.type != field.type || (field.type == FieldType::Text && is.width < field.width))
      found += QString("The field %1.%2 should be %3.").arg(table.name, field.name, FirebirdDialect::columnType(field));
  }
  // A missing key is made with the indexes.
  if (const QStringList key = TDM_IndexRepair(database_).keyOf(table.name); !key.isEmpty() && key != table.key)
    found += QString("The key of %1 should be %2.").arg(table.name, table.key.join(", "));
  return found;
}

bool ServerStructure::holdsRows(const QString& table) {
  return !database_.select("CONFIG", database_.limited("SELECT 1 FROM " + Dialect::quoted(table), 1)).empty();
}
