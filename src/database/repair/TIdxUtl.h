#pragma once

#include <QObject>
#include <functional>

#include "machine/DatabaseAlias.h"

// Checks the indexes of one table of the embedded database and makes those anew that disagree with it. Like TTUtility,
// to be called from a thread of its own when the table may be large.
class TIdxUtl : public QObject {
  Q_OBJECT

 public:
  explicit TIdxUtl(const DatabaseAlias& alias, QObject* parent = nullptr) : QObject(parent), alias_(alias) {}

  void SetTableName(const QString& name);  // throws ETUtilityError for a table that the suite doesn't have

  bool CheckIndexes();  // true: all are up to date
  void RegenIndexes();

  // Asked for each index before it is made anew; skip comes as isUpToDate.
  std::function<void(const QString& index, bool isUpToDate, bool& skip)> onInfoIdxRegen;

 signals:
  void onInfoIdxCheck(const QString& index, bool isUpToDate);  // the key's index is "Primary"

 private:
  DatabaseAlias alias_;
  QString table_;
};
