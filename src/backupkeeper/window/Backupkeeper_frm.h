#pragma once

#include <QMessageBox>
#include <QWidget>

#include "backupkeeper/jobs/queue/SiteLink.h"
#include "backupkeeper/jobs/queue/TJobThread.h"
#include "backupkeeper/window/LastFolders.h"

class ClientWizard;
class JobTab;
class QLabel;
class QStackedWidget;
class QSystemTrayIcon;
class QTabWidget;
class StatusLine;
struct TabSpec;

// The one window: a tab for each kind of job, the queue and the log. It owns the queue and its worker.
class TBackupkeeper_Form : public QWidget {
  Q_OBJECT

 public:
  explicit TBackupkeeper_Form(const DatabaseAlias& alias);
  ~TBackupkeeper_Form() override;

  SiteLink& site() { return site_; }
  TQueue& queue() { return queue_; }
  TJobThread& worker() { return worker_; }

  JobTab& showTab(JobKind kind);
  void makeTrayIcon();
  bool hasTrayIcon() const { return trayIcon_; }
  void showAndRaise();
  void putAway();  // into the tray; where there is none it is minimised
  void leaveTheScreen();

  // Asks who is there, and whether he has the right. Throws a DatabaseError.
  bool CheckOperator();
  bool mayReplaceDatabase();  // the same, unless there is nobody to ask

  // For the automatic restore: only the job of this Id runs, and it isn't the window that tells how it ended. With 0
  // none runs; with nothing all is as usual again.
  void reserveWorker(std::optional<int> id) { reserved_ = id; }

  void report(const JobResult& result);  // in a box that nobody waits for

 signals:
  void closed();

 protected:
  void closeEvent(QCloseEvent* event) override;
  void changeEvent(QEvent* event) override;

 private:
  struct Task {
    JobTab* tab;
    QStackedWidget* page;
    ClientWizard* wizard = nullptr;
  };

  void addTask(const TabSpec& spec);
  QLayout* makeFoot();
  Task& task(JobKind kind);
  Task* shownTask();
  void tabChanged();
  void enableExecute();
  void showTrouble();

  void bStartClick();
  void attempt(const std::function<void()>& step);
  void execute(Task& task);
  void queueGuarded(const TJob& job);
  bool mayOverwrite(TJob& job);
  void logCreation(const TJob& job, const QString& name);
  int eventSystem();
  void add(TJob job);
  void disconnectClient(ClientWizard& wizard, const QString& computer);

  bool mayRun(const TJob& job) const;
  void jobEnded(const TJob& job, const JobResult& result);
  void tell(QMessageBox::Icon icon, const QString& text);
  bool mayHide() const;
  bool mayClose();

  SiteLink site_;
  TQueue queue_;
  TJobThread worker_;
  LastFolders folders_;
  QString operatorName_;
  std::optional<int> reserved_;
  QStringList errors_;  // whose boxes are still to be closed

  std::vector<Task> tasks_;
  QTabWidget* tabs_;
  QWidget* queuePage_;
  QLabel* trouble_;
  QPushButton* bStart;
  StatusLine* status_;
  QSystemTrayIcon* trayIcon_ = nullptr;
};
