/*
 * Runs a query on a worker: for one selection after the other it walks the events, gathers their
 * numbers and posts them in batches to the window's thread. The gauge gives each selection 1000
 * steps, shared out by time between the oldest and newest event in its range. A cancel is noticed
 * after a block of events or before the next selection.
 */
#include "histview/THistQryThread.h"

#include "base/LocalTime.h"
#include "database/TMyDatabase.h"

namespace {

using namespace std::chrono_literals;

constexpr int kStepsOfASystem = 1000;
constexpr auto kBetweenResults = 200ms;  // a long grid takes its time to grow, by few rows as by many

// The part of the log that a selection covers, for the gauge.
class Span {
 public:
  Span(TMyDatabase& database, const EventSelection& selection)
      : oldest_(endOfLog(database, selection.system, "ASC")), newest_(endOfLog(database, selection.system, "DESC")) {
    if (selection.from.isValid()) oldest_ = std::max(oldest_, onTheWall(selection.from));
    if (selection.to.isValid()) newest_ = std::min(newest_, onTheWall(selection.to));
  }

  // Counts back from the newest end: in a span of 3600 seconds, 900 seconds before the newest is
  // step 250. An empty log has invalid dates, which are 0 seconds apart, so the divisor is kept at
  // 1 or more.
  qint64 stepsTo(const QDateTime& reached) const {
    const qint64 whole = std::max<qint64>(oldest_.secsTo(newest_), 1);
    return std::clamp<qint64>(reached.secsTo(newest_), 0, whole) * kStepsOfASystem / whole;
  }

 private:
  static QDateTime endOfLog(TMyDatabase& database, int system, const QString& direction) {
    const QString sql = R"(SELECT "ALARMDATE" FROM "ALARM" WHERE "SYSTEMNO" = ? AND "ALARMDATE" IS NOT NULL
                           ORDER BY "SYSTEMNO" %1, "ALARMDATE" %1)";
    const Rows found = database.select("ALARM", database.limited(sql.arg(direction), 1), {system});
    return found.empty() ? QDateTime() : onTheWall(found.front().dateTime("ALARMDATE"));
  }

  QDateTime oldest_, newest_;
};

}  // namespace

void THistQryThread::operator()(LongJob::Worker& worker) const {
  QDeadlineTimer nextResult;  // the first is due at once
  for (qsizetype i = 0; i < selections.size() && !worker.isCancelled(); ++i) {
    const int system = selections[i].system;
    const Span span(worker.database(), selections[i]);
    QList<int> numbers;
    const auto handOver = [&] {
      if (numbers.isEmpty()) return;
      // This may run after the loop has moved on, so it takes its own copy of found and the
      // numbers themselves, leaving an empty list to fill.
      worker.post([found = found, system, numbers = std::exchange(numbers, {})] { found(system, numbers); });
      nextResult.setRemainingTime(kBetweenResults);
    };
    for (EventWalk walk(worker.database(), selections[i]); const auto events = walk.next();) {
      for (const Row& event : *events) numbers += event.integer("ALARMNUMBER");
      if (nextResult.hasExpired()) handOver();
      worker.report(i * kStepsOfASystem + span.stepsTo(walk.reached()), selections.size() * kStepsOfASystem);
      if (worker.isCancelled()) break;
    }
    // Hands over what came after the last batch, also when the walk was cancelled.
    handOver();
  }
}
