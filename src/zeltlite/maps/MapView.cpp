/*
 * Shows a site map with its icons in a scrollable view, and lets the operator click, drag and look
 * them up. Icon places are in map points: mouse positions get offset() added, and painting and
 * repaints subtract it. The icons may be replaced at any time, even during a press, so the press
 * and the highlight remember a device and look its icon up again through iconOf(). Changes of
 * picture, icons or size end in fitScrollBars(), which also repaints.
 */
#include "zeltlite/maps/MapView.h"

#include <QFileInfo>
#include <QHelpEvent>
#include <QPainter>
#include <QScrollBar>
#include <QToolTip>
#include <QtMath>

#include "windows/widgets/PlainTip.h"

namespace {

constexpr int kBlinkMilliseconds = 300;
constexpr QMargins kFrame(5, 5, 5, 5);
constexpr QSize kPlainGround(640, 400);
constexpr int kScrollStep = 20;
constexpr int kLayers = 3;
constexpr int kLeastDrag = 2;  // pixels; a hand that clicks is never quite still

QSize reachOf(const std::vector<TMyShape>& icons, QSize least) {
  // QRect's right() is the last point inside: an icon 32 wide at 0 has 31 there and reaches 32.
  for (const TMyShape& icon : icons) least = least.expandedTo({icon.place.right() + 1, icon.place.bottom() + 1});
  return least;
}

// At scale 2 the pointer also stands between two points; rounding would move every icon's edges by half a one.
QPoint pointOf(const QMouseEvent& event) {
  return {qFloor(event.position().x()), qFloor(event.position().y())};
}

// Moves the bar so that this stretch is in the middle, unless it is well in sight.
void bringIntoSight(QScrollBar& bar, int from, int to) {
  // With 400 in sight from 0, a stretch from 500 to 531 sets the bar to 315. Near an edge the
  // result may lie outside the range, and the bar limits it.
  if (from - kScrollStep < bar.value() || to + kScrollStep > bar.value() + bar.pageStep())
    bar.setValue((from + to - bar.pageStep()) / 2);
}

}  // namespace

MapView::MapView(std::function<QString(const TMyShape&)> hint) : hint_(std::move(hint)) {
  // Without tracking, moves arrive only while a button is down, and neither the cursor nor
  // pointedAt() would follow.
  viewport()->setMouseTracking(true);
  viewport()->setBackgroundRole(QPalette::Window);
  // Right clicks then come as plain mouse presses, where menuWanted() is emitted.
  setContextMenuPolicy(Qt::PreventContextMenu);
  for (QScrollBar* bar : {horizontalScrollBar(), verticalScrollBar()}) bar->setSingleStep(kScrollStep);
  blinking_.setInterval(kBlinkMilliseconds);
  connect(&blinking_, &QTimer::timeout, this, &MapView::blink);
}

void MapView::setEmptyText(const QString& text) {
  emptyText_ = text;
  viewport()->update();
}

void MapView::setPicture(const QString& file) {
  const QFileInfo info(file);
  const FileState state = info.isFile() ? FileState{file, info.lastModified(), info.size()} : FileState();
  // Path, time and size are compared, so a file that was overwritten is read again and an
  // unchanged one isn't.
  if (std::exchange(file_, state) == state) return;
  picture_ = QPixmap::fromImage(readMapPicture(file));
  fitScrollBars();
}

QSize MapView::ground() const {
  // Without a picture the plain ground grows with the icons that lie beyond it.
  return hasPicture() ? picture_.size() : reachOf(icons_, kPlainGround);
}

QPoint MapView::keptOnPicture(const QRect& icon) const {
  // On a ground 640 wide an icon of 32 can start at 608 at most. An icon larger than the ground
  // gives 0, as std::clamp needs a lower bound that isn't above the upper one.
  const QSize last = (ground() - icon.size()).expandedTo({0, 0});
  return {std::clamp(icon.x(), 0, last.width()), std::clamp(icon.y(), 0, last.height())};
}

void MapView::setIcons(std::vector<TMyShape> icons) {
  // An icon being dragged keeps its place under the pointer when fresh icons arrive. This points
  // into the old list, so it is used up before that is replaced.
  const TMyShape* held = press_ && press_->IconDragged ? iconOf(press_->icon.device) : nullptr;
  for (TMyShape& icon : icons)
    if (held && icon.map == held->map && icon.device == held->device) icon.place = held->place;
  icons_ = std::move(icons);
  fitScrollBars();
}

void MapView::mark(const std::set<AlarmDevice>& inAlarm) {
  for (TMyShape& icon : icons_) {
    const bool before = std::exchange(icon.InAlarm, inAlarm.contains(icon.device));
    if (before != icon.InAlarm) repaintIcon(icon);
  }
  // The whole set counts, even devices without an icon here. A running timer isn't started again,
  // since frequent calls would then keep putting off the next blink.
  if (inAlarm.empty())
    blinking_.stop();
  else if (!blinking_.isActive())
    blinking_.start();
}

void MapView::blink() {
  // One phase for the whole map, so its alarms blink in step.
  ShowingAlarmPicture = !ShowingAlarmPicture;
  for (const TMyShape& icon : icons_)
    if (icon.InAlarm) repaintIcon(icon);
}

void MapView::HighlightDevice(const AlarmDevice& device) {
  // Kept even when the device has no icon now; it is marked once one is loaded.
  highlighted_ = device;
  if (const TMyShape* icon = iconOf(device)) scrollTo(icon->place);
  viewport()->update();
}

void MapView::RemoveHighlight() {
  if (std::exchange(highlighted_, std::nullopt)) viewport()->update();
}

QRect MapView::highlightOnScreen() {
  const TMyShape* icon = highlighted_ ? iconOf(*highlighted_) : nullptr;
  // Empty when nothing is highlighted or the device isn't on this map.
  return icon ? icon->place.translated(viewport()->mapToGlobal(-offset())) : QRect();
}

// --- scrolling

QPoint MapView::offset() const {
  return {horizontalScrollBar()->value(), verticalScrollBar()->value()};
}

void MapView::scrollTo(const QRect& place) {
  bringIntoSight(*horizontalScrollBar(), place.left(), place.right());
  bringIntoSight(*verticalScrollBar(), place.top(), place.bottom());
}

void MapView::scrollToCorner() {
  for (QScrollBar* bar : {horizontalScrollBar(), verticalScrollBar()}) bar->setValue(0);
}

// Icons that a smaller picture has left outside can still be reached.
void MapView::fitScrollBars() {
  const QSize shown = viewport()->size();
  // A ground of 640 in a viewport of 500 leaves a range of 0 to 140. While a text is shown instead
  // of the map, only the icons count.
  const QSize hidden = reachOf(icons_, emptyText_.isEmpty() ? ground() : QSize(0, 0)) - shown;
  horizontalScrollBar()->setPageStep(shown.width());
  horizontalScrollBar()->setRange(0, std::max(0, hidden.width()));
  verticalScrollBar()->setPageStep(shown.height());
  verticalScrollBar()->setRange(0, std::max(0, hidden.height()));
  viewport()->update();
}

void MapView::resizeEvent(QResizeEvent*) {
  // Comes first, as scrollTo() relies on the new page step and range.
  fitScrollBars();
  if (const TMyShape* icon = highlighted_ ? iconOf(*highlighted_) : nullptr) scrollTo(icon->place);
}

// --- painting

// No alarm hides below a quiet icon.
int MapView::layerOf(const TMyShape& icon) const {
  // The highest layer must stay below kLayers, or paintEvent() would leave the icon out.
  return icon.device == highlighted_ ? 2 : icon.InAlarm ? 1 : 0;
}

void MapView::repaintIcon(const TMyShape& icon) {
  viewport()->update(icon.place.translated(-offset()));
}

void MapView::paintEvent(QPaintEvent* event) {
  QPainter painter(viewport());
  if (!emptyText_.isEmpty())
    return painter.drawText(viewport()->rect(), Qt::AlignCenter | Qt::TextWordWrap, emptyText_);
  painter.translate(-offset());
  // The region to repaint, in map points like the icons' places.
  const QRegion wanted = event->region().translated(offset());
  if (hasPicture())
    painter.drawPixmap(0, 0, picture_);
  else
    painter.fillRect(QRect({}, ground()), Qt::white);
  for (int layer = 0; layer < kLayers; ++layer)
    for (const TMyShape& icon : icons_)
      if (layerOf(icon) == layer && wanted.intersects(icon.place + kFrame)) paintIcon(painter, icon);
}

void MapView::paintIcon(QPainter& painter, const TMyShape& icon) const {
  if (icon.device == highlighted_) {
    // Black, lined with white so that it shows on a dark picture too.
    const QRectF frame = icon.place + kFrame;
    // The frame reaches 5 points beyond the icon. Pens 2 wide, set in by 1 and 3, fill points 0 to
    // 2 with black and 2 to 4 with white, which leaves 1 free before the icon.
    painter.setPen(QPen(Qt::black, 2, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
    painter.drawRect(frame.adjusted(1, 1, -1, -1));
    painter.setPen(QPen(Qt::white, 2, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
    painter.drawRect(frame.adjusted(3, 3, -3, -3));
  }
  // Asked for in device pixels to stay sharp: at a ratio of 2, an icon of 32 gets a picture of 64.
  painter.drawPixmap(
      icon.place, iconPicture(*icon.kind, icon.InAlarm && ShowingAlarmPicture, icon.place.size() * devicePixelRatio()));
}

// --- the mouse

TMyShape* MapView::iconAt(QPoint position) {
  TMyShape* top = nullptr;
  // On equal layers the later icon wins, as it is painted over the earlier one.
  for (TMyShape& icon : icons_)
    if (icon.place.contains(position) && (!top || layerOf(icon) >= layerOf(*top))) top = &icon;
  return top;
}

TMyShape* MapView::iconOf(const AlarmDevice& device) {
  const auto found = std::ranges::find(icons_, device, &TMyShape::device);
  return found == icons_.end() ? nullptr : &*found;
}

bool MapView::viewportEvent(QEvent* event) {
  if (event->type() != QEvent::ToolTip) return QAbstractScrollArea::viewportEvent(event);
  const auto* help = static_cast<QHelpEvent*>(event);
  // The tip is bound to the icon's rectangle and goes when the pointer leaves it.
  if (const TMyShape* icon = iconAt(help->pos() + offset()))
    QToolTip::showText(help->globalPos(), plainTip(hint_(*icon)), viewport(), icon->place.translated(-offset()));
  else
    QToolTip::hideText();
  return true;
}

void MapView::mousePressEvent(QMouseEvent* event) {
  const QPoint position = pointOf(*event) + offset();
  const TMyShape* icon = iconAt(position);
  // Another button during a left press is ignored, so no menu opens in the middle of a drag.
  if (!icon || (press_ && event->button() != Qt::LeftButton && event->buttons().testFlag(Qt::LeftButton))) return;
  if (event->button() == Qt::RightButton) emit menuWanted(TMyShape(*icon), event->globalPosition().toPoint());
  if (event->button() != Qt::LeftButton) return;
  press_ = Press{*icon, position};
  emit pressed();
}

// The first click may have followed a link, and the way back often lies at the same place.
void MapView::mouseDoubleClickEvent(QMouseEvent* event) {
  // Qt sends this in place of the second press, so it is passed on as one. For a left double click
  // on a link no press is recorded, and the release that follows does nothing.
  const TMyShape* icon = iconAt(pointOf(*event) + offset());
  if (icon && (!icon->kind->isLink() || event->button() != Qt::LeftButton)) mousePressEvent(event);
}

void MapView::mouseMoveEvent(QMouseEvent* event) {
  const QPoint position = pointOf(*event) + offset();
  if (event->buttons().testFlag(Qt::LeftButton)) drag(position);
  viewport()->setCursor(iconAt(position) ? Qt::PointingHandCursor : Qt::ArrowCursor);
  if (emptyText_.isEmpty() && QRect({}, ground()).contains(position)) emit pointedAt(position);
}

void MapView::drag(QPoint position) {
  TMyShape* icon = press_ && isMovable_ ? iconOf(press_->icon.device) : nullptr;
  if (!icon) return;
  const QPoint way = position - press_->position;
  // One point sideways is still a click, one sideways and one down is a drag. Once begun, it stays
  // a drag even back at the start.
  if (!press_->IconDragged && way.manhattanLength() < kLeastDrag) return;
  press_->IconDragged = true;
  repaintIcon(*icon);
  // Reckoned from the place at the press, so being stopped at an edge doesn't shift the icon
  // against the pointer afterwards.
  icon->place.moveTo(keptOnPicture(press_->icon.place.translated(way)));
  repaintIcon(*icon);
}

// Receivers get a copy: they may load other icons.
void MapView::mouseReleaseEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton || !press_) return;
  const QPoint position = pointOf(*event) + offset();
  // Takes in the way since the last move event.
  drag(position);
  // Cleared before the signals, so that icons loaded by a receiver aren't taken for ones being
  // dragged.
  const Press press = *std::exchange(press_, std::nullopt);
  const TMyShape* icon = iconOf(press.icon.device);
  // The icon may have gone, or another map may have been loaded, while the button was down.
  if (!icon || icon->map != press.icon.map) return;
  if (press.IconDragged)
    emit moved(TMyShape(*icon));
  else if (icon->place.contains(position))
    emit clicked(TMyShape(*icon));
}
