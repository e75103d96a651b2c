#pragma once

#include "database/repair/TTUtility.h"
#include "windows/dialogs/ProgressWindow.h"

class QLabel;

// Shows how far a rebuild is that runs in a thread of its own.
class TFormRebuildStatus : public ProgressWindow {
  Q_OBJECT

 public:
  explicit TFormRebuildStatus(TTUtility& utility, QWidget* parent = nullptr);

 private:
  void tell(const TRebuildCBData& progress);

  QProgressBar* gauge_;
  QLabel* LabelNumPacked;
};
