/*
 * Declares the panel that shows a repair's progress. Its owner calls showTable for each table,
 * passes on the reports, and calls clear to empty it.
 */
#pragma once

#include <QWidget>
#include <array>

#include "tools/tablerepair/TableRepair.h"

class QGroupBox;
class QProgressBar;

// The table in work, and how far its verification and its rebuild are.
class RepairGauges : public QWidget {
 public:
  RepairGauges();

  void showTable(const TableDetails& table);
  void showPhase(TTUtility::Process process);
  void showVerify(const TVerifyCBData& progress);
  void showRebuild(const TRebuildCBData& progress);
  void clear();

 private:
  QGroupBox* detailsBox();
  QGroupBox* verifyBox();
  QGroupBox* rebuildBox();
  void resetGauges();

  QLabel *place_ = new QLabel, *records_ = new QLabel, *fields_ = new QLabel, *recordSize_ = new QLabel;
  QLabel *verifying_ = new QLabel("Verifying"), *rebuilding_ = new QLabel("Rebuilding ... ");
  QLabel *secondary_ = new QLabel, *packed_ = new QLabel;
  // One gauge for each phase before Status, which has none itself. The pointers are null until
  // verifyBox fills them.
  std::array<QProgressBar*, TVerifyCBData::Status> verifyGauges_{};
  QProgressBar* rebuildGauge_ = nullptr;
};
