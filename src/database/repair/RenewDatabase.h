#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "machine/DatabaseAlias.h"

class TMyDatabase;

// A table of which not everything could be read.
struct LostRecords {
  QString table;
  std::optional<int> count;  // nothing: not known; it may have had none
};

struct Renewed {
  QString oldFile;
  std::vector<LostRecords> losses;
};

struct RenewalSteps {
  // What either throws ends the work, and the old database stays.
  std::function<void(const QString& table, int percentOfAll)> progress = [](const QString&, int) {};
  std::function<void(TMyDatabase& fresh, const Renewed&)> beforeSwap = [](TMyDatabase&, const Renewed&) {};
};

// The repair: copies everything readable into a new file, which takes the place of the old one as replaceDatabase()
// tells. The old file stays beside it. Fails as damaged when not one record can be read.
Renewed renewDatabase(const DatabaseAlias& alias, const RenewalSteps& steps = {});

// The same for a database of an older version, which keeps its own tables and fields: only the update knows where their
// values belong, and that also brings back the shipped rows that are lost.
Renewed renewOlderDatabase(const DatabaseAlias& alias, const RenewalSteps& steps = {});
