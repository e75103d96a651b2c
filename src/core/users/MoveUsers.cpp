#include "core/users/MoveUsers.h"

#include "core/site/Session.h"
#include "core/users/UserJournal.h"
#include "database/TMyDatabase.h"
#include "database/longwork/Steps.h"

void moveUsers(LongJob::Worker& worker, const Session& session, const QString& from, const QString& to,
               const std::function<bool()>& isGivenUp) {
  TMyDatabase& database = worker.database();
  const Rows members =
      database.select("USERS", R"(SELECT "DEVICENO" FROM "USERS" WHERE "SYSTEMNO" = ? AND "DEPARTMENT" = ?)",
                      {session.GlobalSystemNo, from});
  if (members.empty()) return;
  size_t done = 0;
  Steps::write(worker, [&] {
    const QVariantList key{session.GlobalSystemNo, members[done].value("DEVICENO")};
    if (auto user = database.find("USERS", key); user && user->text("DEPARTMENT") == from) {
      database.update("USERS", key, {{"DEPARTMENT", to}});
      writeJournal(database, session, user->set("DEPARTMENT", to), false);
    }
    worker.report(qint64(++done), qint64(members.size()));
    return done < members.size() && !isGivenUp();
  });
}
