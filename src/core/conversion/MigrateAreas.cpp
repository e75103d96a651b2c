/*
 * Turns the 16-bit area masks of V8 records into a reference to one area or to an area group. Each
 * mask becomes a map of areas and rights, for which AreaGroups finds a group that fits or adds
 * one. One AreaGroups serves all the tables, so a group added for one record is found again for
 * the next. Alarm groups come first because they need matching rights; the other tables can then
 * share those groups by their areas alone.
 */
#include <algorithm>

#include "core/conversion/Migration.h"

namespace {

constexpr int kLastAreaGroup = 255;
constexpr int kVaultRights = AreaRight::Arm | AreaRight::Disarm | AreaRight::Reset;
constexpr std::pair<const char*, int> kRightFields[] = {
    {"ARM", AreaRight::Arm}, {"DISARM", AreaRight::Disarm}, {"RESET", AreaRight::Reset}, {"TIME", AreaRight::Time}};

using Members = std::map<int, int>;  // areas, and the rights to each

// An area of the mask is a member even when its rights come to 0, so the number of members is that
// of the areas in the mask.
template <class Rights>
Members membersOf(int mask, Rights rightsTo) {
  Members members;
  for (int area = 1; area <= kV8Areas; ++area)
    if (mask >> (area - 1) & 1) members[area] = rightsTo(area);
  return members;
}

// Inputs, links and the like ask of a group only which areas it has. Alarm groups take their rights from it too.
enum class GroupUse { Areas, AreasAndRights };

// The panel's area groups, as far as a V8 panel's areas go.
class AreaGroups {
 public:
  explicit AreaGroups(Migration& migration) : migration_(migration) {
    for (const Row& group : migration.rows("AREAGROUP")) groups_[group.integer("DEVICENO")];
    for (const Row& member : migration.rows("AREAGROUPAREAS")) {
      const auto group = groups_.find(member.integer("DEVICENO"));
      if (group == groups_.end() || member.integer("AREANO") > kV8Areas) continue;
      // Made even if no right is set, as the area itself counts when groups are compared.
      int& rights = group->second[member.integer("AREANO")];
      for (const auto& [field, right] : kRightFields) rights |= member.boolean(field) ? right : 0;
    }
  }

  // The fields by which a record reaches these areas. When no group number is left it reaches none, and is named.
  Row referenceTo(const Members& members, GroupUse use, const QString& record) {
    // One area needs no group: mask 4 gives type 0 and area 3, while mask 5 needs a group of areas
    // 1 and 3. An empty mask gives type 0 and area 0.
    if (members.size() <= 1) return {{"AREAGROUPTYPE", 0}, {"AREAV10", members.empty() ? 0 : members.begin()->first}};
    int group = find(members, use);
    if (group == 0) group = add(members, use);
    if (group == 0) migration_.summary.ConversionNotes += record;
    return {{"AREAGROUPTYPE", group == 0 ? 0 : 1}, {"AREAV10", group}};
  }

 private:
  // Gives the lowest number that fits. Both maps are sorted by area, so they can be compared pair
  // by pair.
  int find(const Members& wanted, GroupUse use) const {
    const auto isSame = [&](const auto& a, const auto& b) {
      return use == GroupUse::Areas ? a.first == b.first : a == b;
    };
    for (const auto& [number, members] : groups_)
      if (std::ranges::equal(members, wanted, isSame)) return number;
    return 0;
  }

  // Group 1 is the one that every panel has.
  int add(const Members& members, GroupUse use) {
    int number = 2;
    while (groups_.contains(number)) ++number;
    // The numbers are used up. The caller takes 0 as no group, stores no areas and notes the
    // record.
    if (number > kLastAreaGroup) return 0;
    TMyDatabase& database = migration_.site.database;
    const Row key{{"SYSTEMNO", migration_.site.system()}, {"DROVANTEERNO", migration_.panel}, {"DEVICENO", number}};
    database.insert("AREAGROUP", key);
    database.remove("AREAGROUPAREAS", migration_.key({number}));  // left over from a group that is gone
    for (const auto& [area, rights] : members) {
      Row member = Row(key).set("AREANO", area).set("ACTIVE", use == GroupUse::Areas);
      for (const auto& [field, right] : kRightFields) member.set(field, (rights & right) != 0);
      database.insert("AREAGROUPAREAS", member);
    }
    // Kept in step with the database, so that later records find this group and its number isn't
    // given out twice.
    groups_[number] = members;
    return number;
  }

  Migration& migration_;
  // By group number. Groups without members are here too, so that their numbers count as taken.
  std::map<int, Members> groups_;
};

void MigrateAlarmGroups(Migration& migration, AreaGroups& areaGroups) {
  const Rows categories = migration.rows("USRCAT");
  std::map<int, int> alternateOf;
  // Collected before any record is changed, since the place of a group depends on who names it as
  // well as on whom it names.
  for (const Row& group : migration.rows("ALRMGRP"))
    if (group.integer("DEVICENO") > kFixedAlarmGroups)
      alternateOf[group.integer("DEVICENO")] = group.integer("ALTALARMGRP");

  migration.changeEach("ALRMGRP", [&](const Row& group) -> Row {
    const int number = group.integer("DEVICENO");
    if (number <= kFixedAlarmGroups) return {};
    const AlternatePlace place = placeAmongAlternates(alternateOf, number);
    const Members members = membersOf(group.integer("AREA"), [&](int area) {
      return AreaFlagsFromV8(group, CategoryAreaRights(group, categories, place.alternate, area), area);
    });
    if (place.isConflict && !members.empty()) migration.summary.AlarmGroupConflicts += number;
    Row fields = areaGroups.referenceTo(members, GroupUse::AreasAndRights, QString("Alarm Group %1").arg(number));
    // With several areas the rights are in the members of the area group; a single area has no
    // group, so they go into the record itself.
    if (members.size() == 1) fields.set("AREAFLAGS", members.begin()->second);
    return fields;
  });
}

// The rights count only when a group has to be added. An existing one is taken for its areas,
// whatever its rights.
void MigrateAreaMasks(Migration& migration, AreaGroups& areaGroups, const QString& table, const char* mask,
                      const QString& label, int rights = 0) {
  migration.changeEach(table, [&](const Row& record) {
    return areaGroups.referenceTo(membersOf(record.integer(mask), [&](int) { return rights; }), GroupUse::Areas,
                                  record.has("DEVICENO") ? label + ' ' + record.text("DEVICENO") : label);
  });
}

}  // namespace

void MigrateAreas(Migration& migration) {
  AreaGroups areaGroups(migration);
  MigrateAlarmGroups(migration, areaGroups);
  MigrateAreaMasks(migration, areaGroups, "AREALK", "AREAS", "Area Link");
  // RenumberInputs looks for notes that begin with "Input " and reads the old number after it, so
  // this label and the order of the two steps belong together.
  MigrateAreaMasks(migration, areaGroups, "INPUTS", "AREA", "Input");
  MigrateAreaMasks(migration, areaGroups, "SYSOPT", "TOTAREADISARM", "System Option");
  MigrateAreaMasks(migration, areaGroups, "VAULT", "AREAS", "Vault", kVaultRights);
}
