#include "reportlib/dialogs/TUserGroupSel.h"

#include <QCheckBox>

#include "core/site/TDataModule1.h"
#include "core/users/UserGroups.h"
#include "reportlib/Library.h"
#include "reportlib/dialogs/RangeEdits.h"
#include "windows/Workspace.h"
#include "windows/lists/RowTable.h"
#include "windows/widgets/EmptyHint.h"
#include "windows/widgets/bound/TRadioGroup_M.h"

static QString groupId(const Row& group) {
  return QString("%1.%2.%3").arg(group.text("SYSTEMNO"), group.text("DROVANTEERNO"), group.text("DEVICENO"));
}

TUserGroupSel::TUserGroupSel(Workspace& workspace, const ReportRun& preset)
    : SelectionDialog(workspace, "User Group Report", preset),
      RadioGroup1(new TRadioGroup_M("Select Group", numbered({"Alarm Group", "Floor Group", "Door Group"}), 3)) {
  RadioGroup1->setValue(int(GroupKind::Alarm));
  addRow(RadioGroup1);
  grpListView =
      new RowTable(tblGroup(), {{.title = "Group Id", .field = "DEVICENO", .width = 90, .text = groupId},
                                {.title = "Description", .field = "DESCRIPTION", .width = 296, .grows = true}});
  grpListView->setMinimumSize(420, 240);
  new EmptyHint("<none>", grpListView);
  addRow(grpListView);
  for (QRadioButton* kind : RadioGroup1->findChildren<QRadioButton*>())
    connect(kind, &QRadioButton::clicked, this,
            [this] { guarded("filllistview", {}, [this] { grpListView->setRows(tblGroup()); }); });
  onPrint([this](ReportRun& run) { return readGroup(run); });

  // An empty end of the range lists everybody.
  onPrint([this](ReportRun&) {
    if (std::ranges::any_of(rangeEdits(*this), &QString::isEmpty, &QLineEdit::text))
      findChild<QCheckBox*>("DevAll")->setChecked(true);
    return true;
  });
  addRange("USERS");
  takeOnlyDigits(rangeEdits(*this));
  connect(grpListView, &RowTable::chosen, this, &SelectionDialog::accept);
}

TFlushTable TUserGroupSel::tblGroup() const {
  TFlushTable groups(workspace().site().database, groupKind(GroupKind(RadioGroup1->value().toInt())).table);
  groups.setRange({run().system});
  groups.setFields({"DESCRIPTION"});
  return groups;
}

bool TUserGroupSel::readGroup(ReportRun& run) {
  const std::optional<Row> group = grpListView->currentRow();
  if (!group) return refuse(grpListView, "Please select a group.");
  run.panel = group->integer("DROVANTEERNO");
  run.more = {
      {kKind, RadioGroup1->value()}, {kNumber, group->value("DEVICENO")}, {kDescription, group->value("DESCRIPTION")}};
  return true;
}
