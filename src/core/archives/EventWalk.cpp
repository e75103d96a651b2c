#include "core/archives/EventWalk.h"

#include <algorithm>

#include "database/Dialect.h"
#include "database/TMyDatabase.h"

namespace {
constexpr int kFirstSlice = 50, kGrowth = 4;
}

EventWalk::EventWalk(TMyDatabase& database, const EventSelection& selection, int sliceSize)
    : database_(database),
      selection_(selection),
      largestSlice_(sliceSize),
      slice_(std::min(sliceSize, kFirstSlice)),
      start_(selection.newestFirst ? selection.to : selection.from),
      goal_(selection.newestFirst ? selection.from : selection.to) {}

std::optional<Rows> EventWalk::next() {
  if (hasEnded_) return std::nullopt;
  const QDateTime end = endOfSlice();
  // A stored time that the local clock skips may read back as another one, which must not turn the walk round.
  hasEnded_ = !end.isValid() || (reached_.isValid() && (selection_.newestFirst ? end >= reached_ : end <= reached_));
  Rows events = matchesUpTo(hasEnded_ ? goal_ : end);
  if (!hasEnded_) reached_ = end;
  slice_ = std::min(slice_ * kGrowth, largestSlice_);
  return events;
}

// The events that the walk hasn't passed yet, as far as the limit.
QString EventWalk::ahead(const QDateTime& limit, QVariantList& values) const {
  QString sql = R"( FROM "ALARM" WHERE "SYSTEMNO" = ?)";
  values += selection_.system;
  const auto bound = [&](const QString& comparison, const QDateTime& date) {
    if (!date.isValid()) return;
    sql += R"( AND "ALARMDATE" )" + comparison + " ?";
    values += date;
  };
  const QString past = selection_.newestFirst ? "<" : ">";
  reached_.isValid() ? bound(past, reached_) : bound(past + '=', start_);
  bound(selection_.newestFirst ? ">=" : "<=", limit);
  const bool isBounded = reached_.isValid() || start_.isValid() || limit.isValid();
  return isBounded ? sql : sql + R"( AND "ALARMDATE" IS NOT NULL)";
}

QDateTime EventWalk::endOfSlice() const {
  QVariantList values;
  const QString order = QString(R"( ORDER BY "SYSTEMNO"%1, "ALARMDATE"%1)").arg(selection_.newestFirst ? " DESC" : "");
  // Skipping entries of the index costs a fraction of reading them.
  const QString sql = R"(SELECT "ALARMDATE")" + ahead(goal_, values) + order;
  const bool isSqlite = database_.alias().engine == DatabaseAlias::Engine::SQLite;
  const QString last = isSqlite ? " LIMIT 1 OFFSET %1" : " OFFSET %1 ROWS FETCH FIRST ROW ONLY";
  const Rows found = database_.select("ALARM", sql + last.arg(slice_ - 1), values);
  return found.empty() ? QDateTime() : found.front().dateTime("ALARMDATE");
}

Rows EventWalk::matchesUpTo(const QDateTime& limit) const {
  QStringList fields = QStringList{"ALARMNUMBER", "ALARMDATE"} + selection_.fields;
  fields.removeDuplicates();
  QVariantList values;
  QString sql = "SELECT " + Dialect::quoted(fields) + ahead(limit, values);
  if (!selection_.condition.isEmpty()) sql += " AND (" + selection_.condition + ')';
  Rows events = database_.select("ALARM", sql + R"( ORDER BY "SYSTEMNO", "ALARMDATE")", values + selection_.values);

  // Of two events the newer one has the lower number.
  for (auto first = events.begin(); first != events.end();) {
    const QDateTime moment = first->dateTime("ALARMDATE");
    const auto end =
        std::find_if(first + 1, events.end(), [&](const Row& event) { return event.dateTime("ALARMDATE") != moment; });
    std::ranges::sort(first, end, std::greater(), [](const Row& event) { return event.integer("ALARMNUMBER"); });
    first = end;
  }
  if (selection_.newestFirst) std::ranges::reverse(events);
  return events;
}
