#pragma once

#include "core/records/UnfinishedPlaces.h"
#include "database/Schema.h"

// Goes through a place's rows of one table in stretches of keys, each so short that any statement over it takes a few
// milliseconds, whatever the rows hold and however they are numbered.
class KeyStretches {
 public:
  struct Stretch {
    QString where;  // a condition, with its values
    QVariantList values;
    QVariantList lastKey;
  };

  // A stretch ends where the first so many fields of the key change.
  KeyStretches(TMyDatabase& database, const TableSchema& table, const Place& place, int keyFields = INT_MAX);

  std::optional<Stretch> next() const;  // the same one until it is passed; nothing at the end
  void pass(const Stretch& stretch) { passed_ = stretch.lastKey; }

 private:
  Stretch rest() const;
  void addBound(Stretch& stretch, const QVariantList& key, const QString& strictly, bool orEqual) const;

  TMyDatabase& database_;
  const TableSchema& table_;
  const Place place_;
  QStringList fixed_, running_;  // the key's fields: those that the place decides, and the others
  QVariantList passed_;
};
