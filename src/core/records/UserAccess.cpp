/*
 * Decides from the rows of a user, his card and his system whether he is let in. Dates and times
 * become local moments, and a missing date leaves that side of the period open. getsGroups puts
 * status, card and period together; it skips the period when told that the panel watches it, which
 * is what isToldPeriod finds out.
 */
#include "core/records/UserAccess.h"

#include "base/LocalTime.h"

namespace {

QDateTime moment(const QDate& date, const QTime& time) {
  // A date without a time counts from 00:00, so an END_DATE of 31 December alone ends as that day
  // begins.
  return date.isValid() ? localTime(date, time.isValid() ? time : QTime(0, 0)) : QDateTime();
}

bool isInPeriod(const Row& user, const QDateTime& now) {
  const QDateTime start = startOf(user), end = endOf(user);
  // The end itself is already outside, in step with hasEnded, which is true from that same moment
  // on.
  return (!start.isValid() || start <= now) && (!end.isValid() || now < end);
}

}  // namespace

UserStatus statusOf(const Row& user) {
  return UserStatus(user.integer("STATUS"));
}

QString statusText(UserStatus status) {
  return QString::number(int(status));
}

QString cardStatusName(CardStatus status) {
  static const QStringList names{"<undefined>", "Active", "InValid", "Disabled",
                                 "Re-Assigned", "Void",   "Lost",    "Expired"};
  // The names must stand in the order of CardStatus; a number beyond them gives "<undefined>".
  return names.value(int(status), names.front());
}

QString fullNameOf(const Row& user) {
  return (user.text("FIRST_NAME") + ' ' + user.text("LAST_NAME")).trimmed();
}

QDateTime startOf(const Row& user) {
  return moment(user.date("START_DATE"), user.time("START_TIME"));
}

QDateTime endOf(const Row& user) {
  return moment(user.date("END_DATE"), user.time("END_TIME"));
}

bool hasEnded(const Row& user, UserStatus status) {
  const QDateTime end = endOf(user);
  return statusOf(user) == status && end.isValid() && end <= QDateTime::currentDateTime();
}

bool isToldPeriod(const std::optional<Row>& system, PanelModel model, bool hasMemoryModule) {
  return system && system->text("SENDSTARTENDTIMETOPANEL") == "T" && model != PanelModel::V8 && hasMemoryModule;
}

bool getsGroups(const Row& user, const std::optional<Row>& card, bool panelIsToldPeriod, const QDateTime& now) {
  return statusOf(user) == UserStatus::Active && (!card || CardStatus(card->integer("STATUS")) == CardStatus::Active) &&
         (panelIsToldPeriod || isInPeriod(user, now));
}

bool isShutOut(const Row& user) {
  return statusOf(user) == UserStatus::Void || statusOf(user) == UserStatus::Lost;
}
