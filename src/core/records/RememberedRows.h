#pragma once

#include <QHash>
#include <QObject>

#include "database/Row.h"

class TMyDatabase;

// Answers that every event needs and that seldom change, such as the names of devices: on a server each question costs
// a way there and back. They are forgotten as soon as this program knows of a change, by whomever it is made.
class RememberedRows : public QObject {
  Q_OBJECT

 public:
  explicit RememberedRows(TMyDatabase& database);

  // As TMyDatabase::select. The question is about this table alone.
  Rows select(const QString& table, const QString& sql, const QVariantList& values);

 private:
  TMyDatabase& database_;
  QHash<QString, QHash<QString, Rows>> answers_;  // by table and question
};
