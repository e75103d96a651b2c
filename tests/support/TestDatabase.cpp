#include "support/TestDatabase.h"

#include "database/CreateDatabase.h"

TestDatabase::TestDatabase() {
  alias_.database = folder_.filePath("site.db");
  createDatabase(alias_);
  database_ = std::make_unique<TMyDatabase>(alias_);
}

void TestDatabase::reopen() {
  close();
  database_ = std::make_unique<TMyDatabase>(alias_);
}
