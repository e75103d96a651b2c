#pragma once

#include "reportlib/ReportSpec.h"
#include "reportlib/dialogs/SelectionDialog.h"

// The dialog of nearly all reports, with the parts that the report asks for.
class TReportSelDlg : public SelectionDialog {
  Q_OBJECT

 public:
  TReportSelDlg(Workspace& workspace, const ReportSpec& spec, const ReportRun& preset)
      : SelectionDialog(workspace, spec.caption, preset) {
    if (spec.asks.panel) addPanel(spec.asks.onePanel);
    if (spec.asks.range) addRange(spec.table);
    if (spec.asks.sort) addSort(spec.asks.sortedByName);
    if (spec.asks.department) addDepartments();
  }
};
