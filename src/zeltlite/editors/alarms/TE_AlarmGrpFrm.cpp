/*
 * Describes the alarm group editor as data and adds the rules that data can't express. The tables
 * of option and menu bits feed the pages of the specification, which also names the functions for
 * copying to other panels, finding dependants and raising doubts. When a group is copied, fitGroup
 * adapts its name and areas to the target panel. The form class steps in twice: after loading, to
 * show the areas of fixed groups, and on validation, to offer a new group to users.
 */
#include "core/records/AlarmGroupOptions.h"
#include "core/work/TextWords.h"
#include "core/work/defaults/DefaultRecords.h"
#include "zeltlite/editors/EditorEntry.h"
#include "zeltlite/editors/Followers.h"
#include "zeltlite/editors/GroupEditor.h"

using namespace fields;

namespace {

// Groups 1 to kFixedAlarmGroups. Their areas come from ALARMDEF when they are loaded, and the
// arming ticks are hidden for them.
constexpr NumberRange kFixedGroups{1, kFixedAlarmGroups};
constexpr int kOneArea = 0;  // AREAGROUPTYPE

// On newer panels the three bits that only V8 panels show carry the rights of the group's area.
std::vector<BitBox> options() {
  using namespace AlarmGroupOption;
  // The number is the bit in ALRMGRPFLAGS, while the position is just the place on screen. Lines
  // may be reordered, but a changed number would give stored groups another meaning.
  std::vector<BitBox> all{{"User Alarm Group", ForUsers},
                          {"Alarm System Control", AlarmControl},
                          {"Prompt with list of Areas", 6},
                          {"Keyboard Duress", 7},
                          {"Reset System Alarms", 4},
                          {"Disable Auto-Deisolate", 21},
                          bit("Arm && Reset only", ArmAndResetOnly).on(Models::V8),
                          bit("Disarm only", DisarmOnly).on(Models::V8),
                          bit("Alarm Reset Only", ResetOnly).on(Models::V8),
                          {"Auto Isolate", 16},
                          {"Force Arming", 17},
                          {"Prevent Forced Disarming", 18},
                          {"Remote Access", 0}};
  // The category boxes are numbered from 1, and category() gives the bit of each.
  for (int number = 1; number <= kCategories; ++number)
    all.push_back({QString("User Category %1").arg(number), category(number)});
  all.push_back({"No Arming if Category Not timing", 20});
  all.push_back(bit("Enable Area Search", 23).on(Models::Drovanteer10));
  return all;
}

std::vector<BitBox> menus() {
  std::vector<BitBox> all;
  // The bit is the number of boxes added so far: "1. Panel Status" gets bit 0 and "23.
  // Unlock,Lock,Dis/Enable" bit 22. A caption inserted in between would shift the bits of all that
  // follow.
  for (const char* caption : {"1. Panel Status",
                              "2. Input Unsealed",
                              "3. Input in Alarm",
                              "4. Inputs Isolated",
                              "5. History",
                              "6. Test Reports",
                              "7. Dial For Service",
                              "8. Film Counters",
                              "9. Input Text",
                              "10. Isolate",
                              "11. De-Isolate",
                              "12. Test Input",
                              "13. Start Auto Test",
                              "14. Program Users",
                              "15. Time and Date",
                              "16. De/Isolate RAS/DGP",
                              "17. En/Disable Service",
                              "18. Reset Camera",
                              "19. Installer Menu",
                              "20. Door and Lift Group",
                              "21. Holidays",
                              "22. Open Door",
                              "23. Unlock,Lock,Dis/Enable"})
    all.push_back({caption, int(all.size())});
  // Bit 23 continues the count of the loop. It is written out because its caption depends on the
  // model.
  all.push_back(bit("24. Print History", 23).captioned(Models::Newest, "24. Automation Control"));
  return all;
}

// A panel's own words differ from panel to panel, so the name is looked up on each.
void fitName(Row& group, const OtherPanel& other) {
  TDataModule1& site = other.site;
  QString name = group.text("DESCRIPTION").trimmed();
  // Takes off one pair of enclosing quotes, so 'Shop' becomes Shop. The length test keeps a lone
  // quote from being taken for both ends.
  if (name.size() > 1 && name.startsWith('\'') && name.endsWith('\'')) name = name.sliced(1).chopped(1);
  // Without text words on the target, or without a name, the group keeps plain text, and a word
  // number from the source panel must not stay behind.
  if (!kPanelsWithWords.testFlag(site.model(other.panel)) || name.isEmpty()) {
    group.set("DESCRIPTION", name).setNothing("TEXTWORD");
    return;
  }
  // From kFirstTemplateName on, a word number is kept as it is, provided that both panels have
  // words.
  if (kPanelsWithWords.testFlag(site.model(other.from)) && group.integer("TEXTWORD") >= kFirstTemplateName) return;
  // A word that is already there is used again; a new one takes up a text number, and these can
  // run out. In that case the exception ends the copying.
  auto word = findTextWord(site.database, site.system(), other.panel, name);
  if (!word) word = addTextWord(site, other.panel, name);
  if (!word)
    throw Refusal{QString("Drovanteer %1 has no text number left for the name %2.\nNothing has been saved.")
                      .arg(other.panel)
                      .arg(name)};
  // The description is read back from the chosen word, so that number and text agree on this
  // panel.
  group.set("TEXTWORD", *word).set("DESCRIPTION", GetTextWordText(site.database, site.system(), other.panel, *word));
}

// An empty result means that there is nothing to tell the operator. That is so when both panels
// are V8 or neither is; otherwise the text names the panel whose areas need assigning.
QString fitGroup(Row& group, const OtherPanel& other) {
  fitName(group, other);
  if (other.site.isV8(other.from) == other.site.isV8(other.panel)) return {};
  if (other.stored.isEmpty()) group.set("AREA", 0);  // nobody has chosen the area that a new group starts with
  return "V8 and Drovanteer10 panels name areas in different ways.\n"
         "The areas of this alarm group were not copied to Drovanteer %1. Please assign them there.";
}

// The records that point to this group, with the columns that may hold its number. The
// specification uses the list by itself for leaves and, with the users added, for followers.
std::vector<Followers> devicesOfAlarmGroup(const Shown& group) {
  return {followersBy(group, "Arming Stations", "RAS", {"AREAGROUP", "MENUALARMGROUP"}),
          followersBy(group, "Doors", "DOOR", {"ALARMGRP"}),
          followersBy(group, "Inputs", "INPUTS", {"ALARMGROUP"}),
          followersBy(group, "Auto Access/Secure", "AUTACC", {"ALARMGRPNO"}),
          followersBy(group, "Alarm Groups", "ALRMGRP", {"ALTALARMGRP"}),
          followersBy(group, "Auto Reset", "SYSOPT", {"ALARMGROUPRESET"})};
}

std::vector<Followers> followersOfAlarmGroup(const Shown& group) {
  std::vector<Followers> all = devicesOfAlarmGroup(group);
  // Users go to the front of the list, before the devices.
  all.insert(all.begin(), usersOfGroup(group, GroupKind::Alarm));
  return all;
}

// Areas alone allow nothing: the people of the group would stand before the keypad and couldn't disarm.
QString doubtAboutRights(const Row& group, TDataModule1& site) {
  // V8 panels keep their areas in AREA, the others in AREAV10. The ticks of AREAFLAGS matter just
  // where a single area is assigned directly.
  const bool isV8 = site.isV8(group.integer("DROVANTEERNO"));
  const bool isOneArea = !isV8 && group.integer("AREAGROUPTYPE") == kOneArea;
  QStringList missing;
  // The shift binds tighter than the &, so this tests the one bit.
  if (!(group.integer("ALRMGRPFLAGS") >> AlarmGroupOption::AlarmControl & 1))
    missing += "the option \"Alarm System Control\"";
  if (isOneArea && group.integer("AREAFLAGS") == 0) missing += "a tick for Arm, Disarm, Reset or Timed";
  // A group without areas raises no doubt, whatever its rights. Take a group on a newer panel with
  // AREAGROUPTYPE 0, AREAV10 5, alarm control on and AREAFLAGS 0: the one thing missing is the
  // tick, and the message names it. With AREAV10 0 the result is empty.
  if (missing.isEmpty() || group.integer(isV8 ? "AREA" : "AREAV10") == 0) return {};
  return QString("Alarm group %1 can't arm or disarm its areas without %2.")
      .arg(QString::number(group.integer("DEVICENO")), missing.join(" and "));
}

// The area fields exclude each other by model: AREA is for V8 panels, AREAGROUPTYPE with AREAV10
// and AREAFLAGS for Drovanteer10. The ticks are enabled for a single area and not for an area
// group, which matches the test in doubtAboutRights.
const EditorSpec kAlarmGroups{
    .caption = "Alarm Group",
    .help = 23,
    .recordType = RecordType::AlarmGroup,
    .list = &TAlarmGrpSrchlst,
    .report = "DoAlarmGroups_Report",
    .numberLabel = "Alarm Group Number",
    .number = VFT_ALARMGROUP,
    .allUsed = "All alarm groups are currently used!\nPlease delete one or more entries as required.",
    .fill = CreateDefaultAlarmGroups,
    .allPanels = AllPanelsSpec{"Alarm Group exists in Drovanteer %1\n\rWould you like to replace?", fitGroup,
                               "Create for all Drovanteers in System"},
    .fixed = FixedRecords{kFixedGroups},
    .followers = followersOfAlarmGroup,
    .leaves = devicesOfAlarmGroup,  // its users are asked about when it is saved
    .words = WordsSpec{"DESCRIPTION", {"TEXTWORD"}},
    .pages = {{"Alarm &Group",
               {{"",
                 {text("DESCRIPTION", "Alarm Group Name"),
                  reference("TEXTWORD", "Name as per", VFT_ALMNAME, TTxtWordsSrchlst)
                      .unit("Text Word")
                      .on(kPanelsWithWords)
                      .emptied(),
                  reference("TIMEZONE", "Time Zone", VFT_TZ_ASSIGNMENT, TTimeZoneSrchlst),
                  reference("ALTALARMGRP", "Alternate Alarm Group", VFT_ALARMGROUP, TAlarmGrpSrchlst).initially(1)}},
                {"Areas Assigned",
                 {areas("AREA", "Areas").onlyOn(Models::V8).initially(1, {}),
                  areaOrGroup("AREAGROUPTYPE", "AREAV10", "Area or Group").onlyOn(Models::Drovanteer10),
                  boxes("AREAFLAGS", "", {{"Arm", 0}, {"Disarm", 1}, {"Reset", 2}, {"Timed", 3}}, 4)
                      .onlyOn(Models::Drovanteer10)
                      .enabledWhen({is("AREAGROUPTYPE", {kOneArea})})
                      .shownWhen(
                          {{"DEVICENO",
                            [](const Shown& group) { return !kFixedGroups.contains(group.number("DEVICENO")); }}})}}}},
              {"&Options", {{"", {boxes("ALRMGRPFLAGS", "", options(), 2)}}}},
              {"&Menu", {{"", {boxes("MENUFLAGS", "", menus(), 2)}}}}},
    .checks = {notEmpty("ALTALARMGRP", "Alternate Alarm Group cannot be blank"), legalText("DESCRIPTION")},
    .doubts = {doubtAboutRights},
};

// Alarm groups: what people and doors may do, with which areas and when.
class TE_AlarmGrpFrm : public GroupEditor {
 public:
  using GroupEditor::GroupEditor;

 protected:
  // The areas of a fixed group are the template's, whatever is stored.
  void loaded() override {
    if (!kFixedGroups.contains(recordNumber())) return;
    // If the template has no such row, the empty row gives area 0.
    const Row fixed = database().find("ALARMDEF", {1, 1, recordNumber()}).value_or(Row());
    const int area = fixed.integer("AREAV10");
    // Area 0 means none and is shown as an empty field instead of a number.
    pages().setValues({{"AREAGROUPTYPE", fixed.value("AREAGROUPTYPE")}, {"AREAV10", area ? area : QVariant()}});
  }

  void ValidateRecord(const Row& group) override {
    const int flags = group.integer("ALRMGRPFLAGS");
    // The question comes last in the condition, so it is put just for new groups that lack the
    // bit. A yes sets the bit on the page, since the row passed in is const; a no leaves the flags
    // as they are.
    if (isNew() && !(flags >> AlarmGroupOption::ForUsers & 1) &&
        confirm("Alarm Group is not programmed for users.\nWould you like to assign this alarm group to users?"))
      pages().setValue("ALRMGRPFLAGS", flags | 1 << AlarmGroupOption::ForUsers);
  }
};

}  // namespace

// A const at namespace scope is local to its file by default; extern lets alarmEditors() refer to
// it.
extern const WindowSpec kAlarmGroupEditor = editor<TE_AlarmGrpFrm>("TE_AlarmGrpFrm", kAlarmGroups);
