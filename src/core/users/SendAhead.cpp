/*
 * Queues extra downloads of a user for panels whose line has much waiting. Both entry points take
 * the slow panels from panelsWithLongWait() and build their commands with commandAhead().
 * sendUserAhead() also sorts the panels and drops those where needsGroupFirst() finds a group
 * change still queued; sendExpiredAhead() makes no such check.
 */
#include "core/users/SendAhead.h"

#include "core/records/Panels.h"
#include "core/records/UserAccess.h"
#include "core/site/TDataModule1.h"
#include "core/site/queue/CommandsAhead.h"
#include "core/users/UserGroups.h"

namespace {

constexpr int kLongWait = 10;  // commands before his own, on one port

constexpr std::pair<GroupKind, RecordType> kGroupRecords[] = {{GroupKind::Alarm, RecordType::AlarmGroup},
                                                              {GroupKind::Door, RecordType::DoorGroup},
                                                              {GroupKind::Floor, RecordType::FloorGroup}};

// The panels of a line share its turns.
std::vector<int> panelsWithLongWait(TDataModule1& site) {
  const Rows inUse = panels(site.database, site.system(), 0, PanelUse::InUse);
  QHash<int, int> waiting;
  // Each panel counts one less than it has queued, and the sums are kept by port: 6 and 7 commands
  // on two panels of one port give 5 + 6 = 11, so both are found.
  for (const Row& panel : inUse)
    waiting[panel.integer("PORT")] += site.queue.count(site.system(), panel.integer("DROVANTEERNO")) - 1;
  std::vector<int> found;
  for (const Row& panel : inUse)
    if (waiting[panel.integer("PORT")] >= kLongWait) found.push_back(panel.integer("DROVANTEERNO"));
  return found;
}

bool needsGroupFirst(TDataModule1& site, const Row& user, int panel) {
  const UserGroups groups(user.bytes("GROUPS"));
  const auto isWaiting = [&](const auto& ofKind) {
    const int group = groups.at(panel, ofKind.first);
    // Group 0 means none, so there is nothing to wait for.
    return group != 0 && site.queue.isChangeWaiting(site.system(), ofKind.second, panel, group);
  };
  if (statusOf(user) != UserStatus::Active || std::ranges::none_of(kGroupRecords, isWaiting)) return false;
  const auto card = site.database.find("USERSCARDS", {site.system(), user.value("DEVICENO"), kActiveCard, panel});
  return getsGroups(user, card, false, QDateTime::currentDateTime());
}

Command commandAhead(int user, int panel) {
  return {.request = RequestType::Download,
          .record = RecordType::User,
          .panel = panel,
          .first = user,
          .last = user,
          .data = kAhead,
          .description = "Urgent Download of User"};
}

}  // namespace

void sendUserAhead(TDataModule1& site, int number, const std::set<int>& panelsWithLosses) {
  const auto user = site.database.find("USERS", {site.system(), number});
  std::vector<int> panels = panelsWithLongWait(site);
  // Telling a thousand panels takes minutes, and few of them let him in.
  std::ranges::stable_partition(panels, [&, groups = UserGroups(user.value_or(Row()).bytes("GROUPS"))](int panel) {
    // Panels with losses or groups go to the front, and the rest keep their order behind them. A
    // deleted user has no groups left to read, so the losses alone decide.
    return panelsWithLosses.contains(panel) || groups.hasAnyOn(panel);
  });
  std::vector<Command> commands;
  // A panel with losses gets him even while a group is waiting. A user who is gone is sent without
  // that check.
  for (const int panel : panels)
    if (!user || panelsWithLosses.contains(panel) || !needsGroupFirst(site, *user, panel))
      commands.push_back(commandAhead(number, panel));
  site.queue.AddCommands(commands);
}

void sendExpiredAhead(TDataModule1& site, const std::vector<UserOnPanel>& expired) {
  if (expired.empty()) return;
  const std::vector<int> slow = panelsWithLongWait(site);
  std::vector<Command> commands;
  for (const auto& [user, panel] : expired)
    if (std::ranges::find(slow, panel) != slow.end()) commands.push_back(commandAhead(user, panel));
  site.queue.AddCommands(commands);
}
