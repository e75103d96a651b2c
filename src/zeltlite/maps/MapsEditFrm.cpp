/*
 * Lets an operator make, change and delete maps and place icons on them. Description and picture
 * gather in draft_ until save() stores them, while an icon change goes to the database at once
 * through write(). Leaving, closing or adding an icon first settles the draft in ConfirmSaveMap().
 * Dialogs run an event loop in which this window can be destroyed, so the code checks a QPointer
 * or a result that covers this before it touches a member again.
 */
#include "zeltlite/maps/MapsEditFrm.h"

#include <QCloseEvent>
#include <QGridLayout>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPointer>
#include <QSplitter>
#include <QToolBar>
#include <QToolButton>

#include "core/site/TDataModule1.h"
#include "machine/files/Folders.h"
#include "windows/EscapeKey.h"
#include "windows/dialogs/FileDialog.h"
#include "windows/dialogs/Questions.h"
#include "windows/lists/PickList.h"
#include "windows/widgets/RecordTools.h"
#include "zeltlite/maps/IconMenu.h"
#include "zeltlite/maps/TMapSrchFrm.h"

namespace {

constexpr int kEditHelp = 65;
constexpr int kLongestDescription = 40;
constexpr int kLongestFileName = 30;
constexpr int kPlaceStep = 20;
constexpr QPoint kFirstPlace(kPlaceStep, kPlaceStep);
constexpr QSize kButtonPicture(20, 20);

// Cuts where the last ending first occurs: in "plan.bmp.bmp" the last point is at 8, its ending
// ".bmp" is first found at 4, and "plan" is left. A name without a point stays whole.
QString withoutEnding(const QString& name) {
  const qsizetype point = name.lastIndexOf('.');
  return point < 0 ? name : name.left(name.indexOf(name.mid(point)));
}

}  // namespace

MapsEditFrm::MapsEditFrm(Workspace& workspace)
    : TMapsFrm(workspace, kEditHelp,
               "This system has no map yet. \"New\" makes one from a bitmap in\n" + dataFolder(DataFolder::Images)),
      PlacePoint(kFirstPlace),
      description_(new QLineEdit),
      fileName_(new QLineEdit),
      iconBar_(new QToolBar) {
  createTools();
  createIconBar();
  auto* page = new QWidget;
  auto* layout = new QGridLayout(page);
  layout->setContentsMargins({});
  layout->setSpacing(0);
  layout->addWidget(fields(), 0, 0, 1, 2);
  layout->addWidget(view_, 1, 0);
  layout->addWidget(iconBar_, 1, 1);
  layout->setRowStretch(1, 1);
  middle_->addWidget(page);

  closedByEscape(this);
  view_->makeMovable();
  connect(view_, &MapView::pressed, this, [this] { PressedOnIcon = true; });
  connect(view_, &MapView::moved, this, [this](const TMyShape& icon) { write([&] { maps_.move(icon); }); });
  visitFirst();
}

void MapsEditFrm::createTools() {
  new_ = tools_->add(Picture::New, [this] { newMap(); });
  save_ = tools_->add(Picture::Save, [this] { save(); });
  cancel_ = tools_->add(Picture::Cancel, [this] { cancel(); });
  delete_ = tools_->add(Picture::Delete, [this] { DeleteMap(mapId()); });
  default_ = tools_->addAction("Default");
  default_->setToolTip("Set as Default Map");
  default_->setCheckable(true);
  connect(default_, &QAction::triggered, this, &MapsEditFrm::makeDefault);
  tools_->addSeparator();
  addMapSteps();
  addHelp();
}

QWidget* MapsEditFrm::fields() {
  description_->setMaxLength(kLongestDescription);
  // textEdited, unlike textChanged, stays silent on setText(). Filling the field in loaded()
  // therefore starts no draft.
  connect(description_, &QLineEdit::textEdited, this, [this](const QString& text) {
    draft().description = text;
    enableButtons();
  });
  fileName_->setReadOnly(true);
  auto* bBrowse = new QToolButton;
  bBrowse->setIcon(icon(Picture::Folder));
  bBrowse->setText("Browse");
  bBrowse->setToolTip("Browse");
  connect(bBrowse, &QToolButton::clicked, this, [this] { map_ || draft_ ? browse() : newMap(); });
  auto* row = new QWidget;
  auto* layout = new QHBoxLayout(row);
  layout->setContentsMargins(8, 2, 4, 6);
  layout->addWidget(new QLabel("Description"));
  layout->addWidget(description_, kLongestDescription);
  layout->addWidget(new QLabel("File Name:"));
  layout->addWidget(fileName_, kLongestFileName);
  layout->addWidget(bBrowse);
  return row;
}

void MapsEditFrm::createIconBar() {
  iconBar_->setOrientation(Qt::Vertical);
  iconBar_->setIconSize(kButtonPicture);
  for (const IconKind& kind : iconKinds()) {
    QAction* action = iconBar_->addAction(iconPicture(kind, false, kButtonPicture * devicePixelRatio()), kind.button);
    // Holds a reference to the kind, and icons keep its address, so the list from iconKinds() must
    // outlive both.
    connect(action, &QAction::triggered, this, [this, &kind] { addIcon(kind); });
  }
}

void MapsEditFrm::enableButtons() {
  // While a new map is drafted, map_ still holds the map shown before it. Only a draft with an id
  // belongs to a stored map, so Delete stays off for a new one.
  const bool isStored = map_ && (!draft_ || draft_->id);
  for (QAction* action : {save_, cancel_}) action->setEnabled(draft_.has_value());
  new_->setEnabled(!draft_);
  delete_->setEnabled(isStored);
  default_->setEnabled(map_ && !draft_);
  default_->setChecked(isStored && maps_.defaultMap() == mapId());
  iconBar_->setEnabled(map_ || draft_);
  description_->setEnabled(map_ || draft_);
}

void MapsEditFrm::loaded(bool isVisit) {
  draft_.reset();
  const SiteMap map = map_.value_or(SiteMap());
  // setText() would move the cursor and clear the undo history, so an unchanged text is left
  // alone.
  if (description_->text() != map.description) description_->setText(map.description);
  fileName_->setText(map.imageName);
  enableButtons();
  if (!isVisit) return;
  // The question waits until the event loop runs again. The number lets only the latest visit ask:
  // if visits 3 and 4 follow each other at once, the first timer finds visits_ at 4 and does
  // nothing.
  QTimer::singleShot(0, this, [this, visit = ++visits_] {
    if (visit == visits_ && !draft_ && !missingPicture().isEmpty()) offerDeletion();
  });
}

void MapsEditFrm::RefreshMsg() {
  // Loading resets the draft, so news from elsewhere mustn't reload over unsaved input.
  if (!draft_) reload();
}

void MapsEditFrm::closeEvent(QCloseEvent* event) {
  event->setAccepted(mayClose());
}

// Stores a change, tells the other windows, and shows the icons as they then are. False: it failed; the window may be
// gone.
bool MapsEditFrm::write(const std::function<void()>& change) {
  std::optional<QString> failure;
  try {
    change();
    site_.refresh.SendExcept(this, 0, 0);
  } catch (const DatabaseError& error) {
    if (error.kind() == DatabaseError::Kind::Damaged) throw;
    failure = error.message();
  }
  // Also after a failure, so that a dragged icon returns to its stored place. A new map is left
  // out: map_ is still the map before, whose icons don't belong on the new picture.
  if (map_ && (!draft_ || draft_->id)) view_->setIcons(maps_.icons(mapId()));
  if (failure) showError(this, *failure);
  return !failure;
}

// --- the map

SiteMap& MapsEditFrm::draft() {
  // The first call copies the shown map, or starts a blank one with id 0; later calls return that
  // same copy.
  if (!draft_) draft_ = map_.value_or(SiteMap());
  return *draft_;
}

void MapsEditFrm::newMap() {
  // map_ stays as it is, so cancel() can go back to it. browse() comes last because the window may
  // be gone when it returns.
  draft_ = SiteMap();
  description_->clear();
  fileName_->clear();
  view_->setEmptyText({});
  view_->setIcons({});
  showPicture({});
  enableButtons();
  browse();
}

void MapsEditFrm::browse() {
  const QPointer<QWidget> open(this);
  const QString folder = dataFolder(DataFolder::Images);
  const QFileInfo file(chosenFile(window(), "Open", folder, "Bitmaps (*.bmp)"));
  if (!open || file.filePath().isEmpty()) return;
  if (file.fileName().size() > kLongestFileName)
    return showInformation(this,
                           "Filename chosen exceeds max. length of 30 characters.\nPlease rename file to compensate.");
  // Canonical paths compare equal however links or ".." spell the folder.
  if (file.dir().canonicalPath() != QDir(folder).canonicalPath()) return showError(this, "Files must be in " + folder);
  takePicture(file.fileName());
}

void MapsEditFrm::takePicture(const QString& name) {
  SiteMap& map = draft();
  map.imageName = name;
  // A new map is named after its picture, again with each picture chosen: "Hall.bmp" gives "Hall".
  // A stored one keeps its description.
  if (!map.id) map.description = withoutEnding(name);
  description_->setText(map.description);
  fileName_->setText(name);
  showPicture(name);
  enableButtons();
}

bool MapsEditFrm::save() {
  int id = 0;
  if (!write([&] { id = maps_.store(draft()); })) return false;
  // Must precede reload(), so that a new map is the one loaded. Loading also drops the draft;
  // after a failed write it is kept.
  map_ = maps_.find(id);
  reload();
  return true;
}

void MapsEditFrm::cancel() {
  draft_.reset();
  reload();
}

bool MapsEditFrm::ConfirmSaveMap() {
  if (!draft_) return true;
  const QPointer<QWidget> open(this);
  const bool isWanted = confirmed(this, "Map has changed.\nWould you like to save?");
  if (!open) return false;
  // The draft is tested again, since it may have ended while the question was open.
  if (isWanted && draft_) return save();
  cancel();
  return true;
}

void MapsEditFrm::offerDeletion() {
  const QPointer<QWidget> open(this);
  const int id = mapId();
  const QString question = "Unable to locate map: " + missingPicture() +
                           "\nMap was most likely deleted.\nWould you like to delete map from MORVA?";
  if (confirmed(this, question, Buttons::NoByDefault) && open) DeleteMap(id);
}

void MapsEditFrm::DeleteMap(int id) {
  const QPointer<QWidget> open(this);
  if (!confirmed(this, "WARNING! Are you sure you want to delete map?", Buttons::NoByDefault) || !open) return;
  if (!write([&] { maps_.remove(id); })) return;
  const std::vector<SiteMap> left = maps_.all();
  // Relies on all() being in order of id. Of maps 1, 3 and 5, deleting 3 leads on to 5, and
  // deleting 5 falls back to 3, the last one left.
  const auto next = std::ranges::lower_bound(left, id, {}, &SiteMap::id);
  visit(left.empty() ? std::nullopt : std::optional(next == left.end() ? left.back() : *next));
}

void MapsEditFrm::makeDefault() {
  enableButtons();  // the button stays down only for what is stored
  if (write([&] { maps_.setDefaultMap(mapId()); })) enableButtons();
}

// --- its icons

// Nothing when the operator cancelled; the window may be gone then.
std::optional<AlarmDevice> MapsEditFrm::pick(const IconKind& kind) {
  if (kind.isLink()) return pickMap();
  const QPointer<QWidget> open(this);
  const auto row = pickRecord(workspace_, *kind.list, 0, this);
  if (!open || !row) return std::nullopt;
  // A fixed number, if the kind has one, replaces the number of the picked row; 0 means it has
  // none.
  if (row->system == site_.system())
    return AlarmDevice{row->panel, kind.fixedNumber ? kind.fixedNumber : row->device, kind.DevType};
  showInformation(this, "A map shows only devices of its own system.");
  return std::nullopt;
}

std::optional<AlarmDevice> MapsEditFrm::pickMap() {
  const QPointer<QWidget> open(this);
  TMapSrchFrm list(site_, this);
  const int answer = list.exec();
  // A link is kept in the form of a device: panel 0, the target map's id as number, type -1.
  if (open && answer == QDialog::Accepted) return AlarmDevice{0, list.SelectedMapId(), -1};
  if (open && answer == TMapSrchFrm::kNewMap && ConfirmSaveMap()) newMap();
  return std::nullopt;
}

bool MapsEditFrm::isRefusedAsSecond(const TMyShape& icon) {
  if (!maps_.has(icon)) return false;
  showWarning(this, QString("%1 : %2 already exists on this map").arg(icon.kind->name, maps_.description(icon)));
  return true;
}

void MapsEditFrm::addIcon(const IconKind& kind) {
  if (!ConfirmSaveMap() || !map_) return;
  const int map = mapId();
  // Reading the flag clears it; a link leaves it for the next device. After a first icon at (20,
  // 20) PlacePoint is (40, 20): with the flag set the next one goes to (40 - 20, 20) and
  // PlacePoint stays, otherwise it goes to (40, 20).
  const bool wasPressed = !kind.isLink() && std::exchange(PressedOnIcon, false);
  const auto device = pick(kind);
  // The order matters: without a device the window may be gone, and mapId() mustn't be called.
  // Another map may also have come up during the choice.
  if (!device || map != mapId()) return;
  if (!maps_.find(map)) return reload();
  TMyShape icon{&kind, map, *device, {kFirstPlace, QSize(kIconSize, kIconSize)}};
  if (isRefusedAsSecond(icon)) return;
  // Who has dragged the last icon away gets the next one where that was.
  if (!kind.isLink()) icon.place.moveTo(wasPressed ? PlacePoint - QPoint(kPlaceStep, 0) : takePlace());
  icon.place.moveTo(view_->keptOnPicture(icon.place));
  if (write([&] { maps_.add(icon); })) view_->scrollTo(icon.place);
}

// Fills rows from left to right in steps of 20. On a ground 100 wide the places run from x = 20 to
// 100; the next, 120, is past the edge and becomes 20 one step lower.
QPoint MapsEditFrm::takePlace() {
  const QPoint place = PlacePoint;
  PlacePoint.rx() += kPlaceStep;
  if (PlacePoint.x() > view_->ground().width()) PlacePoint = {kPlaceStep, place.y() + kPlaceStep};
  return place;
}

void MapsEditFrm::changeIcon(const TMyShape& icon) {
  const auto device = pick(*icon.kind);
  // Picking the same device again ends here; otherwise it would be refused as its own double.
  if (!device || *device == icon.device || isRefusedAsSecond({icon.kind, icon.map, *device, icon.place})) return;
  write([&] { maps_.change(icon, *device); });
}

void MapsEditFrm::openMenu(const TMyShape& icon, QPoint onScreen) {
  auto* menu = new IconMenu(workspace_, icon, this);
  if (!icon.kind->isLink()) menu->addEdit();
  // The commands hold a copy of the icon, since popup() returns while the menu is still open.
  menu->add("Change", [this, icon] { changeIcon(icon); });
  menu->add("Delete", [this, icon] { write([&] { maps_.remove(icon); }); });
  if (!icon.kind->isLink()) menu->addDeviceCommands("DeIsolate");
  menu->popup(onScreen);
}
