#pragma once

#include <QTemporaryDir>

#include "database/TMyDatabase.h"

// A new database of its own for one test, with the shipped rows; gone with the test.
class TestDatabase {
 public:
  explicit TestDatabase(DatabaseAlias::Engine engine = usualEngine());

  // SQLite. With MORVA_TEST_ENGINE=Firebird every test runs on the other engine.
  static DatabaseAlias::Engine usualEngine();

  TMyDatabase& operator*() { return *database_; }
  TMyDatabase* operator->() { return database_.get(); }
  const DatabaseAlias& alias() const { return alias_; }
  void close() { database_.reset(); }
  void reopen();

 private:
  QTemporaryDir folder_;
  DatabaseAlias alias_;
  std::unique_ptr<TMyDatabase> database_;
};
