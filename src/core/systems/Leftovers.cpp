/*
 * Keeps one watcher per site, which looks for unfinished places on a timer and starts a background
 * job when it finds some. The job works on the database's alias, apart from the connection that
 * the look uses.
 */
#include "core/systems/Leftovers.h"

#include "core/site/Failures.h"
#include "core/site/TDataModule1.h"
#include "core/systems/SystemWork.h"

namespace {

constexpr int kRemoveEvery = 10'000;  // milliseconds
const QString kMark = "Leftovers";

class Leftovers : public QObject {
 public:
  explicit Leftovers(TDataModule1& site) : QObject(&site.queue), site_(site) {
    setObjectName(kMark);
    connect(&clock_, &QTimer::timeout, this, &Leftovers::look);
    connect(&erasing_, &LongJob::finished, this, &Leftovers::ended);
    clock_.start(kRemoveEvery);
  }

  void look() try {
    // A job still running is left alone, so no two erase at once.
    if (!erasing_.isRunning() && !unfinishedPlaces(site_.database).empty())
      erasing_.start(site_.database.alias(), [](LongJob::Worker& worker) { SystemWork::eraseLeftovers(worker); });
  } catch (const DatabaseError&) {
    // Those who need the database more tell of that.
  }

 private:
  // A failure is told once, and tried again all the same.
  void ended(const LongJob::Outcome& outcome) {
    // Stores the new result and gives the former: of failure, failure, success, failure, the first
    // and the last are told.
    const bool hadFailed = std::exchange(hasFailed_, outcome.error.has_value());
    if (outcome.error && !hadFailed)
      tellFailure(site_.shell, *outcome.error, "What a copy, an import or a delete has left could not be erased.");
  }

  TDataModule1& site_;
  QTimer clock_;
  LongJob erasing_;
  bool hasFailed_ = false;
};

}  // namespace

void watchForLeftovers(TDataModule1& site) {
  // The name finds the watcher of an earlier call, so a second call only looks at once.
  auto* found = static_cast<Leftovers*>(site.queue.findChild<QObject*>(kMark));
  (found ? found : new Leftovers(site))->look();
}
