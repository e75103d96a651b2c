#pragma once

#include <QString>

#include "core/site/Session.h"
#include "panel/engine/Exchange.h"

class ShellServices;

// What happens on a port, for the installer. The trace window gets all lines in their order, the debug window each at
// its level. Outside debug mode no line is even put together. Of frames that can hold codes or passwords only command
// and length are shown.
class PortLog {
 public:
  enum Level { Frames = 1, Polls = 2, Steps = 3 };

  PortLog(ShellServices& shell, const Session& session, int port) : shell_(shell), session_(session), port_(port) {}

  // A step: log("Connect Speed : %1 ", speed).
  template <typename... Values>
  void operator()(const char* text, const Values&... values) const {
    if (!isOn()) return;
    QString line = QString::fromLatin1(text);
    ((line = line.arg(values)), ...);
    write(Steps, line);
  }

  // The line.
  void added(const TDrova& panel) const;
  void opened(const Row& port, int com) const;
  void sending(const Exchange& exchange, bool isUdp) const;
  void sent(const HostFrame& frame, const QByteArray& wire) const;
  void received(const PanelFrame& frame) const;
  void answered(const Exchange& exchange, const PanelFrame& frame) const;
  void timedOut(const Exchange& exchange) const;

  // What becomes of a command.
  void hasNothingToSend(const QueuedCommand& command) const;
  void waitsForRetry(const QueuedCommand& command) const;
  void goesOn(const QueuedCommand& command, int next) const;
  void failed(const QueuedCommand& command, const QString& why) const;

 private:
  bool isOn() const { return session_.DebugMode; }
  void refused(quint8 code) const;
  void write(Level level, const QString& text) const;

  ShellServices& shell_;
  const Session& session_;
  const int port_;
};
