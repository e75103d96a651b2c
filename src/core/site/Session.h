#pragma once

#include <QString>
#include <functional>

// Who works with which system. The shell sets it at login and when the system changes; everybody else reads it, at the
// moment of use.
struct Session {
  int GlobalSystemNo = 1;
  bool GlobalSystemLive = false;
  QString OperatorName;
  int OperatorUserId = 0;
  int OperatorOptions = 0;  // bit 0: may see the PINs of users

  // False from the moment that another program might take over the communications: no frame may leave or be taken.
  std::function<bool()> mayDrive = [] { return true; };

  bool DebugMode = false;  // the program was started with the debug access code

  // Command ids below are for commands to be sent at once, those above for timed ones.
  int NonTimedCommandThreshold = 500'000;
  int TimedCommandBase() const { return NonTimedCommandThreshold + 1; }
};
