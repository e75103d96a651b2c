#pragma once

#include <QDialog>
#include <optional>

#include "core/records/ValueKinds.h"

class QCheckBox;
class TVEdit;
struct TDataModule1;

struct DeviceRange {
  int panel = 0;
  int controller = 0;
  int first = 0;
  int last = 0;
  bool all = false;  // every record of the panel, or of every panel when the panel is 0
};

// What a range dialog asks for.
struct RangeQuestion {
  QString caption;
  QString title;
  ValueKind v8 = VFT_GENERAL_0TO65535;  // of From and To, by the panel's model
  ValueKind drovanteer10 = VFT_GENERAL_0TO65535;
  bool panel = true;
  bool controller = false;
  bool devices = true;
  bool all = false;
  QString wrongOrder = "Please specify a range where From No isn't greater than To No";
};

// Asks for a panel and a range of its devices, before records are transferred or devices are controlled.
class RangeDialog : public QDialog {
  Q_OBJECT

 public:
  RangeDialog(TDataModule1& site, const RangeQuestion& question, const DeviceRange& start, QWidget* from);

  DeviceRange range() const;
  void accept() override;

 private:
  void panelChanged();
  bool isRangeWanted() const;

  TDataModule1& site_;
  RangeQuestion question_;
  TVEdit* panel_;
  TVEdit* controller_;
  TVEdit* first_;
  TVEdit* last_;
  QCheckBox* all_;
};

std::optional<DeviceRange> askRange(TDataModule1& site, const RangeQuestion& question, const DeviceRange& start,
                                    QWidget* from);
