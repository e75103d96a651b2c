#include "backupkeeper/jobs/whole/LastPassages.h"

#include "database/DatabaseVersion.h"
#include "database/TableFields.h"
#include "database/engines/Dialect.h"

namespace {

bool canTell(auto& database) {
  return checkDatabaseVersion(database).age == DatabaseVersion::Age::Same;
}

QHash<int, QString> systemsOf(TMyDatabase& database) {
  QHash<int, QString> systems;
  for (const Row& system : database.rows("ALRMSYS")) systems[system.integer("SYSTEMNO")] = system.text("DESCRIPTION");
  return systems;
}

}  // namespace

LastPassages::LastPassages(const DatabaseAlias& alias, const QDateTime& since) {
  try {
    read(alias, since);
  } catch (const DatabaseError&) {
    // It may be ruined, and is restored for that.
  }
}

void LastPassages::read(const DatabaseAlias& alias, const QDateTime& since) {
  if (!since.isValid() || !canTell(alias)) return;
  TMyDatabase database(alias);
  systems_ = systemsOf(database);
  const QString question = QString(R"(SELECT %1 FROM "%2" WHERE "LSTDR_HEARD" >= ?)")
                               .arg(Dialect::quoted(fieldNames(Schema::instance().table("PASSAGES"))));
  const QDateTime first = since.addDays(-1);  // a panel may have told later what it had kept before the backup
  Rows passages = database.select("PASSAGES", question.arg("PASSAGES"), {first});
  std::ranges::move(database.select("USERS", question.arg("USERS"), {first}), std::back_inserter(passages));
  passages_ = std::move(passages);
}

// The backup may be that of another site.
bool LastPassages::store(TMyDatabase& restored) const try {
  if (!passages_ || !canTell(restored) || systemsOf(restored) != systems_) return false;
  Transaction transaction(restored);
  for (const Row& passage : *passages_)
    if (!restored.update("USERS", {passage.value("SYSTEMNO"), passage.value("DEVICENO")}, passage))
      restored.upsert("PASSAGES", passage);  // until he has a record
  transaction.commit();
  return true;
} catch (const DatabaseError&) {
  return false;
}
