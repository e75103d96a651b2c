#pragma once

#include <deque>

#include "panel/engine/TPort.h"
#include "panel/engine/links/ModemTransport.h"

// A port whose panels are reached by telephone. Between calls it listens; during a call it works like any other port.
class ModemPort : public TPort {
  Q_OBJECT

 public:
  ModemPort(Engine& engine, const Row& row, std::optional<int> zeroPanel);

  enum class Failure { Busy, Voice, NoCarrier, NoDialTone, TimedOut, Error };

  void DialPanel(int panel);
  void HangupModem();                   // at the end of the exchange under way; ends with hungUp()
  void SetAutoAnsRingCount(int rings);  // 0: calls aren't answered
  void expectCallBack(int rings) { callBackAfter_ = rings; }  // which is answered in any case; 0: not any more

  bool CanDial() const { return state() == State::Listening; }
  bool ModemIsConnected() const { return isInCall_; }
  bool isBusy() const { return isInCall_ || readiness() == ModemState::Initialising || state() == State::Dialling; }
  bool isForgotten() const { return isInCall_ && isForgotten_; }  // whoever has dialled may have gone home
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
  void failed(ModemPort::Failure failure);
  void hungUp();
  void garbled();  // the modem sends back what it gets

 protected:
  void opened() override;
  void deadlinePassed() override;
  void silenced() override;
  bool isReachable(const TDrova& panel) const override;
  void answerCame(const Exchange& exchange, const PanelFrame& frame) override;
  std::optional<Exchange> nextLogin() override;
  void echoCame(const PanelFrame& frame) override;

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
  void rang();
  void expectAnyPanel();
  void welcome(const TDrova& caller);
  void sendStrangersHome();
  void awaitConnection();
  void countDown();
  void carrierCame(const QString& line);
  void lineBroke();
  ModemState::Readiness readiness() const;
  void callFailed(Failure failure);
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
  bool isForgotten_ = false;
  bool isSlow_ = false;   // a login and its answer take a second
  bool isHeard_ = false;  // somebody has answered in this call
  bool isOver_ = false;   // it has served its purpose: nobody is to look after its panels
  bool isHangUpWanted_ = false;
  bool isStopWanted_ = false;
  int dialledPanel_ = 0;
  QString place_;         // of the panels that the call reaches; empty: not known yet
  size_t asked_ = 0;      // logins, while nobody has answered
  int lastStranger_ = 0;  // that was asked
  int echoes_ = 0;
};
