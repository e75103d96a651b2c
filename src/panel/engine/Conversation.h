#pragma once

#include <QDeadlineTimer>
#include <QTimer>
#include <chrono>
#include <optional>

#include "panel/engine/Exchange.h"
#include "panel/engine/TDrova.h"

class Engine;
class TPort;

// What a port says to its panels and hears from them, one frame at a time: a frame is sent, and nothing else leaves
// until its answer has come or the time for that is up. A panel that isn't slow has a few seconds, since all others on
// the port wait as well.
//
// On a line nobody speaks unasked, and an answer doesn't tell which frame it belongs to. So whoever was given up has to
// answer two polls before he gets a command: the first answer may be the late one. On the network answers bear the
// number of their frame, and events come at any time.
//
// An event is confirmed once it is on disk, by the next frame to its panel or, on the network, by one of its own. Until
// then the panel sends it again.
class Conversation : public QObject {
  Q_OBJECT

 public:
  using Wait = std::chrono::milliseconds;

  Conversation(Engine& engine, TPort& port);

  bool isFree() const { return state_ == State::Free; }
  bool isWaiting() const { return state_ == State::Preparing || state_ == State::Awaiting; }
  const Exchange* awaited() const { return state_ == State::Awaiting ? &*exchange_ : nullptr; }
  bool isLoggingIn() const { return exchange_ && exchange_->kind == Exchange::Kind::Login; }
  // One from a panel that has been missed for a while would only hold the operator up.
  bool isAnswerNear() const { return isWaiting() && !(isLoggingIn() && exchange_->panel->isMissed); }

  void begin(Exchange exchange);
  void abandon();  // whatever is under way
  void received(const PanelFrame& frame);
  void transmit(const HostFrame& frame, quint8 sequence = 0);  // and wait for nothing
  TDrova* panelAt(int address) const;

 private:
  enum class State {
    Free,
    Preparing,  // the frame waits until its sending is counted on disk, and the panel can take it
    Awaiting,   // an answer
    Hold,       // the panel's buffer is full
    ReSync,     // silence, so that both ends find the step again
  };

  void enter(State state, Wait deadline);
  Exchange end();
  void deadlinePassed();
  void send();
  void write();
  Wait answerTime() const;
  void StartReSyncPause(const TDrova& panel);

  void heardOnLine(TDrova* panel, const PanelFrame& frame);
  void heardOnNetwork(TDrova& panel, const PanelFrame& frame);
  void answered(const PanelFrame& frame);
  void cameDamaged(TDrova* panel);
  void tellUnknownRoute(const PanelFrame& frame);
  void surprised(TDrova* panel, const PanelFrame& frame);
  void answeredLate(TDrova& panel) const;
  bool isLate(const PanelFrame& frame, quint8 sequence) const;

  void takeEvent(TDrova& panel, const PanelFrame& frame);
  bool isCopyOfConfirmed(TDrova& panel, const PanelFrame& frame) const;
  bool isRepetition(const TDrova& panel, const PanelFrame& frame) const;

  void takeAnswer(const Exchange& exchange, const PanelFrame& frame);
  void takeLoginAnswer(TDrova& panel, const PanelFrame& frame);
  void takePollAnswer(const Exchange& exchange, const PanelFrame& frame);
  void takeCommandAnswer(const Exchange& exchange, const PanelFrame& frame);
  void takeLentAnswer(const Exchange& exchange, const PanelFrame& frame);
  void takeUnawaited(TDrova& panel, const PanelFrame& frame);

  void timeIsUp();
  void unanswered();
  Wait pauseAfterLogin(TDrova& panel);
  Wait pauseAfter(const Exchange& unanswered) const;
  Wait whileExpected() const;
  bool isAlone() const;  // the panel, on its port
  bool loginFailed(TDrova& panel);

  Engine& engine_;
  TPort& port_;
  State state_ = State::Free;
  QTimer deadline_;
  std::optional<Exchange> exchange_;
  quint8 sequence_ = 1;
  QDeadlineTimer gap_{0};   // until a V8 panel can take the next frame
  QDeadlineTimer soon_{0};  // a later answer is a slow one
};
