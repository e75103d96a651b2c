#include "zeltlite/monitoring/TAlarmDlg.h"

#include <QApplication>
#include <QTimer>

#include "core/site/TDataModule1.h"
#include "windows/Workspace.h"
#include "windows/program/Box.h"
#include "windows/program/BringToFront.h"
#include "zeltlite/maps/MapWindows.h"
#include "zeltlite/monitoring/TAlarmRespFrm.h"

// Where somebody types: a dialog counts as the window that it lies above.
static const QWidget* windowInUse() {
  const QWidget* active = QApplication::activeWindow();
  while (active && active->windowType() == Qt::Dialog && active->parentWidget())
    active = active->parentWidget()->window();
  return active;
}

TAlarmDlg::TAlarmDlg(Workspace& workspace) : AlarmTable(workspace) {
  setWindowTitle("Alarms");
  resize(614, 253);
  PendingAlarms& alarms = workspace.site().alarms;
  connect(&alarms, &PendingAlarms::changed, this, &TAlarmDlg::alarmsChanged);
  connect(&alarms, &PendingAlarms::added, this, &TAlarmDlg::alarmAdded);
}

void TAlarmDlg::alarmsChanged() {
  const bool hadAlarms = model()->rowCount() > 0;
  const bool wasOnNewest = currentIndex().row() <= 0;
  refresh();
  if (wasOnNewest && currentIndex().row() != 0) goToFirst();
  // The last one has been dealt with. Its frame hands the keyboard back at once: the main window may get it any moment.
  if (hadAlarms && model()->rowCount() == 0) parentWidget()->close();
}

// The chosen alarm stays the current one, also where it is hundreds of rows below.
void TAlarmDlg::showNewest() {
  const int chosen = currentRow()->integer("ALARMNUMBER");
  auto* pages = static_cast<RowPages*>(model());
  goToFirst();
  while (pages->canFetchMore({}) && pages->row(pages->rowCount() - 1).integer("ALARMNUMBER") < chosen)
    pages->fetchMore({});
  select({workspace_.site().system(), chosen});
  scrollToTop();
}

void TAlarmDlg::alarmAdded() {
  const TMorvaPreferences& preferences = workspace_.site().preferences;
  PendingAlarms& alarms = workspace_.site().alarms;
  if (currentIndex().row() > 0) showNewest();
  workspace_.open("TAlarmDlg", Opening::WithoutKeyboard);
  if (preferences.MaximizeCheck) bringProgramToFront();
  auto* response = qobject_cast<TAlarmRespFrm*>(workspace_.find("TAlarmRespFrm"));
  // Another program or the help may cover it.
  if (response && preferences.AlarmRespCheck && windowInUse() != window()) response->comeForward();
  if (response && !response->makeRoom()) return;
  alarms.setCurrent(alarms.newest());
  if (preferences.ShowMapOnAlarmCheck && alarms.hasMap(alarms.current()))
    ShowDeviceOnMap(workspace_, Opening::WithoutKeyboard);
  if (preferences.AlarmRespCheck) OpenAlarmResponse();
}

void TAlarmDlg::bringProgramToFront() {
  if (windowInUse() == window() && !window()->isMinimized()) return;
  // What is still typed for another program gives no command here, nor becomes the alarm's response.
  window()->setFocus();
  guardOpenQuestion();
  bringToFront(window());
  QApplication::alert(window());  // on another virtual desktop nothing else tells of it
}

// A window that comes closes an open menu or drop-down list, and the next key would change what was below.
void TAlarmDlg::OpenAlarmResponse() {
  constexpr int kMoment = 200;
  if (QApplication::activePopupWidget()) return QTimer::singleShot(kMoment, this, &TAlarmDlg::OpenAlarmResponse);
  if (!workspace_.site().alarms.isEmpty() && !workspace_.find("TAlarmRespFrm"))
    workspace_.open("TAlarmRespFrm", Opening::WithoutKeyboard);
}
