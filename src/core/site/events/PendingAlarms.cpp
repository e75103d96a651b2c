#include "core/site/events/PendingAlarms.h"

#include <set>

#include "core/site/Failures.h"
#include "core/site/TDataModule1.h"
#include "core/site/events/AlarmedDevices.h"

namespace {

// Removes pending alarms, and returns them with all that the log has about them. The key is the system and the numbers:
// one statement for many, since no alarm can be stored meanwhile and the way to a server may be long.
Rows take(TMyDatabase& database, const QVariantList& key) {
  const QString these =
      QString(R"(WHERE "SYSTEMNO" = ? AND "ALARMNUMBER" IN (%1))").arg(QStringList(key.size() - 1, "?").join(", "));
  const auto read = [&](const QString& table) {
    return database.select(table, QString(R"(SELECT * FROM "%1" %2)").arg(table, these), key);
  };
  QHash<int, Row> pending;
  for (const Row& alarm : read("ALARMAC")) pending.insert(alarm.integer("ALARMNUMBER"), alarm);
  // The log may have been cleared since; the pending alarm knows the same facts.
  for (const Row& event : read("ALARM"))
    if (const auto alarm = pending.find(event.integer("ALARMNUMBER")); alarm != pending.end()) *alarm = event;
  database.execute("ALARMAC", R"(DELETE FROM "ALARMAC" )" + these, key);
  Rows alarms;
  for (const QVariant& number : key.sliced(1))
    if (const auto alarm = pending.constFind(number.toInt()); alarm != pending.cend()) alarms.push_back(*alarm);
  return alarms;
}

Row responseTo(Row event) {
  event.set("ALARMDETAILS",
            QString("Alarm Response (%1) : %2")
                .arg(event.dateTime("ALARMDATE").toString("dd/MM/yyyy HH:mm:ss"), event.text("ALARMDETAILS")));
  event.remove("ALARMNUMBER");
  event.remove("ALARMDATE");
  return event;
}

bool isInputOfPanel(TDataModule1& site, const Row& alarm) {
  return alarm.integer("DEVTYPE", -1) == int(RecordType::Input) &&
         recordType(RecordType::Input)
             .numbers(site.model(alarm.integer("DROVANTEERNO")))
             .contains(alarm.integer("DEVNO"));
}

Command inputReset(const Row& alarm) {
  return {.request = RequestType::ResetAcknowledge,
          .record = RecordType::Input,
          .panel = alarm.integer("DROVANTEERNO"),
          .first = alarm.integer("DEVNO"),
          .last = alarm.integer("DEVNO"),
          .description = "Input Reset"};
}

}  // namespace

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

QString PendingAlarms::storeResponse(int system, int number, const QString& known, const QString& text) {
  const QString others = site_.database.find("ALARM", {system, number}).value_or(Row()).text("ACTION");
  const QString all = others == known || others.isEmpty() ? text : others + '\n' + text;
  site_.database.update("ALARM", {system, number}, {{"ACTION", all}});
  return all;
}

void PendingAlarms::acknowledge(const std::vector<int>& numbers, bool resetInputs, const std::function<void()>& then) {
  constexpr size_t kAtOnce = 100;
  using Inputs = std::set<std::pair<int, int>>;
  auto acknowledgeMore = [this, numbers, resetInputs, system = site_.system(),
                          name = site_.session.OperatorName.toUpper(), done = size_t(0), known = Inputs()]() mutable {
    if (site_.system() != system) throw std::runtime_error("The system was changed.");
    const size_t end = std::min(done + kAtOnce, numbers.size());
    QVariantList key{system};
    for (size_t i = done; i < end; ++i) key += numbers[i];
    Rows responses;
    std::vector<Command> resets;
    Inputs inputs;  // each once: with a loose contact it has hundreds of alarms
    for (const Row& alarm : take(site_.database, key)) {
      responses.push_back(responseTo(alarm).set("USERNAME", name));
      const std::pair input(alarm.integer("DROVANTEERNO"), alarm.integer("DEVNO"));
      if (resetInputs && isInputOfPanel(site_, alarm) && !known.contains(input) && inputs.insert(input).second)
        resets.push_back(inputReset(alarm));
    }
    site_.events.appendAll(responses);
    site_.queue.AddCommands(resets);
    known.merge(inputs);
    done = end;
    return done < numbers.size();
  };
  if (numbers.size() > kAtOnce) return inSteps(acknowledgeMore, then);
  if (!numbers.empty()) {
    Transaction transaction(site_.database);
    acknowledgeMore();
    transaction.commit();
  }
  tellChange();
  then();
}

void PendingAlarms::inSteps(const Steps::Piece& acknowledgeMore, const std::function<void()>& then) {
  auto* steps = new Steps(site_.database, this);
  connect(steps, &Steps::finished, this, [this, steps, then](const LongJob::Outcome& outcome) {
    steps->deleteLater();
    if (outcome.error) tellFailure(site_.shell, *outcome.error, "Not all alarms were acknowledged.");
    tellChange();
    then();
  });
  steps->write(acknowledgeMore);
}
