#pragma once

#include <QDialog>

#include "database/longwork/LongJob.h"

class QLabel;
class QProgressBar;
struct TDataModule1;

// Copies or deletes a whole system, or a panel with all that it has, or moves a department's users, and shows how far
// that is. Each answers whether all was done; what went wrong has been told by then.
class TSysOp : public QDialog {
 public:
  // Can be cancelled. A copy that isn't complete is removed again.
  static bool CopySystem(TDataModule1& site, int from, int to, const QString& description, QWidget* window);
  static bool DeleteSystem(TDataModule1& site, int system, QWidget* window);
  static bool DeletePanel(TDataModule1& site, int system, int panel, QWidget* window);
  // Can be cancelled. Those who were moved by then stay so.
  static bool MoveUsers(TDataModule1& site, const QString& from, const QString& to, QWidget* window);

  int exec() override;
  void reject() override;

 private:
  using Flag = std::shared_ptr<std::atomic<bool>>;

  // With a flag that the work obeys, it can be cancelled.
  TSysOp(TDataModule1& site, const QString& what, LongJob::Work work, Flag isGivenUp, QWidget* window);
  void ended(const LongJob::Outcome& outcome);

  TDataModule1& site_;
  const LongJob::Work work_;
  const Flag isGivenUp_;
  QString whenGivenUp_ = "Cancelling";
  LongJob job_;
  bool asking_ = false;
  std::optional<LongJob::Outcome> endedMeanwhile_;
  std::exception_ptr damage_;
  QLabel* what_;
  QProgressBar* progress_;
  QLabel* table_;
};
