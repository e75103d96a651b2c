#pragma once

#include <QString>
#include <functional>

class TMyDatabase;
struct TDataModule1;

// The pass-through interface forwards serial traffic to panels by their IP addresses. This text tells it which panels
// of a system are where.
QByteArray ipMapping(TMyDatabase& database, int system);

// Sends it over the serial port of these panels. Nothing waits for it: done() follows when the port is closed and has
// rested for so many milliseconds, two seconds at most, so that others may open it; with a text when it failed.
void SendIpMapping(TMyDatabase& database, int system, int rest, std::function<void(const QString& error)> done);

// Before this program begins to poll the panels of the current system: if that is live, the interface is told where
// they are. then() runs when the serial port is free again, at once when there is none.
void SetSystemRange(TDataModule1& site, std::function<void()> then);
