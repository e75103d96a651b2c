#include "zeltlite/monitoring/TAlarmDlg.h"

#include <QApplication>
#include <QScrollBar>

#include "core/site/TDataModule1.h"
#include "windows/Workspace.h"
#include "windows/program/Box.h"
#include "windows/program/BringToFront.h"
#include "zeltlite/maps/MapWindows.h"
#include "zeltlite/monitoring/TAlarmRespFrm.h"

constexpr int kReading = 5000;

TAlarmDlg::TAlarmDlg(Workspace& workspace) : AlarmTable(workspace), hadAlarms_(!workspace.site().alarms.isEmpty()) {
  setWindowTitle("Alarms");
  resize(614, 253);
  PendingAlarms& alarms = workspace.site().alarms;
  connect(&alarms, &PendingAlarms::changed, this, &TAlarmDlg::alarmsChanged);
  connect(&alarms, &PendingAlarms::added, this, &TAlarmDlg::alarmAdded);

  toNewest_.setSingleShot(true);
  toNewest_.setInterval(kReading);
  connect(&toNewest_, &QTimer::timeout, this, [this] {
    if (!isAtTop() || isOnNewest_) goToFirst();
  });
  connect(verticalScrollBar(), &QScrollBar::actionTriggered, this, &TAlarmDlg::readsOn);
  connect(this, &QTableView::pressed, this, &TAlarmDlg::readsOn);
}

// Or the next key would choose another alarm than the one that the operator has gone to.
void TAlarmDlg::keyPressEvent(QKeyEvent* event) {
  readsOn();
  RowTable::keyPressEvent(event);
}

void TAlarmDlg::readsOn() {
  isOnNewest_ = false;
  reads_.setRemainingTime(kReading);
  if (toNewest_.isActive()) toNewest_.start();
}

void TAlarmDlg::alarmsChanged() {
  isOnNewest_ |= currentIndex().row() <= 0;
  const bool isRead = !reads_.hasExpired() && viewport()->rect().contains(visualRect(currentIndex()).center());
  refresh();
  if (isRead) scrollTo(currentIndex());  // new ones would push it out of sight, and the next key would mean another
  const bool hasAlarms = !workspace_.site().alarms.isEmpty();
  // The last one has been dealt with. Its frame hands the keyboard back at once: the main window may get it any moment.
  if (hadAlarms_ && !hasAlarms) parentWidget()->close();
  hadAlarms_ = hasAlarms;
}

void TAlarmDlg::alarmAdded() {
  const TMorvaPreferences& preferences = workspace_.site().preferences;
  PendingAlarms& alarms = workspace_.site().alarms;
  showNewest();
  workspace_.open("TAlarmDlg", Opening::WithoutKeyboard);
  if (preferences.MaximizeCheck) {
    window()->setWindowState(window()->windowState() & ~Qt::WindowMinimized);
    window()->raise();
    if (!QApplication::activeWindow()) {  // else somebody types in the one that is
      workspace_.open("TAlarmDlg");       // what is still typed for another program is a response here, and no command
      guardOpenQuestion();
      bringToFront(window());
      QApplication::alert(window());  // on another virtual desktop nothing else tells of it
    }
  }
  auto* response = qobject_cast<TAlarmRespFrm*>(workspace_.find("TAlarmRespFrm"));
  if (response && preferences.AlarmRespCheck) response->raise();  // from behind another program, such as the history
  // Who is dealing with an alarm goes on with it.
  if (response && !response->makesRoom()) return;
  alarms.setCurrent(alarms.newest());
  if (preferences.ShowMapOnAlarmCheck && alarms.hasMap(alarms.current()))
    ShowDeviceOnMap(workspace_, Opening::WithoutKeyboard);
  if (preferences.AlarmRespCheck) OpenAlarmResponse();
}

// Whoever reads further down is left there for a moment only: nothing else may tell him which alarm is new. And who
// hasn't gone to an older one gets the new one with the next key, unless he has just pressed another.
void TAlarmDlg::showNewest() {
  const bool isReading = !isOnNewest_ || !reads_.hasExpired();
  if (isAtTop()) isReading ? followNew() : goToFirst();
  if (!toNewest_.isActive()) toNewest_.start();
}

// A window that comes closes an open menu or drop-down list, and the next key would change what was below.
void TAlarmDlg::OpenAlarmResponse() {
  constexpr int kMoment = 200;
  if (QApplication::activePopupWidget()) return QTimer::singleShot(kMoment, this, &TAlarmDlg::OpenAlarmResponse);
  if (hadAlarms_ && !workspace_.find("TAlarmRespFrm")) workspace_.open("TAlarmRespFrm", Opening::WithoutKeyboard);
}
