#pragma once

#include "reportlib/dialogs/SelectionDialog.h"

class RowTable;
class TFlushTable;
class TRadioGroup_M;

// Chooses the group whose members are printed.
class TUserGroupSel : public SelectionDialog {
  Q_OBJECT

 public:
  // In the run's `more`; the panel is the run's own.
  static constexpr const char *kKind = "GROUPKIND", *kNumber = "GROUP", *kDescription = "GROUPDESCRIPTION";

  TUserGroupSel(Workspace& workspace, const ReportRun& preset);

 private:
  TFlushTable tblGroup() const;
  bool readGroup(ReportRun& run);

  TRadioGroup_M* RadioGroup1;
  RowTable* grpListView;
};
