#pragma once

#include <QObject>
#include <QTimer>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "core/records/CommsModes.h"
#include "core/site/ShellServices.h"
#include "panel/engine/Exchange.h"
#include "panel/engine/PortLog.h"
#include "panel/engine/TDrova.h"
#include "panel/engine/links/Transport.h"

class Engine;

// One way out of the computer and the panels on it. It sends one frame at a time and waits for its answer; whatever
// else takes time is a state with a deadline.
class TPort : public QObject, public TCommsInfo {
  Q_OBJECT

 public:
  enum class State {
    Closed,    // waits before it is opened, again
    Ready,     // the next step sends a frame
    Gap,       // the frame waits until its sending is counted on disk, and the panel can take it
    Awaiting,  // an answer
    Hold,      // the panel's buffer is full
    ReSync,    // silence, so that both ends find the step again

    // Of modems.
    Initialising,
    Listening,  // between calls
    Dialling,   // or answering
    Settling,   // connected, but not ready for frames
    HangingUp,

    Stopping,
    Stopped
  };

  TPort(Engine& engine, const Row& row, std::optional<int> zeroPanel);

  void add(std::unique_ptr<TDrova> panel) { panels_.push_back(std::move(panel)); }
  std::unique_ptr<TDrova> take(const TDrova& panel);
  const std::vector<std::unique_ptr<TDrova>>& panels() const { return panels_; }

  void open();
  void step(const QDateTime& now);  // sends the next frame, if it is time for one
  void poll();                      // a step that needs no database
  void pollAllNext();               // to catch up: its panels are polled as fast as they answer, once each
  virtual void stop();              // ends with stopped()

  // A USB panel gets a new COM number with every arrival.
  void plugIn(int com);
  void unplug();

  // Lent to a firmware transfer, the port sends what it is given instead of commands, and the answers go there. In
  // between it polls the other panels on a serial line, whose alarms come only so.
  using Borrower = std::function<void(const PanelFrame& frame, bool isLate)>;
  void lend(const TDrova& panel, Borrower answered);
  bool isLent() const { return lent_ != nullptr; }
  void sendLent(Exchange exchange);  // instead of one that is still waited for
  void takeBack();

  // TCommsInfo: panels behind other panels
  int GetComputerAddress(const QString& route) const override;
  QString GetRouteAddress(int address) const override;

  void LogStatus(const TDrova& panel, const char* text) const { log("DrovaNo %1 %2", panel.number, text); }

  State state() const { return state_; }
  virtual bool isOpen() const { return transport_->isOpen(); }  // the way to the panels
  bool serves(const TDrova& panel) const {
    return isOpen() && state_ != State::HangingUp && panel.fitsRecord && isReachable(panel);
  }
  bool isWaiting() const { return state_ == State::Gap || state_ == State::Awaiting; }
  // One from a panel that has been missed for a while would only hold the operator up.
  bool isAnswerNear() const { return isWaiting() && !(isLoggingIn() && exchange_->panel->isMissed); }
  bool isLoggingIn() const { return exchange_ && exchange_->kind == Exchange::Kind::Login; }
  bool isUdp() const { return mode == CommsMode::Udp; }
  bool isSteady() const { return isUdp() || mode == CommsMode::Direct; }  // its panels should always answer

  int com() const { return com_; }

  const int number;
  const CommsMode mode;
  const PortLog log;

 signals:
  void stopped();
  void answered();  // or given up

 protected:
  using Wait = std::chrono::milliseconds;

  bool mayDrive() const;
  void enter(State state, Wait deadline);
  void enter(State state);  // until something happens
  virtual void opened() { enter(State::Ready); }
  virtual void deadlinePassed();
  virtual void silenced() {}  // in place of that, when another program may talk to the panels
  void tellUnopened();
  virtual bool isReachable(const TDrova& /*panel*/) const { return true; }
  virtual void answerCame(const Exchange& /*exchange*/, const PanelFrame& /*frame*/) {}
  virtual void echoCame(const PanelFrame& /*frame*/) {}
  virtual std::optional<Exchange> nextLogin();
  Exchange loginOf(TDrova& panel) const;
  bool isStranger(const TDrova& panel) const;

  void transmit(const HostFrame& frame, quint8 sequence = 0);  // and wait for nothing
  void setLamp(PortLamp lamp) const;
  void cutOffPanels();

  Engine& engine_;
  const FrameFormat format_;
  const std::unique_ptr<Transport> transport_;

 private:
  void reopen();
  void disconnected();
  void endPluggingIn();

  void pollOn();
  std::optional<Exchange> nextExchange(const QDateTime& now);
  std::optional<Exchange> nextCommand(const QDateTime& now);
  std::optional<Exchange> nextPoll();
  TDrova* nextDue(size_t& last, bool isToTell) const;
  bool isDue(const TDrova& panel) const;
  bool isPolled(const TDrova& panel) const;
  void send();
  void write();
  Wait answerTime() const;
  bool isGivenUpSoon(const Exchange& exchange) const;

  void received(const PanelFrame& frame);
  void takeEvent(TDrova& panel, const PanelFrame& frame);
  bool isCopyOfConfirmed(TDrova& panel, const PanelFrame& frame) const;
  bool isRepetition(const TDrova& panel, const PanelFrame& frame) const;
  bool isLate(const PanelFrame& frame, quint8 sequence) const;
  void tellUnknownRoute(const PanelFrame& frame);
  void answeredLate(TDrova& panel) const;
  void surprised(TDrova* panel, const PanelFrame& frame);
  void takeAnswer(const Exchange& exchange, const PanelFrame& frame);
  void takeLoginAnswer(TDrova& panel, const PanelFrame& frame);
  void takePollAnswer(const Exchange& exchange, const PanelFrame& frame);
  void takeCommandAnswer(const Exchange& exchange, const PanelFrame& frame);
  bool isForTransfer(const Exchange& exchange) const;
  void takeLentAnswer(const Exchange& exchange, const PanelFrame& frame);
  void takeUnawaited(TDrova& panel, const PanelFrame& frame);
  void timeIsUp();
  void unanswered();
  bool loginFailed(TDrova& panel);
  void abandonExchange();
  void StartReSyncPause(const TDrova& panel);

  TDrova* panelAt(int address) const;

  std::vector<std::unique_ptr<TDrova>> panels_;

  const Row record_;
  int com_;  // 0: it has none, and opens nothing
  bool isPluggingIn_ = false;
  bool isUnopened_ = false;  // and its panels haven't been given up for that yet
  State state_ = State::Closed;
  QTimer deadline_;
  std::optional<Exchange> exchange_;
  quint8 sequence_ = 1;
  Borrower lent_;
  const TDrova* lentFor_ = nullptr;
  std::optional<Exchange> lentLast_;  // kind and sequence byte of the transfer's request, once it is on the line
  std::optional<Exchange> lentNext_;
  QDeadlineTimer gap_{0};   // until a V8 panel can take the next frame
  QDeadlineTimer soon_{0};  // a later answer is a slow one

  // Whose turn it is.
  bool isPollTurn_ = true;
  size_t lastPolled_ = 0;
  bool isTellersTurn_ = false;
  size_t lastTeller_ = 0;
  qsizetype owedPolls_ = 0;
  QTimer betweenPolls_;
  bool isTurnMissed_ = false;  // the port was busy
  size_t lastLogin_ = 0;
  int pollsSinceSilence_ = 0;
  int owedCommands_ = 0;
};
