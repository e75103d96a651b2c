#pragma once

#include <QHostAddress>
#include <functional>
#include <memory>

#include "machine/devices/ComPorts.h"
#include "machine/secrets/DefaultSecurityPassword.h"
#include "panel/engine/Timings.h"

class PanelCommunications;
struct TDataModule1;

// What the installation says to the engine.
struct EngineOptions {
  QString defaultSecurityPassword = ::defaultSecurityPassword();
  QHostAddress ownAddress{QHostAddress::AnyIPv4};  // where panels on the network reach this computer
  qint64 eventLogLimit = 2'048'000'000;            // bytes; above it the oldest events make room for new ones
  std::function<QString(int com)> comDevice = comPortDevice;
  Timings timings;

  // The settings "OwnAddress" and "EventLogLimit" of the group "Communications".
  static EngineOptions fromSettings();
};

// The engine that talks to the panels. It needs an event loop and no window.
std::unique_ptr<PanelCommunications> makePanelCommunications(
    TDataModule1& site, const EngineOptions& options = EngineOptions::fromSettings());
