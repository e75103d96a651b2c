#include "core/archives/EventWalk.h"

#include <QThread>
#include <algorithm>

#include "base/LocalTime.h"
#include "database/TMyDatabase.h"
#include "database/engines/Dialect.h"

namespace {

constexpr int kFirstSlice = 50, kGrowth = 4;
constexpr int kGuesses = 3;
constexpr int kRestEvery = 300, kRest = 30;  // milliseconds
constexpr int kFullSlice = 2000;             // reading a match takes many times as long as passing an event over

// Of two events of one moment the newer one has the lower number.
Rows inOrder(Rows events, bool newestFirst) {
  std::vector<std::tuple<QDate, QTime, qint64, Row*>> places;
  for (Row& event : events) {
    const QDateTime moment = event.dateTime("ALARMDATE");
    places.emplace_back(moment.date(), moment.time(), -qint64(event.integer("ALARMNUMBER")), &event);
  }
  std::sort(places.begin(), places.end());
  if (newestFirst) std::ranges::reverse(places);
  Rows ordered;
  for (const auto& place : places) ordered.push_back(std::move(*std::get<Row*>(place)));
  return ordered;
}

}  // namespace

EventWalk::EventWalk(TMyDatabase& database, const EventSelection& selection, int sliceSize)
    : database_(database),
      selection_(selection),
      largestSlice_(sliceSize),
      slice_(std::min(sliceSize, kFirstSlice)),
      start_(selection.newestFirst ? selection.to : selection.from),
      goal_(selection.newestFirst ? selection.from : selection.to),
      nextRest_(kRestEvery) {}

std::optional<Rows> EventWalk::next() {
  if (hasEnded_) return std::nullopt;
  restIfDue();
  std::optional<Place> end = guessedEnd();
  if (!end) end = eventBehind({}, slice_ - 1);
  // Whatever times are stored, the walk never turns round.
  hasEnded_ =
      !end || !end->date.isValid() ||
      (reached_.date.isValid() && (selection_.newestFirst ? end->date >= reached_.date : end->date <= reached_.date));
  Rows events = matchesUpTo(hasEnded_ ? goal_ : end->date);
  if (hasEnded_) return events;
  pace_ = double(reached_.date.msecsTo(end->date)) / slice_;
  reached_ = *end;
  slice_ =
      std::min({slice_ * kGrowth, largestSlice_, std::ssize(events) >= kFullSlice / 2 ? kFullSlice : largestSlice_});
  return events;
}

// The write-ahead log starts anew only after an event was stored while nobody read. Between two slices that is rare.
void EventWalk::restIfDue() {
  if (!nextRest_.hasExpired() || database_.alias().engine != DatabaseAlias::Engine::SQLite) return;
  QThread::msleep(kRest);
  nextRest_.setRemainingTime(kRestEvery);
}

// The events that the walk hasn't passed yet, as far as the limit. With a time, only from then on.
QString EventWalk::ahead(const QDateTime& limit, QVariantList& values, const QDateTime& from) const {
  QString bounds;
  values += selection_.system;
  const auto bound = [&](const QString& comparison, const QDateTime& date) {
    if (!date.isValid()) return;
    bounds += R"( AND "ALARMDATE" )" + comparison + " ?";
    values += date;
  };
  const QString past = selection_.newestFirst ? "<" : ">";
  reached_.date.isValid() ? bound(past, from.isValid() ? from : reached_.date) : bound(past + '=', start_);
  bound(selection_.newestFirst ? ">=" : "<=", limit);
  return R"( FROM "ALARM" WHERE "SYSTEMNO" = ?)" + (bounds.isEmpty() ? R"( AND "ALARMDATE" IS NOT NULL)" : bounds);
}

std::optional<EventWalk::Place> EventWalk::eventBehind(const QDateTime& time, int skipped) const {
  QVariantList values;
  const QString order = QString(R"( ORDER BY "SYSTEMNO"%1, "ALARMDATE"%1)").arg(selection_.newestFirst ? " DESC" : "");
  const QString sql = R"(SELECT "ALARMDATE", "ALARMNUMBER")" + ahead(goal_, values, time) + order;
  const bool isSqlite = database_.alias().engine == DatabaseAlias::Engine::SQLite;
  const QString one = isSqlite ? " LIMIT 1 OFFSET %1" : " OFFSET %1 ROWS FETCH FIRST ROW ONLY";
  const Rows found = database_.select("ALARM", sql + one.arg(skipped), values);
  if (found.empty()) return std::nullopt;
  return Place{onTheWall(found.front().dateTime("ALARMDATE")), found.front().integer("ALARMNUMBER")};
}

// Counting off a slice costs Firebird as much as searching it. But events are mostly numbered in the order of their
// times: so the walk leaps as far in time as the last slice took it, and tells by the number there how many it has
// passed. Where that makes no sense, they are counted.
std::optional<EventWalk::Place> EventWalk::guessedEnd() const {
  double leap = pace_ * slice_;
  for (int guess = 0; guess < kGuesses && std::abs(leap) >= 1; ++guess) {
    const auto end = eventBehind(reached_.date.addMSecs(qint64(leap)), 0);
    const qint64 passed = end ? (end->number - reached_.number) * (selection_.newestFirst ? 1 : -1) : 0;
    if (passed <= 0) break;
    if (passed >= slice_ / 2 && passed <= slice_ * 2) return end;
    leap *= std::min<double>(double(slice_) / double(passed), kGrowth);
  }
  return std::nullopt;
}

Rows EventWalk::matchesUpTo(const QDateTime& limit) const {
  QStringList fields = QStringList{"ALARMNUMBER", "ALARMDATE"} + selection_.fields;
  fields.removeDuplicates();
  QVariantList values;
  QString sql = "SELECT " + Dialect::quoted(fields) + ahead(limit, values);
  if (!selection_.condition.isEmpty()) sql += " AND (" + selection_.condition + ')';
  return inOrder(database_.select("ALARM", sql, values + selection_.values), selection_.newestFirst);
}
