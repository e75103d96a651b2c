#pragma once

#include <QByteArray>
#include <array>
#include <optional>
#include <set>

#include "core/records/SearchLists.h"

class TMyDatabase;

enum class GroupKind { Alarm, Floor, Door };  // in the order of their bytes

struct GroupKindInfo {
  const char* name;  // "Door Group"
  const char* table;
  const SearchListInfo* list;
};
const GroupKindInfo& groupKind(GroupKind kind);
inline constexpr std::array kGroupKinds{GroupKind::Alarm, GroupKind::Door, GroupKind::Floor};  // as they are shown

// GROUPS of a user: three bytes for each panel, 0 for none.
class UserGroups {
 public:
  static constexpr int kPanels = 1024;

  explicit UserGroups(const QByteArray& stored = {}) : bytes_(stored.leftJustified(3 * kPanels, '\0', true)) {}

  // A stored panel may have any number; one without a place has no groups.
  int at(int panel, GroupKind kind) const {
    return panel >= 1 && panel <= kPanels ? quint8(bytes_[place(panel, kind)]) : 0;
  }
  void set(int panel, GroupKind kind, int group) { bytes_[place(panel, kind)] = char(group); }
  bool hasAnyOn(int panel) const;
  const QByteArray& bytes() const { return bytes_; }

  bool operator==(const UserGroups&) const = default;

  static qsizetype place(int panel, GroupKind kind) { return 3 * (panel - 1) + int(kind); }

 private:
  QByteArray bytes_;
};

// Where a group of before is gone.
std::set<int> panelsLosingGroups(const UserGroups& before, const UserGroups& after);
bool isAnyGroupTaken(const UserGroups& before, const UserGroups& after);  // without another in its place

// SQL on the field GROUPS: whether the user has any on this panel.
QString hasGroupsOn(const TMyDatabase& database, int panel);

// Who has it on one of these panels, from the lowest number.
QList<int> usersInGroup(TMyDatabase& database, int system, const std::set<int>& panels, GroupKind kind, int group,
                        int atMost);

// A stored value, as long as it was, without the groups of a panel; nothing when it has none there.
std::optional<QByteArray> groupsWithout(const QByteArray& stored, int panel);

// Does to the target what was done to another user. A group that was taken from him goes only where the target has the
// same one.
UserGroups MergeUserGroups(UserGroups target, const UserGroups& before, const UserGroups& after);
