#pragma once

#include <array>
#include <optional>
#include <stdexcept>

#include "core/archives/EventWalk.h"
#include "core/records/SearchLists.h"

// What a row of the query can ask for, and where events keep that.
struct DeviceType {
  enum class Number { None, Device, Area, Lift, User };

  const char* name;
  std::optional<RecordType> ofEvents = {};  // their DEVTYPE
  Number number = Number::None;
  const SearchListInfo* list = nullptr;
  std::optional<RecordType> presetBy = {};  // on the command line
};
extern const std::array<DeviceType, 11> kDeviceTypes;
inline constexpr int kEventDescription = 0;  // the type that has only a text
inline constexpr int kLongestText = 252;

// "1.2.3". The panel is 0 for what has none.
struct DeviceReference {
  int system = 0, panel = 0, device = 0;

  QString text() const { return QString("%1.%2.%3").arg(system).arg(panel).arg(device); }
};

struct FilterRow {
  int type = kEventDescription;  // its place in kDeviceTypes
  QString from = {}, to = {}, text = {};
  bool isOr = false, isNot = false;  // how it follows the rows above

  bool isActive() const { return type != kEventDescription || !text.isEmpty(); }
};

// The query as the operator has typed it. Empty values ask for every event.
struct QueryValues {
  QString fromDate = {}, fromTime = {}, toDate = {}, toTime = {};
  std::array<FilterRow, 3> rows = {};
};

struct InvalidQuery : std::runtime_error {
  explicit InvalidQuery(const QString& text) : std::runtime_error(text.toStdString()) {}
};
struct InvalidDateSeparator : InvalidQuery {
  using InvalidQuery::InvalidQuery;
};

// The events of one system that the values ask for, newest first. Throws InvalidQuery.
EventSelection selectionOf(const QueryValues& values, int system);

// For whoever reads the events without having seen the query.
QString wordsOf(const QueryValues& values);
