/*
 * Keeps one map on show and handles each way of changing it. Steps, links, LoadMap and
 * LoadDefaultMap end in visit, which starts the map afresh, while a refresh message goes by
 * default to reload, which renews the same map in place. Both go through load, which replaces
 * map_, the icons and the picture together, and then call loaded, where the derived window does
 * its own part. LoadMap and visit don't ask mayLeave themselves; go and iconClicked do so before
 * they call them.
 */
#include "zeltlite/maps/TMapsFrm.h"

#include <QFileInfo>
#include <QLabel>
#include <QSplitter>
#include <QStatusBar>
#include <QVBoxLayout>

#include "core/site/TDataModule1.h"
#include "machine/files/Folders.h"
#include "windows/HelpKey.h"
#include "windows/Workspace.h"
#include "windows/dialogs/Questions.h"
#include "windows/widgets/PlainTip.h"
#include "windows/widgets/RecordTools.h"

TMapsFrm::TMapsFrm(Workspace& workspace, int helpTopic, const QString& withoutMaps)
    : workspace_(workspace),
      site_(workspace.site()),
      maps_(site_),
      tools_(new RecordTools(this)),
      middle_(new QSplitter(Qt::Vertical)),
      view_(new MapView([this](const TMyShape& icon) { return maps_.text(icon.kind->hint, icon); })),
      helpTopic_(helpTopic),
      withoutMaps_(withoutMaps),
      status_(new QLabel),
      fault_(new QLabel) {
  setWindowTitle("User Maps");
  auto* position = new QLabel;
  // Room for four digits each, so that the status bar doesn't shift while the pointer moves.
  position->setMinimumWidth(fontMetrics().horizontalAdvance("X : 0000,  Y : 0000"));
  // A long message is cut off instead of forcing the window to be wider.
  status_->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
  status_->setTextFormat(Qt::PlainText);
  fault_->setTextFormat(Qt::PlainText);
  fault_->setContentsMargins(8, 0, 16, 0);
  fault_->setStyleSheet("color: #c62828");
  auto* sbInfo = new QStatusBar;
  sbInfo->setSizeGripEnabled(false);
  sbInfo->addWidget(status_, 1);
  sbInfo->addWidget(fault_);
  sbInfo->addWidget(position);
  middle_->setChildrenCollapsible(false);
  auto* layout = new QVBoxLayout(this);
  layout->setContentsMargins({});
  layout->setSpacing(0);
  layout->addWidget(tools_);
  layout->addWidget(middle_, 1);
  layout->addWidget(sbInfo);

  connect(view_, &MapView::clicked, this, &TMapsFrm::iconClicked);
  connect(view_, &MapView::menuWanted, this, &TMapsFrm::openMenu);
  connect(view_, &MapView::pointedAt, position,
          [position](QPoint at) { position->setText(QString("X : %1,  Y : %2").arg(at.x()).arg(at.y())); });
  // A window's own message is skipped, so that its own change doesn't make it load the map again.
  connect(&site_.refresh, &TStdRefreshMsgSender::refresh, this, [this](const QObject* sender) {
    if (sender != this) RefreshMsg();
  });
}

void TMapsFrm::addSteps(RecordTools* bar, const QString& label, const std::function<void(Step)>& go) {
  auto* title = new QLabel(label);
  title->setContentsMargins(8, 0, 4, 0);
  bar->addWidget(title);
  bar->add(Picture::First, [go] { go(Step::First); });
  bar->add(Picture::Prior, [go] { go(Step::Previous); });
  bar->add(Picture::Next, [go] { go(Step::Next); });
  bar->add(Picture::Last, [go] { go(Step::Last); });
}

void TMapsFrm::addMapSteps() {
  addSteps(tools_, "Maps", [this](Step step) { go(step); });
}

void TMapsFrm::addHelp() {
  tools_->addSeparator();
  tools_->add(Picture::Help, [this] { workspace_.showHelp(helpTopic_); });
  withHelp(workspace_, helpTopic_, this);
}

void TMapsFrm::setStatus(const QString& text) {
  status_->setText(text);
}

// After a refusal nothing of this object may be touched, hence the return before any member is
// read.
void TMapsFrm::go(Step step) {
  if (!mayLeave()) return;
  const std::vector<SiteMap> all = maps_.all();
  if (all.empty()) return visit(std::nullopt);
  // The binary search needs the maps in the order of their numbers. With maps 2, 5 and 9 and map 5
  // on show, here is 1: Next gives 2, which is map 9, and Previous gives 0, which is map 2.
  const auto here = std::ranges::lower_bound(all, mapId(), {}, &SiteMap::id) - all.begin();
  const auto last = std::ssize(all) - 1;
  const auto there = step == Step::First ? 0 : step == Step::Last ? last : here + (step == Step::Next ? 1 : -1);
  const SiteMap& map = all[size_t(std::clamp<std::ptrdiff_t>(there, 0, last))];
  // At either end the clamp leads back to the map on show. Not visiting it again keeps its scroll
  // position, highlight and status.
  if (map.id != mapId()) visit(map);
}

void TMapsFrm::iconClicked(const TMyShape& icon) {
  if (icon.kind->isLink() && mayLeave()) LoadMap(icon.device.number);
}

bool TMapsFrm::LoadMap(int id) {
  const auto map = maps_.find(id);
  if (map)
    visit(map);
  else
    showError(this,
              "The Map this link points too, does not exist in the MORVA database.\r\nThe Map was probably deleted.");
  return map.has_value();
}

void TMapsFrm::LoadDefaultMap() {
  // A default that names no stored map leads to the first map too.
  const auto map = maps_.find(maps_.defaultMap());
  map ? visit(map) : visitFirst();
}

void TMapsFrm::visitFirst() {
  const std::vector<SiteMap> all = maps_.all();
  visit(all.empty() ? std::nullopt : std::optional(all.front()));
}

// Highlight and status belong to the map that is being left, so they go first. The derived window
// is told last, when map_, the icons and the picture already agree.
void TMapsFrm::visit(const std::optional<SiteMap>& map) {
  view_->RemoveHighlight();
  setStatus({});
  load(map);
  view_->scrollToCorner();
  loaded(true);
}

void TMapsFrm::reload() {
  const auto map = maps_.find(mapId());
  if (!map) {
    // Composed before visitFirst replaces map_, and shown after it, because visit clears the
    // status. If there was no map before, a map made meanwhile appears without a message.
    const QString vanished = map_ ? QString("\"%1\" has been deleted meanwhile.").arg(map_->description) : QString();
    visitFirst();
    return setStatus(vanished);
  }
  load(map);
  loaded(false);
}

void TMapsFrm::load(const std::optional<SiteMap>& map) {
  // Read before anything changes: should this throw, the window still shows the former map with
  // its own icons.
  std::vector<TMyShape> icons = map ? maps_.icons(map->id) : std::vector<TMyShape>();
  map_ = map;
  view_->setEmptyText(map ? QString() : withoutMaps_);
  view_->setIcons(std::move(icons));
  showPicture(map ? map->imageName : QString());
}

void TMapsFrm::showPicture(const QString& name) {
  const QString file = dataFile(DataFolder::Images, name);
  view_->setPicture(file);
  // Tells a file that is there but can't be shown from one that isn't there. Only the second
  // counts as missing_; an empty path gives no fault at all.
  const bool isThere = QFileInfo(file).isFile();
  missing_ = isThere ? QString() : file;
  const QString fault = isThere ? "This map's picture can't be read: " : "Unable to locate map: ";
  fault_->setText(view_->hasPicture() || file.isEmpty() ? QString() : fault + name);
  fault_->setToolTip(plainTip(file));
}
