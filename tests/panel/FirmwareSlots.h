#pragma once

#include <array>
#include <deque>
#include <functional>

#include "panel/Wire.h"

namespace sim {

// The firmware of a panel, or of a device behind it: two images, of which one runs.
class FirmwareSlots {
 public:
  enum Status : quint8 {
    Idle = 0,
    Damaged = 7,
    Verified = 8,
    Upgrading = 10,
    Upgraded = 17,
    Failed = 18,
    RolledBack = 19
  };

  explicit FirmwareSlots(QByteArray version);

  PanelFrame answer(const QByteArray& data);
  PanelFrame version() const;

  const QByteArray& running() const { return versions_[active_]; }
  const QByteArray& image() const { return image_; }  // as it arrived last
  int blocks() const { return blocks_; }

  // Test hooks: what the device says after the transfer and after the upgrade, and what it does to install.
  Status verdict = Verified;
  Status outcome = Upgraded;
  std::function<void()> restart = [] {};
  int staleStatuses = 0;  // that it still tells when it has begun to install

 private:
  PanelFrame takeBlock(const QByteArray& block);
  PanelFrame install(Status status);
  PanelFrame tellStatus();

  std::array<QByteArray, 2> versions_;
  int active_ = 0;
  QByteArray image_;
  int blocks_ = 0;
  bool inOrder_ = true;
  std::deque<Status> statuses_{Idle};  // each is told once, the last from then on
};

}  // namespace sim
