#pragma once

#include "reportlib/dialogs/SelectionDialog.h"

// Whose history is printed, and from when to when.
class TEventSelDlgForm : public SelectionDialog {
  Q_OBJECT

 public:
  TEventSelDlgForm(Workspace& workspace, int system);

 private:
  QWidget* addLimit(const QString& label, const QString& name, QTime time, QDateTime ReportRun::*limit);
};
