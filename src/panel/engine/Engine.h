#pragma once

#include <QHash>
#include <QSet>
#include <QTimer>
#include <map>
#include <memory>
#include <vector>

#include "core/site/TDataModule1.h"
#include "panel/engine/PanelContact.h"
#include "panel/engine/PanelEngine.h"
#include "panel/engine/SharedCommit.h"
#include "panel/engine/SystemSettings.h"
#include "panel/engine/TPort.h"
#include "panel/engine/commands/TDrovaCmd.h"
#include "panel/engine/commands/TimedUsers.h"
#include "panel/engine/events/EventStore.h"
#include "panel/engine/links/ModemConnection.h"
#include "panel/engine/links/UdpTransport.h"

// The communications of one live system, from start to stop. The engine has ports, and a port has panels. With each
// tick of the Poll Rate every port begins a round, in which its panels have their turns (TPort).
//
// The others here serve all ports. Commands come from the queue and leave it when their panel has answered (TDrovaCmd);
// events are stored (EventStore); whoever falls silent is missed, and asked what he is when he is back (PanelContact).
// What the ports write in one go is one commit, and what relies on the disk follows it (SharedCommit).
//
// An alarm that came late has waited in one of these places. The port's log (PortLog, in debug mode) has a line for
// each step, with its time:
//
//   at the panel, for its turn      until "Poll Drova 3". On a line or in a call one panel is asked after the
//                                   other: the lines before say who had his turn (Turns), and "TimeOut" whose answer
//                                   was waited for (Conversation::answerTime)
//   at the panel, out of reach      until "Drovanteer Back On Line"; "can't be opened" tells that it was the port
//   here, for the disk              from "Recv 5e .. 0f" to "Send ACK", on a line to the next frame with "Ack"
class Engine : public QObject {
  Q_OBJECT

 public:
  Engine(TDataModule1& site, const EngineOptions& options, int system, std::shared_ptr<OperatorAnswers> answers);

  TPort* FindPort(int number) const;
  TDrova* panel(int number) const;
  TPort& portOf(const TDrova& panel) const { return *panels_.value(panel.number).first; }
  const std::vector<std::unique_ptr<TPort>>& ports() const { return ports_; }

  ModemPort* modem(int port) const;  // nullptr: there is none
  std::vector<ModemPort*> modems() const;
  bool isOperatorsCall(const ModemPort& modem) const;  // or his wish for one; not that of a panel with an alarm

  // Panels of other modems that may have called this one, and their way to it for the time of the call.
  std::vector<TDrova*> strangers(const TPort& modem) const;
  void move(const TDrova& panel, TPort& port);

  void stop();                         // ends with stopped()
  void tellOnce(const QString& text);  // however many ports say so
  void BroadcastRefresh();             // by a command: the windows are to show it
  void whenIdle(std::function<void()> then, std::chrono::milliseconds limit);
  bool isToPause() const { return !waiting_.empty(); }

  // Whatever one frame, command or port throws is told, and the others go on. It is tried again, or the panel sends
  // again.
  template <typename Work>
  void attempt(Work work) {
    try {
      work();
    } catch (const std::exception& error) {
      failed(error);
    }
  }

  TDataModule1& site;
  const EngineOptions options;
  const int system;
  SystemSettings settings;
  SharedCommit commits;
  UdpSockets sockets;
  EventStore events;
  TDrovaCmd commands;
  PanelContact contact;
  TimedUsers timedUsers;
  std::map<int, std::unique_ptr<TModemConnection>> calls;  // by port: what the operator wants of its modem

 signals:
  void stopped();
  void panelChanged(int panel);

 private:
  struct Waiting {
    std::function<void()> then;
    QDeadlineTimer limit;
  };

  void addPorts();
  void addPanels();
  void tick();
  void readSettings();
  void stepNetwork();
  void stepHeadOfQueue(const QDateTime& now);
  void lookForIdle();
  void failed(const std::exception& error);

  std::vector<std::unique_ptr<TPort>> ports_;
  QHash<int, std::pair<TPort*, TDrova*>> panels_;
  QSet<QString> told_;
  QHash<QString, QDeadlineTimer> toldFailures_;  // not again before
  QTimer clock_;
  std::vector<TPort*> lines_, network_;  // the same ports, by how their panels report
  size_t next_ = 0;                      // port on the network to take its step
  std::vector<Waiting> waiting_;
  bool areSettingsOld_ = false;
  QDeadlineTimer refreshComes_;
};
