#pragma once

#include <QString>

// What the panel engine has to say to one window in particular. The main window passes it on while that window is open.

// Implemented by the system editor, TE_SystemFrm.
class ModemDisplay {
 public:
  virtual ~ModemDisplay() = default;

  virtual void ShowModemStatus(const QString& text) = 0;
  virtual void SetModemState(bool enableDial, const QString& text) = 0;
  virtual void SetHangingUp(bool hangingUp) = 0;
};

// Implemented by the user editor, TE_UserFrm: in teach mode it takes the cards that a reader sees.
class CardTeacher {
 public:
  virtual ~CardTeacher() = default;

  virtual bool isTeaching() const = 0;
  virtual void AssignTeachCardData(const QString& card, int user, int panel, bool fromAccessEvent,
                                   const QString& panelName, const QString& userText) = 0;
};
