/*
 * Switches the device off, waits and switches it on again, all in the constructor's thread; a stop
 * request cuts the wait short but not the switching on.
 */
#include "machine/devices/UsbRestart.h"

#include <condition_variable>

static void rest(std::chrono::milliseconds pause, std::stop_token stop) {
  std::mutex mutex;
  std::unique_lock lock(mutex);
  std::condition_variable_any().wait_for(lock, stop, pause, [] { return false; });
}

UsbRestart::UsbRestart(Switch switchDevice, std::chrono::milliseconds pause)
    : thread_([this, switchDevice = std::move(switchDevice), pause](std::stop_token stop) {
        if (switchDevice(false)) rest(pause, stop);
        switchDevice(true);
        isRunning_ = false;
      }) {}
