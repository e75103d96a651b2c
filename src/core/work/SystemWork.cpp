#include "core/work/SystemWork.h"

#include "core/site/TDataModule1.h"
#include "database/Dialect.h"

namespace {

constexpr int kRowsOfStep = 2000;
constexpr int kUsersOfStep = 500;
constexpr int kGroupBytes = 3;  // of each panel, in a user's GROUPS
constexpr const char* kSystems = "ALRMSYS";

QStringList catalogue(TMyDatabase& database, const QString& condition) {
  QStringList names;
  for (const Row& row :
       database.select("TABLES", R"(SELECT "FILENAME" FROM "TABLES" WHERE )" + condition + R"( ORDER BY "PLACE")"))
    if (const TableSchema* table = Schema::instance().find(row.text("FILENAME")); table && table->isKey("SYSTEMNO"))
      names += table->name;
  return names;
}

QString panelField(const TableSchema& table) {
  return table.field("DROVANTEERNO") ? "DROVANTEERNO" : "DROVANO";
}

}  // namespace

SystemWork SystemWork::copySystem(TDataModule1& site, int from, int to, const QString& description) {
  SystemWork work(site, from, &SystemWork::copyPart);
  work.target_ = to;
  work.description_ = description;
  work.tables_ = catalogue(site.database, R"("SYSCOPY" = 'T')");
  work.tables_.removeAll(kSystems);
  work.tables_ += kSystems;
  return work;
}

// What refers to other records goes before them.
SystemWork SystemWork::deleteSystem(TDataModule1& site, int system) {
  SystemWork work(site, system, &SystemWork::deletePart);
  for (const QString& table : catalogue(site.database, R"("SYSDELETE" IN ('system', 'both'))"))
    work.tables_.prepend(table);
  return work;
}

SystemWork SystemWork::deletePanel(TDataModule1& site, int system, int panel) {
  SystemWork work(site, system, &SystemWork::deleteOfPanel);
  work.panel_ = panel;
  for (const QString& table : catalogue(site.database, R"("SYSDELETE" = 'both')")) work.tables_.prepend(table);
  work.tables_.prepend("USERS");
  return work;
}

bool SystemWork::step() {
  if (place_ >= tables_.size()) return false;
  Transaction transaction(site_.database);
  (this->*work_)(Schema::instance().table(tables_[place_]));
  transaction.commit();
  if (std::exchange(tableDone_, false)) {
    ++place_;
    next_.reset();
  }
  return true;
}

// The next rows by the second field of the key: one panel's, or a range of numbers.
std::optional<SystemWork::Part> SystemWork::nextPart(const TableSchema& table) {
  const QString system = R"(WHERE "SYSTEMNO" = ?)";
  if (table.key.size() == 1) {
    if (std::exchange(next_, 0)) return std::nullopt;
    return Part{system, {system_}};
  }
  const QString field = Dialect::quoted(table.key[1]);
  const Rows rows = site_.database.select(
      table.name,
      QString("SELECT MIN(%1) AS %1 FROM %2 %3 AND %1 >= ?").arg(field, Dialect::quoted(table.name), system),
      {system_, next_.value_or(INT_MIN)});
  if (rows.empty() || rows.front().isNothing(table.key[1])) return std::nullopt;
  const int first = rows.front().integer(table.key[1]);
  const int last = table.key[1] == "DROVANTEERNO" ? first : first + kRowsOfStep - 1;
  next_ = last + 1;
  return Part{system + " AND " + field + " BETWEEN ? AND ?", {system_, first, last}};
}

void SystemWork::copyPart(const TableSchema& table) {
  if (table.name == kSystems) {
    Row system = site_.database.find(kSystems, {system_}).value_or(Row());
    system.merge({{"SYSTEMNO", target_}, {"LIVESYSTEM", false}});
    if (!description_.isEmpty()) system.set("DESCRIPTION", description_);
    site_.database.insert(kSystems, system);
    tableDone_ = true;
    return;
  }
  // Rows that a system of this number left behind.
  if (!next_) site_.database.remove(table.name, {target_});
  const auto part = nextPart(table);
  if (!part) {
    tableDone_ = true;
    return;
  }
  QStringList rest;
  for (const FieldSchema& field : table.fields)
    if (field.name != "SYSTEMNO") rest += field.name;
  site_.database.execute(table.name,
                         QString(R"(INSERT INTO %1 ("SYSTEMNO", %2) SELECT CAST(? AS INTEGER), %2 FROM %1 )")
                                 .arg(Dialect::quoted(table.name), Dialect::quoted(rest)) +
                             part->where,
                         QVariantList{target_} + part->values);
}

void SystemWork::deletePart(const TableSchema& table) {
  const auto part = nextPart(table);
  if (part)
    site_.database.execute(table.name, "DELETE FROM " + Dialect::quoted(table.name) + ' ' + part->where, part->values);
  else if (table.name == "CMDQUE")
    site_.queue.removeAll(system_);  // what the queue remembers of them
  tableDone_ = !part;
}

void SystemWork::deleteOfPanel(const TableSchema& table) {
  if (table.name == "USERS") return ClearPanelGroups();
  tableDone_ = true;
  if (table.name == "CMDQUE") return site_.queue.removeAll(system_, panel_);
  site_.database.execute(table.name,
                         QString(R"(DELETE FROM %1 WHERE "SYSTEMNO" = ? AND %2 = ?)")
                             .arg(Dialect::quoted(table.name), Dialect::quoted(panelField(table))),
                         {system_, panel_});
}

// Users lose their groups in the panel.
void SystemWork::ClearPanelGroups() {
  const Rows users = site_.database.select(
      "USERS",
      site_.database.limited(R"(SELECT "DEVICENO", "GROUPS" FROM "USERS" WHERE "SYSTEMNO" = ? AND "DEVICENO" >= ?
                                ORDER BY "SYSTEMNO", "DEVICENO")",
                             kUsersOfStep),
      {system_, next_.value_or(0)});
  for (const Row& user : users) {
    next_ = user.integer("DEVICENO") + 1;
    QByteArray groups = user.bytes("GROUPS");
    const qsizetype at = (panel_ - 1) * kGroupBytes;
    if (groups.size() < at + kGroupBytes || groups.mid(at, kGroupBytes) == QByteArray(kGroupBytes, '\0')) continue;
    groups.replace(at, kGroupBytes, QByteArray(kGroupBytes, '\0'));
    site_.database.update("USERS", {system_, user.integer("DEVICENO")}, {{"GROUPS", groups}});
  }
  tableDone_ = int(users.size()) < kUsersOfStep;
}
