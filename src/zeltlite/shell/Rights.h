#pragma once

#include <QHash>
#include <QString>
#include <functional>

#include "database/Row.h"

class TMyDatabase;
struct MenuItem;

// What the logged-in operator may do: one right for each item of the main menu, stored in ALUMENU. Everybody asks here,
// by the name of a menu item: rights.allowed("AlarmScreen1").
class Rights {
 public:
  using Trace = std::function<void(const QString& line)>;
  explicit Rights(
      TMyDatabase& database, Trace trace = [](const QString&) {})
      : database_(database), trace_(std::move(trace)) {}

  // When the stored rows no longer fit the menu, those of every operator are rebuilt first. False: some item still has
  // no row, and stays forbidden.
  bool load(int operatorId);
  void clear() { allowed_.clear(); }

  bool allowed(const QString& menuItem) const { return allowed_.value(menuItem); }

  // Gives every operator, and the template of new ones, the rows of today's menu. What an operator might not do stays
  // forbidden; new items are allowed.
  void RebuildMenuRights();

  // The rows of an operator who may do everything.
  static Rows allRights(int operatorId);

 private:
  bool fits(const Rows& rows);

  TMyDatabase& database_;
  Trace trace_;
  QHash<QString, bool> allowed_;
};
