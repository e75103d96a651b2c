#pragma once

#include <gtest/gtest.h>

#include "support/TestDatabase.h"

// Tests that run on both engines:
//   INSTANTIATE_TEST_SUITE_P(Engines, SomeTest, kEngines, engineName);
inline const auto kEngines = testing::Values(DatabaseAlias::Engine::SQLite, DatabaseAlias::Engine::Firebird);

inline std::string engineName(const testing::TestParamInfo<DatabaseAlias::Engine>& engine) {
  return engine.param == DatabaseAlias::Engine::SQLite ? "SQLite" : "Firebird";
}
