/*
 * Hands out ids within one range. The constructor reads the range's taken ids once and take works
 * from that copy, so an id that something else inserts afterwards isn't seen.
 */
#include "core/site/queue/CommandsAhead.h"

#include "database/TMyDatabase.h"

IdsAhead::IdsAhead(TMyDatabase& database, int system, int first, int last) : firstFree_(first), last_(last) {
  for (const Row& row : database.select("CMDQUE",
                                        R"(SELECT "COMMANDID", "DROVANO", "DATASTR" FROM "CMDQUE" WHERE "SYSTEMNO" = ?
                                           AND "COMMANDID" BETWEEN ? AND ? ORDER BY "SYSTEMNO", "COMMANDID")",
                                        {system, first, last})) {
    taken_ += row.integer("COMMANDID");
    if (row.text("DATASTR") == kAhead) lastOfPanel_[row.integer("DROVANO")] = row.integer("COMMANDID");
  }
}

std::optional<int> IdsAhead::take(int panel) {
  while (taken_.contains(firstFree_)) ++firstFree_;
  // With a range from 5, ids 5 and 7 taken and 7 the panel's last, firstFree_ is 6 but the panel
  // gets 8.
  int id = std::max(firstFree_, lastOfPanel_.value(panel));
  while (taken_.contains(id)) ++id;
  if (id > last_) return std::nullopt;
  taken_ += id;
  return lastOfPanel_[panel] = id;
}
