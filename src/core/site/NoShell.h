#pragma once

#include "core/site/ShellServices.h"

// For a program that uses the site's single writers without the main window: no panel runs, and nobody listens. Work in
// a transaction of the caller's still throws its errors.
class NoShell : public ShellServices {
 public:
  void DebugLog(int, int, const QString&) override {}
  void AddLine(const QString&) override {}
  bool allowed(const QString&) const override { return false; }
  void ShowMessageWindow(const QString&) override {}
  void LogToMessageWindow(const QString&) override {}
  void showError(const QString&) override {}
  void ask(const QString&, std::function<void(bool)> answered) override { answered(false); }
  void AddFailedCommand(const QString&) override {}
  void SetStatusText(const QString&) override {}
  void showQueue(int, const QString&) override {}
  void setPortLamp(int, PortLamp) override {}
  void showSaveError(const QString&) override {}
  void DatabaseCorrupt(const QString&) override {}
  void CommsResponse(const QByteArray&) override {}
  void ResetAlarmNotify() override {}
  void SetModemStatus(const QString&) override {}
  void SetModemStatusDial(bool, const QString&) override {}
  void SetModemHangingUp(bool) override {}
  std::optional<RunningPanel> FindDrova(int) const override { return {}; }
  bool isTeaching() const override { return false; }
  void AssignTeachCardData(const QString&, int, int, bool, const QString&, const QString&) override {}
};
