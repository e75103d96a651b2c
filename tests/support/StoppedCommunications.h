/*
 * Stands in for the panel communications with overrides that do nothing or report nothing there,
 * so code under test runs without hardware.
 */
#pragma once

#include "core/site/PanelCommunications.h"

// Communications that reach no panel.
class StoppedCommunications : public PanelCommunications {
 public:
  using PanelCommunications::PanelCommunications;

  void start(int) override {}
  // The callback runs before stop returns, not later from the event loop, and must not be empty.
  void stop(std::function<void()> then) override { then(); }
  bool isRunning() const override { return false; }
  void whenIdle(std::function<void()> then, int) override { then(); }
  std::optional<RunningPanel> FindDrova(int) const override { return {}; }
  bool PortExists(int) const override { return false; }
  bool PortUsesCom(int, int) const override { return false; }
  std::vector<PanelState> SaveState() const override { return {}; }
  void StoreEvent(int, const QByteArray&) override {}
  void Dial(int) override {}
  void HangupModem() override {}
  void setAutoAnswer(bool, int) override {}
  void usbArrived(int) override {}
  void usbRemoved(int) override {}
};
