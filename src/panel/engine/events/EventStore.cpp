#include "panel/engine/events/EventStore.h"

#include <QDeadlineTimer>

#include "core/records/UnseenRecords.h"
#include "core/records/UserAccess.h"
#include "core/site/TDataModule1.h"
#include "core/users/UserMovements.h"

namespace {

constexpr int kBusyInSilence = 1000;  // milliseconds; then alarms are late
constexpr int kCatchUpAtOnce = 10;    // milliseconds
constexpr int kLastMoment = 2000;     // events: one of each panel, and the suite's own
constexpr int kClocksDiffer = 60;     // seconds; less is no fault

// Events about what was changed at an arming station.
constexpr int kClockSet = 66, kUserAdded = 203, kUserDeleted = 205;

}  // namespace

EventStore::EventStore(TDataModule1& site, SharedCommit& commits, qint64 limit, const LatePassages& passages)
    : site_(site), commits_(commits), decoder_(site), space_(site, limit), passages_(passages) {}

bool EventStore::StoreEvent(int panel, const QByteArray& record, bool isInternal) {
  DecodedEvent event;
  try {
    event = decoder_.DecodeEvent(panel, record, isInternal);
    try {
      store(event);
    } catch (const DatabaseError& error) {
      if (error.kind() != DatabaseError::Kind::KeyViolation) throw;
      if (retrieveLostAlarms())
        site_.shell.ShowMessageWindow(
            "A conflict was detected between the log and alarm database tables.\r\nMorva has automatically corrected "
            "the problem.\r\nPlease notify you program vendor that this error has occurred.");
      store(event);
    }
  } catch (const std::exception& error) {
    commits_.endTurn();  // the transaction may be of no use any more
    failed(error);
    return false;
  }
  const QDateTime time = event.row.dateTime("ALARMDATE");
  if (!isInternal) passages_.reported(panel, time);
  const auto stored = [this, event, panel, isKept = passages_.isKept(panel, time)] {
    failingSince_.invalidate();
    tell({});
    handOver(event, panel, isKept);
  };
  commits_.afterwards(stored, [this](const DatabaseError& error) { failed(error); });
  return true;
}

void EventStore::failed(const std::exception& error) {
  if (!failingSince_.isValid()) failingSince_.start();
  const QString message = QString::fromUtf8(error.what());
  if (const auto* refusal = dynamic_cast<const DatabaseError*>(&error)) {
    if (refusal->kind() == DatabaseError::Kind::Busy && !failingSince_.hasExpired(kBusyInSilence)) return;
    if (refusal->kind() == DatabaseError::Kind::Damaged) site_.shell.DatabaseCorrupt(message);
  }
  tell(QString("MORVA SAVE ERROR: Unable to save event data. Ignoring this warning could result in the loss of "
               "event data -- %1. No alarm is shown until events can be saved again.")
           .arg(message.endsWith('.') ? message.chopped(1) : message));
}

void EventStore::tell(const QString& saveError) {
  if (std::exchange(saveError_, saveError) != saveError) site_.shell.showSaveError(saveError);
}

void EventStore::storeOwnEvent(int panel, const QByteArray& record) {
  if (unstored_.empty() && StoreEvent(panel, record, true))
    commits_.afterwards({}, [=, this](const DatabaseError&) { unstored_.emplace_back(panel, record); });
  else
    unstored_.emplace_back(panel, record);
}

void EventStore::catchUp() {
  for (const QDeadlineTimer turn(kCatchUpAtOnce); !unstored_.empty() && !turn.hasExpired(); unstored_.pop_front())
    if (!StoreEvent(unstored_.front().first, unstored_.front().second, true)) return;
}

void EventStore::stop() {
  catchUp();
  tell({});
}

void EventStore::store(const DecodedEvent& event) {
  const std::pair source(event.row.integer("DROVANTEERNO"), event.row.integer("INTERNAL"));
  TMyDatabase& database = commits_.join();
  std::optional<Transaction> transaction;  // a step within the turn's own would cost another way to the server
  if (!database.InTransaction()) transaction.emplace(database);
  if (isToExpect_) expectRepetitions();
  int number = unconfirmed_.value(source);
  if (number == 0 || !isStoredAs(number, event)) number = append(event);
  const auto undone = [this, source, number](const DatabaseError& error) {
    if (error.kind() == DatabaseError::Kind::Unconfirmed) unconfirmed_[source] = number;
  };
  try {
    if (transaction) transaction->commit();
  } catch (const DatabaseError& error) {
    undone(error);
    throw;
  }
  commits_.afterwards([this, source] { unconfirmed_.remove(source); }, undone);
}

std::optional<Row> EventStore::lastPassage(const QString& table, const QVariantList& user) const {
  const QString sql = R"(SELECT "LST_DROVA", "LSTDR_TIME", "LSTDR_HEARD" FROM "%1"
                         WHERE "SYSTEMNO" = ? AND "DEVICENO" = ?)";
  const Rows found = site_.database.select(table, sql.arg(table), user);
  return found.empty() ? std::nullopt : std::optional(found.front());
}

// What it told before was taken to bear the right time, and only where it doesn't it is judged again.
void EventStore::clockShows(int panel, const QDateTime& time) {
  passages_.clockShows(panel, time);
  if (std::abs(time.secsTo(QDateTime::currentDateTime())) <= kClocksDiffer) doubtful_.remove(panel);
  if (!doubtful_.contains(panel)) return;
  panelReturned(panel);
  Transaction transaction(commits_.join());
  for (const Row& passage : doubtful_.value(panel)) storePassage(passage);
  transaction.commit();
  doubtful_.remove(panel);
}

// Where he is told to be now, none of the panel's older passages can take him back.
void EventStore::settle(const Row& passage) {
  const auto doubtful = doubtful_.find(passage.integer("LST_DROVA"));
  if (doubtful == doubtful_.end() || passage.isNothing("LSTDR_REGION")) return;
  std::erase_if(*doubtful, [&](const Row& old) { return old.value("DEVICENO") == passage.value("DEVICENO"); });
}

// The last door and the last region each have their moment, since not every door leads to a region. What a panel has
// kept takes the place of neither if that is a newer one of another panel. Each panel tells its own in their order.
void EventStore::storePassage(Row passage) {
  const int panel = passage.integer("LST_DROVA");
  if (!passages_.isCatchingUp(panel))
    settle(passage);
  else if (!passages_.isClockKnown(panel))
    doubtful_[panel].push_back(passage);
  const QDateTime time = passage.dateTime("LSTDR_TIME"), moment = passages_.momentOf(panel, time);
  if (std::abs(time.secsTo(moment)) > kClocksDiffer) passage.set("LSTDR_TIME", moment);
  if (!passage.isNothing("LSTDR_REGION")) passage.set("LSTDR_HEARD", moment);

  const QVariantList key{passage.value("SYSTEMNO"), passage.value("DEVICENO")};
  const auto user = lastPassage("USERS", key);
  const Row last = user ? *user : lastPassage("PASSAGES", key).value_or(Row());
  if (passages_.isCatchingUp(panel) && last.integer("LST_DROVA") != panel) {
    if (last.dateTime("LSTDR_TIME") > moment)
      for (const char* field : {"LST_DOOR", "LST_DOORSTR", "LSTDR_TIME", "LST_DROVA", "LST_DROVASTR"})
        passage.remove(field);
    if (last.dateTime("LSTDR_HEARD") > moment)
      for (const char* field : {"LSTDR_REGION", "LST_REGIONSTR", "LSTDR_HEARD"}) passage.remove(field);
  }
  if (!user || !site_.database.update("USERS", key, passage))
    site_.database.upsert("PASSAGES", passage);  // until he has a record
}

// Who sets the clock may set it wrong, so it is read. A user who was deleted there is asked for: when the panel denies
// him he loses his groups of that panel here, too, and his next save doesn't let him in there again.
void EventStore::changedAtPanel(const Row& event) {
  const int panel = event.integer("DROVANTEERNO"), type = event.integer("DATA1");
  if (type == kClockSet) site_.queue.AddCommand({.record = RecordType::Time, .panel = panel});
  if (type < kUserAdded || type > kUserDeleted) return;
  forgetUsersOfPanels(site_.database, site_.system(), panel);
  const bool isV8 = site_.isV8(panel);
  const int user = event.integer(isV8 ? "DATA2" : "DATA5") + 256 * event.integer(isV8 ? "DATA3" : "DATA6");
  if (type == kUserDeleted && user != 0)
    site_.queue.AddCommand(
        {.record = RecordType::User, .panel = panel, .first = user, .last = user, .data = kDeletedAtPanel});
}

int EventStore::append(const DecodedEvent& event) {
  if (!event.passage.isEmpty()) storePassage(event.passage);
  if (!event.row.integer("INTERNAL")) changedAtPanel(event.row);
  space_.makeRoom();
  return site_.events.append(event.row, event.alarm == DecodedEvent::Alarm::Yes);
}

// A server may have stored an event without saying so, and the panel repeats it then. The text isn't compared: it may
// name another operator by now. An alarm that was dealt with since counts as a new one, for the panel's clock may stand
// still.
bool EventStore::isStoredAs(int number, const DecodedEvent& event) {
  constexpr std::array kCompared{"DROVANTEERNO", "ALARMDATE", "DEVNO", "DATA1", "DATA2", "DATA3",
                                 "DATA4",        "DATA5",     "DATA6", "DATA7", "DATA8"};
  const auto stored = site_.database.find("ALARM", {site_.system(), number});
  const auto isSame = [&](const char* field) { return stored->value(field) == event.row.value(field); };
  return stored && std::ranges::all_of(kCompared, isSame) &&
         (event.alarm != DecodedEvent::Alarm::Yes || site_.alarms.find(number));
}

void EventStore::expectRepetitions() {
  isToExpect_ = true;
  const QString newest = QString(R"(SELECT "ALARMNUMBER", "DROVANTEERNO", "INTERNAL" FROM "ALARM"
                                    WHERE "SYSTEMNO" = ? AND %1 ORDER BY "SYSTEMNO", "ALARMNUMBER")")
                             .arg(kIsNoResponse);
  for (const Row& row : site_.database.select("ALARM", site_.database.limited(newest, kLastMoment), {site_.system()}))
    if (const std::pair source(row.integer("DROVANTEERNO"), 0);
        !row.integer("INTERNAL") && !unconfirmed_.contains(source))
      unconfirmed_[source] = row.integer("ALARMNUMBER");
  isToExpect_ = false;
}

// What others want of an event, once it is safe. Their failure must not make the panel send it again. A card that the
// panel saw while it was out of reach isn't the one that is being taught.
void EventStore::handOver(const DecodedEvent& event, int panel, bool isKept) try {
  if (event.alarm == DecodedEvent::Alarm::Report) site_.shell.AddFailedCommand({});
  if (!event.unknown.isEmpty()) site_.shell.LogToMessageWindow(event.unknown);
  if (event.sighting && isKept)
    site_.shell.ShowMessageWindow(QString("KVZTeach:\r\nDrovanteer %1 still tells what it kept while it was away. Wait "
                                          "15 seconds, then hold the card to the reader again.")
                                      .arg(panel));
  else if (event.sighting)
    site_.shell.AssignTeachCardData(event.sighting->card, event.sighting->user, panel, event.sighting->card.isEmpty(),
                                    event.row.text("DROVANAME"), event.sighting->userText);
} catch (const std::exception& error) {
  site_.shell.ShowMessageWindow("KVZTeach Error:\r\n" + QString::fromUtf8(error.what()));
}

bool EventStore::retrieveLostAlarms() {
  const int system = site_.system();
  Rows lost = site_.database.select("ALARMAC",
                                    R"(SELECT * FROM "ALARMAC" WHERE "SYSTEMNO" = ? AND "ALARMNUMBER" <
                                       COALESCE((SELECT MIN("ALARMNUMBER") FROM "ALARM" WHERE "SYSTEMNO" = ?), 0)
                                       ORDER BY "ALARMNUMBER" DESC)",
                                    {system, system});
  if (lost.empty()) return false;
  Transaction transaction(site_.database);
  for (const Row& alarm : lost) site_.database.remove("ALARMAC", {system, alarm.value("ALARMNUMBER")});
  for (Row& alarm : lost) {
    alarm.set("ALARMDETAILS", "Alarm retrieved in fixing db corruption : " + alarm.text("ALARMDETAILS"));
    site_.events.append(alarm, true);  // nobody has dealt with it
  }
  transaction.commit();
  return true;
}

void EventStore::RepairEventTables() {
  if (!retrieveLostAlarms()) return;
  site_.shell.ShowMessageWindow(
      "A Database Error was detected in the log. This is most likely due to an earlier power failure or crash. The "
      "database has been automatically repaired.\r\nYou will find the retried events indicated in the event log.");
}
