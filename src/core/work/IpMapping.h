#pragma once

#include <functional>

#include "core/records/RecordTypes.h"

struct TDataModule1;

// The pass-through interface forwards serial traffic to panels by their IP addresses. This text tells it which panels
// of the current system are where.
QByteArray ipMapping(TDataModule1& site);

// Sends it over the serial port of these panels. Nothing waits for it: done() follows when the port is closed and has
// rested for so many milliseconds, two seconds at most, so that others may open it; with a text when it failed.
void SendIpMapping(TDataModule1& site, int rest, std::function<void(const QString& error)> done);

// Before this program begins to poll the panels of the current system. Tells the pass-through interface
// of a live system where the panels are; then() runs when the serial port is free again, at once when there is none.
void SetSystemRange(TDataModule1& site, std::function<void()> then);
