#include "core/work/transfers/UserDownloads.h"

#include <array>
#include <set>

#include "core/records/UserAccess.h"
#include "core/records/UserRefusal.h"
#include "core/site/Failures.h"
#include "core/site/TDataModule1.h"
#include "core/users/UserFunctions.h"

namespace {

constexpr int kQueuedAtOnce = 2000;
constexpr int kTimedUsersOfPiece = 50;
constexpr int kDatedUsersOfPiece = 5;    // a distant server is asked half a dozen times for each
constexpr int kClocksDiffer = 2 * 3600;  // seconds, at most: summer time alone makes an hour

Command userCommand(RequestType request, int panel, int user = 0) {
  return {.request = request, .record = RecordType::User, .panel = panel, .first = user, .last = user};
}

struct UserPanel {
  int number;
  bool hasMemoryModule;  // KVZ
  bool isToldPeriod;
};

// A panel that knows the period needs no command, but that an expired user becomes active again.
QDateTime activationDue(const UserPanel& panel, const Row& user) {
  const bool isNeeded = panel.isToldPeriod ? statusOf(user) == UserStatus::Expired : !isShutOut(user);
  return isNeeded ? startOf(user) : QDateTime();
}
QDateTime expiryDue(const UserPanel& panel, const Row& user) {
  return panel.isToldPeriod ? QDateTime() : endOf(user);
}

bool hasDates(const Row& user) {
  return startOf(user).isValid() || endOf(user).isValid();
}

// A user's timed command on a panel, and the field of USERCMDS that remembers it.
struct TimedCommand {
  QString idField;
  QDateTime (*due)(const UserPanel& panel, const Row& user);
  QString text;
  RequestType request;
  RequestType requestKvz;
};
const std::array kTimedCommands{TimedCommand{"START_CMD_ID", activationDue, "Activate User", RequestType::ActivateUser,
                                             RequestType::ActivateUserKvz},
                                TimedCommand{"END_CMD_ID", expiryDue, "Cancel Expired User",
                                             RequestType::DownloadUserExpiry, RequestType::DownloadUserExpiryKvz}};

class Download {
 public:
  explicit Download(TDataModule1& site, const QDateTime& toldUntil = {}, bool sendsUsers = true)
      : site_(site), system_(site.system()), toldUntil_(toldUntil), sendsUsers_(sendsUsers) {}

  bool run(int panel, int first, int last);
  std::vector<UserPanel> userPanels(const QString& which, const QVariantList& values = {}) const;
  std::vector<UserPanel> panelsInUse(int panel) const;
  Rows users(int first, int last, int atMost = kLastUser) const;
  void updateTimedCommands(const std::vector<UserPanel>& panels, const Rows& users);
  void addLackingTimedCommands(const UserPanel& panel, const Rows& users);
  void removeTimed(int id, int panel, int user);

 private:
  std::vector<UserPanel> idlePanelsWithTimedCommands(int first, int last) const;
  void rememberTimedUsers(const std::vector<UserPanel>& panels, const Rows& users);
  bool isAhead(const QDateTime& due, const Row& user) const;
  void updateTimedCommands(const UserPanel& panel, const Row& user);

  TDataModule1& site_;
  const int system_;
  const QDateTime toldUntil_;                 // not valid: until now
  const bool sendsUsers_;                     // beside their timed commands
  std::set<std::pair<int, int>> timedUsers_;  // panel and user that have a row in USERCMDS
};

// Each user is sent to all panels, so of these no more is read than that takes.
std::vector<UserPanel> Download::userPanels(const QString& which, const QVariantList& values) const {
  const auto system = site_.database.find("ALRMSYS", {system_});
  std::vector<UserPanel> found;
  for (const Row& row : site_.database.select("DROVA",
                                              R"(SELECT "DROVANTEERNO", "KVZINSTALLED" FROM "DROVA" "P"
                                                 WHERE "SYSTEMNO" = ? AND )" +
                                                  which + R"( ORDER BY "SYSTEMNO", "DROVANTEERNO")",
                                              QVariantList{system_} + values)) {
    const int number = row.integer("DROVANTEERNO");
    const bool hasModule = row.boolean("KVZINSTALLED");
    found.push_back({number, hasModule, isToldPeriod(system, site_.model(number), hasModule)});
  }
  return found;
}

std::vector<UserPanel> Download::panelsInUse(int panel) const {
  const QString inUse = R"("MODE" > 0)";
  return panel == 0 ? userPanels(inUse) : userPanels(inUse + R"( AND "DROVANTEERNO" = ?)", {panel});
}

// A panel out of use is sent nothing. But a timed command that is left from before sets the user's status when its time
// comes, so it must follow his dates too.
std::vector<UserPanel> Download::idlePanelsWithTimedCommands(int first, int last) const {
  return userPanels(R"(COALESCE("MODE", 0) <= 0
                       AND EXISTS (SELECT 1 FROM "USERCMDS" "C" WHERE "C"."SYSTEMNO" = "P"."SYSTEMNO"
                                   AND "C"."DROVANO" = "P"."DROVANTEERNO" AND "C"."DEVICENO" BETWEEN ? AND ?))",
                    {first, last});
}

Rows Download::users(int first, int last, int atMost) const {
  return site_.database.select(
      "USERS",
      site_.database.limited(R"(SELECT "DEVICENO", "STATUS", "START_DATE", "START_TIME", "END_DATE", "END_TIME"
                                FROM "USERS" WHERE "SYSTEMNO" = ? AND "DEVICENO" BETWEEN ? AND ?
                                AND "GROUPS" IS NOT NULL ORDER BY "SYSTEMNO", "DEVICENO")",
                             atMost),
      {system_, first, last});
}

// By the user or by the panel, whichever needs fewer questions: a server takes a while for each.
void Download::rememberTimedUsers(const std::vector<UserPanel>& panels, const Rows& users) {
  const auto remember = [&](const QString& which, const QVariantList& values) {
    for (const Row& row : site_.database.select(
             "USERCMDS", R"(SELECT "DROVANO", "DEVICENO" FROM "USERCMDS" WHERE "SYSTEMNO" = ? AND )" + which,
             QVariantList{system_} + values))
      timedUsers_.insert({row.integer("DROVANO"), row.integer("DEVICENO")});
  };
  if (users.size() < panels.size())
    for (const Row& user : users) remember(R"("DEVICENO" = ?)", {user.integer("DEVICENO")});
  else if (!users.empty())
    for (const UserPanel& panel : panels)
      remember(R"("DROVANO" = ? AND "DEVICENO" BETWEEN ? AND ?)",
               {panel.number, users.front().integer("DEVICENO"), users.back().integer("DEVICENO")});
}

// Ids are used again, so a remembered one counts only while its command is about this user.
void Download::removeTimed(int id, int panel, int user) {
  const auto command = site_.queue.find(system_, id);
  if (command && command->record == RecordType::User && command->panel == panel && command->first == user)
    site_.queue.remove(system_, id);
}

// The computer that talks to the panels may be behind this one. It would let him in until an end that is over here, and
// nobody would tell the panels when it is over there.
bool Download::isAhead(const QDateTime& due, const Row& user) const {
  if (toldUntil_.isValid()) return toldUntil_ <= due;
  const int behind = statusOf(user) == UserStatus::Active ? kClocksDiffer : 0;
  return QDateTime::currentDateTime() < due.addSecs(behind);
}

// Commands that the user's new dates no longer need go first: else they would later change whoever has the number then.
void Download::updateTimedCommands(const UserPanel& panel, const Row& user) {
  const int number = user.integer("DEVICENO");
  const QVariantList key{system_, panel.number, number};
  const bool hadCommands = timedUsers_.contains({panel.number, number});
  const Row before = hadCommands ? site_.database.find("USERCMDS", key).value_or(Row()) : Row();
  Row after{{"SYSTEMNO", system_}, {"DROVANO", panel.number}, {"DEVICENO", number}};
  bool hasCommands = false;
  for (const TimedCommand& timed : kTimedCommands) {
    const QDateTime due = timed.due(panel, user);
    const int idBefore = before.integer(timed.idField);
    int id = 0;
    // An expiry that still waits for its panel stays: the panel may never answer this download. So does a start without
    // a download.
    const bool stillWaits = idBefore != 0 && (!sendsUsers_ || timed.request == RequestType::DownloadUserExpiry);
    if (due.isValid() && (isAhead(due, user) || stillWaits))
      id = site_.queue.AddTimedCommand({.request = panel.hasMemoryModule ? timed.requestKvz : timed.request,
                                        .record = RecordType::User,
                                        .panel = panel.number,
                                        .first = number,
                                        .last = number,
                                        .description = timed.text + (panel.hasMemoryModule ? " (KVZ)" : "")},
                                       due);
    if (idBefore != 0 && idBefore != id) removeTimed(idBefore, panel.number, number);
    after.set(timed.idField, id == 0 ? QVariant() : id);
    hasCommands |= id != 0;
  }
  if (hasCommands)
    site_.database.upsert("USERCMDS", after);
  else if (hadCommands)
    site_.database.remove("USERCMDS", key);
}

void Download::updateTimedCommands(const std::vector<UserPanel>& panels, const Rows& users) {
  rememberTimedUsers(panels, users);
  for (const UserPanel& panel : panels)
    for (const Row& user : users) updateTimedCommands(panel, user);
}

// Those that are there stay as they are: a start may be due and wait for its panel.
void Download::addLackingTimedCommands(const UserPanel& panel, const Rows& users) {
  rememberTimedUsers({panel}, users);
  for (const Row& user : users)
    if (!timedUsers_.contains({panel.number, user.integer("DEVICENO")})) updateTimedCommands(panel, user);
}

bool Download::run(int panel, int first, int last) {
  const bool all = first == 0 || last == 0;
  if (all) std::tie(first, last) = std::pair(1, kLastUser);
  const auto targets = panelsInUse(panel);
  const Rows found = users(std::max(first, 1), last);
  if (found.empty() && !all) return true;

  std::vector<Command> commands;
  if (all)
    for (const UserPanel& target : targets) commands.push_back(userCommand(RequestType::Delete, target.number));
  for (const Row& user : found)
    for (const UserPanel& target : targets)
      commands.push_back(userCommand(RequestType::Download, target.number, user.integer("DEVICENO")));
  if (all)
    for (const UserPanel& target : targets)
      if (target.hasMemoryModule) commands.push_back(userCommand(RequestType::DownloadComplete, target.number));

  Transaction transaction(site_.database);
  const bool isQueued = site_.queue.AddCommands(commands);
  if (isQueued) updateTimedCommands(targets, found);
  if (isQueued && panel == 0) updateTimedCommands(idlePanelsWithTimedCommands(first, last), found);
  transaction.commit();
  return isQueued;
}

// Where the next piece begins; 0 when this one wasn't full.
int after(const Rows& users, int pieceSize) {
  return int(users.size()) < pieceSize ? 0 : users.back().integer("DEVICENO") + 1;
}

}  // namespace

bool DownloadUsers(TDataModule1& site, int panel, int first, int last) {
  if (site.database.InTransaction()) return Download(site).run(panel, first, last);
  try {
    return Download(site).run(panel, first, last);
  } catch (const DatabaseError& error) {
    tellFailure(site.shell, error);
    return false;
  }
}

Command urgentDownload(int user, int panel) {
  Command command = userCommand(RequestType::Download, panel, user);
  command.data = kAhead;
  command.description = "Urgent Download of User";
  return command;
}

bool downloadNextUserWithDates(TDataModule1& site, int& next) {
  constexpr int kLookedAt = 50;
  if (site.queue.makeRoom()) return true;
  Download download(site);
  const Rows users = download.users(next, kLastUser, kLookedAt);
  if (users.empty()) return false;
  const auto dated = std::ranges::find_if(users, hasDates);
  const int number = (dated == users.end() ? users.back() : *dated).integer("DEVICENO");
  if (dated != users.end() && !(site.queue.hasRoomForMany(RecordType::User) && download.run(0, number, number)))
    throw UserRefusal("Too many commands are waiting.");
  next = number + 1;
  return true;
}

void removeTimedCommands(TDataModule1& site, int user) {
  const QString ofUser = R"(FROM "USERCMDS" WHERE "SYSTEMNO" = ? AND "DEVICENO" = ?)";
  Download download(site);
  Transaction transaction(site.database);
  for (const Row& row : site.database.select("USERCMDS", "SELECT * " + ofUser, {site.system(), user}))
    for (const TimedCommand& timed : kTimedCommands)
      download.removeTimed(row.integer(timed.idField), row.integer("DROVANO"), user);
  site.database.execute("USERCMDS", "DELETE " + ofUser, {site.system(), user});
  transaction.commit();
}

void addLackingTimedCommands(TDataModule1& site, int panel, const QList<int>& users) {
  Download download(site);
  for (const UserPanel& each : download.panelsInUse(panel))
    for (const int user : users)
      if (const Rows found = download.users(user, user); std::ranges::any_of(found, hasDates))
        download.addLackingTimedCommands(each, found);
}

void moveTimedCommands(TDataModule1& site, int user) {
  Download download(site, {}, false);
  const Rows found = download.users(user, user);
  for (const Row& timed :
       site.database.select("USERCMDS", R"(SELECT "DROVANO" FROM "USERCMDS" WHERE "SYSTEMNO" = ? AND "DEVICENO" = ?)",
                            {site.system(), user}))
    download.updateTimedCommands(download.userPanels(R"("DROVANTEERNO" = ?)", {timed.integer("DROVANO")}), found);
}

bool TimedCommandsOfAll::takeNextUsers() {
  constexpr int kLookedAt = 50;
  const Download download(*site_);
  const Rows users = download.users(last_ + 1, kLastUser, kLookedAt);
  if (users.empty()) return false;
  const bool isAnyoneExpired =
      std::ranges::any_of(users, [](const Row& user) { return statusOf(user) == UserStatus::Expired; });
  const QDateTime first = std::ranges::min(told_.ofPanels.values() + QList{told_.time});
  const auto isMeant = [&](const Row& user) { return first <= startOf(user) || first <= endOf(user); };
  if (std::ranges::any_of(users, isMeant))
    for (const UserPanel& panel : download.panelsInUse(0))
      if (!panel.isToldPeriod || isAnyoneExpired) panels_ += panel.number;
  first_ = last_ + 1;
  last_ = users.back().integer("DEVICENO");
  return true;
}

// Each piece reads its users anew: they may have been edited since the last.
bool TimedCommandsOfAll::queueMore() {
  if (panels_.isEmpty()) return takeNextUsers();
  Download download(*site_, told_.of(panels_.first()));
  Rows users = download.users(first_, last_);
  for (Row& user : users)
    if (statusOf(user) == UserStatus::Expired && startOf(user) <= QDateTime::currentDateTime())
      user.setNothing("START_DATE");  // he may be meant to stay so
  for (const UserPanel& panel : download.panelsInUse(panels_.first())) download.addLackingTimedCommands(panel, users);
  panels_.removeFirst();
  return true;
}

UserDownload::UserDownload(TDataModule1& site, int panel, int first, int last)
    : site_(site),
      panel_(panel),
      isOfAll_(first == 0 || last == 0),
      first_(isOfAll_ ? 1 : first),
      last_(isOfAll_ ? kLastUser : last) {}

bool UserDownload::countUsers(int& next, int& count) const {
  const Rows users = Download(site_).users(std::max(next, first_), last_, kQueuedAtOnce);
  count += int(users.size());
  next = after(users, kQueuedAtOnce);
  return next != 0;
}

void UserDownload::countCommands(int users, CommandCount& count) const {
  if (users == 0 && !isOfAll_) return;
  for (const UserPanel& panel : Download(site_).panelsInUse(panel_))
    count.add(userCommand(RequestType::Download, panel_), users + (isOfAll_ ? 1 + panel.hasMemoryModule : 0));
}

// The slow timed commands come first, so that the users follow their "Delete" as closely as can be. Each piece reads
// its users anew: they may have been edited since the last.
UserDownload::Result UserDownload::queueMore() {
  Download download(site_);
  const auto panels = download.panelsInUse(panel_);
  if (panels.empty()) return Result::Done;
  if (nextTimed_ != 0) {
    Rows users = download.users(nextTimed_, last_, kTimedUsersOfPiece);
    nextTimed_ = after(users, kTimedUsersOfPiece);
    int dated = 0;
    const auto rest = std::ranges::find_if(
        users, [&dated](const Row& user) { return hasDates(user) && ++dated > kDatedUsersOfPiece; });
    if (rest != users.end()) nextTimed_ = rest->integer("DEVICENO");
    users.erase(rest, users.end());
    download.updateTimedCommands({panels.front()}, users);
    return Result::More;
  }
  const Rows users = download.users(next_, last_, kQueuedAtOnce);
  if (next_ == first_ && users.empty() && !isOfAll_) return Result::Done;
  const int next = after(users, kQueuedAtOnce);
  std::vector<Command> commands;
  if (isOfAll_ && next_ == first_) commands.push_back(userCommand(RequestType::Delete, panel_));
  for (const Row& user : users)
    commands.push_back(userCommand(RequestType::Download, panel_, user.integer("DEVICENO")));
  if (isOfAll_ && next == 0 && panels.front().hasMemoryModule)
    commands.push_back(userCommand(RequestType::DownloadComplete, panel_));
  if (!site_.queue.AddCommands(commands)) return Result::Refused;
  next_ = next;
  return next == 0 ? Result::Done : Result::More;
}
