/*
 * Runs the chain of calls on one port: Dial starts a call, the port's signals tell how it went,
 * and single-shot timers decide what follows. A call that nobody answers leads through unanswered
 * and callAgain to Redial, which dials anew. callsLeft_ carries the progress from one call to the
 * next, and giveUp_, restarted for each, ends the wait when nothing else does.
 */
#include "panel/engine/links/ModemConnection.h"

#include "panel/engine/Engine.h"

namespace {

constexpr int kAnswerAfter = 3;  // rings of a panel that calls back

}  // namespace

TModemConnection::TModemConnection(Engine& engine, ModemPort& port, int panel, const CallStyle& style)
    : engine_(engine), port_(port), panel_(panel), style_(style) {
  const auto when = [this](QTimer& timer, void (TModemConnection::*then)()) {
    timer.setSingleShot(true);
    connect(&timer, &QTimer::timeout, this, [this, then] { engine_.attempt([&] { (this->*then)(); }); });
  };
  when(endOfRing_, &TModemConnection::EndOfRing);
  when(redial_, &TModemConnection::Redial);
  when(giveUp_, &TModemConnection::AbsoluteTimeout);
  connect(&port, &ModemPort::dialled, this, &TModemConnection::Dialled);
  connect(&port, &ModemPort::answering, this, &TModemConnection::answering);
  connect(&port, &ModemPort::connected, this, &TModemConnection::Connected);
  connect(&port, &ModemPort::failed, this, &TModemConnection::failed);
  connect(&port, &ModemPort::garbled, this, &TModemConnection::Reconnect);
  LoadSettings();
}

// An answering machine takes the first call.
void TModemConnection::LoadSettings() {
  // With calls = 2 and the answering machine setting on this gives 3: EndOfRing cuts two calls
  // short, and the third may ring on unless the style calls back.
  callsLeft_ = std::max(1, engine_.settings.calls) + engine_.settings.defeatAnsweringMachine;
  redials_ = 0;
  if (engine_.settings.defeatAnsweringMachine) port_.log("Answering Machine Defeat - ON");
  port_.log("NumCalls = %1, NumRings = %2", callsLeft_, engine_.settings.rings);
}

void TModemConnection::Log(const QString& text) {
  port_.log("%1", text);
  engine_.site.events.AddOperatorEvent(called_, QString("Port No %1: %2").arg(port_.number).arg(text));
}

void TModemConnection::Dial() {
  if (port_.CanDial()) {
    // Set before Log, which files its event under called_.
    called_ = panel_;
    isWanted_ = true;
    giveUp_.start(engine_.options.timings.*style_.giveUpAfter);
    Log(QString("MODEM dial attempt %1").arg(++attempts_));
  }
  // Called even when the port can't dial, for it then shows the reason as its status.
  port_.DialPanel(panel_);
}

void TModemConnection::Dialled() {
  if (isToBeAnswered()) return;
  const Timings& timings = engine_.options.timings;
  endOfRing_.start(timings.ring * engine_.settings.rings + timings.beforeRinging);
  port_.log("Redial in %1 seconds", endOfRing_.interval() / 1000);
}

// A panel may have an alarm to tell: the next call of one's own would cut it off.
void TModemConnection::answering() {
  endOfRing_.stop();
  redial_.stop();
  // Without an argument the timer takes the interval that Dial gave it, so the caller has the full
  // time to connect.
  if (giveUp_.isActive()) giveUp_.start();
  isWanted_ = giveUp_.isActive() && style_.callsBack;
  called_ = 0;
}

void TModemConnection::EndOfRing() {
  if (port_.ModemIsConnected()) return;  // in the last moment
  port_.SetModemStatus(QString("End Of Ring: Hangup -- NumCalls = %1").arg(callsLeft_ - 1));
  port_.HangupModem();
  unanswered();
}

void TModemConnection::unanswered() {
  endOfRing_.stop();
  // Without call back the last call isn't counted down: callsLeft_ stays 1, and the call is
  // repeated until redials_ or giveUp_ ends it. With call back it falls to 0, and the port waits
  // to be rung.
  if (!isToBeAnswered()) --callsLeft_;
  if (callsLeft_ > 0) return callAgain();
  port_.expectCallBack(kAnswerAfter);
  port_.SetModemStatus("Waiting for ring...");
}

void TModemConnection::callAgain() {
  giveUp_.start();  // anew: the pause isn't the panel's time
  redial_.start(engine_.settings.betweenCalls);
}

void TModemConnection::Redial() {
  if (!port_.CanDial() || port_.isRinging()) return redial_.start(engine_.options.timings.modemPause);
  // With redialAttempts = 2 the third pass dials nothing, and giveUp_, still running, brings the
  // end.
  if (redials_++ < engine_.settings.redialAttempts) Dial();
}

void TModemConnection::Connected() {
  // Earlier calls are meant to be cut off unanswered, so a connection during one of them is logged
  // as unexpected.
  const bool isExpected = !style_.giveUpAfter || callsLeft_ == 1 || (style_.callsBack && callsLeft_ == 0);
  stopTimers();
  Log(isExpected ? "MODEM Connected OK" : "Unexpected MODEM Connection");
}

// After any other word the timers run on, and EndOfRing or AbsoluteTimeout decides.
void TModemConnection::failed(ModemPort::Word why) {
  if (why == ModemPort::Word::Busy) {
    Log("MODEM BUSY");
    Hangup();
  } else if (why == ModemPort::Word::TimedOut || why == ModemPort::Word::NoCarrier) {
    Log("MODEM DIAL TIMED OUT");
    unanswered();
  }
}

void TModemConnection::stopTimers() {
  for (QTimer* timer : {&endOfRing_, &redial_, &giveUp_}) timer->stop();
  attempts_ = 0;
  port_.expectCallBack(0);
}

void TModemConnection::AbsoluteTimeout() {
  port_.SetModemStatus("ABSOLUTE TIMEOUT - Failed To Connect");
  Log("MODEM failed to connect");
  Hangup();
}

void TModemConnection::Hangup() {
  port_.log("TModemConnection.Hangup");
  stopTimers();
  if (port_.ModemIsConnected()) Log("MODEM HANGUP");
  port_.HangupModem();
}

void TModemConnection::Reconnect() {
  Log("Invalid MODEM Data (RX = TX). Hangup MODEM");
  LoadSettings();
  redials_ = -1;  // this one doesn't count
  callAgain();
}
