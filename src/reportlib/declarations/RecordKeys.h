#pragma once

#include "reportlib/ReportSpec.h"

// How most configuration reports begin a record, and how they reach the rows that belong to it.
namespace report {

inline Items panelKey(const Label& system = "System No:", const Label& panel = "Drova No") {
  return {{system, "SYSTEMNO"}, {panel, "DROVANTEERNO"}};
}

// The three numbers in one row, and the description below them.
inline Section deviceHead(const Label& number, const Label& name = "Description", const Items& panel = panelKey()) {
  return block(panel + Items{{number, "DEVICENO"}, item(name, "DESCRIPTION").span(3)});
}

inline Related ofPanel(const QString& table) {
  return {table, {"SYSTEMNO", "DROVANTEERNO"}};
}

inline Related ofDevice(const QString& table, const QString& numberField) {
  return {table, {"SYSTEMNO", "DROVANTEERNO", numberField}};
}

inline Value nameOf(const QString& table, const QString& numberField) {
  return ofDevice(table, numberField).value("DESCRIPTION");
}

// "17 : Main Entrance", and without a name "17".
inline Value numbered(const QString& numberField, const Value& name) {
  return joined({numberField, name}, " : ");
}

inline Value duringTimeZone(const QString& numberField, const Value& name = fixed({})) {
  return either(hasValue(numberField) && is(numberField, 0), fixed("Always"), numbered(numberField, name));
}

}  // namespace report
