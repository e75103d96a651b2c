#pragma once

#include <QGroupBox>

#include "windows/editor/EditorWindow.h"
#include "zeltlite/control/FirmwareDevices.h"

class QComboBox;
class QLabel;
class TFlushTable;
class TVEdit;

// Which panel, or which device behind it, gets firmware. A typed number counts when it is finished.
class FirmwareTarget : public QGroupBox {
  Q_OBJECT

 public:
  explicit FirmwareTarget(Workspace& workspace);

  static TFlushTable panelsWithFirmware(TDataModule1& site);

  const FirmwareDevice& device() const { return *device_; }
  int panel() const { return panel_; }
  int number() const { return number_; }
  bool isComplete() const { return panel_ > 0 && (!device_->list || number_ > 0); }

  bool finishEdits();  // false when that gave a message or another target
  void move(EditorCommand direction);
  void search();
  void focusPanel();
  void showInvalidType(bool isInvalid);

 signals:
  void kindChanged();  // before changed()
  void changed();

 private:
  TFlushTable records() const;
  int firstNumberOn(int panel) const;
  void goTo(int panel, int number);
  void takeKind(int index);
  void takePanel(int panel);
  void takeNumber(int number);
  void pickPanel();
  void pickNumber();

  Workspace& workspace_;
  const FirmwareDevice* device_ = &firmwareDevices().front();
  int panel_ = 0;
  int number_ = 0;

  QComboBox* DeviceType;
  TVEdit* DrovanteerNo;
  TVEdit* DeviceNo;
  QLabel* lblDeviceNo;
  QLabel* lblInvalidType;
};
