#pragma once

#include <QString>
#include <vector>

#include "core/work/transfers/Requests.h"

// A transfer of the whole configuration between the database and the panels of the current system.
struct PanelTransfer {
  const char* menuItem;
  TransferDirection direction;
  const char* question;
  std::vector<RecordType> types;  // in the order in which each panel gets them

  QString warnings(TDataModule1& site) const;  // to stand before the question
  void queue(TDataModule1& site, int panel = 0) const;  // 0: every panel in use
};

const std::vector<PanelTransfer>& panelTransfers();
