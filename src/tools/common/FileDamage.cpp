#include "tools/common/FileDamage.h"

#include <QSqlQuery>

#include "database/engines/SqliteDialect.h"

QStringList fileDamage(QSqlDatabase& database) {
  QSqlQuery check(database);
  check.setForwardOnly(true);
  check.exec("PRAGMA quick_check");
  QStringList found;
  while (check.next()) found += check.value(0).toString();
  found.removeAll("ok");
  if (!check.lastError().isValid()) return found;
  const DatabaseError error = SqliteDialect().error(check.lastError());
  if (error.kind() != DatabaseError::Kind::Damaged) throw error;
  return found << error.message();
}
