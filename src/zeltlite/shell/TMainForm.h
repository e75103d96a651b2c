#pragma once

#include <QMainWindow>
#include <QPointer>
#include <memory>

#include "core/PanelCommunications.h"
#include "core/TDataModule1.h"
#include "windows/StatusReplies.h"
#include "windows/WindowRegistry.h"
#include "windows/Workspace.h"
#include "zeltlite/shell/Rights.h"

class AlarmNotice;
class ChildWindows;
class QLabel;
class StatusStrip;
class TFailDialog;
class TMessageForm;
struct MenuItem;

// The main window: menu, child windows, status strip. It owns the site and its communications, and is what windows and
// the panel engine have around them.
class TMainForm : public QMainWindow, public Workspace, public ShellServices {
  Q_OBJECT

 public:
  using MakeCommunications = std::function<std::unique_ptr<PanelCommunications>(TDataModule1&)>;

  TMainForm(TMyDatabase& database, WindowRegistry windows, const MakeCommunications& makeCommunications);
  ~TMainForm() override;

  void ApplyMenuRights();

  // Workspace
  TDataModule1& site() override { return site_; }
  PanelCommunications& communications() override { return *communications_; }
  StatusReplies& replies() override { return replies_; }
  bool allowed(const QString& menuItem) const override { return rights_.allowed(menuItem); }
  QWidget* open(const QString& key, Opening opening = Opening::WithKeyboard) override;
  QWidget* find(const QString& key) const override;
  QRect GetMonitorWindowBounds(MonitorPlace place) const override;
  void showHelp(int) override {}
  bool CloseAllChildWindows(QWidget* keep) override;
  void ChangeSystem(int system) override;
  void LogRecordChange(int panel, int device, RecordType type) override;

  // ShellServices
  void DebugLog(int, int, const QString&) override {}
  void AddLine(const QString&) override {}
  void ShowMessageWindow(const QString& text) override;
  void LogToMessageWindow(const QString& text) override;
  void showError(const QString& text) override;
  void ask(const QString& question, std::function<void(bool yes)> answered) override;
  void AddFailedCommand(const QString& line) override;
  void SetStatusText(const QString& text) override;
  void showQueue(int waiting, const QString& sending) override;
  void setPortLamp(int port, PortLamp lamp) override;
  void CommsResponse(const QByteArray& statusReply) override { replies_.deliver(statusReply); }
  void UpdateAlarmNotify() override;
  void ResetAlarmNotify() override;
  void SetModemStatus(const QString& text) override;
  void SetModemStatusDial(bool enableDial, const QString& text) override;
  void SetModemHangingUp(bool hangingUp) override;
  std::optional<RunningPanel> FindDrova(int panel) const override { return communications_->FindDrova(panel); }
  bool PortExists(int port) const override { return communications_->PortExists(port); }
  void WaitForResponses(std::function<void()> then) override { communications_->whenIdle(std::move(then)); }
  void HangupModem() override { communications_->HangupModem(); }
  bool isTeaching() const override;
  void AssignTeachCardData(const QString& card, int user, int panel, bool fromAccessEvent, const QString& panelName,
                           const QString& userText) override;

 protected:
  bool event(QEvent* event) override;

 private:
  void createMenu(QWidget* root, const std::vector<MenuItem>& items);
  void createStatusBar();
  void StartComms();
  void enableMenus();
  void run(const MenuItem& item);

  // Menu items that do more than open a window, by their names.
  static const QHash<QString, void (TMainForm::*)()>& handlers();
  void FileExitItemClick() { close(); }
  void WindowCascadeItemClick();
  void WindowTileItemClick();
  void WindowMinimizeItemClick();

  TDataModule1 site_;
  StatusReplies replies_;
  WindowRegistry registry_;
  Rights rights_;
  std::unique_ptr<PanelCommunications> communications_;

  ChildWindows* windows_;
  StatusStrip* strip_;
  QMenu* MainPopupMenu;
  std::vector<QLabel*> statusPanels_;
  AlarmNotice* alarms_;
  TFailDialog* failedCommands_;
  QPointer<TMessageForm> LogMessageForm;
  QHash<QString, QAction*> actions_;  // of both menus, by the names of their items
};
