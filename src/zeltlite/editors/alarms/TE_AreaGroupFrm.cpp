/*
 * Sets up the editor for area groups, each a numbered list of areas with options of their own. The
 * spec describes the fields, the list of member rows, the save checks and the function that finds
 * the records referring to a group, which serves both as followers and as leaves. The form class
 * adds only what the Modify button does: it takes the selected member rows, asks for options in a
 * dialog and writes the answer back to the rows. The exported window ties the spec to that class.
 */
#include "core/work/defaults/DefaultRecords.h"
#include "windows/editor/rows/DetailRows.h"
#include "zeltlite/editors/EditorEntry.h"
#include "zeltlite/editors/Followers.h"
#include "zeltlite/editors/alarms/TAreaOptionSelDlg.h"

using namespace fields;

namespace {

constexpr const char* kMembers = "_AREAGROUPAREAS";
constexpr int kAreaGroup = 1;  // AREAGROUPTYPE

std::vector<FieldSpec> areaRow() {
  std::vector<FieldSpec> all{reference("AREANO", "Area", range("Area No.", 1, 99), TAreasSrchlst)
                                 .refusal("Area Number must be an integer between 1 and 99.")};
  // A newly added area starts with each option ticked except TIME.
  for (const auto& [column, caption] : kAreaOptions)
    all.push_back(check(column, caption).initially(column != QLatin1String("TIME")));
  return all;
}

// Without it these inputs are in no area and raise no alarm, and people can't disarm any more.
std::vector<Followers> followersOfAreaGroup(const Shown& group) {
  // AREAV10 holds a group's number only where AREAGROUPTYPE is 1. With type 0 the same number
  // means a single area, so area 5 must not count as a follower of group 5.
  const auto isOfGroup = [number = group.number("DEVICENO")](const Row& row) {
    return row.integer("AREAGROUPTYPE") == kAreaGroup && row.integer("AREAV10") == number;
  };
  // An input that has an alarm group reports there, so whatever its area columns still hold
  // doesn't tie it to this group.
  const auto reportsToGroup = [&](const Row& input) { return input.integer("ALARMGROUP") == 0 && isOfGroup(input); };
  return {
      followersIn(group, "Inputs", "INPUTS", reportsToGroup),  followersIn(group, "Alarm Groups", "ALRMGRP", isOfGroup),
      followersIn(group, "Comm Paths", "COMMPATH", isOfGroup), followersIn(group, "Area Links", "AREALK", isOfGroup),
      followersIn(group, "Vault", "VAULT", isOfGroup),         followersIn(group, "Total Disarm", "SYSOPT", isOfGroup)};
}

const EditorSpec kAreaGroups{
    .caption = "Area Groups",
    .help = 14,
    .recordType = RecordType::AreaGroup,
    .list = &TAreaGroupSrchlst,
    .report = "DoAreaGroups_Report",
    .numberLabel = "Area Group No",
    .number = VFT_AREA_GROUP_V10,
    .numberMissing = "Area Group Number must be entered",
    .allUsed = "All area groups are currently used!\nPlease delete one or more entries if required.",
    .models = Models::Drovanteer10,
    .fill = CreateDefaultAreaGroups,
    .fixed = FixedRecords{{1, 1}, FixedRecords::Deleting},
    .followers = followersOfAreaGroup,
    .leaves = followersOfAreaGroup,
    .pages = {{"",
               {{"", {description("Description")}},
                {"Areas Assigned",
                 {detail("AREAGROUPAREAS", "Areas Assigned", areaRow())
                      .hint("For multi-row selection, click the Area No. field while holding Ctrl key.")
                      .rowTexts({.taken = "Area Number must be a unique integer between 1 and 99.",
                                 .remove = "These records will be removed without confirmation.\n"
                                           "Do you want to continue?"})
                      .button("Modify",
                              {{kMembers,
                                [](const Shown& group) { return !group.value(kMembers).toList().isEmpty(); }}})}}}}},
    .checks = {legalText("DESCRIPTION"), notEmpty(kMembers, "You have not assigned any areas.")},
};

// Area groups. Modify gives all selected areas the same options.
class TE_AreaGroupFrm : public TZeltForm {
 public:
  using TZeltForm::TZeltForm;

 protected:
  void buttonPressed(const QString&) override {
    // The dialog runs an event loop of its own, in which the list may be destroyed. The guarded
    // pointer is then null and the options are dropped.
    const QPointer<DetailRows> areas = pages().control<DetailRows>(kMembers);
    // With nothing selected, Modify works on the first row.
    if (areas->selectedRows().empty()) areas->select(0);
    const Rows selected = areas->selectedRows();
    // A single row lends the dialog its present options. Several rows may differ, so the dialog
    // then starts from an empty row.
    TAreaOptionSelDlg dialog(window(), selected.size() == 1 ? selected.front() : Row());
    if (dialog.exec() == QDialog::Accepted && areas) areas->changeSelected(dialog.options());
  }
};

}  // namespace

extern const WindowSpec kAreaGroupEditor = editor<TE_AreaGroupFrm>("TE_AreaGroupFrm", kAreaGroups);
