#pragma once

#include <QObject>
#include <memory>
#include <optional>

#include "core/site/ShutDownRequests.h"
#include "database/TMyDatabase.h"
#include "database/longwork/LongJob.h"
#include "zeltlite/shell/TMainForm.h"

class InstanceLock;
class MorvaApplication;
class TCheckIndicies_Form;

// The course of the main program, from the first check to the last window. Every step starts the next one when it is
// done; none waits.
class Program : public QObject {
  Q_OBJECT

 public:
  Program(MorvaApplication& application, WindowRegistry windows);
  ~Program() override;

  void start();

 private:
  void waitForLast();
  void leaveItToTheFirst();
  bool CheckBDESettings();
  void findDatabase();
  void waitForServer(const QString& why);
  void askServerPassword(const QString& why);
  void create();  // the database, unless there is one
  void checkVersion();
  void launchUpdate();
  void checkDatabase();
  void repair();
  void LaunchAutoRestore();
  void fail(const QString& text);
  void failToOpen(const QString& why);
  void openSite();
  void startSchedules();
  void checkVersionAgain(bool isAnswering);
  void obeyShutDownRequests();
  void DatabaseCorrupt(const QString& reason);
  void offerRemedies(const QString& text);
  void awaitRestore();
  void offer(const QString& question, void (Program::*remedy)(), std::function<void()> otherwise);
  QWidget* boxParent() const;
  void endSession();
  void end();

  MorvaApplication& application_;
  const WindowRegistry windows_;
  std::unique_ptr<InstanceLock> MorvaMainApp;
  QDeadlineTimer lastMayEnd_{std::chrono::seconds(5)};
  DatabaseAlias alias_;
  std::unique_ptr<TCheckIndicies_Form> check_;
  std::optional<TMyDatabase> database_;
  std::unique_ptr<TMainForm> form_;
  std::optional<ShutDownRequests> shutDownRequests_;
  LongJob repair_;
  bool isDamaged_ = false, isEnding_ = false;
  std::function<void()> afterClosing_;  // when the database is free
};
