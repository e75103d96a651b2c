#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <thread>

// Switches the panel's USB device off, and after a pause on again. A device that hangs takes seconds to obey, so this
// has a thread of its own. When the object goes the pause ends: the device is never left off.
class UsbRestart {
 public:
  using Switch = std::function<bool(bool enable)>;

  explicit UsbRestart(Switch switchDevice, std::chrono::milliseconds pause = std::chrono::seconds(5));

  bool isRunning() const { return isRunning_; }

 private:
  std::atomic<bool> isRunning_ = true;
  std::jthread thread_;
};
