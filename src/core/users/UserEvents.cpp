/*
 * Indexes events by user: the constructor walks the log once and keeps event numbers, and read()
 * later fetches each event by its number. stopIfCancelled_ is called for each block of the walk
 * and for each event read.
 */
#include "core/users/UserEvents.h"

#include "database/TMyDatabase.h"
#include "database/engines/Dialect.h"

UserEvents::UserEvents(TMyDatabase& database, const EventSelection& selection, int firstUser, int lastUser,
                       std::function<void()> stopIfCancelled)
    : database_(database), selection_(selection), stopIfCancelled_(std::move(stopIfCancelled)) {
  EventSelection ofUsers = selection;
  ofUsers.fields = QStringList{"DATA5", "DATA6"};
  // DATA6 1 and DATA5 44 give user 1 * 256 + 44 = 300.
  ofUsers.condition = '(' + selection.condition + R"() AND "DATA6" * 256 + "DATA5" BETWEEN ? AND ?)";
  // Added last, as their question marks stand behind those of the given condition.
  ofUsers.values << firstUser << lastUser;
  for (EventWalk walk(database, ofUsers); const auto events = walk.next();) {
    stopIfCancelled_();
    for (const Row& event : *events)
      numbers_[event.integer("DATA6") * 256 + event.integer("DATA5")].push_back(event.integer("ALARMNUMBER"));
  }
}

QList<int> UserEvents::users() const {
  QList<int> users;
  for (const auto& [user, numbers] : numbers_) users += user;
  return users;
}

void UserEvents::read(int user, const std::function<void(Row)>& each) const {
  const auto found = numbers_.find(user);
  // A user without events is no error; `each` is just not called.
  if (found == numbers_.end()) return;
  const QString sql =
      "SELECT " + Dialect::quoted(selection_.fields) + R"( FROM "ALARM" WHERE "SYSTEMNO" = ? AND "ALARMNUMBER" = ?)";
  for (const int number : found->second) {
    stopIfCancelled_();
    for (Row& event : database_.select("ALARM", sql, {selection_.system, number})) each(std::move(event));
  }
}
