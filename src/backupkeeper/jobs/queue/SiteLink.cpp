/*
 * Opens the database briefly for one piece of work and closes it again. All access goes through
 * use, which takes the database's door first. refresh keeps its verdict and the systems for the
 * window, panels and the operator questions ask afresh, and events queue up until writeEvents gets
 * them in. Two single-shot timers repeat a look or a write that has to wait.
 */
#include "backupkeeper/jobs/queue/SiteLink.h"

#include "core/site/events/EventLog.h"
#include "core/site/rights/Operators.h"
#include "core/site/rights/Rights.h"
#include "core/work/transfers/LostTimedCommands.h"
#include "database/CreateDatabase.h"
#include "database/DatabaseVersion.h"
#include "database/TMyDatabase.h"

using namespace std::chrono_literals;
using Kind = DatabaseError::Kind;

SiteLink::SiteLink(DatabaseAlias alias) : alias_(std::move(alias)) {
  nextWrite_.setSingleShot(true);
  nextLook_.setSingleShot(true);
  connect(&nextWrite_, &QTimer::timeout, this, &SiteLink::writeEvents);
  connect(&nextLook_, &QTimer::timeout, this, &SiteLink::refresh);
}

void SiteLink::use(const std::function<void(TMyDatabase&)>& work) {
  // Doesn't wait for the lock, so the caller gets its answer at once. The connection is declared
  // later and thus closes before the door is released.
  const std::unique_lock door(databaseDoor(), std::try_to_lock);
  if (!door)
    throw DatabaseError(Kind::Busy, "The job in progress needs the database to itself. Please try again later.");
  if (alias_.isEmbedded() && !databaseExists(alias_)) throw DatabaseError(Kind::Other, "There is no such file.");
  TMyDatabase database(alias_);
  work(database);
}

void SiteLink::refresh() {
  try {
    use([this](TMyDatabase& database) {
      trouble_ = checkDatabaseVersion(database).refusal();
      systems_ = trouble_.isEmpty() ? database.rows("ALRMSYS") : Rows();
    });
  } catch (const DatabaseError& error) {
    // Leaves before the signal, with the old trouble and systems untouched.
    if (error.kind() == Kind::Busy) return nextLook_.start(2s);
    trouble_ = QString("The database %1 can't be read: %2").arg(alias_.database, error.message());
    systems_.clear();
  }
  // Schedules go on by themselves when another program has updated or repaired it.
  trouble_.isEmpty() ? nextLook_.stop() : nextLook_.start(30s);
  emit refreshed();
}

QList<int> SiteLink::panels(int system) try {
  QList<int> numbers;
  use([&](TMyDatabase& database) {
    const auto sql = R"(SELECT "DROVANTEERNO" FROM "DROVA" WHERE "SYSTEMNO" = ? ORDER BY "DROVANTEERNO")";
    for (const Row& panel : database.select("DROVA", sql, {system})) numbers += panel.integer("DROVANTEERNO");
  });
  return numbers;
} catch (const DatabaseError&) {
  return {};
}

bool SiteLink::hasOperators() try {
  bool hasAny = false;
  use([&](TMyDatabase& database) {
    if (isJustRestored(database)) return;
    for (const Row& user : database.rows("ALUSER")) {
      Rights(database).read(user.integer("USERID"));  // nobody could pass while these can't be read
      hasAny = true;
    }
  });
  return hasAny;
} catch (const DatabaseError& error) {
  // These say nothing about the operators, so they go to the caller. Any other database error
  // counts as no operators, even when some were read before it.
  if (error.kind() == Kind::Busy || error.kind() == Kind::NoAnswer) throw;
  return false;
}

// A wrong name or password and a missing right both give false; a DatabaseError goes on to the
// caller.
bool SiteLink::mayMaintain(const QString& name, const QString& password) {
  bool may = false;
  use([&](TMyDatabase& database) {
    const auto user = FindOperator(database, name, password);
    if (!user) return;
    Rights rights(database);
    rights.read(user->integer("USERID"));
    may = rights.allowed("SystemCopy1");
  });
  return may;
}

void SiteLink::LogEvent(int system, const QString& name, const QString& text) {
  if (!trouble_.isEmpty()) return;  // nothing is written into such a database
  events_.push_back({system, name, text});
  writeEvents();
}

void SiteLink::writeEvents() try {
  use([this](TMyDatabase& database) {
    // An event leaves the queue after it is written, so the next try begins with the one that
    // failed.
    for (; !events_.empty(); events_.pop_front())
      addMaintenanceEvent(database, events_.front().system, events_.front().name, events_.front().text);
  });
} catch (const DatabaseError& error) {
  if (isWorthAnotherTry(error)) return nextWrite_.start(1s);
  // One error that no new try can mend drops all that wait, with a single message.
  events_.clear();
  emit troubled(kEventNotSaved);
}
