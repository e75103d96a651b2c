#pragma once

#include <QDialog>

#include "database/longwork/LongJob.h"
#include "logstore/TLogger.h"

struct ShareLog;

// Prepares this computer to serve other workplaces: Apply makes the shares and closes the window. After a failure it
// stays for another try.
class TAccountsetterForm : public QDialog {
 public:
  explicit TAccountsetterForm(bool& hasFailed);

 private:
  void apply();
  void applied(const ShareLog& log);
  void comeToFront();

  bool& hasFailed_;
  TLogger logger_;
  QPushButton* Apply_ID;
  QTimer Timer1;
  LongJob job_;
};
