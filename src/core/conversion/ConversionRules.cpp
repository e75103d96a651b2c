/*
 * Works out what a V8 alarm group's options, category masks and chain of alternates amount to as
 * rights to an area, and which number an input gets. Nothing is stored here. The place from
 * placeAmongAlternates picks the pair of masks that CategoryAreaRights reads, and AreaFlagsFromV8
 * combines that result with the group's own options.
 */
#include "core/conversion/ConversionRules.h"

#include <algorithm>

namespace {

using namespace AlarmGroupOption;

constexpr int kAlternates = 2;
constexpr struct {
  const char *time, *armReset;
} kCategoryMasks[] = {{"AREATOTIME", "AREATOARMRST"}, {"ALT1TIME", "ALT1ARMRST"}, {"ALT2TIME", "ALT2ARMRST"}};

bool hasOption(const Row& alarmGroup, int bit) {
  return alarmGroup.integer("ALRMGRPFLAGS") >> bit & 1;
}

// Area 1 is bit 0, so a mask of 5 means areas 1 and 3.
bool hasArea(const Row& record, const char* mask, int area) {
  return record.integer(mask) >> (area - 1) & 1;
}

struct Walk {
  int links = 0;
  bool isLoop = false;
};

// The step gives the next group. A group that names itself has no alternate.
template <class Step>
Walk walk(int group, Step step) {
  std::set<int> seen{group};
  for (int links = 0;; ++links) {
    const int next = step(group);
    if (next <= kFixedAlarmGroups || next == group) return {links, false};
    // A loop would otherwise never end. Its links say nothing, so they count as 0.
    if (!seen.insert(next).second) return {0, true};
    group = next;
  }
}

}  // namespace

CategoryRights CategoryAreaRights(const Row& alarmGroup, const Rows& categories, int alternate, int area) {
  CategoryRights rights;
  int selected = 0;
  for (int number = 1; number <= kCategories; ++number) {
    if (!hasOption(alarmGroup, category(number))) continue;
    ++selected;
    const auto found = std::ranges::find(categories, number, [](const Row& row) { return row.integer("DEVICENO"); });
    if (found == categories.end()) continue;
    rights.time |= hasArea(*found, kCategoryMasks[alternate].time, area);
    // The last category found overwrites the others, but the value survives the loop only when a
    // single one is selected. A selected category without a record counts too.
    rights.armResetOnly = hasArea(*found, kCategoryMasks[alternate].armReset, area);
  }
  rights.armResetOnly &= selected == 1;
  return rights;
}

int AreaFlagsFromV8(const Row& alarmGroup, const CategoryRights& category, int area) {
  if (!hasArea(alarmGroup, "AREA", area) || !hasOption(alarmGroup, AlarmControl)) return 0;
  int rights = category.time ? AreaRight::Time : 0;
  // Reset only goes before the other limits, which are not looked at any more; the time right
  // stays.
  if (hasOption(alarmGroup, ResetOnly)) return rights | AreaRight::Reset;
  if (!hasOption(alarmGroup, DisarmOnly)) rights |= AreaRight::Arm | AreaRight::Reset;
  // With the time right from a category, its limit to arm and reset no longer takes disarming
  // away.
  const bool categoryForbids = !category.time && category.armResetOnly;
  if (!hasOption(alarmGroup, ArmAndResetOnly) && !categoryForbids) rights |= AreaRight::Disarm;
  return rights;
}

AlternatePlace placeAmongAlternates(const std::map<int, int>& alternateOf, int group) {
  const auto alternate = [&](int of) { return alternateOf.contains(of) ? alternateOf.at(of) : 0; };
  const auto firstThatNames = [&](int named) {
    const auto found = std::ranges::find_if(alternateOf, [&](const auto& each) { return each.second == named; });
    return found == alternateOf.end() ? 0 : found->first;
  };
  const Walk forward = walk(group, alternate);
  const Walk backward = alternate(group) == group ? Walk() : walk(group, firstThatNames);
  // In 11 -> 12 -> 13 -> 14, group 12 has one link behind it and two ahead: place 1, and a
  // conflict as 1 + 2 exceeds 2. The place has to stay within 0 to 2, since it is the index into
  // kCategoryMasks.
  const int place = backward.links > kAlternates ? 0 : backward.links;
  return {place, forward.isLoop || backward.isLoop || forward.links + place > kAlternates};
}

// The panel's own inputs and those of the first expander stay. From there on each expander has 32 numbers in place
// of 16; its wires are the upper half where the panel has a record of it.
int newInputNumber(int input, const std::set<int>& expanders) {
  if (input <= 32 || input > kV8Inputs) return input;
  const int expander = (input - 1) / 16;
  // Input 40 is wire 8 of expander 2: it stays 40, or becomes 56 if that expander has a record.
  return (expander - 1) * 32 + numberOnController(input) + (expanders.contains(expander) ? 16 : 0);
}
