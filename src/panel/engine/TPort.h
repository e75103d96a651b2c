#pragma once

#include <QObject>
#include <QTimer>
#include <memory>
#include <optional>
#include <vector>

#include "core/records/CommsModes.h"
#include "core/site/ShellServices.h"
#include "panel/engine/Conversation.h"
#include "panel/engine/PortLog.h"
#include "panel/engine/Turns.h"
#include "panel/engine/firmware/FirmwareLoan.h"
#include "panel/engine/links/Transport.h"

class Engine;

// One way out of the computer and the panels on it. The port opens the way, and again when it breaks. While it is open
// its panels have their turns: Turns says who is next, a silent panel gets a login, any other a poll, and after the
// poll at most one command; on a line with many panels one may go to another of them. The Conversation sends that and
// deals with the answer. A line goes on until nobody is due; ports on the network, whose panels report by themselves,
// take a step with each tick of the Poll Rate.
class TPort : public QObject, public TCommsInfo {
  Q_OBJECT

 public:
  enum class State {
    Closed,  // waits before it is opened, again
    Ready,   // the panels have their turns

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

  void add(std::unique_ptr<TDrova> panel) { turns_.add(std::move(panel)); }
  std::unique_ptr<TDrova> take(const TDrova& panel);
  const std::vector<std::unique_ptr<TDrova>>& panels() const { return turns_.panels(); }

  void open();
  void beginRound(const QDateTime& now);  // with each tick
  virtual void stop();                    // ends with stopped()

  // A USB panel gets a new COM number with every arrival.
  void plugIn(int com);
  void unplug();

  void lend(const TDrova& panel, FirmwareLoan::Borrower answered);
  bool isLent() const { return loan_.isOn(); }
  void sendLent(Exchange request);  // instead of one that is still waited for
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
  bool isFree() const { return state_ == State::Ready && talk_.isFree(); }
  bool isWaiting() const { return talk_.isWaiting(); }
  bool isAnswerNear() const { return talk_.isAnswerNear(); }
  bool isLoggingIn() const { return talk_.isLoggingIn(); }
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
  virtual TDrova* strangerAt(int /*address*/) const { return nullptr; }  // a panel of another modem that was asked here
  virtual TDrova* nextPanel();                                           // nullptr: nobody is due
  virtual Exchange loginOf(TDrova& panel);

  void transmit(const HostFrame& frame) { talk_.transmit(frame); }  // and wait for nothing
  void setLamp(PortLamp lamp) const;
  void cutOffPanels();

  Engine& engine_;
  const FrameFormat format_;
  const std::unique_ptr<Transport> transport_;

 private:
  friend class Conversation;

  void reopen();
  void disconnected();
  void endPluggingIn();

  void step(const QDateTime& now);
  void hasEnded(const Exchange& exchange);
  void goOn();
  std::optional<Exchange> nextExchange(const QDateTime& now);
  static bool isInStep(const TDrova& panel);
  std::optional<Exchange> commandFor(const TDrova& panel, const QDateTime& now);
  std::optional<Exchange> commandAfterPoll(const TDrova& polled, const QDateTime& now);
  Exchange pollOf(TDrova& panel) const;
  bool isStranger(const TDrova& panel) const;

  const Row record_;
  int com_;  // 0: it has none, and opens nothing
  bool isPluggingIn_ = false;
  bool isUnopened_ = false;  // and its panels haven't been given up for that yet
  State state_ = State::Closed;
  QTimer deadline_;

  Turns turns_;
  const TDrova* polled_ = nullptr;  // has just answered: now it may get a command
  int pollsAlone_ = 0;              // in a row, without a command
  QTimer pause_;
  FirmwareLoan loan_;
  Conversation talk_;
};
