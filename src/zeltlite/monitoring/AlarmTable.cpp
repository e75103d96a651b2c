/*
 * Lists the pending alarms of the current system and passes a chosen one on through the site's
 * current alarm, which is set before the acknowledgement window opens.
 */
#include "zeltlite/monitoring/AlarmTable.h"

#include <QShortcut>

#include "core/site/TDataModule1.h"
#include "windows/Workspace.h"
#include "windows/widgets/EmptyHint.h"

namespace {

// Must equal the key under which monitoringWindows lists that window.
constexpr char kAcknowledgement[] = "TAlarmRespFrm";

TFlushTable pendingRows(TDataModule1& site) {
  TFlushTable rows(site.database, "ALARMAC");
  rows.setRange({site.system()});
  rows.setFields({"ALARMDATE", "ALARMDETAILS", "COLOR", "DROVANTEERNO", "DEVNO", "DEVTYPE"});
  return rows;
}

}  // namespace

AlarmTable::AlarmTable(Workspace& workspace)
    : RowTable(pendingRows(workspace.site()), {{"Date", "ALARMDATE", 150}, {"Description", "ALARMDETAILS", 200, true}}),
      workspace_(workspace) {
  new EmptyHint("No alarm is pending.", this);
  // Space chooses only while the table itself has the focus, so it stays usable in other fields of
  // the window.
  new QShortcut(Qt::Key_Space, this, this, &RowTable::chooseCurrent, Qt::WidgetShortcut);
  connect(this, &RowTable::chosen, this, [this](const Row& alarm) {
    PendingAlarms& alarms = workspace_.site().alarms;
    const int number = alarm.integer("ALARMNUMBER");
    // Another workplace has just dealt with it. The window would come with an alarm that nobody has chosen.
    if (!alarms.find(number)) return alarms.refresh();
    alarms.setCurrent(number);
    workspace_.open(kAcknowledgement);
  });
}
