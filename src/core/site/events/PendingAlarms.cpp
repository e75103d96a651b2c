#include "core/site/events/PendingAlarms.h"

#include "core/site/TDataModule1.h"
#include "core/site/events/AlarmedDevices.h"

// Records that are deleted take their alarms along.
PendingAlarms::PendingAlarms(TDataModule1& site) : site_(site) {
  connect(&site.refresh, &TStdRefreshMsgSender::refresh, this, &PendingAlarms::tellChange);
}

int PendingAlarms::newest() const {
  const Rows rows = site_.database.select(
      "ALARMAC", R"(SELECT MIN("ALARMNUMBER") AS "ALARMNUMBER" FROM "ALARMAC" WHERE "SYSTEMNO" = ?)", {site_.system()});
  return rows.front().integer("ALARMNUMBER");
}

int PendingAlarms::count() const {
  const Rows rows = site_.database.select(
      "ALARMAC", R"(SELECT COUNT(*) AS "DEVNO" FROM "ALARMAC" WHERE "SYSTEMNO" = ?)", {site_.system()});
  return rows.front().integer("DEVNO");
}

std::optional<Row> PendingAlarms::find(int number) const {
  return site_.database.find("ALARMAC", {site_.system(), number});
}

bool PendingAlarms::isPending(int panel, int device, RecordType type) const {
  return !site_.database
              .select("ALARMAC",
                      site_.database.limited(R"(SELECT "ALARMNUMBER" FROM "ALARMAC" WHERE "SYSTEMNO" = ?
                                                AND "DROVANTEERNO" = ? AND "DEVNO" = ? AND "DEVTYPE" = ?)",
                                             1),
                      {site_.system(), panel, device, int(type)})
              .empty();
}

bool PendingAlarms::hasMap(int number) const {
  return iconOfAlarm(site_, number).has_value();
}

std::vector<int> PendingAlarms::numbers() const {
  std::vector<int> numbers;
  if (seenSystem_ != site_.system()) return numbers;
  for (const Row& row : site_.database.select("ALARMAC", R"(SELECT "ALARMNUMBER" FROM "ALARMAC" WHERE "SYSTEMNO" = ?
                                                            AND "ALARMNUMBER" >= ? ORDER BY "ALARMNUMBER")",
                                              {site_.system(), seenNewest_}))
    numbers.push_back(row.integer("ALARMNUMBER"));
  return numbers;
}

void PendingAlarms::setCurrent(int number) {
  if (number == current_) return;
  current_ = number;
  emit currentChanged(number);
}

bool PendingAlarms::isNew(int newest) const {
  // Event numbers fall, so a new alarm is the lowest.
  return newest < seenNewest_ || (newest != 0 && seenSystem_ != site_.system());
}

// A new alarm stays new until refresh() tells of it.
void PendingAlarms::tellChange() {
  seenNewest_ = std::max(seenNewest_, newest());
  emit changed();
}

void PendingAlarms::refresh() {
  const std::pair seen(seenNewest_, seenSystem_);
  const int newest = this->newest();
  const bool isNew = this->isNew(newest);
  seenNewest_ = newest;
  seenSystem_ = site_.system();
  try {
    emit changed();
    if (isNew) emit added();
  } catch (...) {
    std::tie(seenNewest_, seenSystem_) = seen;  // not everybody has heard of it
    throw;
  }
}

QString PendingAlarms::response(int number) const {
  const auto event = site_.database.find("ALARM", {site_.system(), number});
  return event ? event->text("ACTION") : QString();
}

void PendingAlarms::storeResponse(int system, int number, const QString& text) {
  site_.database.update("ALARM", {system, number}, {{"ACTION", text}});
}

void PendingAlarms::logResponse(const Row& alarm) {
  // The log may have been cleared since; the pending alarm knows the same facts.
  Row event = site_.database.find("ALARM", {site_.system(), alarm.integer("ALARMNUMBER")}).value_or(alarm);
  event.set("ALARMDETAILS",
            QString("Alarm Response (%1) : %2")
                .arg(event.dateTime("ALARMDATE").toString("dd/MM/yyyy HH:mm:ss"), event.text("ALARMDETAILS")));
  event.remove("ALARMNUMBER");
  event.remove("ALARMDATE");
  site_.events.append(event);
}

void PendingAlarms::acknowledge(const std::vector<int>& numbers, bool resetInputs) {
  Transaction transaction(site_.database);
  std::vector<Command> resets;
  for (int number : numbers) {
    const auto alarm = find(number);
    if (!alarm) continue;
    logResponse(*alarm);
    const int panel = alarm->integer("DROVANTEERNO");
    const int device = alarm->integer("DEVNO");
    if (resetInputs && alarm->integer("DEVTYPE", -1) == int(RecordType::Input) &&
        recordType(RecordType::Input).numbers(site_.model(panel)).contains(device))
      resets.push_back({.request = RequestType::ResetAcknowledge,
                        .record = RecordType::Input,
                        .panel = panel,
                        .first = device,
                        .last = device,
                        .description = "Input Reset"});
    site_.database.remove("ALARMAC", {site_.system(), number});
  }
  site_.queue.AddCommands(resets);
  transaction.commit();
  tellChange();
}
