/*
 * Answers from memory how many commands wait for a panel, and of which kind. The first question
 * about a system counts its rows in CMDQUE; from then on added and removed adjust the numbers, so
 * they must be told of what enters and leaves the queue. A removal makes the lowest id and the
 * earliest time doubtful, and current looks these up only when somebody needs them. recount and
 * recountOrdinary replace a part of the numbers from the table.
 */
#include "core/site/queue/QueueCounts.h"

#include <algorithm>
#include <optional>

#include "core/site/Session.h"
#include "core/site/queue/CommandQueue.h"
#include "core/site/queue/UploadMarks.h"
#include "database/TMyDatabase.h"

namespace {

// What waits for each panel, or for those that fit a further condition.
QueueCounts::Panels counted(TMyDatabase& database, int system, int threshold, const QString& condition = {}) {
  const auto select = [&](const QString& question) {
    return database.select("CMDQUE", question.arg(condition), {system, threshold});
  };
  // Three questions fill one map: ids up to the threshold, ids above it, and uploads by type
  // whatever their id. A panel for which nothing waits gets no entry.
  QueueCounts::Panels waiting;
  // "+ 0" makes a server walk along the index by panel; by the key it would have to sort all rows.
  for (const Row& row : select(R"(SELECT "DROVANO", COUNT(*) AS "HOWMANY", MIN("COMMANDID") AS "COMMANDID" FROM "CMDQUE"
                                  WHERE "SYSTEMNO" = ? %1 AND "COMMANDID" + 0 <= ? GROUP BY "SYSTEMNO", "DROVANO")")) {
    auto& panel = waiting[row.integer("DROVANO")];
    panel.count = row.integer("HOWMANY");
    panel.lowest = row.integer("COMMANDID");
  }
  for (const Row& row : select(R"(SELECT "DROVANO", COUNT(*) AS "HOWMANY", MIN("SENDDATETIME") AS "SENDDATETIME"
                                  FROM "CMDQUE" WHERE "SYSTEMNO" = ? %1 AND "COMMANDID" > ? GROUP BY "DROVANO")")) {
    auto& panel = waiting[row.integer("DROVANO")];
    panel.timed = row.integer("HOWMANY");
    panel.due = row.dateTime("SENDDATETIME");
  }
  const QString uploads = R"(SELECT "DROVANO", "DEVTYPE", COUNT(*) AS "HOWMANY" FROM "CMDQUE"
                             WHERE "SYSTEMNO" = ? %1 AND "REQTYPE" IN (?, ?, ?) GROUP BY "DROVANO", "DEVTYPE")";
  for (const Row& row : database.select("CMDQUE", uploads.arg(condition),
                                        {system, int(kUploads[0]), int(kUploads[1]), int(kUploads[2])}))
    waiting[row.integer("DROVANO")].uploads[RecordType(row.integer("DEVTYPE"))] = row.integer("HOWMANY");
  return waiting;
}

// Each panel that returns is asked for its time, and that takes nothing for gone.
bool hasUploads(const QueueCounts::Panels& panels) {
  return std::ranges::any_of(panels, [](const auto& waiting) {
    // An entry can stand at 0, since removed counts down without taking it out, so its mere
    // presence proves nothing.
    return std::ranges::any_of(
        waiting.uploads, [](const auto& ofType) { return ofType.first != RecordType::Time && ofType.second > 0; });
  });
}

// Compares type by type, so that fewer of one can't hide more of another: going from 3 time zones
// to 1 time zone and 1 area group counts as new.
bool hasNewUpload(const QueueCounts::Waiting& now, const QueueCounts::Waiting& before) {
  return std::ranges::any_of(now.uploads, [&](const auto& ofType) {
    if (ofType.first == RecordType::Time) return false;
    const auto known = before.uploads.find(ofType.first);
    return ofType.second > (known == before.uploads.end() ? 0 : known->second);
  });
}

}  // namespace

QueueCounts::Panels& QueueCounts::of(int system) {
  // The reference points into systems_; don't keep it across a call that may add or drop a system.
  if (const auto known = systems_.find(system); known != systems_.end()) return *known;
  return *systems_.insert(system, counted(database_, system, session_.NonTimedCommandThreshold));
}

const QueueCounts::Waiting& QueueCounts::current(int system, int panel) {
  static const Waiting kNothing;
  Panels& known = of(system);
  const auto found = known.find(panel);
  // Looked up with find, so that asking about an idle panel adds no entry.
  if (found == known.end()) return kNothing;
  Waiting& waiting = *found;
  if (waiting.isCurrent) return waiting;
  const int threshold = session_.NonTimedCommandThreshold;
  const auto first = [&](const QString& field, const QString& range) {
    return database_
        .select("CMDQUE",
                QString(R"(SELECT MIN("%1") AS "%1" FROM "CMDQUE" WHERE "SYSTEMNO" = ? AND "DROVANO" = ?
                           AND "COMMANDID" %2 ?)")
                    .arg(field, range),
                {system, panel, threshold})
        .front();
  };
  // With a count of 0 there is nothing to look up, which saves the question. isCurrent is set only
  // after both lookups, so if one throws, the next call tries again.
  waiting.lowest = waiting.count == 0 ? 0 : first("COMMANDID", "<=").integer("COMMANDID");
  waiting.due = waiting.timed == 0 ? QDateTime() : first("SENDDATETIME", ">").dateTime("SENDDATETIME");
  waiting.isCurrent = true;
  return waiting;
}

void QueueCounts::added(const QueuedCommand& command) {
  Waiting& waiting = of(command.system)[command.panel];
  if (command.due.isValid()) {
    ++waiting.timed;
    // A minimum can be kept up without the database when something is added: with a lowest id of
    // 40, a new 35 replaces it and a new 50 doesn't.
    if (!waiting.due.isValid() || command.due < waiting.due) waiting.due = command.due;
  } else {
    ++waiting.count;
    if (waiting.lowest == 0 || command.id < waiting.lowest) waiting.lowest = command.id;
    if (isUpload(command.request)) ++waiting.uploads[command.record];
  }
}

void QueueCounts::removed(const QueuedCommand& command) {
  Waiting& waiting = of(command.system)[command.panel];
  // The id decides here, not the time: a held control has no time, yet counted has put it among
  // the timed ones because of its id.
  --(command.id > session_.NonTimedCommandThreshold ? waiting.timed : waiting.count);
  if (isUpload(command.request)) --waiting.uploads[command.record];
  waiting.isCurrent = false;
}

int QueueCounts::known(int system, int panel) const {
  // Works on copies with defaults and never starts a count: a system that hasn't been counted
  // gives 0.
  const Waiting waiting = systems_.value(system).value(panel);
  return waiting.count + waiting.timed;
}

void QueueCounts::forgetOthers(int system) {
  systems_.removeIf([&](const auto& ofSystem) { return ofSystem.key() != system; });
}

bool QueueCounts::recount(int system, int first, int last) try {
  // Counted into a map of its own first, so that neither a database error nor a new upload leaves
  // the known numbers half replaced. The system should have been counted by of before, as an entry
  // with only this stretch would pass for the whole.
  const Panels stretch = counted(database_, system, session_.NonTimedCommandThreshold,
                                 QString(R"(AND "DROVANO" >= %1 AND "DROVANO" <= %2)").arg(first).arg(last));
  Panels& known = systems_[system];
  for (int panel = first; panel <= last; ++panel)
    if (hasNewUpload(stretch.value(panel), known.value(panel))) return false;
  // A panel whose commands have all gone is absent from the new count, so insert alone would leave
  // its old numbers standing.
  for (int panel = first; panel <= last; ++panel) known.remove(panel);
  known.insert(stretch);
  return true;
} catch (const DatabaseError&) {
  return false;
}

bool QueueCounts::recountOrdinary(int system) try {
  // Read before anything is set to zero, so a failure here leaves the numbers as they were. The
  // timed numbers aren't touched.
  const Rows commands = database_.select("CMDQUE",
                                         R"(SELECT "COMMANDID", "DROVANO", "DEVTYPE", "REQTYPE" FROM "CMDQUE"
                                            WHERE "SYSTEMNO" = ? AND "COMMANDID" <= ?)",
                                         {system, session_.NonTimedCommandThreshold});
  for (Waiting& panel : of(system)) {
    panel.count = panel.lowest = 0;
    panel.uploads.clear();
  }
  // No time is given, so added takes its branch for ordinary commands, which fits the limit of the
  // question.
  for (const Row& row : commands)
    added({{.request = RequestType(row.integer("REQTYPE")),
            .record = RecordType(row.integer("DEVTYPE")),
            .panel = row.integer("DROVANO")},
           system,
           row.integer("COMMANDID")});
  return true;
} catch (const DatabaseError&) {
  return false;
}

int QueueCounts::ordinary(int system) {
  int sum = 0;
  for (const Waiting& panel : of(system)) sum += panel.count;
  return sum;
}

int QueueCounts::timed(int system) {
  int sum = 0;
  for (const Waiting& panel : of(system)) sum += panel.timed;
  return sum;
}

bool QueueCounts::isAnyUploadWaiting(int system) {
  return hasUploads(of(system));
}

// Controllers are known once their doors and lifts are, which are asked for behind everything else.
bool QueueCounts::isUploadWaiting(int system, RecordType type, int panel) {
  // Several types can answer for one: for door groups uploadedWith names three, and a waiting
  // upload of one of them is enough.
  const auto hasUpload = [type, types = uploadedWith(type)](const Waiting& waiting) {
    return std::ranges::any_of(waiting.uploads, [&](const auto& upload) {
      const bool isOfController =
          type == RecordType::DoorController && recordType(upload.first).requests == RequestKind::DoorsAndLifts;
      return upload.second > 0 && (isOfController || types.contains(upload.first));
    });
  };
  const Panels& known = of(system);
  // Users belong to the system and not to a panel, so for them the given panel makes no
  // difference.
  if (panel == 0 || type == RecordType::User) return std::ranges::any_of(known, hasUpload);
  const auto found = known.find(panel);
  return found != known.end() && hasUpload(*found);
}
