#pragma once

#include <map>
#include <set>

#include "core/records/AlarmGroupOptions.h"
#include "database/Row.h"

// What the programming of a V8 panel means on a newer one.

inline constexpr int kV8Areas = 16;
inline constexpr int kV8Inputs = 256;

// What the user categories of an alarm group say about an area.
struct CategoryRights {
  bool time = false;
  bool armResetOnly = false;
};
// The categories are all of the panel's. Each has masks for a group itself (0), and for its first and second alternate.
CategoryRights CategoryAreaRights(const Row& alarmGroup, const Rows& categories, int alternate, int area);
int AreaFlagsFromV8(const Row& alarmGroup, const CategoryRights& category, int area);

// Where an alarm group stands among its alternates. A panel follows two of them.
struct AlternatePlace {
  int alternate = 0;
  bool isConflict = false;
};
AlternatePlace placeAmongAlternates(const std::map<int, int>& alternateOf, int group);  // of the groups above 10

// The number of the same wire of the same expander.
int newInputNumber(int input, const std::set<int>& expanders);

// Controllers of newer panels count their own inputs and relays, from 1 to 16. 0 stays none.
constexpr int numberOnController(int number) {
  return (number - 1) % 16 + 1;
}
