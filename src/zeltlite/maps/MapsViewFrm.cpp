/*
 * Keeps three things in step: the current alarm of the site, the row chosen in the alarm pane, and
 * the map with the framed icon. A change of the current alarm or of the row leads to
 * ShowAlarmDevice(), which selects the row, brings up the map that holds the device's icon and
 * frames it. As these steps can set off the same signals again, isSteering_ is held true while the
 * window makes such changes itself, and the handlers then stay out.
 */
#include "zeltlite/maps/MapsViewFrm.h"

#include <QLabel>
#include <QScopedValueRollback>
#include <QSplitter>
#include <QVBoxLayout>

#include "core/site/TDataModule1.h"
#include "windows/Workspace.h"
#include "windows/widgets/RecordTools.h"
#include "zeltlite/maps/IconMenu.h"
#include "zeltlite/monitoring/AlarmTable.h"

namespace {

constexpr int kViewHelp = 88;
constexpr int kAlarmLines = 4;
constexpr char kAcknowledging[] = "TAlarmRespFrm";

}  // namespace

MapsViewFrm::MapsViewFrm(Workspace& workspace)
    : TMapsFrm(workspace, kViewHelp, "This system has no map yet: Admin, Add/Edit Map makes one."),
      title_(new QLabel),
      alarms_(new AlarmTable(workspace)) {
  QFont bold = font();
  bold.setBold(true);
  title_->setFont(bold);
  // Descriptions are typed by operators; as rich text, markup in them would be rendered.
  title_->setTextFormat(Qt::PlainText);
  title_->setIndent(8);
  title_->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
  tools_->addWidget(title_);
  addMapSteps();
  addHelp();
  middle_->addWidget(view_);
  middle_->addWidget(alarmPane());
  middle_->setStretchFactor(0, 1);
  middle_->setSizes({view_->height(), (kAlarmLines + 1) * lineHeight()});

  connect(&site_.alarms, &PendingAlarms::changed, this, &MapsViewFrm::alarmsChanged);
  connect(&site_.alarms, &PendingAlarms::currentChanged, this, [this] {
    if (!isSteering_) ShowAlarmDevice();
  });
  // As a rule the alarm list leads to a new alarm, but not every operator may see it.
  connect(&site_.alarms, &PendingAlarms::added, this, [this] {
    if (!workspace_.allowed("TAlarmDlg")) site_.alarms.setCurrent(site_.alarms.newest());
  });
  connect(alarms_, &RowTable::clicked, this, &MapsViewFrm::showSelectedAlarm);
  connect(alarms_, &RowTable::currentRowChanged, this, [this] {
    if (!isSteering_ && alarms_->hasFocus()) showSelectedAlarm();
  });
  visitFirst();
}

// The buttons stand beside the list, which leaves the height to the map.
QWidget* MapsViewFrm::alarmPane() {
  auto* steps = new RecordTools;
  addSteps(steps, "Alarms", [this](Step step) { stepAlarms(step); });
  auto* pane = new QWidget;
  auto* layout = new QHBoxLayout(pane);
  layout->setContentsMargins({});
  layout->setSpacing(0);
  layout->addWidget(alarms_, 1);
  layout->addWidget(steps, 0, Qt::AlignTop);
  return pane;
}

void MapsViewFrm::loaded(bool isVisit) {
  // 0 means no alarm. A visit forgets the alarm, a mere reload keeps it.
  if (isVisit) shownAlarm_ = 0;
  title_->setText(map_ ? map_->description : QString());
  MarkAlarmedDevices();
}

void MapsViewFrm::MarkAlarmedDevices() {
  view_->mark(pendingDevices(site_, mapId()));
}

void MapsViewFrm::alarmsChanged() {
  MarkAlarmedDevices();
  const QScopedValueRollback steering(isSteering_, true);
  alarms_->refresh();
  // Highlight and status go only when their own alarm has left the pending ones; changes to others
  // leave them alone.
  if (!shownAlarm_ || site_.alarms.find(shownAlarm_)) return;
  shownAlarm_ = 0;
  view_->RemoveHighlight();
  setStatus({});
}

void MapsViewFrm::selectCurrentAlarm() {
  const QScopedValueRollback steering(isSteering_, true);
  const int current = site_.alarms.current();
  if (alarms_->currentRow().value_or(Row()).integer("ALARMNUMBER") == current) return;
  alarms_->goToFirst();
  alarms_->select({site_.system(), current});
}

void MapsViewFrm::ShowAlarmDevice() {
  // Cleared first, so that nothing of the previous alarm remains if this one is no longer pending.
  view_->RemoveHighlight();
  setStatus({});
  const int current = site_.alarms.current();
  if (!site_.alarms.find(current)) return;
  selectCurrentAlarm();
  const auto icon = iconOfAlarm(site_, current);
  const auto map = icon ? maps_.find(icon->integer("MAPID")) : std::nullopt;
  if (map && map->id != mapId()) visit(map);
  // Only after visit(), whose loaded() sets it to 0. It is set without an icon too, so that
  // alarmsChanged() later clears the status.
  shownAlarm_ = current;
  if (map)
    showIcon(deviceOfIcon(*icon), {icon->integer("MAPX"), icon->integer("MAPY")});
  else
    setStatus("Icon for Device Not Found");
}

void MapsViewFrm::showIcon(const AlarmDevice& device, QPoint position) {
  // Another workplace may have placed it since the map was loaded.
  if (std::ranges::count(view_->icons(), device, &TMyShape::device) == 0) reload();
  MarkAlarmedDevices();
  view_->HighlightDevice(device);
  setStatus(QString("Icon Found at Position -> X: %1, Y: %2").arg(position.x()).arg(position.y()));
}

void MapsViewFrm::stepAlarms(Step step) {
  if (step == Step::First) alarms_->goToFirst();
  if (step == Step::Previous) alarms_->goToPrevious();
  if (step == Step::Next) alarms_->goToNext();
  if (step == Step::Last) alarms_->goToLast();
  // The row handler reacts only while the list has focus, which a press on these buttons needn't
  // give it.
  showSelectedAlarm();
}

void MapsViewFrm::showSelectedAlarm() {
  const auto alarm = alarms_->currentRow();
  if (!alarm) return;
  const QScopedValueRollback steering(isSteering_, true);
  site_.alarms.setCurrent(alarm->integer("ALARMNUMBER"));
  // Called directly because the handler of currentChanged stays out here; this also shows an alarm
  // that was current already.
  ShowAlarmDevice();
}

void MapsViewFrm::iconClicked(const TMyShape& icon) {
  icon.InAlarm ? acknowledge(icon) : TMapsFrm::iconClicked(icon);
}

// The map stays, also when the device is on a lower one too.
void MapsViewFrm::acknowledge(const TMyShape& icon) {
  if (!workspace_.allowed(kAcknowledging)) return;
  if (const int alarm = firstAlarmOf(site_, icon.device)) {
    const QScopedValueRollback steering(isSteering_, true);
    // Steering keeps ShowAlarmDevice() out, which could switch to the map that iconOfAlarm()
    // finds.
    site_.alarms.setCurrent(shownAlarm_ = alarm);
    selectCurrentAlarm();
    // The icon may come from a menu opened before the map changed. Then no frame is set here.
    if (icon.map == mapId()) showIcon(icon.device, icon.place.topLeft());
  }
  // Stands after the steering block, so that later changes of the current alarm are followed
  // again.
  workspace_.open(kAcknowledging);
}

void MapsViewFrm::openMenu(const TMyShape& icon, QPoint onScreen) {
  if (icon.kind->isLink()) return;
  auto* menu = new IconMenu(workspace_, icon, this);
  const auto acknowledgeIt = [this, icon] { acknowledge(icon); };
  menu->add("Acknowledge", acknowledgeIt, icon.InAlarm && workspace_.allowed(kAcknowledging));
  menu->addDeviceCommands("De-Isolate");
  menu->popup(onScreen);
}
