#include "panel/engine/PrematureTerms.h"

#include "base/Texts.h"
#include "core/records/Panels.h"
#include "core/records/UserAccess.h"
#include "core/site/Marks.h"
#include "core/site/TDataModule1.h"
#include "core/users/UserMovements.h"
#include "core/work/transfers/LostTimedCommands.h"
#include "core/work/transfers/UserDownloads.h"

namespace {

constexpr std::chrono::seconds kLookEvery{10};
constexpr std::chrono::milliseconds kStep{30};
constexpr int kHour = 3600;
constexpr int kClocksDiffer = 2 * kHour;  // summer time alone makes an hour
constexpr int kLongQueue = 1000;          // the rest can wait until it is shorter
constexpr int kUsersOfPiece = 50;

}  // namespace

void PrematureTerms::undo(const QDateTime& now) {
  if (site_.system() != system_ || !nextLook_.hasExpired()) return;
  if (!latest_.isValid()) recall();
  if (!latest_.isValid() || latest_.secsTo(now) > kHour) remember(now);
  if (now.secsTo(latest_) > kClocksDiffer && !isQueueLong() && doesAPanelAgree(now)) {
    for (const QDeadlineTimer end(kStep); !end.hasExpired();)
      if (!undoNext(now)) return finish(now);
  } else {
    nextLook_.setRemainingTime(kLookEvery);
  }
}

// What waits for a panel that is away may do so for weeks.
bool PrematureTerms::isQueueLong() const {
  int waiting = 0;
  for (const Row& panel : panels(site_.database, system_, 0, PanelUse::InUse)) {
    const int number = panel.integer("DROVANTEERNO");
    if (const auto running = site_.shell.FindDrova(number); running && running->onLine)
      waiting += site_.queue.count(system_, number);
  }
  return waiting >= kLongQueue;
}

void PrematureTerms::recall() {
  if (const auto mark = Marks(site_.database).find(kMarkOfClock, QString::number(system_)))
    latest_ = QDateTime::fromString(mark->data, Qt::ISODate);
}

void PrematureTerms::remember(const QDateTime& latest) {
  Marks(site_.database).set(kMarkOfClock, QString::number(system_), latest.toUTC().toString(Qt::ISODate));
  latest_ = latest;
}

// By its newest event: an older one may be from before the clock fell behind. None may be from a later time: whoever
// has set the panels' clocks by this computer's has made them agree with a wrong one. Unknown cards don't count: the
// year of such an event is the computer's guess.
bool PrematureTerms::doesAPanelAgree(const QDateTime& now) const {
  const auto firstOfPanels = [&](const QString& which, const QVariantList& values) {
    const QString events = R"(SELECT "ALARMDATE" FROM "ALARM"
                              WHERE "SYSTEMNO" = ? AND "DROVANTEERNO" > 0 AND "INTERNAL" = 0
                              AND "DATA1" NOT IN (75, 76) AND %1 %2)";
    return site_.database.select("ALARM", site_.database.limited(events.arg(kIsNoResponse, which), 1), values);
  };
  const Rows newest = firstOfPanels(R"(ORDER BY "SYSTEMNO", "ALARMNUMBER")", {system_});
  return !newest.empty() && std::abs(newest.front().dateTime("ALARMDATE").secsTo(now)) < kHour &&
         firstOfPanels(R"(AND "ALARMDATE" > ?)", {system_, now.addSecs(kHour)}).empty();
}

// Of one user with such a date, if there is one among the next few. False after the last user.
bool PrematureTerms::undoNext(const QDateTime& now) {
  const QString next = R"(SELECT "DEVICENO", "STATUS", "START_DATE", "START_TIME", "END_DATE", "END_TIME" FROM "USERS"
                          WHERE "SYSTEMNO" = ? AND "DEVICENO" > ? ORDER BY "SYSTEMNO", "DEVICENO")";
  const auto hasPassedTwice = [&](const QDateTime& moment) {
    return moment.isValid() && now < moment && moment < latest_.addSecs(kHour);
  };
  const Rows users = site_.database.select("USERS", site_.database.limited(next, kUsersOfPiece), {system_, lastUser_});
  for (const Row& user : users) {
    const int number = user.integer("DEVICENO");
    const bool endsLater = hasPassedTwice(endOf(user));
    if (endsLater || hasPassedTwice(startOf(user))) {
      Transaction transaction(site_.database);
      if (endsLater && statusOf(user) == UserStatus::Expired) letInAgain(number);
      DownloadUsers(site_, 0, number, number);
      transaction.commit();
      isAnyoneSent_ = true;
      lastUser_ = number;
      return true;
    }
    lastUser_ = number;
  }
  return !users.empty();
}

// The journal has each state that an operator has saved. Somebody may have wanted him to be Expired.
void PrematureTerms::letInAgain(int user) {
  const QString newest = R"(SELECT "STATUS" FROM "USRJRNL" WHERE "SYSTEMNO" = ? AND "DEVICENO" = ?
                            ORDER BY "SYSTEMNO" DESC, "DEVICENO" DESC, "CHANGEDATE" DESC)";
  const Rows saved = site_.database.select("USRJRNL", site_.database.limited(newest, 1), {system_, user});
  if (saved.empty() || statusOf(saved.front()) != UserStatus::Active)
    stayExpired_ += user;
  else
    site_.database.update("USERS", {system_, user}, {{"STATUS", statusText(UserStatus::Active)}});
}

void PrematureTerms::finish(const QDateTime& now) {
  sendMissedChanges(now);
  if (std::exchange(isAnyoneSent_, false)) tell();
  lastUser_ = 0;
  remember(now);
}

// They were due at once, by the wrong clock.
void PrematureTerms::sendMissedChanges(const QDateTime& now) {
  for (const Row& row : site_.database.select(
           "CMDQUE",
           R"(SELECT "COMMANDID" FROM "CMDQUE" WHERE "SYSTEMNO" = ? AND "SENDDATETIME" > ? AND "DATASTR" = ?)",
           {system_, now, kMissedChange}))
    if (const auto command = site_.queue.find(system_, row.integer("COMMANDID")))
      site_.queue.AddTimedCommand(*command, now);
}

void PrematureTerms::tell() {
  constexpr int kNamed = 50;
  QString text =
      "The computer's clock was ahead, so that users started or expired too early. They are as their dates say again, "
      "and are sent to the Drovanteers.";
  if (const QList<int> users = std::exchange(stayExpired_, {}); !users.isEmpty())
    text += "\r\nThese are still Expired, since that may be meant. Make them Active if they are to be let in: " +
            listedAtMost(kNamed, users);
  site_.shell.ShowMessageWindow(text);
  site_.refresh.Send();
}
