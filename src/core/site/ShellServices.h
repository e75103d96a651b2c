#pragma once

#include <QByteArray>
#include <QString>
#include <functional>
#include <optional>

#include "core/records/RecordTypes.h"

enum class PortLamp { Off, Open, Sending, Receiving, Fault };

// What others may know of a panel that the running engine talks to.
struct RunningPanel {
  bool onLine = false;
  QString version;  // as the panel reports it, such as "V10-06"
  int build = 0;
};

// What the core and the panel engine want of the operator and of the program around them. The main window implements
// it; in a test it is a list of what was said. No operation waits: answers come through callbacks, which may run after
// the caller is gone, so they find what they need again by number.
class ShellServices {
 public:
  virtual ~ShellServices() = default;

  // Logs, in debug mode only. Never a secret.
  virtual void DebugLog(int channel, int level, const QString& text) = 0;
  virtual void AddLine(const QString& text) = 0;

  // Whether the operator may do what this item of the main menu does. What is forbidden isn't offered.
  virtual bool allowed(const QString& what) const = 0;

  // Telling the operator.
  virtual void ShowMessageWindow(const QString& text) = 0;   // a window of its own that blocks nothing
  virtual void LogToMessageWindow(const QString& text) = 0;  // a timed line in the running log window
  virtual void showError(const QString& text) = 0;           // a box to be closed, after the work in hand
  virtual void ask(const QString& question, std::function<void(bool yes)> answered) = 0;
  virtual void AddFailedCommand(const QString& line) = 0;  // "Failed Commands List"
  virtual void SetStatusText(const QString& text) = 0;
  virtual void showQueue(int waiting, const QString& sending) = 0;  // gauge and label of the status strip
  virtual void setPortLamp(int port, PortLamp lamp) = 0;
  virtual void showSaveError(const QString& text) = 0;       // events can't be stored; in sight until the text is empty
  virtual void DatabaseCorrupt(const QString& message) = 0;  // after the work in hand, the communications stop

  // Replies and alarms. The bytes of a status reply: record type, panel number as a word, then what the codec adds.
  virtual void CommsResponse(const QByteArray& statusReply) = 0;
  virtual void ResetAlarmNotify() = 0;  // an alarm has been added: beep anew

  // The modem, as the system editor shows it.
  virtual void SetModemStatus(const QString& text) = 0;
  virtual void SetModemStatusDial(bool enableDial, const QString& text) = 0;
  virtual void SetModemHangingUp(bool hangingUp) = 0;

  virtual std::optional<RunningPanel> FindDrova(int panel) const = 0;  // nothing while communications are stopped

  // The user editor's teach mode: cards that a reader sees go to the selected user.
  virtual bool isTeaching() const = 0;
  virtual void AssignTeachCardData(const QString& card, int user, int panel, bool fromAccessEvent,
                                   const QString& panelName, const QString& userText) = 0;
};
