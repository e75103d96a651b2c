#pragma once

#include <QDeadlineTimer>
#include <QMainWindow>
#include <QPointer>
#include <QTimer>
#include <memory>

#include "core/site/PanelCommunications.h"
#include "core/site/TDataModule1.h"
#include "core/site/rights/Rights.h"
#include "core/work/CommunicationsClaim.h"
#include "windows/StatusReplies.h"
#include "windows/WindowRegistry.h"
#include "windows/Workspace.h"
#include "zeltlite/shell/operators/OperatorLogin.h"

class AlarmNotice;
class BadgeLibrary;
class ChildWindows;
class Menus;
class QLabel;
class FaultBar;
class StatusStrip;
class ReaderUpdates;
class TDebugForm;
class TDebugFrm;
class TFailDialog;
class TMessageForm;
class TReportFactory;
struct MenuItem;

// The main window: menu, child windows, status strip. It owns the site and its communications, and is what windows and
// the panel engine have around them.
//
// Three things change independently: who is logged in, which system is open and whether it is active, and whether the
// line to the panels is ours. refreshShell() makes the window show what follows from them, whenever one has changed.
class TMainForm : public QMainWindow, public Workspace, public ShellServices {
  Q_OBJECT

 public:
  using MakeCommunications = std::function<std::unique_ptr<PanelCommunications>(TDataModule1&)>;

  TMainForm(TMyDatabase& database, WindowRegistry windows, const MakeCommunications& makeCommunications);
  ~TMainForm() override;

  // Asks who is there; the window appears when somebody has logged in.
  void start();
  void showDebugWindows();
  // Another start of the program: the window comes to the front.
  void ShowAndRestore();
  // Without a question: the desktop session ends, or the database is damaged.
  void endSession();
  void stopCommunications();  // for good

  // Workspace
  TDataModule1& site() override { return site_; }
  PanelCommunications& communications() override { return *communications_; }
  StatusReplies& replies() override { return replies_; }
  bool allowed(const QString& what) const override;
  QString lineRefusal() const override { return claim_.refusal(); }
  QWidget* open(const QString& key, Opening opening = Opening::WithKeyboard) override;
  QWidget* find(const QString& key) const override;
  QString editorOf(const QString& table) const override { return registry_.editorOf(table); }
  void showHelp(int topic, const QString& details = {}) override;
  bool CloseAllChildWindows(QWidget* keep) override;
  void ChangeSystem(int system) override;
  void LogRecordChange(int panel, int device, RecordType type) override;

  // ShellServices
  void DebugLog(int channel, int level, const QString& text) override;
  void AddLine(const QString& text) override;
  void ShowMessageWindow(const QString& text) override;
  void LogToMessageWindow(const QString& text) override;
  void showError(const QString& text) override;
  void ask(const QString& question, std::function<void(bool yes)> answered) override;
  void AddFailedCommand(const QString& line) override;
  void SetStatusText(const QString& text) override;
  void showQueue(int waiting, const QString& sending) override;
  void setPortLamp(int port, PortLamp lamp) override;
  void showSaveError(const QString& text) override;
  void DatabaseCorrupt(const QString& message) override;
  void CommsResponse(const QByteArray& statusReply) override;
  void ResetAlarmNotify() override;
  void SetModemStatus(const QString& text) override;
  void SetModemStatusDial(bool enableDial, const QString& text) override;
  void SetModemHangingUp(bool hangingUp) override;
  std::optional<RunningPanel> FindDrova(int panel) const override { return communications_->FindDrova(panel); }
  bool isTeaching() const override;
  void AssignTeachCardData(const QString& card, int user, int panel, bool fromAccessEvent, const QString& panelName,
                           const QString& userText) override;

 signals:
  void closed();  // everything is stored and stopped: the program may end

 protected:
  bool event(QEvent* event) override;
  bool focusNextPrevChild(bool next) override;
  void keyPressEvent(QKeyEvent* event) override;
  void closeEvent(QCloseEvent* event) override;

 private:
  void createStatusBar();
  void createMenus();
  void listWindows();
  void run(const MenuItem& item);
  void present(QWidget* window);
  void ViewAllClick();
  void ViewNoneClick();
  void startOther(const QString& program, const QStringList& arguments, const QString& onFailure);

  void chooseSystem();
  void savePreferences();
  void attempt(void (TMainForm::*step)());
  void loggedOn(const Row& user);
  void LogOperatorOn();
  void LogOperatorOff();
  void loadLibraries();
  void watch();
  void StartComms();
  void askForOldControls();
  void askAboutHeldControls();
  void refreshShell();
  QString whyNoAlarms();
  bool hearsNoCalls() const;
  bool hasPanels();
  void followSystem(int system);
  void enterSystem();
  QString nextStep() const;
  void RemoveHighTextWords();
  void UpdateQueueGauge();
  void OpenStartupWindows();
  void showNewEvents();
  void showPendingAlarms();
  void LogOff();
  void tellAtLogin();
  void shutDown();
  void leave();

  TDataModule1 site_;
  StatusReplies replies_;
  WindowRegistry registry_;
  Rights rights_;
  OperatorLogin login_;
  QList<QPointer<QWidget>> hiddenWindows_;               // beside the main window; they wait for the next operator
  std::unique_ptr<PanelCommunications> communications_;  // tells the login of faults until it is gone
  CommunicationsClaim claim_;

  // Starting: nobody has logged in yet, and nothing is watched.
  enum class State { Starting, LoggedOn, LoggedOff, Closing } state_ = State::Starting;
  bool isAskingToFollow_ = false;
  int loopLevel_ = 0;         // while nobody waits for a dialog
  QTimer Timer2;              // the events of two seconds are shown at once
  QDeadlineTimer elsewhere_;  // until who types can have looked up from another program

  ChildWindows* windows_;
  StatusStrip* strip_;
  QLabel* nextStep_;
  FaultBar* saveError_;
  Menus* menus_;
  TReportFactory* reports_;
  BadgeLibrary* badges_;
  AlarmNotice* alarms_;
  std::vector<QLabel*> statusPanels_;
  TFailDialog* failedCommands_;
  std::unique_ptr<ReaderUpdates> readerUpdates_;
  QPointer<TMessageForm> LogMessageForm;
  QPointer<TDebugForm> trace_;  // in debug mode only, like the next
  QPointer<TDebugFrm> debug_;
};
