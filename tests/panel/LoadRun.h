#pragma once

#include <QElapsedTimer>
#include <QTimer>

#include "panel/PanelLine.h"

namespace sim {

// Many panels on the network that report without pause, and now and then vanish for a while.
class LoadRun : public QObject {
  Q_OBJECT

 public:
  struct Settings {
    double eventsASecond = 10;                 // of all panels together
    std::chrono::milliseconds vanishEvery{0};  // one of them; 0: none does
    std::chrono::milliseconds vanishFor{20'000};
    std::chrono::milliseconds duration{3'600'000};  // then nothing more is reported, and what waits is delivered
    std::chrono::milliseconds lastDelivery{60'000};
  };

  LoadRun(std::vector<std::unique_ptr<UdpLine>>& lines, const Settings& settings);

  int reported() const { return reported_; }
  int confirmed() const;
  QString summary() const;

 signals:
  void finished(bool delivered);

 private:
  void reportDue();
  SimulatedPanel& anyPanel() const;

  std::vector<std::unique_ptr<UdpLine>>& lines_;
  const Settings settings_;
  QElapsedTimer time_;
  QTimer reporting_;
  QTimer vanishing_;
  int reported_ = 0;
};

}  // namespace sim
