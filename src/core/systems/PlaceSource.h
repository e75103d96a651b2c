#pragma once

#include <functional>
#include <optional>

#include "core/records/UnfinishedPlaces.h"
#include "database/Schema.h"
#include "database/longwork/Snapshot.h"

// What a copy or an export is made of: the rows of one system, or of one panel. A row holds every field of its table,
// in the schema's order.
class PlaceSource {
 public:
  using Walk = std::function<std::optional<Row>()>;  // nothing at the end; an empty row for one that makes no sense

  explicit PlaceSource(const Place& place) : place_(place) {}
  virtual ~PlaceSource() = default;

  const Place& place() const { return place_; }

  // A panel has its own rows of the tables that know panels, and all its system's rows of the others.
  virtual Walk walk(const TableSchema& table) = 0;
  virtual std::optional<Row> nameOfUser(int user) = 0;  // the fields kUserName

  // About what a copy of those rows takes on the disk of an embedded database.
  virtual qint64 roomFor(const TableSchema& table) = 0;

  static inline const QStringList kUserName{"DESCRIPTION", "FIRST_NAME", "LAST_NAME"};

 private:
  const Place place_;
};

// A place of the database as it is at one moment, without the panels that are unfinished then.
class SnapshotSource : public PlaceSource {
 public:
  SnapshotSource(const DatabaseAlias& alias, const Place& place);  // which must exist

  Walk walk(const TableSchema& table) override;
  std::optional<Row> nameOfUser(int user) override;
  qint64 roomFor(const TableSchema& table) override;

  Snapshot& snapshot() { return snapshot_; }

 private:
  Snapshot snapshot_;
  std::vector<int> unfinishedPanels_;
};

// The rest is for a TMyDatabase or a Snapshot. Refusals are DatabaseErrors.

void requirePlace(auto& database, const Place& place) {
  using Kind = DatabaseError::Kind;
  if (!database.exists("ALRMSYS", {place.system}))
    throw DatabaseError(Kind::Other, QString("System number %1 does not exist.").arg(place.system));
  if (place.isPanel() && !database.exists("DROVA", place.key()))
    throw DatabaseError(
        Kind::Other, QString("Drovanteer number %1 does not exist for system %2").arg(place.panel).arg(place.system));
}

std::optional<Row> storedNameOfUser(auto& database, int system, int user) {
  const Rows found = database.select("USERS",
                                     R"(SELECT ")" + PlaceSource::kUserName.join(R"(", ")") +
                                         R"(" FROM "USERS" WHERE "SYSTEMNO" = ? AND "DEVICENO" = ?)",
                                     {system, user});
  return found.empty() ? std::nullopt : std::optional(found.front());
}

inline bool mayHoldPictures(const TableSchema& table) {
  return std::ranges::count(table.fields, FieldType::Blob, &FieldSchema::type) > 0;
}

using Tables = std::vector<const TableSchema*>;

// The tables whose rows in the catalogue TABLES meet a condition, in their working order.
Tables catalogue(auto& database, const QString& condition) {
  Tables tables;
  for (const Row& row :
       database.select("TABLES", R"(SELECT "FILENAME" FROM "TABLES" WHERE )" + condition + R"( ORDER BY "PLACE")"))
    if (const TableSchema* table = Schema::instance().find(row.text("FILENAME")); table && table->isKey("SYSTEMNO"))
      tables.push_back(table);
  if (tables.empty())
    throw DatabaseError(DatabaseError::Kind::Other,
                        "Unable to locate system information. Your System information table maybe empty.");
  return tables;
}

Tables copiedTables(auto& database) {
  return catalogue(database, R"("SYSCOPY" = 'T')");
}
