/*
 * Declares the tabs of the window as data: one function per tab fills a TabSpec with its archive,
 * its groups of rows, and its notes and warnings. The rows come from the factories in namespace
 * tab, tied to the job by pointers to TJob fields. Small functions of the job decide which rows
 * are enabled or shown. tabSpecs() builds the list once and hands out the same one from then on.
 */
#include "backupkeeper/window/TabSpec.h"

namespace {

using namespace tab;
constexpr auto Left = TabGroup::Left, Right = TabGroup::Right;

// The conditions are plain functions, because TabControl::Condition is a function pointer and can
// hold no captured state. They must decide from the job alone.
bool runsOnce(const TJob& job) {
  return job.Period == RunPeriod::Once;
}
// The two moments of a backup count only for a single run over part of the history. A repeated run
// turns them off even while All History is unticked.
bool hasOwnSpan(const TJob& job) {
  return runsOnce(job) && !job.AllHistory;
}
// Used for the purge, where the end counts for repeated runs too, so unlike hasOwnSpan the period
// isn't asked.
bool hasEnd(const TJob& job) {
  return !job.AllHistory;
}
bool compresses(const TJob& job) {
  return job.Compress;
}
bool backsUpFirst(const TJob& job) {
  return job.BackupFirst;
}
bool isArchive(const TJob& job) {
  return job.format == ExportFormat::Morva;
}
// System 0 means that no source is known yet.
bool hasSource(const TJob& job) {
  return job.SourceSystemNo != 0;
}
// Panel 0 stands for all of them, so this is true only for a single panel.
bool takesPanel(const TJob& job) {
  return job.SourcePanelNo != 0;
}
// A whole system is taken when a source is known and its panel is 0. Source 5 with panel 0 enables
// the system's description; source 5 with panel 3 enables the two panel rows instead.
bool takesSystem(const TJob& job) {
  return hasSource(job) && !takesPanel(job);
}

// No preset time and no whole-day time are given, so the row starts at the present moment, and
// picking another day keeps the time of day.
TabControl start(const QString& date, const QString& time) {
  return moment(date, time, "Auto Start On:", &TJob::RunTime);
}

// The names of its edits begin with the prefix.
TabGroup target(const QString& title, const QString& prefix) {
  // The new system number is needed for a whole system and for a single panel alike, so it waits
  // only for a source. The prefix keeps the names of the two tabs apart: "E_I" gives E_INewSysNo,
  // "E_C" gives E_CNewSysNo.
  return {Right,
          title,
          {newSystem(prefix + "NewSysNo").enabledIf(hasSource),
           description(prefix + "SysDesc", &TJob::NewSystemDescription).enabledIf(takesSystem),
           newPanel(prefix + "NewDrovaNo").enabledIf(takesPanel),
           description(prefix + "DrovaDesc", &TJob::NewPanelDescription).enabledIf(takesPanel)}};
}

// Has no full stop at its end, because the purge tab adds another sentence to it. It is built
// during static initialisation, so tabSpecs() must not be called from an initialiser in another
// source file.
const QString kJournalHint = "All user journal backups will have a jrnl_ prefix added to the front of the filename";

// The start is preset to 01:00 and turns to 00:00 when another day is picked; the end is preset to
// now and turns to 23:59:59. Two picked days are thus covered from the first second to the last.
// Compression starts ticked, so its two rows begin enabled. The archive has no description, which
// makes it one that is written.
TabSpec backupTab() {
  return {.caption = "Backup",
          .kind = JobKind::Backup,
          .file = {{"L_FileName", "Archive File", kJournalHint, "BackupDir"}},
          .groups =
              {{Left, "Details", {systemList("CB_BSystemNo", &TJob::SystemNo), start("dtpExecDate", "dtpExecTime")}},
               {Left, "Type", {historyKind({"RB_BckEvents", "RB_BckJrnls", "RB_BckBoth"})}},
               {Left,
                "Select Start and End Date for Backup",
                {moment("cSDate", "cSTime", "Start:", &TJob::FromTime, {1, 0}, {0, 0}).enabledIf(hasOwnSpan),
                 moment("cEDate", "cETime", "End:", &TJob::ToTime, {}, {23, 59, 59}).enabledIf(hasOwnSpan),
                 check("CB_All", "All History", &TJob::AllHistory).enabledIf(runsOnce)}},
               {Right, "Options", {runList("CB_BRun"), check("cbCompress", "Compress (Zip) ", &TJob::Compress, true)}},
               {Right,
                "Compression Options",
                {packLevel("tbPackLevel").enabledIf(compresses), volumeSize("CB_VolumeSize").enabledIf(compresses)}}},
          .note = "Note: This saves events and user journals only. \"DB Backup\" saves the whole database."};
}

// The start, run and compression rows apply to the Morva format only. Choosing JSON hides them,
// and since a hidden row says nothing, the job keeps its own defaults for those fields. The format
// row stands before them, as it decides whether they are shown.
TabSpec exportTab() {
  return {
      .caption = "Export",
      .kind = JobKind::Export,
      .file = {{"L_EFileName", "Export File", {}, "ExportDir"}},
      .groups = {{Left,
                  "Details",
                  {systemList("CB_ESysNo", &TJob::SystemNo),
                   panelList("CB_EDrovaNo", "Drovanteer(s):", &TJob::SystemNo, &TJob::PanelNo), formatList("CB_ETo"),
                   start("DTP_EStartDate", "DTP_EStartTime").shownIf(isArchive)}},
                 {Right, "Options", {runList("CB_ERun").shownIf(isArchive)}},
                 {Right,
                  "Compression Options",
                  {packLevel("TB_E_Compress").shownIf(isArchive), volumeSize("CB_E_VolumeSize").shownIf(isArchive)}}}};
}

// No archive belongs to this job, hence the advice in the warning to export first. ALL in the
// panel list gives panel 0, which means the whole system. Both options start unticked.
TabSpec deleteTab() {
  return {.caption = "Delete",
          .kind = JobKind::Delete,
          .groups = {{Left,
                      "Details",
                      {systemList("CB_DSysNo", &TJob::SystemNo),
                       panelList("CB_DDrovaNo", "Drovanteer(s)", &TJob::SystemNo, &TJob::PanelNo),
                       start("DTP_DStartDate", "DTP_DStartTime")}},
                     {Right,
                      "Options",
                      {forceExit("cbDForceExit"), check("cbDReduceSize", "Reduce Size", &TJob::ReduceSize)}}},
          .warning =
              "Warning: This will remove the system or drovanteer specified from Morva. A system export is "
              "recommended before performing this action.",
          .clients = "All Morva Clients"};
}

// A purge has an end but no start, kept in UpTo and not in the backup's ToTime. Picking another
// day keeps the time here, as no whole-day time is given. The archive is enabled only while a
// backup comes first; that box starts ticked. Its folder setting is the one of the backup tab.
TabSpec purgeTab() {
  return {.caption = "Purge",
          .kind = JobKind::Purge,
          .file = {{"L_PFileName", "Archive File", kJournalHint + ". The backup will also be automatically compressed",
                    "BackupDir", backsUpFirst}},
          .groups = {{Left,
                      "Details",
                      {systemList("CB_PSysNo", &TJob::SystemNo), start("DTP_PStartDate", "DTP_PStartTime")}},
                     {Left,
                      "Select End Date for Purge",
                      {moment("DTP_PToDate", "DTP_PToTime", "End:", &TJob::UpTo).enabledIf(hasEnd),
                       check("CB_PAll", "All History", &TJob::AllHistory)}},
                     {Right, "Type", {historyKind({"RB_Events", "RB_Journals", "RB_Both"})}},
                     {Right,
                      "Options",
                      {runList("CB_PRun"), forceExit("cbPForceExit"),
                       check("cbPAfterBackup", "Perform After Backup", &TJob::BackupFirst, true),
                       check("cbPReduceSize", "Reduce Size", &TJob::ReduceSize)}}},
          .warning =
              "Warning: This will remove the MORVA event history or user journal records up until the date and time "
              "specified. A backup of the selected type is recommended before performing this action",
          .clients = "All MORVA Clients"};
}

// The description names the entry that marks a proper export, and having one makes this an archive
// that is read. System and panel are shown from the archive instead of being chosen from lists.
// The folder setting is shared with the export tab, so the import starts where the last export
// went.
TabSpec importTab() {
  return {
      .caption = "Import",
      .kind = JobKind::Import,
      .file = {{.name = "L_IFileName",
                .title = "Import File",
                .folderSetting = "ExportDir",
                .description = "Export.cfg",
                .notThere = "Export File does not exist. You must specify a valid export file to Import.",
                .notSuch = "Invalid Export Zip File :",
                .notChosen = "Please select an IMPORT Zip file!",
                .invalid = "Invalid Import Zip File!"}},
      .groups = {{Left,
                  "Details",
                  {exportedSystem("E_ISysNo"), exportedPanel("E_IDrovaNo"), start("DTP_IStartDate", "DTP_IStartTime")}},
                 target("Import As", "E_I")}};
}

// The lists write to the source fields, not to SystemNo and PanelNo as in the other tabs. The
// conditions in target() look at the source, so with the usual fields the rows of "Copy As" would
// stay disabled.
TabSpec copyTab() {
  return {.caption = "Copy",
          .kind = JobKind::Copy,
          .groups = {{Left,
                      "Details",
                      {systemList("CB_CSysNo", &TJob::SourceSystemNo),
                       panelList("CB_CDrovaNo", "Drovanteer(s)", &TJob::SourceSystemNo, &TJob::SourcePanelNo),
                       start("DTP_CStartDate", "DTP_CStartTime")}},
                     target("Copy As", "E_C")}};
}

// The job covers the whole database, so there is no system to choose. The compression rows carry
// no condition, as this tab has no box to turn compression off.
TabSpec fullBackupTab() {
  return {.caption = "DB Backup",
          .kind = JobKind::FullBackup,
          .file = {{"L_FBFileName", "Archive File", {}, "FullBackupDir"}},
          .groups = {{Left, "Details", {start("DTP_FBStartDate", "DTP_FBStartTime")}},
                     {Left, "Options", {runList("CB_FBRun")}},
                     {Right, "Compression Options", {packLevel("TB_FB_Compress"), volumeSize("CB_FB_VolumeSize")}}},
          .note =
              "Note: The archive holds the whole database with the card layouts, input help files and maps that it "
              "uses. It doesn't hold the settings file: please keep a copy of that too. Choose a folder on another "
              "disk, or both are lost with this one."};
}

// Has no groups: the chosen file is all that the operator gives, and there is no start time
// either. Its folder setting is that of the DB Backup tab, where the files it reads are written.
TabSpec restoreTab() {
  return {
      .caption = "DB Restore",
      .kind = JobKind::Restore,
      .file = {{.name = "L_RFileName",
                .title = "Restore File",
                .folderSetting = "FullBackupDir",
                .description = "FullBackup.cfg",
                .notThere = "Full Backup File does not exist. You must specify a valid full backup file to Restore.",
                .notSuch = "Invalid Restore Zip File :",
                .notChosen = "Please select a Restore Zip file!",
                .invalid = "Invalid Restore Zip File!"}},
      .warning =
          "Warning: This will overwrite the existing database.\n\n"
          "MORVA will be shut down automatically. MORVA must remain shut down while performing a Restore.\n\n"
          "There must be no connections to the database while performing this action.",
      .note = "Note: The old database will be moved to a dated folder in \"OldDBBackup\", beside the restore file.",
      .multiUserNote =
          "Note: The old database stays in its folder on the server, under a dated name. Maps and layouts that are "
          "replaced go to \"OldDBBackup\", beside the restore file."};
}

}  // namespace

// Built at the first call and kept until the program ends, so references to a spec stay valid. The
// list is const, and whatever changes while a tab is in use must be kept elsewhere.
const std::vector<TabSpec>& tabSpecs() {
  static const std::vector<TabSpec> tabs{backupTab(), exportTab(), deleteTab(),     purgeTab(),
                                         importTab(), copyTab(),   fullBackupTab(), restoreTab()};
  return tabs;
}
