#pragma once

#include "zeltlite/maps/TMapsFrm.h"

class AlarmTable;

// Shows where the alarms are: icons blink while their device has one, and the current alarm's icon is framed.
class MapsViewFrm : public TMapsFrm {
  Q_OBJECT

 public:
  explicit MapsViewFrm(Workspace& workspace);

  void MarkAlarmedDevices();
  void ShowAlarmDevice();  // of the current alarm

 private:
  QWidget* alarmPane();
  void loaded(bool isVisit) override;
  void iconClicked(const TMyShape& icon) override;
  void openMenu(const TMyShape& icon, QPoint onScreen) override;

  void alarmsChanged();
  void selectCurrentAlarm();
  void stepAlarms(Step step);
  void showSelectedAlarm();
  void showIcon(const AlarmDevice& device, QPoint position);
  void acknowledge(const TMyShape& icon);

  QLabel* title_;
  AlarmTable* alarms_;
  int shownAlarm_ = 0;       // the one that highlight and status are about
  bool isSteering_ = false;  // the pane or the current alarm is being moved from here
};
