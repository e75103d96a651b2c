#pragma once

#include <QWidget>

#include "database/longwork/LongJob.h"

class LogView;

// Makes every system inactive, so that the main program starts without polling.
class DeactivatorWindow : public QWidget {
 public:
  DeactivatorWindow();

 private:
  void run();

  LogView* LogMemo;
  QPushButton* run_;
  LongJob job_;
};
