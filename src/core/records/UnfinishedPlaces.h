#pragma once

#include <QString>
#include <vector>

#include "database/Row.h"

class TMyDatabase;

// A system, or one of its panels.
struct Place {
  int system = 0;
  int panel = 0;  // 0: the whole system

  bool isPanel() const { return panel != 0; }
  QString table() const { return isPanel() ? "DROVA" : "ALRMSYS"; }  // whose row makes it exist
  QVariantList key() const { return isPanel() ? QVariantList{system, panel} : QVariantList{system}; }
  bool contains(const Place& other) const { return system == other.system && (!isPanel() || panel == other.panel); }
  bool operator==(const Place&) const = default;
};

// While a place is made or deleted it doesn't exist, but has rows. A mark in MAINTENANCE says so, and keeps its number
// taken. SystemWork sets and removes it.
struct UnfinishedPlace {
  static inline const QString kKind = "unfinished", kMade = "made", kDeleted = "deleted";

  static UnfinishedPlace of(const QString& subject, const QString& data);
  QString subject() const;
  QString data() const { return isDeleted ? kDeleted : kMade; }
  QString refusal() const;  // for whoever wants the number

  Place place;
  bool isDeleted = false;
};

// Of a TMyDatabase or a Snapshot.
std::vector<UnfinishedPlace> unfinishedPlaces(auto& database) {
  std::vector<UnfinishedPlace> places;
  for (const Row& mark : database.rows("MAINTENANCE", {UnfinishedPlace::kKind}))
    places.push_back(UnfinishedPlace::of(mark.text("SUBJECT"), mark.text("DATA")));
  return places;
}

// Empty unless the place, or the system that it lies in, is marked.
QString whyUnfinished(TMyDatabase& database, const Place& place);
