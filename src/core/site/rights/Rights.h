#pragma once

#include <QSet>
#include <QString>
#include <functional>

#include "database/Row.h"

class TMyDatabase;

// What an operator may do: one right for each item of the main menu, stored in ALUMENU. An item is allowed only when
// every menu above it is. Every program asks here; windows do so through their Workspace.
class Rights {
 public:
  using Trace = std::function<void(const QString& line)>;
  explicit Rights(
      TMyDatabase& database, Trace trace = [](const QString&) {})
      : database_(database), trace_(std::move(trace)) {}

  // When the stored rows no longer fit the menu, those of every operator are rebuilt first. False: some item still has
  // no row, and stays forbidden.
  bool load(int operatorId);
  bool read(int operatorId);  // the same, but nothing is rebuilt or written
  void clear() { allowed_.clear(); }

  // By the name of a menu item, "SystemCopy1", or the key of a window that a menu opens. Anything else is forbidden.
  bool allowed(const QString& what) const;

  // Gives every operator, and the template of new ones, the rows of today's menu. What an operator might not do stays
  // forbidden; new items are allowed.
  void RebuildMenuRights();

  // The rows of an operator who may do everything.
  static Rows allRights(int operatorId);

 private:
  TMyDatabase& database_;
  Trace trace_;
  QSet<QString> allowed_;  // items
};
