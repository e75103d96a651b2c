#include "zeltlite/monitoring/MonitoringWindows.h"

#include "core/TDataModule1.h"
#include "windows/Workspace.h"
#include "zeltlite/monitoring/CommandQueueWindow.h"
#include "zeltlite/monitoring/TAlarmDlg.h"
#include "zeltlite/monitoring/TAlarmRespFrm.h"
#include "zeltlite/monitoring/TDrovaState.h"
#include "zeltlite/monitoring/TEventLogDlg.h"

std::vector<WindowSpec> monitoringWindows() {
  return {
      {.key = "TAlarmDlg",
       .create = [](Workspace& workspace) { return new TAlarmDlg(workspace); },
       .single = true,
       .place = MonitorPlace::TopLeft,
       .staysOnTop = true},
      {.key = "TAlarmRespFrm",
       .create = [](Workspace& workspace) { return new TAlarmRespFrm(workspace); },
       .single = true,
       .staysOnTop = true,
       .permittedBy = "AlarmScreen1"},
      {.key = "TDrovaState",
       .create = [](Workspace& workspace) { return new TDrovaState(workspace); },
       .single = true,
       .place = MonitorPlace::TopRight,
       .refusal = [](Workspace& workspace) -> QString {
         return workspace.site().session.GlobalSystemLive ? "" : "Please activate the system first.";
       }},
      {.key = "TEventLogDlg",
       .create = [](Workspace& workspace) { return new TEventLogDlg(workspace); },
       .single = true,
       .place = MonitorPlace::Middle},
      {.key = "TCmdQueFrm",
       .create = [](Workspace& workspace) { return new CommandQueueWindow(workspace, TCmdQueFrm); },
       .single = true,
       .place = MonitorPlace::Bottom},
      {.key = "TCmdQueIdleFrm",
       .create = [](Workspace& workspace) { return new CommandQueueWindow(workspace, TCmdQueIdleFrm); },
       .single = true,
       .place = MonitorPlace::Bottom},
  };
}
