#pragma once

#include <array>

#include "database/repair/TTUtility.h"
#include "windows/dialogs/ProgressWindow.h"

class QLabel;

// Shows how far a verification is that runs in a thread of its own.
class TFormVerifyStatus : public ProgressWindow {
  Q_OBJECT

 public:
  explicit TFormVerifyStatus(TTUtility& utility, QWidget* parent = nullptr);

 private:
  void tell(const TVerifyCBData& progress);
  void clear();

  QLabel* LabelStatus;
  QLabel* secondary_;  // "Secondary Index 1 of 3"
  std::array<QProgressBar*, TVerifyCBData::Status> gauges_;
};
