#pragma once

#include "reportlib/dialogs/SelectionDialog.h"

// Whose journal is printed, and of which days.
class TJrnlRptSelDlg : public SelectionDialog {
  Q_OBJECT

 public:
  TJrnlRptSelDlg(Workspace& workspace, const ReportRun& preset);
};
