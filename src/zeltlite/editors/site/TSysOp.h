#pragma once

#include <QDialog>

#include "core/work/SystemWork.h"
#include "database/Steps.h"

class QLabel;
class QProgressBar;

// Copies or deletes a whole system, or a panel with all that it has, and shows how far that is. Each answers whether
// all was done; what went wrong has been told by then.
class TSysOp : public QDialog {
 public:
  // Can be cancelled. A copy that isn't complete is removed again.
  static bool CopySystem(TDataModule1& site, int from, int to, const QString& description, QWidget* window);
  static bool DeleteSystem(TDataModule1& site, int system, QWidget* window);
  static bool DeletePanel(TDataModule1& site, int system, int panel, QWidget* window);

  int exec() override;
  void reject() override;

 private:
  TSysOp(TDataModule1& site, SystemWork work, const QString& what, bool canCancel, QWidget* window);
  void goOn();
  void ended(const LongJob::Outcome& outcome);

  SystemWork work_;
  Steps steps_;
  bool canCancel_;
  bool asking_ = false;
  std::exception_ptr damage_;
  QProgressBar* progress_;
  QLabel* table_;
};
