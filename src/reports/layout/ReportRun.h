#pragma once

#include <QDateTime>
#include <QSizeF>
#include <limits>

#include "database/Row.h"

// A condition in SQL on the fields of one table, with a ? for each value. Never a whole statement.
struct RowCondition {
  QString sql = {};
  QVariantList values = {};
};

// What the operator has asked for. Every run keeps its own.
struct ReportRun {
  static constexpr int kLastNumber = std::numeric_limits<int>::max();

  int system = 0;
  int panel = 0;  // 0: all
  int first = 0, last = kLastNumber;

  QString department = {};  // empty: all
  bool sortByDepartment = false, sortByName = false, newPagePerDepartment = false;

  QDateTime from = {}, to = {};  // not valid: no limit
  RowCondition condition = {};
  QSizeF paper = {};            // empty: as the report is laid out
  bool leavesOutEmpty = false;  // else a report without records has a page with its headings
  Row more = {};                // what only one report asks, under names of its own

  bool isByDepartment() const { return sortByDepartment || !department.isEmpty(); }
};
