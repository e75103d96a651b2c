#pragma once

#include <QDialog>

#include "database/longwork/LongJob.h"

class LogView;
struct PermissionLog;

// Sets the permissions at once and closes itself. After a failure it stays, with the log.
class TPermsetter_Form : public QDialog {
 public:
  explicit TPermsetter_Form(bool& isDone);

 private:
  void showLog(const PermissionLog& log);

  bool& isDone_;
  QLabel* state_;
  LogView* M_PermLog;
  LongJob job_;
};
