/*
 * Keeps the NODETYPE of the panels in a hash that is filled by the first question, and again by
 * the first one after a change. The signals only clear current_; the reading waits for
 * GetNodeType.
 */
#include "core/records/PanelModels.h"

#include "database/TMyDatabase.h"

namespace {
constexpr int kNewest = 2;
}

PanelModels::PanelModels(TMyDatabase& database) : database_(database) {
  const auto forget = [this] { current_ = false; };
  connect(&database, &TMyDatabase::written, this, [this](const QString& table) {
    if (table == "DROVA") current_ = false;
  });
  // A rollback may take back rows that were read here within the transaction.
  connect(&database, &TMyDatabase::rolledBack, this, forget);
  connect(&database, &TMyDatabase::changedElsewhere, this, forget);
}

int PanelModels::GetNodeType(int system, int panel) const {
  if (!current_) load();
  return nodeTypes_.value({system, panel}, kNewest);
}

void PanelModels::load() const {
  try {
    // Filled apart, so that an error on the way leaves the former answers whole.
    QHash<std::pair<int, int>, int> read;
    for (const Row& row : database_.select("DROVA", R"(SELECT "SYSTEMNO", "DROVANTEERNO", "NODETYPE" FROM "DROVA")"))
      read.insert({row.integer("SYSTEMNO"), row.integer("DROVANTEERNO")}, row.integer("NODETYPE", kNewest));
    nodeTypes_ = std::move(read);
    current_ = true;
  } catch (const DatabaseError&) {
    // What was known last still holds; the next question tries again.
  }
}
