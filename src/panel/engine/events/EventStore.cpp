#include "panel/engine/events/EventStore.h"

#include "core/site/TDataModule1.h"

EventStore::EventStore(TDataModule1& site, qint64 limit) : site_(site), decoder_(site), space_(site, limit) {}

bool EventStore::StoreEvent(int panel, const QByteArray& record, bool isInternal) {
  try {
    const DecodedEvent event = decoder_.DecodeEvent(panel, record, isInternal);
    try {
      store(event);
    } catch (const DatabaseError& error) {
      if (error.kind() != DatabaseError::Kind::KeyViolation) throw;
      RepairEventTables();
      store(event);
    }
    isFailing_ = false;
    handOver(event, panel);
    return true;
  } catch (const DatabaseError& error) {
    if (!std::exchange(isFailing_, true))
      site_.shell.LogToMessageWindow(
          QString("MORVA SAVE ERROR: Unable to save event data. Ignoring this warning could result in the loss of "
                  "event data -- %1.")
              .arg(error.message()));
    return false;
  }
}

void EventStore::store(const DecodedEvent& event) {
  Transaction transaction(site_.database);
  if (!event.passage.isEmpty())
    site_.database.update("USERS", {event.passage.value("SYSTEMNO"), event.passage.value("DEVICENO")}, event.passage);
  space_.makeRoom();
  site_.events.append(event.row, event.alarm == DecodedEvent::Alarm::Yes);
  transaction.commit();
}

// What others want of an event, once it is safe.
void EventStore::handOver(const DecodedEvent& event, int panel) {
  if (event.alarm == DecodedEvent::Alarm::Report) site_.shell.AddFailedCommand({});
  if (!event.unknown.isEmpty()) site_.shell.LogToMessageWindow(event.unknown);
  if (event.sighting)
    site_.shell.AssignTeachCardData(event.sighting->card, event.sighting->user, panel, event.sighting->card.isEmpty(),
                                    event.row.text("DROVANAME"), event.sighting->userText);
}

void EventStore::RepairEventTables() {
  const int system = site_.system();
  Rows lost = site_.database.select("ALARMAC",
                                    R"(SELECT * FROM "ALARMAC" WHERE "SYSTEMNO" = ? AND "ALARMNUMBER" <
                                       COALESCE((SELECT MIN("ALARMNUMBER") FROM "ALARM" WHERE "SYSTEMNO" = ?), 0)
                                       ORDER BY "ALARMNUMBER" DESC)",
                                    {system, system});
  if (lost.empty()) return;
  Transaction transaction(site_.database);
  for (const Row& alarm : lost) site_.database.remove("ALARMAC", {system, alarm.value("ALARMNUMBER")});
  for (Row& alarm : lost) {
    alarm.set("ALARMDETAILS", "Alarm retrieved in fixing db corruption : " + alarm.text("ALARMDETAILS"));
    site_.events.append(alarm);
  }
  transaction.commit();
  site_.shell.ShowMessageWindow(
      "A Database Error was detected in the log. This is most likely due to an earlier power failure or crash. The "
      "database has been automatically repaired.\r\nYou will find the retried events indicated in the event log.");
}
