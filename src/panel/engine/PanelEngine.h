#pragma once

#include <QHostAddress>
#include <functional>
#include <memory>

#include "machine/ComPorts.h"
#include "panel/engine/Timings.h"

class PanelCommunications;
struct TDataModule1;

// What the installation's settings say to the engine.
struct EngineOptions {
  QString defaultSecurityCode = "5819273642";      // logs in to panels that have no code of their own
  QHostAddress ownAddress{QHostAddress::AnyIPv4};  // where panels on the network reach this computer
  qint64 eventLogLimit = 2'048'000'000;            // bytes; above it the oldest events make room for new ones
  std::function<QString(int com)> comDevice = comPortDevice;
  Timings timings;
};

// The engine that talks to the panels. It needs an event loop and no window.
std::unique_ptr<PanelCommunications> makePanelCommunications(TDataModule1& site, const EngineOptions& options = {});
