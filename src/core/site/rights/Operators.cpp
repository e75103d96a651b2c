/*
 * Brings typed passwords into the form they are compared in, and looks up who logs in.
 */
#include "core/site/rights/Operators.h"

#include "database/TMyDatabase.h"
#include "machine/secrets/OperatorPassword.h"

constexpr int kPasswordLength = 20;

QString operatorPassword(const QString& typed) {
  // Capitals come first because they can lengthen the text: ß becomes SS.
  return typed.toUpper().left(kPasswordLength);
}

// Rows of the same name are tried in turn until one passes both tests.
std::optional<Row> FindOperator(TMyDatabase& database, const QString& name, const QString& password) {
  for (const Row& user : database.select("ALUSER", R"(SELECT * FROM "ALUSER" WHERE "NAME" = ?)", {name.toUpper()}))
    if (IsOperatorPassword(operatorPassword(password), user.text("PASSWD")) &&
        database.exists("ALUMENU", {user.value("USERID")}))
      return user;
  return {};
}
