/*
 * Holds the walk's exceptions for single editors: a fixed record number, preparation, given
 * values, further records, or a reason to leave the editor out. The table is built on each call
 * and searched in order by the editor's key, and the caller gets a copy that it may change. An
 * editor without an entry gets notes that hold its key alone, so the walk uses the defaults of
 * WalkNotes.
 */
#include "database/TMyDatabase.h"
#include "zeltlite/editors/ThereAndBack.h"

// Each ends after it begins.
static Row periods() {
  Row times;
  // Period 1 runs from 01:07 to 16:06 and period 8 from 08:56 to 23:48, so the sixteen times
  // differ and stay within a day.
  for (int period = 1; period <= 8; ++period)
    times.set(QString("STARTTIME%1").arg(period), QTime(period, 7 * period))
        .set(QString("ENDTIME%1").arg(period), QTime(15 + period, 6 * period));
  return times;
}

// Every panel of the walk has a polled door controller as expander 1, and a lift controller as expander 2.
WalkNotes walkNotesOf(const QString& editor) {
  // clang-format off
  const WalkNotes all[] = {
      // site
      {.editor = "TE_SystemFrm", .notWalked = "changes the site itself"},
      {.editor = "TE_DrovaFrm", .notWalked = "changes the site itself"},
      {.editor = "TE_PortFrm", .number = 2, .given = {{"COMMSMODE", 4}, {"IP_ADDRESS", "10.1.2.3"}}},

      // alarms

      // devices
      {.editor = "TE_DGPFrm", .number = 3},

      // access
      {.editor = "TE_CtlMcrlogicFrm", .prepare = [](TMyDatabase& database, int panel) {
         // Runs once for each panel of the walk, before the editor is opened.
         database.insert("CONTRLR", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"DEVICENO", 1}});
       }},
      // Input 256, and bank or car 255, travel as none.
      {.editor = "TE_LiftFrm", .number = 21,
       .given = {{"STARTFLOOR", 2}, {"STARTINPUT", 255}, {"LIFT_BANK", 254}, {"LIFT_CAR", 0}}},
      {.editor = "TInstall_DoorGroup", .prepare = [](TMyDatabase& database, int panel) {
         // The first pair settles the element type, so the others can do with bare braces.
         for (const auto& [table, door] : {std::pair("RAS", 1), {"DOOR", 64}, {"DOOR", 128}})
           database.insert(table, {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"DEVICENO", door}});
       }},
      {.editor = "TE_DoorFrm", .mayDiffer = {{"FLAGS:16", Models::V8}}},
      {.editor = "TE_UserFrm", .notWalked = "users belong to no panel: see UsersInPanels and UserEditorTest"},

      // schedules
      {.editor = "TE_TimeZonesFrm", .given = periods()},

      // options
      {.editor = "TE_SystemOptionFrm",
       .given = {{"SITECODEA", "999999"}, {"SITECODEB", "001020"}, {"OFFSETA", 32767}, {"OFFSETB", -32767}}},

      // communication
      {.editor = "TE_CommDevicesFrm",
       .further = {{2, {{"EXPANDERTYPE", 3}}}, {3, {{"EXPANDERTYPE", 4}}, Models::Newest}, {4, {{"EXPANDERTYPE", 1}}}}},
      {.editor = "TE_CommPathsFrm",
       .further = {{10, {{"FORMAT", 6}, {"LOCATION", 2}, {"TASKTOBACKUP", 9}, {"TESTCALL", 2}, {"IPFLAGS", 1},
                         {"ENCRYPTIONTYPE", 1}}}}},
      {.editor = "TIpConfigForm", .keyInRecord = 0x80},
  };
  // clang-format on
  for (const WalkNotes& notes : all)
    if (notes.editor == editor) return notes;
  // Number 0 stays in force here, so the walk picks the record itself.
  return {.editor = editor};
}
