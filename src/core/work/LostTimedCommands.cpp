#include "core/work/LostTimedCommands.h"

#include <QScopedValueRollback>

#include "core/site/Failures.h"
#include "core/site/TDataModule1.h"
#include "core/work/UserDownloads.h"

namespace {

constexpr int kMarkRow = -100;

class Renewal {
 public:
  Renewal(TDataModule1& site, const QDateTime& since) : site_(site), since_(since), ofSystem_(site, since) {
    for (const Row& system : site.database.rows("ALRMSYS")) {
      const int number = system.integer("SYSTEMNO");
      systems_.insert(number == site.system() ? 0 : systems_.size(), number);
    }
  }

  bool operator()() {
    if (systems_.isEmpty()) {
      site_.database.remove("CONFIG", {kMarkRow});
      return false;
    }
    // The queue serves the current system. Nobody sees the change: no event loop runs inside a piece.
    const QScopedValueRollback current(site_.session.GlobalSystemNo, systems_.first());
    if (!ofSystem_.queueMore()) {
      systems_.removeFirst();
      ofSystem_ = TimedCommandsOfAll(site_, since_);
    }
    return true;
  }

 private:
  TDataModule1& site_;
  const QDateTime since_;
  QList<int> systems_;
  TimedCommandsOfAll ofSystem_;
};

}  // namespace

void markTimedCommandsLost(TMyDatabase& database, const QDateTime& since) {
  if (areTimedCommandsLost(database)) return;  // since even earlier
  database.insert("CONFIG",
                  {{"ID", kMarkRow}, {"DESCRIPTION", "TimedCommandsLost"}, {"DATA", since.toString(Qt::ISODate)}});
}

// By a plain statement, since an older database may lack other fields.
bool areTimedCommandsLost(TMyDatabase& database) {
  return !database.select("CONFIG", R"(SELECT "ID" FROM "CONFIG" WHERE "ID" = ?)", {kMarkRow}).empty();
}

void renewLostTimedCommands(TDataModule1& site) {
  const std::optional<Row> mark = site.database.find("CONFIG", {kMarkRow});
  if (!mark) return;
  const QDateTime now = QDateTime::currentDateTime();
  const QDateTime since = QDateTime::fromString(mark->text("DATA"), Qt::ISODate);
  auto* steps = new Steps(site.database, &site.queue);
  QObject::connect(steps, &Steps::finished, steps, [&site, steps](const LongJob::Outcome& outcome) {
    steps->deleteLater();
    if (outcome.error)
      tellFailure(site.shell, *outcome.error,
                  "The users' timed starts and ends could not be queued again. Morva tries again at its next start.");
  });
  steps->write(Renewal(site, since.isValid() ? std::min(since, now) : now));
}
