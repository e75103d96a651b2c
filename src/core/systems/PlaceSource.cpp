/*
 * Reads a system's or a panel's rows from one snapshot, so all tables show the same moment. The
 * constructor lists the system's panels that are unfinished in that snapshot; walk then skips
 * their rows and takes them out of the users' groups.
 */
#include "core/systems/PlaceSource.h"

#include "core/users/UserGroups.h"
#include "database/engines/Dialect.h"

namespace {

constexpr int kUsualField = 5;  // bytes, with its share of the key's index

}  // namespace

SnapshotSource::SnapshotSource(const DatabaseAlias& alias, const Place& place) : PlaceSource(place), snapshot_(alias) {
  requirePlace(snapshot_, place);
  for (const UnfinishedPlace& unfinished : unfinishedPlaces(snapshot_))
    if (unfinished.place.system == place.system && unfinished.place.isPanel())
      unfinishedPanels_.push_back(unfinished.place.panel);
}

PlaceSource::Walk SnapshotSource::walk(const TableSchema& table) {
  Row having{{"SYSTEMNO", place().system}};
  if (place().isPanel() && table.field("DROVANTEERNO")) having.set("DROVANTEERNO", place().panel);
  // Shared because a std::function must be copyable; its copies go on from one position. The walk
  // also uses this source, which must outlive it.
  const auto rows = std::make_shared<Snapshot::Walk>(snapshot_.walk(table.name, having));
  return [this, rows, areUsers = table.name == "USERS"] {
    std::optional<Row> row = rows->next();
    if (unfinishedPanels_.empty()) return row;
    while (row && std::ranges::count(unfinishedPanels_, row->integer("DROVANTEERNO"))) row = rows->next();
    // A user belongs to the system and stays, but must not refer to a panel that is left out.
    if (row && areUsers)
      for (const int panel : unfinishedPanels_)
        if (const auto groups = groupsWithout(row->bytes("GROUPS"), panel)) row->set("GROUPS", *groups);
    return row;
  };
}

std::optional<Row> SnapshotSource::nameOfUser(int user) {
  return storedNameOfUser(snapshot_, place().system, user);
}

// Twice: until the snapshot ends, the engine's log holds them too.
qint64 SnapshotSource::roomFor(const TableSchema& table) {
  const bool knowsPanels = place().isPanel() && table.field("DROVANTEERNO");
  // A table of 12 fields counts 60 bytes a row, so 1000 rows without blobs give 60,000, and
  // 120,000 once doubled. TOTAL gives 0 where SUM would give null.
  QString bytes = QString("COUNT(*) * %1").arg(kUsualField * std::ssize(table.fields));
  for (const FieldSchema& field : table.fields)
    if (field.type == FieldType::Blob) bytes += " + TOTAL(LENGTH(" + Dialect::quoted(field.name) + "))";
  const QString sql = QString(R"(SELECT %1 AS "BYTES" FROM "%2" WHERE "SYSTEMNO" = ?)").arg(bytes, table.name) +
                      (knowsPanels ? R"( AND "DROVANTEERNO" = ?)" : "");
  // As many values as the statement has question marks: the system, and the panel only where it is
  // asked for.
  const Rows size = snapshot_.select(table.name, sql, place().key().first(knowsPanels ? 2 : 1));
  return 2 * size.front().value("BYTES").toLongLong();
}
