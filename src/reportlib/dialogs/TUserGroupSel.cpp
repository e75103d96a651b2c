/*
 * Asks for one group and a range of users. The radio buttons choose the kind, which decides the
 * table that the list is filled from; on Print the current row gives the run its panel and the
 * group's kind, number and description.
 */
#include "reportlib/dialogs/TUserGroupSel.h"

#include <QCheckBox>
#include <QLineEdit>

#include "core/site/TDataModule1.h"
#include "core/users/UserGroups.h"
#include "reportlib/Library.h"
#include "windows/Workspace.h"
#include "windows/lists/RowTable.h"
#include "windows/widgets/EmptyHint.h"
#include "windows/widgets/bound/TRadioGroup_M.h"

// System, panel and number, such as 1.2.5, because the number alone may occur on several panels.
static QString groupId(const Row& group) {
  return QString("%1.%2.%3").arg(group.text("SYSTEMNO"), group.text("DROVANTEERNO"), group.text("DEVICENO"));
}

TUserGroupSel::TUserGroupSel(Workspace& workspace, const ReportRun& preset)
    : SelectionDialog(workspace, "User Group Report", preset),
      RadioGroup1(new TRadioGroup_M("Select Group", numbered({"Alarm Group", "Floor Group", "Door Group"}), 3)) {
  // This has to come before the list is made, as tblGroup() reads the kind from these buttons.
  RadioGroup1->setValue(int(GroupKind::Alarm));
  addRow(RadioGroup1);
  grpListView =
      new RowTable(tblGroup(), {{.title = "Group Id", .field = "DEVICENO", .width = 90, .text = groupId},
                                {.title = "Description", .field = "DESCRIPTION", .width = 296, .grows = true}});
  grpListView->setMinimumSize(420, 240);
  new EmptyHint("<none>", grpListView);
  addRow(grpListView);
  // A change of kind toggles two buttons but clicks one, so the list is read once.
  for (QRadioButton* kind : RadioGroup1->findChildren<QRadioButton*>())
    connect(kind, &QRadioButton::clicked, this,
            [this] { guarded("filllistview", {}, [this] { grpListView->setRows(tblGroup()); }); });
  onPrint([this](ReportRun& run) { return readGroup(run); });

  const RangeControls users = addRange("USERS");
  users.takeOnlyDigits();
  // An empty end of the range lists everybody.
  beforePrint([users] {
    if (users.from->text().isEmpty() || users.to->text().isEmpty()) users.all->setChecked(true);
  });
  // Choosing a row goes through the same checks as Print.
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
  // This replaces everything in `more`, so a part that adds entries of its own must be read after
  // this one.
  run.more = {
      {kKind, RadioGroup1->value()}, {kNumber, group->value("DEVICENO")}, {kDescription, group->value("DESCRIPTION")}};
  return true;
}
