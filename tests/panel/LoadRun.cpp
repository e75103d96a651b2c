/*
 * Puts load on simulated panels: a 20 ms timer reports events at random panels until the duration
 * is over, then waits until the confirmed events equal the reported ones or the time for the last
 * delivery runs out. A second timer restarts panels meanwhile, if the settings ask for it.
 */
#include "panel/LoadRun.h"

#include <QRandomGenerator>

#include "base/ByteWriter.h"

namespace sim {

using namespace std::chrono_literals;

LoadRun::LoadRun(std::vector<std::unique_ptr<UdpLine>>& lines, const Settings& settings)
    : lines_(lines), settings_(settings) {
  time_.start();
  connect(&reporting_, &QTimer::timeout, this, &LoadRun::reportDue);
  reporting_.start(20ms);
  connect(&vanishing_, &QTimer::timeout, this, [this] { anyPanel().restart(settings_.vanishFor); });
  if (settings_.vanishEvery > 0ms) vanishing_.start(settings_.vanishEvery);
}

// Draws a line and takes its first panel, so there must be a line and each needs a panel.
SimulatedPanel& LoadRun::anyPanel() const {
  return *lines_[QRandomGenerator::global()->bounded(quint32(lines_.size()))]->panels().front();
}

// What is due is counted from the start, not per tick, so a late tick catches up: at 1500 ms and
// 10 events a second, 15 are due.
void LoadRun::reportDue() {
  const std::chrono::milliseconds time(time_.elapsed());
  if (time < settings_.duration) {
    // A door lets somebody in. The user's number counts the events, so that a lost one can be found.
    for (const int due = int(double(time.count()) / 1000 * settings_.eventsASecond); reported_ < due; ++reported_)
      anyPanel().report(146, ByteWriter().byte(17).zeros(2).low(reported_, 2).data());
    return;
  }
  vanishing_.stop();
  const bool isDelivered = confirmed() == reported_;
  if (!isDelivered && time < settings_.duration + settings_.lastDelivery) return;
  reporting_.stop();
  emit finished(isDelivered);
}

int LoadRun::confirmed() const {
  int count = 0;
  for (const auto& line : lines_) count += line->panels().front()->confirmedEvents();
  return count;
}

QString LoadRun::summary() const {
  int here = 0;
  for (const auto& line : lines_) here += line->panels().front()->isLoggedIn();
  return QString("%1 s: %2 events reported, %3 confirmed, %4 of %5 panels logged in")
      .arg(time_.elapsed() / 1000)
      .arg(reported_)
      .arg(confirmed())
      .arg(here)
      .arg(lines_.size());
}

}  // namespace sim
