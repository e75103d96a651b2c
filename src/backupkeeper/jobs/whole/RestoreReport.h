#pragma once

#include <map>
#include <optional>
#include <set>

#include "database/TMyDatabase.h"

// What a restore takes back, for the job log. Made before the database is replaced.
class RestoreReport {
 public:
  explicit RestoreReport(const DatabaseAlias& alias);

  QString text(const DatabaseAlias& restored, bool isMusterKept) const;

  struct Operator {
    QString password;  // its hash
    QSet<QString> forbidden;
  };
  struct User : Row {
    QSet<QString> cards = {};  // that aren't shut out
  };
  // By system and number, or by name.
  struct SiteState {
    int activeSystem = 0;
    std::set<std::pair<int, int>> panelsInUse = {};
    std::map<std::pair<int, int>, User> users = {};
    std::map<QString, Operator> operators = {};
    bool hasCommands = false;  // those that wait for their time come again by themselves
  };

 private:
  const QStringList openAlarms_;
  const std::optional<SiteState> before_;  // nothing when the database can't tell
};
