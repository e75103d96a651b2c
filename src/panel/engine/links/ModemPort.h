#pragma once

#include <deque>

#include "panel/engine/TPort.h"
#include "panel/engine/links/ModemTransport.h"

// A port whose panels are reached by telephone. It gives the modem its settings, and then listens until it dials or is
// called. As soon as both ends have agreed, it works like any other port, with the panels at the far end. A call ends
// when the operator hangs up, when the carrier is lost, or when nobody has any use for it; then the port listens
// again. Whether a call that failed is repeated is TModemConnection's business.
class ModemPort : public TPort {
  Q_OBJECT

 public:
  ModemPort(Engine& engine, const Row& row, std::optional<int> zeroPanel);

  // What the modem says; TimedOut: nothing.
  enum class Word { Ok, Connect, Busy, Voice, NoCarrier, NoDialTone, Error, Ring, TimedOut };

  void DialPanel(int panel);
  void HangupModem();
  void SetAutoAnsRingCount(int rings);                        // 0: calls aren't answered
  void expectCallBack(int rings) { callBackAfter_ = rings; }  // which is answered in any case; 0: not any more

  bool CanDial() const { return state() == State::Listening; }
  bool ModemIsConnected() const { return isInCall_; }
  bool isBusy() const { return isInCall_ || readiness() == ModemState::Initialising || state() == State::Dialling; }
  bool answersCalls() const { return answerAfter_ > 0; }
  bool isRinging() const { return !ringing_.hasExpired(); }  // a caller who will be answered
  ModemState modemState() const { return {readiness(), CanDial(), answersCalls(), status_}; }
  void SetModemStatus(const QString& text);

  bool isOpen() const override { return isInCall_ && state() != State::Settling; }
  void stop() override;

 signals:
  void dialled();
  void answering();
  void connected();
  void failed(ModemPort::Word why);
  void garbled();  // the modem sends back what it gets

 protected:
  void opened() override;
  void deadlinePassed() override;
  void silenced() override;
  bool isReachable(const TDrova& panel) const override;
  void answerCame(const Exchange& exchange, const PanelFrame& frame) override;
  TDrova* nextPanel() override;
  Exchange loginOf(TDrova& panel) override;
  void echoCame(const PanelFrame& frame) override;
  TDrova* strangerAt(int address) const override;

 private:
  // What is written one after the other, each with the pause that it needs.
  struct Line {
    QByteArray bytes;
    Wait pause;
  };

  void InitModem(Wait pause);
  void askWhetherItHears();
  void endIdleCall();
  void tellDeaf();
  void tellUnknownCaller();
  void said(const QString& line);
  void settingsTaken(Word answer);
  void carrierLost();
  void rang();
  void expectAnyPanel();
  void lookForCaller();
  void welcome(const TDrova& caller);
  void sendStrangersHome();
  void awaitConnection();
  void countDown();
  void carrierCame(const QString& line);
  void lineBroke();
  ModemState::Readiness readiness() const;
  void callFailed(Word why);
  void beginHangUp();
  void nextLine();
  void endCall();
  void UpdateNextPollTime(const TDrova& panel);  // in its record
  void tell(const QString& text, bool canDial);
  void tell(const QString& text);

  ModemTransport& modem_;
  const QByteArray initialisation_;
  std::deque<Line> script_;
  QString status_;
  QTimer hangUp_;   // wanted, but an answer may still come
  QTimer seconds_;  // while it waits for a connection
  QDeadlineTimer connection_;
  QTimer silence_;
  QTimer idle_;   // nothing but polls: where people come and go a panel always has something to tell
  QTimer quiet_;  // nor an event
  bool isAsked_ = false;
  bool isDeaf_ = false;  // and the operator has been told
  int unanswered_ = 0;   // initialisations
  int rings_ = 0;
  QDeadlineTimer ringing_{0};
  int answerAfter_ = 0;
  int callBackAfter_ = 0;
  bool isInCall_ = false;
  bool isSlow_ = false;   // a login and its answer take a second
  bool isHeard_ = false;  // somebody has answered in this call
  bool isOver_ = false;   // it has served its purpose: nobody is to look after its panels
  bool isStopWanted_ = false;
  int dialledPanel_ = 0;
  QString place_;                 // of the panels that the call reaches; empty: not known yet
  std::vector<TDrova*> callers_;  // who may be at the other end, in the order in which they are asked
  size_t asked_ = 0;
  int echoes_ = 0;
};
