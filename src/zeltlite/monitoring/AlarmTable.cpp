#include "zeltlite/monitoring/AlarmTable.h"

#include "core/site/TDataModule1.h"
#include "windows/Workspace.h"
#include "windows/widgets/EmptyHint.h"

namespace {

TFlushTable pendingRows(TDataModule1& site) {
  TFlushTable rows(site.database, "ALARMAC");
  rows.setRange({site.system()});
  rows.setFields({"ALARMDATE", "ALARMDETAILS", "COLOR", "DROVANTEERNO", "DEVNO", "DEVTYPE"});
  return rows;
}

}  // namespace

AlarmTable::AlarmTable(Workspace& workspace)
    : RowTable(pendingRows(workspace.site()),
               {{"Date", "ALARMDATE", 150}, {"Description", "ALARMDETAILS", 200, true}}) {
  new EmptyHint("No alarm is pending.", this);
  connect(this, &RowTable::chosen, this, [&workspace](const Row& alarm) {
    workspace.site().alarms.setCurrent(alarm.integer("ALARMNUMBER"));
    workspace.open("TAlarmRespFrm");
  });
}
