#pragma once

#include <QString>

// The library's error log and live trace. Any thread may write to them.

// Reads "SetupTrace.log"; where that asks for it, every trace line also goes out as a datagram from now on.
void TurnOnUDP();
void SaveToFuncList(const QString& trace);  // the last 19 go into the log with every error

// Traces the entry into a procedure, such as "rprintfd - :installdll", and the exit from it.
class Trace {
 public:
  explicit Trace(const QString& procedure) : procedure_(procedure) { SaveToFuncList(procedure + " - Entry Point"); }
  ~Trace() { SaveToFuncList(procedure_ + " - Exit Point"); }
  Trace(const Trace&) = delete;
  Trace& operator=(const Trace&) = delete;

 private:
  const QString procedure_;
};

// Appends to "client_info.log", whose oldest lines go when it has too many. It answers the error's line, and shows
// nothing: the caller tells the operator, once.
QString LogError(const QString& procedure, const QString& text, int lineLimit = 50'000);
