#pragma once

#include <QPointer>
#include <QTimer>

#include "panel/engine/Timings.h"
#include "panel/engine/links/ModemPort.h"

// How a panel is made to answer the telephone. A panel on a line with other devices counts rings: some calls ring for a
// set number of times, and then it answers the last one, or calls back.
struct CallStyle {
  std::chrono::milliseconds Timings::*giveUpAfter;
  bool callsBack;
};
inline constexpr CallStyle TVariableRingConn{.giveUpAfter = &Timings::multiRingCall, .callsBack = false};
inline constexpr CallStyle kAutoAnswer{.giveUpAfter = nullptr, .callsBack = false};  // any panel may call at any time
inline constexpr CallStyle TCallBackConn{.giveUpAfter = &Timings::callBackCall, .callsBack = true};

// The calls to one panel, from the operator's wish to the connection, and again when it turns out to be a bad one; or
// the calls that come in.
class TModemConnection : public QObject {
  Q_OBJECT

 public:
  TModemConnection(Engine& engine, ModemPort& port, int panel, const CallStyle& style);

  void Dial();
  void Hangup();
  // From his wish to the end of the call, which may be one back to him.
  bool isOperators() const { return giveUp_.isActive() || (isWanted_ && port_.ModemIsConnected()); }

 private:
  using Wait = std::chrono::milliseconds;

  void LoadSettings();
  void Dialled();
  void answering();
  void ScheduleRedial();
  void EndOfRing();
  void Redial();
  void Connected();
  void failed(ModemPort::Failure failure);
  void stopTimers();
  void AbsoluteTimeout();
  void Reconnect();
  void Log(const QString& text);

  Engine& engine_;
  ModemPort& port_;
  const int panel_;
  int called_ = 0;  // that panel, until somebody calls by himself
  const CallStyle& style_;
  bool isWanted_ = false;  // the present call, by the operator

  int callsLeft_ = 0;
  int redials_ = 0;
  int attempts_ = 0;
  QTimer endOfRing_;
  QTimer redial_;
  QTimer giveUp_;
};
