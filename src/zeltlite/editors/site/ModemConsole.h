#pragma once

#include <QGroupBox>
#include <QTimer>

#include "windows/Listeners.h"

class QCheckBox;
class QLabel;
class QPushButton;
class Workspace;

// Calls the live system's panels by modem and lets the modem answer. What the modem does shows here while the window is
// open; calls and auto answer outlast it.
class ModemConsole : public QGroupBox, public ModemDisplay {
  Q_OBJECT

 public:
  explicit ModemConsole(Workspace& workspace);

  void showSystem(int system, bool live);  // offers only what the system's ports can do
  void setRings(int rings) { rings_ = rings; }

  void ShowModemStatus(const QString& text) override;
  void SetModemState(bool enableDial, const QString& text) override;
  void SetHangingUp(bool hangingUp) override;

 private:
  void enableButtons();
  int panelToCall() const;
  bool isAnyModemReady() const;
  void HangUpClick();
  void AutoAnsCbClick(bool on);
  void refuseAutoAnswer(const QString& why);
  void ArmAutoAnswer(bool on);

  Workspace& workspace_;
  QPushButton* dial_;
  QPushButton* hangUp_;
  QCheckBox* enableAutoAnswer_;
  QPushButton* autoAnswer_;
  QLabel* status_;
  QTimer initialisation_;  // that auto answer waits for
  int panel_ = 0;          // the first one that is reached by modem; 0: none
  int port_ = 0;
  int rings_ = 1;
  bool isReady_ = false;
  bool hangingUp_ = false;
};
