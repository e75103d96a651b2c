#include "zeltlite/monitoring/AlarmTable.h"

#include <QKeyEvent>

#include "core/site/TDataModule1.h"
#include "windows/Workspace.h"
#include "windows/widgets/EmptyHint.h"
#include "zeltlite/monitoring/TAlarmRespFrm.h"

namespace {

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
  connect(this, &RowTable::chosen, this, [this](const Row& alarm) {
    PendingAlarms& alarms = workspace_.site().alarms;
    const int number = alarm.integer("ALARMNUMBER");
    // Another workplace has just dealt with it. The window would come with an alarm that nobody has chosen.
    if (!alarms.find(number)) return alarms.refresh();
    alarms.setCurrent(number);
    workspace_.open(kAcknowledgement);
  });
}

// The acknowledgement window comes without the keyboard. Whoever types then means his response, and a space between two
// words would choose another alarm here.
void AlarmTable::keyPressEvent(QKeyEvent* event) {
  constexpr int kUntilItIsActive = 1000;
  const bool isWithinText = typed_.isValid() && !typed_.hasExpired(kUntilItIsActive);
  const bool isText = event->key() < Qt::Key_Escape &&
                      !(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier)) &&
                      (event->key() != Qt::Key_Space || isWithinText);
  auto* response = isText ? qobject_cast<TAlarmRespFrm*>(workspace_.find(kAcknowledgement)) : nullptr;
  if (!response) return RowTable::keyPressEvent(event);
  typed_.start();
  response->typeOn(event);
}
