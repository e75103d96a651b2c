#include "zeltlite/control/FirmwareTarget.h"

#include <QComboBox>
#include <QFormLayout>
#include <QLabel>

#include "database/TFlushTable.h"
#include "windows/lists/PickList.h"
#include "windows/widgets/bound/TVEdit.h"

static QString textOf(int number) {
  return number > 0 ? QString::number(number) : QString();
}

FirmwareTarget::FirmwareTarget(Workspace& workspace)
    : QGroupBox("Device"),
      workspace_(workspace),
      DeviceType(new QComboBox),
      DrovanteerNo(new TVEdit(VFT_DROVANTEER)),
      DeviceNo(new TVEdit),
      lblDeviceNo(new QLabel),
      lblInvalidType(new QLabel) {
  for (const FirmwareDevice& device : firmwareDevices()) DeviceType->addItem(device.caption);
  DrovanteerNo->setObjectName("DrovanteerNo");
  DrovanteerNo->setToolTip("Click Right Mouse Button or Double Click to Select a Drovanteer : Range 1 to 1024");
  DrovanteerNo->setPick([this] { pickPanel(); });
  DeviceNo->setObjectName("DeviceNo");
  DeviceNo->setMaxLength(4);
  DeviceNo->setToolTip("Double click to select a device");
  DeviceNo->setPick([this] { pickNumber(); });
  lblInvalidType->setStyleSheet("color: #c62828; font-weight: bold");

  auto* numberRow = new QHBoxLayout;
  numberRow->addWidget(DeviceNo);
  numberRow->addWidget(lblInvalidType);
  auto* layout = new QFormLayout(this);
  layout->setFieldGrowthPolicy(QFormLayout::FieldsStayAtSizeHint);
  layout->addRow("Device Type", DeviceType);
  layout->addRow("Drovanteer", DrovanteerNo);
  layout->addRow(lblDeviceNo, numberRow);

  connect(DeviceType, &QComboBox::currentIndexChanged, this, &FirmwareTarget::takeKind);
  connect(DrovanteerNo, &TVEdit::left, this, [this] { takePanel(DrovanteerNo->number().value_or(0)); });
  connect(DeviceNo, &TVEdit::left, this, [this] { takeNumber(DeviceNo->number().value_or(0)); });
  for (TVEdit* edit : {DrovanteerNo, DeviceNo}) connect(edit, &TVEdit::returnPressed, edit, &TVEdit::finish);
  takeKind(0);
  move(EditorCommand::First);
}

TFlushTable FirmwareTarget::panelsWithFirmware(TDataModule1& site) {
  TFlushTable panels(site.database, "DROVA");
  panels.setRange({site.system()});
  panels.setFilter(R"("NODETYPE" IN (0, 2))");
  return panels;
}

TFlushTable FirmwareTarget::records() const {
  TDataModule1& site = workspace_.site();
  if (!*device_->table) return panelsWithFirmware(site);
  TFlushTable devices(site.database, device_->table);
  devices.setRange({site.system()});
  devices.setFilter(
      R"("DEVICENO" BETWEEN ? AND ? AND "DEVICENO" NOT BETWEEN ? AND ? AND "DROVANTEERNO" IN
                       (SELECT "P"."DROVANTEERNO" FROM "DROVA" "P" WHERE "P"."SYSTEMNO" = ? AND "P"."NODETYPE" IN (0, 2)))",
      {device_->numbers.first, device_->numbers.last, device_->gap.first, device_->gap.last, site.system()});
  return devices;
}

int FirmwareTarget::firstNumberOn(int panel) const {
  if (!*device_->table) return device_->list ? device_->numbers.first : 0;
  TFlushTable devices = records();
  return devices.find({workspace_.site().system(), panel}) ? devices.row().integer("DEVICENO") : 0;
}

void FirmwareTarget::goTo(int panel, int number) {
  DrovanteerNo->setValue(textOf(panel));
  DeviceNo->setValue(textOf(number));
  if (panel == panel_ && number == number_) return;
  panel_ = panel;
  number_ = number;
  emit changed();
}

// The panel stays: firmware must never go to another one unnoticed.
void FirmwareTarget::takeKind(int index) {
  device_ = &firmwareDevices()[size_t(index)];
  lblDeviceNo->setText(device_->numberLabel);
  lblDeviceNo->setEnabled(device_->list);
  DeviceNo->setEnabled(device_->list);
  emit kindChanged();
  number_ = -1;  // the same number means another device now
  goTo(panel_, firstNumberOn(panel_));
}

void FirmwareTarget::takePanel(int panel) {
  TDataModule1& site = workspace_.site();
  if (panel == 0) site.shell.showError("Drovanteer number must be entered");
  const bool exists = panel > 0 && site.CheckDrovanteerExists(site.system(), QString::number(panel));
  goTo(exists ? panel : panel_, number_);
}

void FirmwareTarget::takeNumber(int number) {
  if (!device_->has(number)) workspace_.site().shell.showError(device_->wrongNumber);
  goTo(panel_, device_->has(number) ? number : device_->numbers.first);
}

bool FirmwareTarget::finishEdits() {
  if (DrovanteerNo->text() != textOf(panel_)) {
    if (DrovanteerNo->ValidateValue()) takePanel(DrovanteerNo->number().value_or(0));
    return false;
  }
  if (DeviceNo->text() == textOf(number_)) return true;
  takeNumber(DeviceNo->number().value_or(0));
  return false;
}

// The shown numbers need not be those of a record.
void FirmwareTarget::move(EditorCommand direction) {
  TFlushTable rows = records();
  const std::pair shown(panel_, number_);
  const auto place = [&] {
    return std::pair(rows.row().integer("DROVANTEERNO"), *device_->table ? rows.row().integer("DEVICENO") : number_);
  };
  const auto step = [&] {
    if (direction == EditorCommand::First) return rows.first();
    if (direction == EditorCommand::Last) return rows.last();
    QVariantList key{workspace_.site().system(), panel_};
    if (*device_->table) key.append(number_);
    if (!rows.findNearest(key)) return false;
    return direction == EditorCommand::Next ? place() > shown || rows.next() : place() < shown || rows.prior();
  };
  if (step()) goTo(place().first, place().second);
}

void FirmwareTarget::search() {
  DeviceNo->hasFocus() ? pickNumber() : pickPanel();
}

void FirmwareTarget::pickPanel() {
  if (const auto picked = pickFixed(workspace_, TDrovaSrchlst, 0, this)) takePanel(picked->panel);
}

void FirmwareTarget::pickNumber() {
  if (const auto picked = pickFixed(workspace_, *device_->list, panel_, this)) takeNumber(picked->device);
}

void FirmwareTarget::focusPanel() {
  DrovanteerNo->setFocus();
}

void FirmwareTarget::showInvalidType(bool isInvalid) {
  lblInvalidType->setText(isInvalid ? "Invalid Type" : "");
}
