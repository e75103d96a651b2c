#pragma once

#include <QSqlQuery>

#include "database/TMyDatabase.h"

// While this lives, an embedded database doesn't enforce the links between its tables, so that a repair or an update
// can make them anew in any order. Make it before the transaction.
class LinksOff {
 public:
  explicit LinksOff(TMyDatabase& database) : database_(database) { enforce(false); }
  ~LinksOff() { enforce(true); }
  Q_DISABLE_COPY_MOVE(LinksOff)

 private:
  void enforce(bool isOn) {
    QSqlQuery query(database_.connection());
    query.exec(QString("PRAGMA foreign_keys = %1").arg(isOn));
    query.exec(QString("PRAGMA legacy_alter_table = %1").arg(!isOn));  // else links follow a master that is set aside
  }

  TMyDatabase& database_;
};
