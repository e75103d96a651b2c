/*
 * Describes the monitoring windows to the workspace: under which key each is opened, how it is
 * made, where it is placed and what it requires. The table itself makes no window; each entry
 * holds a function that does so when it is called with a workspace. Most of these functions pass
 * the new window through withHelp, which ties it to its help topic.
 */
#include "zeltlite/monitoring/MonitoringWindows.h"

#include "core/site/TDataModule1.h"
#include "windows/EscapeKey.h"
#include "windows/HelpKey.h"
#include "windows/Workspace.h"
#include "zeltlite/monitoring/CommandQueueWindow.h"
#include "zeltlite/monitoring/TAlarmDlg.h"
#include "zeltlite/monitoring/TAlarmRespFrm.h"
#include "zeltlite/monitoring/TBackupForm.h"
#include "zeltlite/monitoring/TCommand_AlarmBuffer.h"
#include "zeltlite/monitoring/TDrovaState.h"
#include "zeltlite/monitoring/TEventLogDlg.h"
#include "zeltlite/monitoring/TUserReportsDialog.h"

// The window keeps a reference to the view, so only one that lives as long may be given, such as
// the two constants that the table uses.
static QWidget* queueWindow(Workspace& workspace, const CommandQueueView& view) {
  return withHelp(workspace, view.helpTopic, new CommandQueueWindow(workspace, view));
}

// The keys are also used elsewhere as plain text: AlarmTable opens "TAlarmRespFrm" by it, so a key
// can't be renamed here alone. Fields that an entry leaves out keep the defaults of WindowSpec.
std::vector<WindowSpec> monitoringWindows() {
  // The two alarm windows share this topic. Those of the command queues aren't listed here, as
  // they come with their views.
  constexpr int kAlarmsHelp = 61;
  constexpr int kPanelStatesHelp = 35;
  constexpr int kEventLogHelp = 89;
  constexpr int kBackupHelp = 97;
  constexpr int kUserReportsHelp = 1103;
  return {
      {.key = "TAlarmDlg",
       .create = [](Workspace& workspace) { return withHelp(workspace, kAlarmsHelp, new TAlarmDlg(workspace)); },
       .single = true,
       .place = MonitorPlace::TopLeft},
      {.key = "TAlarmRespFrm",
       .create = [](Workspace& workspace) { return withHelp(workspace, kAlarmsHelp, new TAlarmRespFrm(workspace)); },
       .single = true,
       .staysOnTop = true,
       .permittedBy = "AlarmScreen1"},
      {.key = "TDrovaState",
       .create = [](Workspace& workspace) { return withHelp(workspace, kPanelStatesHelp, new TDrovaState(workspace)); },
       .single = true,
       .place = MonitorPlace::TopRight,
       .needsLine = true,
       .refusal = [](Workspace& workspace) -> QString {
         // An empty text means no objection; any other is the reason for refusing.
         return workspace.site().session.GlobalSystemLive ? "" : "Please activate the system first.";
       }},
      {.key = "TEventLogDlg",
       .create = [](Workspace& workspace) { return withHelp(workspace, kEventLogHelp, new TEventLogDlg(workspace)); },
       .single = true,
       .place = MonitorPlace::Middle},
      {.key = "TBackupForm",
       .create =
           [](Workspace& workspace) {
             return withHelp(workspace, kBackupHelp, closedByEscape(new TBackupForm(workspace)));
           },
       .single = true},  // two would propose the same file, and one could replace what the other has deleted
      {.key = "TUserReportsDialog",
       .create =
           [](Workspace& workspace) {
             // Unlike the backup window this one isn't marked single.
             return withHelp(workspace, kUserReportsHelp, closedByEscape(new TUserReportsDialog(workspace)));
           }},
      {.key = "TCommand_AlarmBuffer",
       .create = [](Workspace& workspace) { return new TCommand_AlarmBuffer(workspace); },
       .single = true,
       .needsLine = true},
      {.key = "TCmdQueFrm",
       .create = [](Workspace& workspace) { return queueWindow(workspace, TCmdQueFrm); },
       .single = true,
       .place = MonitorPlace::Bottom},
      {.key = "TCmdQueIdleFrm",
       .create = [](Workspace& workspace) { return queueWindow(workspace, TCmdQueIdleFrm); },
       .single = true,
       .place = MonitorPlace::Bottom},
  };
}
