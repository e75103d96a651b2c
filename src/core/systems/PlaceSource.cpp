#include "core/systems/PlaceSource.h"

#include "core/users/UserGroups.h"

SnapshotSource::SnapshotSource(const DatabaseAlias& alias, const Place& place) : PlaceSource(place), snapshot_(alias) {
  requirePlace(snapshot_, place);
  for (const UnfinishedPlace& unfinished : unfinishedPlaces(snapshot_))
    if (unfinished.place.system == place.system && unfinished.place.isPanel())
      unfinishedPanels_.push_back(unfinished.place.panel);
}

PlaceSource::Walk SnapshotSource::walk(const TableSchema& table) {
  Row having{{"SYSTEMNO", place().system}};
  if (place().isPanel() && table.field("DROVANTEERNO")) having.set("DROVANTEERNO", place().panel);
  const auto rows = std::make_shared<Snapshot::Walk>(snapshot_.walk(table.name, having));
  return [this, rows, areUsers = table.name == "USERS"] {
    std::optional<Row> row = rows->next();
    if (unfinishedPanels_.empty()) return row;
    while (row && std::ranges::count(unfinishedPanels_, row->integer("DROVANTEERNO"))) row = rows->next();
    if (row && areUsers)
      for (const int panel : unfinishedPanels_)
        if (const auto groups = groupsWithout(row->bytes("GROUPS"), panel)) row->set("GROUPS", *groups);
    return row;
  };
}

std::optional<Row> SnapshotSource::nameOfUser(int user) {
  return storedNameOfUser(snapshot_, place().system, user);
}
