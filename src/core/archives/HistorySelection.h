#pragma once

#include <QDateTime>

#include "database/Row.h"
#include "database/Schema.h"
#include "database/longwork/LongJob.h"

// What grows with time, and so is put away in backup files.
enum class History { Events, Journal };

struct HistoryTable {
  QString name;
  QString date;        // the field that tells a row's time
  QString byAge;       // the field after SYSTEMNO of the index that brings old rows first
  QString filePrefix;  // of its backup files
  QString what;        // for the operator
  int chunk;           // rows that are copied at once

  const TableSchema& schema() const { return Schema::instance().table(name); }
  QVariantList keyOf(const Row& row) const;
};
const HistoryTable& historyTable(History history);

// The events, or the journal of users, of one system between two times.
struct HistorySelection {
  History history = History::Events;
  int system = 1;
  QDateTime from = {}, to = {};  // both belong to it, `to` with its whole second; an empty one is no limit

  const HistoryTable& table() const { return historyTable(history); }

  qint64 count(TMyDatabase& database) const;
  bool holdsPendingAlarms(TMyDatabase& database) const;

  // Deletes it without a copy, in steps and the oldest first; pending alarms stay. Gives how many rows went.
  qint64 remove(LongJob::Worker& worker) const;

  struct Sql {
    QString text;
    QVariantList values;
  };
  // "WHERE ... ORDER BY ...": the rows in key order, behind the one of this key if there is one.
  Sql behind(const QVariantList& key) const;
};

// "24/12/2020 18:00:05", and at midnight the date alone.
QString dateTimeText(const QDateTime& time);
