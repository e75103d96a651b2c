/*
 * Declares the window that picks tables, runs one task at a time and keeps its last report.
 */
#pragma once

#include <QMainWindow>

#include "machine/programs/InstanceLock.h"
#include "tools/tablerepair/TableRepair.h"

class LogView;
class QListWidget;
class RepairGauges;

// Verifies and rebuilds the checked tables of the site's embedded database. The access code shows more buttons.
class RepairWindow : public QMainWindow {
 public:
  explicit RepairWindow(const QString& accessCode = {});

 protected:
  void closeEvent(QCloseEvent* event) override;

 private:
  using Task = TableRepair::Task;

  void fillTables();
  void checkAll(Qt::CheckState state);
  QStringList batch() const;
  QWidget* buttons(bool isExpert);

  void askAndStart(const QString& question, Task task);
  void start(Task task);
  void finished(const LongJob::Outcome& outcome);
  void showState(const QString& doing = {});
  void saveLog();

  const DatabaseAlias alias_;
  QListWidget* tables_;
  RepairGauges* gauges_;
  LogView* ListBoxStatus;
  QLabel* status_;
  // Usable only without a running job and with an embedded database; showState() sets them.
  QList<QWidget*> whenIdle_;
  std::vector<Finding> report_;
  bool hasNewReport_ = false;
  // Held from start() to finished(); null while only verifying.
  std::unique_ptr<InstanceLock> keepsMorvaOut_;
  // Last, so that it is destroyed before the members that its functions use.
  LongJob job_;
};
