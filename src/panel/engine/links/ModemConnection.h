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

// What the operator wants of a modem: that it calls a panel, or that panels may call. The port makes each single call;
// this decides whether another one follows. One that nobody answers is followed by the next after the system's pause,
// as often as its settings say. It is over when somebody is connected, the line is busy, or the operator hangs up.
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
  // The last call rings until the panel answers, or the modem gives up.
  bool isToBeAnswered() const { return callsLeft_ == 1 && !style_.callsBack; }
  void EndOfRing();
  void unanswered();
  void callAgain();
  void Redial();
  void Connected();
  void failed(ModemPort::Word why);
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
