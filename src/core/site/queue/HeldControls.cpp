/*
 * Lifts waiting control commands above the threshold, lists them there, and later queues them
 * again as ordinary commands or drops them. Being held is no separate flag: the id and the request
 * type in CMDQUE say it, so it outlasts the program. Nothing is settled until settleHeldControls
 * gets the list.
 */
#include "core/site/queue/HeldControls.h"

#include "core/site/Failures.h"
#include "core/site/TDataModule1.h"

namespace {

QString heldCommands() {
  return R"("CMDQUE" WHERE "SYSTEMNO" = ? AND "COMMANDID" > ? AND "REQTYPE" IN ()" + controlRequests() + ')';
}

QVariantList place(const TDataModule1& site) {
  return {site.session.GlobalSystemNo, site.session.NonTimedCommandThreshold};
}

}  // namespace

bool changesState(RequestType request) {
  // Goes by the order of the enumerators: a request inserted within one of these two spans becomes
  // a control command, also in the SQL list.
  return (request >= RequestType::Arm && request <= RequestType::Deisolate) ||
         (request >= RequestType::Open && request <= RequestType::Secure);
}

QString controlRequests() {
  QStringList all;
  for (int request = 0; request <= int(RequestType::Secure); ++request)
    if (changesState(RequestType(request))) all += QString::number(request);
  return all.join(", ");
}

void holdControls(TDataModule1& site) {
  const QString highest = R"(SELECT MAX("COMMANDID") AS "COMMANDID" FROM "CMDQUE" WHERE "SYSTEMNO" = ?)";
  Transaction transaction(site.database);
  const int last = site.database.select("CMDQUE", highest, {site.system()}).front().integer("COMMANDID");
  // One offset for all keeps their order and clears every id in use: with a threshold of 1000 and
  // a highest id of 1200, 3 and 8 become 1203 and 1208.
  site.database.execute("CMDQUE",
                        R"(UPDATE "CMDQUE" SET "COMMANDID" = "COMMANDID" + ?
                           WHERE "SYSTEMNO" = ? AND "COMMANDID" <= ? AND "REQTYPE" IN ()" +
                            controlRequests() + ')',
                        QVariantList{std::max(last, site.session.NonTimedCommandThreshold)} + place(site));
  transaction.commit();
}

std::vector<QueuedCommand> heldControls(TDataModule1& site) {
  std::vector<QueuedCommand> controls;
  for (const Row& row : site.database.select(
           "CMDQUE", R"(SELECT "COMMANDID" FROM )" + heldCommands() + R"( ORDER BY "COMMANDID")", place(site)))
    if (const auto control = site.queue.find(site.system(), row.integer("COMMANDID"))) controls.push_back(*control);
  return controls;
}

void settleHeldControls(TDataModule1& site, const std::vector<QueuedCommand>& controls, bool areWanted) try {
  Transaction transaction(site.database);
  std::vector<Command> held;
  for (const QueuedCommand& control : controls) {
    const int id = site.queue.idNow(control);
    if (id <= site.session.NonTimedCommandThreshold) continue;  // an answer to an earlier question has settled it
    site.queue.remove(site.system(), id);
    // Only the Command part is kept; AddCommands gives it a new id.
    held.push_back(control);
  }
  // Leaving before the commit keeps the removals uncommitted when the commands can't be queued
  // again.
  if (areWanted && !site.queue.AddCommands(held)) return;
  transaction.commit();
} catch (const DatabaseError& error) {
  tellFailure(site.shell, error);
}
