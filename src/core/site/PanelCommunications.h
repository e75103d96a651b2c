#pragma once

#include <QDateTime>
#include <QObject>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "core/site/ShellServices.h"

// How a panel does, for the panel state window and the status strip.
struct PanelState {
  int port = 0;
  int panel = 0;
  int mode = 0;             // 0 not in use, 1 direct connect, 2 multi-ring, 3 call-back, 4 IP, 5 USB
  bool active = false;      // its port polls it, or would if it were its turn: by modem during a call alone
  bool onLine = false;      // logged in
  bool responding = false;  // answered the last exchange
  bool catchingUp = false;  // still tells of the time when it was away
  bool portIsLent = false;  // to a firmware transfer: commands wait
  QDateTime lastPoll;
  QDateTime dialTime;  // of a panel reached by modem: the next planned call; empty when there is none

  // What the panel reported of itself at login.
  int nodeType = 0;    // key of NODETYPES
  int memoryKind = 0;  // of its memory expansion, 0 to 5
  int memorySize = 0;  // 0 small, 1 large
  bool fullCommunications = false;
  bool entityNames = false;
  bool automationZones = false;

  // Counted since the start.
  int polls = 0;
  int timeOuts = 0;
  int errors = 0;
};

// How the modem of a port does.
struct ModemState {
  enum Readiness { NotInitialised, Initialising, Ready, TimedOut };  // TimedOut: it is asked again now and then

  Readiness readiness = NotInitialised;
  bool canDial = false;  // ready, and in no call
  bool answersCalls = false;
  QString ModemStatusText;  // the last one
};

// The line to one panel, lent to a firmware transfer. As long as this exists, the panel's port sends no commands, and
// polls only the other panels on a serial line; events that arrive are stored all the same.
class BorrowedLine {
 public:
  enum class Kind { Steady, Modem, Usb };

  virtual ~BorrowedLine() = default;
  virtual Kind kind() const = 0;
  virtual bool isOpen() const = 0;  // false: the port is gone; borrow anew
  virtual void logIn() = 0;
  virtual void send(const QByteArray& payload) = 0;  // command byte and data; an earlier request is given up
  virtual void firmwareChanged() = 0;                // the panel may be of another type now, and is asked
  virtual void sendAgain() = 0;                      // the last request, as a repetition that the panel knows as such

  // Every answer to the last request, however long it took and in however many frames it comes; and the data that
  // answer an earlier one, as late.
  std::function<void(quint8 code, quint8 command, const QByteArray& data, bool isLate)> answered;
};

// The panel engine as the windows see it: the communications of one live system. Nothing here waits; what takes time
// says so through a callback or a signal.
class PanelCommunications : public QObject {
  Q_OBJECT

 public:
  using QObject::QObject;

  // Opens the ports of a live system and polls its panels. Stops first what still runs.
  virtual void start(int system) = 0;
  // Ends calls and closes all ports; then() runs when the last one is closed, at once when nothing runs.
  virtual void stop(std::function<void()> then) = 0;
  virtual bool isRunning() const = 0;

  // Calls back when no reply is outstanding, or after the limit. Polling pauses until then and always comes back on.
  virtual void whenIdle(std::function<void()> then, int limitMilliseconds = 5000) = 0;

  virtual std::optional<RunningPanel> FindDrova(int panel) const = 0;
  virtual bool PortExists(int port) const = 0;
  virtual bool PortUsesCom(int port, int com) const = 0;
  virtual std::vector<PanelState> SaveState() const = 0;
  virtual bool storesEvents() const { return true; }  // false: not now, as while the disk is full

  // Stores a computer event as if the panel had reported it: the 12 bytes of a panel event. Also while nothing runs.
  virtual void StoreEvent(int panel, const QByteArray& record) = 0;

  // Modem calls, by the system editor's buttons.
  virtual void Dial(int panel) = 0;
  virtual void HangupModem() = 0;
  virtual void setAutoAnswer(bool on, int rings) = 0;                              // of all modems; outlasts a restart
  virtual std::optional<ModemState> modemState(int /*port*/) const { return {}; }  // nothing: it has no modem
  // While a modem dials or is connected, or hasn't answered yet, the program doesn't end.
  virtual bool isModemBusy() const { return false; }

  // A call or a firmware transfer is under way, which stopping would break off.
  virtual bool isEngaged() const { return isModemBusy(); }

  // For a firmware transfer; nothing while the panel's port isn't open or is lent already.
  virtual std::unique_ptr<BorrowedLine> borrowLine(int /*panel*/) { return nullptr; }
  // Whether the last image for a panel, or the device with this node address, was broken off. Outlasts a restart.
  virtual bool hasHalfAnImage(int /*panel*/, std::optional<quint8> /*node*/) const { return false; }
  virtual void setHalfAnImage(int /*panel*/, std::optional<quint8> /*node*/, bool /*isHalf*/) {}

  // After a conversion: the operator is asked again, whatever was answered in this run, whether panels are to be
  // synchronised, and whether they are to get their descriptions.
  virtual void resetMigrationSyncAsked() {}
  virtual void resetMigrationNamesAsked() {}

  // The panel's USB serial link came or went.
  virtual void usbArrived(int com) = 0;
  virtual void usbRemoved(int com) = 0;

 signals:
  void started(int system);
  void panelChanged(int panel);  // came on line, went off line
};
