/*
 * Moves a department's users in pieces. moveUsers() reads all their numbers once, then each step
 * under Steps::write hands the next piece to move(), which writes the journal and updates the
 * rows. The loop ends when the list is used up or isGivenUp() says so.
 */
#include "core/users/MoveUsers.h"

#include "core/site/Session.h"
#include "core/users/UserJournal.h"
#include "database/TMyDatabase.h"
#include "database/TableFields.h"
#include "database/engines/Dialect.h"
#include "database/longwork/Steps.h"

namespace {

constexpr qsizetype kMovedAtOnce = 25;  // on a server each statement has its way there and back
const QString kOfDepartment = R"( WHERE "SYSTEMNO" = ? AND "DEPARTMENT" = ?)";

void move(TMyDatabase& database, const Session& session, const QStringList& numbers, const QString& from,
          const QString& to) {
  QStringList fields = fieldNames(Schema::instance().table("USERS"));
  fields.removeOne("PICTURE");
  // The department is asked for again, so a user who left it after the numbers were read is passed
  // over.
  const QString these = kOfDepartment + QString(R"( AND "DEVICENO" IN (%1))").arg(numbers.join(','));
  const int system = session.GlobalSystemNo;
  // This must come before the update: afterwards nobody in the piece would still be found under
  // `from`.
  for (Row& user :
       database.select("USERS", "SELECT " + Dialect::quoted(fields) + R"( FROM "USERS")" + these, {system, from}))
    writeJournal(database, session, user.set("DEPARTMENT", to), false);
  database.execute("USERS", R"(UPDATE "USERS" SET "DEPARTMENT" = ?)" + these, {to, system, from});
}

}  // namespace

void moveUsers(LongJob::Worker& worker, const Session& session, const QString& from, const QString& to,
               const std::function<bool()>& isGivenUp) {
  QStringList numbers;
  for (const Row& user : worker.database().select("USERS", R"(SELECT "DEVICENO" FROM "USERS")" + kOfDepartment,
                                                  {session.GlobalSystemNo, from}))
    numbers += QString::number(user.integer("DEVICENO"));
  if (numbers.isEmpty()) return;
  qsizetype done = 0;
  Steps::write(worker, [&] {
    const QStringList piece = numbers.mid(done, kMovedAtOnce);
    move(worker.database(), session, piece, from, to);
    // With 60 users the pieces are 25, 25 and 10.
    worker.report(done += piece.size(), numbers.size());
    return done < numbers.size() && !isGivenUp();
  });
}
