/*
 * Shows the draft's card on a scene measured in millimetres and turns mouse and keys into changes
 * of the draft. The draft is the one holder of the layout and selection: handlers call its
 * change() or select(), and its changed signal brings showDraft to rebuild the scene. The sides
 * are scene items, while shadows, outlines, selection and handles are painted in the background
 * and foreground passes. Between press and release, drag_ keeps the item as it was at the start,
 * and tool_ holds what the next click places. Distances meant for the eye or hand go through
 * pixels(), so they stay equal at any zoom.
 */
#include "badgelib/designer/CardView.h"

#include <QGraphicsItem>
#include <QMouseEvent>
#include <QScrollBar>

#include "badgelib/cards/CardPages.h"
#include "badgelib/designer/Magnet.h"
#include "badgelib/designer/Placing.h"
#include "windows/widgets/Strokes.h"

namespace {

constexpr double kGap = 8, kBorder = 4;  // between and around the sides
constexpr int kReach = 5;                // pixels
const QColor kDesk("#c9ced6"), kHelper("#9aa5b4"), kSelected("#1a6fd4"), kGuide("#e0218a");

// As wide as a line of the window, whatever the zoom and the screen's scale.
void takeThinPen(QPainter& painter, const QColor& colour, Qt::PenStyle style = Qt::SolidLine) {
  // A cosmetic pen's width is in device pixels and ignores the zoom. At a scale of 2 the pen is 2
  // device pixels wide, which is one pixel of the window.
  QPen pen(colour, painter.device()->devicePixelRatio(), style);
  pen.setCosmetic(true);
  painter.setPen(pen);
}

QRectF grown(const QRectF& place, double by) {
  return place.adjusted(-by, -by, by, by);
}

// In the window's letters, whatever the zoom.
void drawCaption(QPainter& painter, const QRectF& place, int alignment, const QString& text) {
  // The place is mapped to the window by hand and the transform is switched off, or the letters
  // would grow with the zoom.
  const QTransform scale = painter.transform();
  painter.resetTransform();
  painter.drawText(scale.mapRect(place), alignment, text);
  painter.setTransform(scale);
}

void drawPlaceholder(QPainter& painter, const QRectF& place, bool isPhoto) {
  // The drawing uses a grid of 24 units, scaled to half the shorter side. In a place of 30 by 20
  // mm it is 10 mm in size and reaches from 7 mm above the centre to 3 mm below, where the
  // caption's area begins.
  const double size = std::min(place.width(), place.height()) / 2;
  painter.save();
  painter.translate(place.center() - QPointF(size / 2, size * 0.7));
  painter.scale(size / 24, size / 24);
  drawStrokes(painter,
              isPhoto ? "o12,8,5|3,23 4,18 9,15 15,15 20,18 21,23" : "2,20 9,10 14,16 17,13 22,20 2,20|o18,6,2",
              kHelper, 1);
  painter.restore();
  painter.setPen(kHelper.darker());
  drawCaption(painter, place.adjusted(0, place.height() / 2 + size * 0.3, 0, 0), Qt::AlignCenter,
              isPhoto ? '(' + kPhotoField + ')' : "(Image)");
}

// One side, exactly as it is printed.
class SideItem : public QGraphicsItem {
 public:
  explicit SideItem(Page page) : page_(std::move(page)) {}

  QRectF boundingRect() const override { return {{}, page_.size}; }
  void paint(QPainter* painter, const QStyleOptionGraphicsItem*, QWidget*) override {
    // Items may reach past the card's edge; the clip cuts them off there.
    painter->setClipRect(boundingRect());
    painter->fillRect(boundingRect(), Qt::white);
    paintPage(*painter, page_);
  }

 private:
  const Page page_;
};

Qt::CursorShape cursorOf(Qt::Edges edges) {
  if (edges == Qt::LeftEdge || edges == Qt::RightEdge) return Qt::SizeHorCursor;
  if (edges == Qt::TopEdge || edges == Qt::BottomEdge) return Qt::SizeVerCursor;
  // Top left has both flags and bottom right has neither, so both get the falling diagonal; the
  // other two corners have one of them and get the rising one.
  return edges.testFlag(Qt::LeftEdge) == edges.testFlag(Qt::TopEdge) ? Qt::SizeFDiagCursor : Qt::SizeBDiagCursor;
}

}  // namespace

CardView::CardView(Draft& draft) : draft_(draft) {
  setScene(new QGraphicsScene(this));
  setFrameShape(QFrame::NoFrame);
  setViewportUpdateMode(FullViewportUpdate);
  // Without tracking, moves would arrive only while a button is down, and the cursor couldn't show
  // what lies under it.
  viewport()->setMouseTracking(true);
  connect(&draft, &Draft::changed, this, &CardView::showDraft);
  connect(&draft, &Draft::opened, this, [this] { setTool({}); });
  // A drag that outlived this would write its remembered item over the draft at the next mouse
  // move.
  connect(&draft, &Draft::stepped, this, [this] { drag_.reset(); });
}

// Upright sides stand beside one another, lying ones below.
QPointF CardView::originOf(int side) const {
  const QRectF card = draft_.layout().card();
  // A card of 86 by 54 mm puts its second side at (0, 62), and one of 54 by 86 mm at (62, 0). A
  // square card counts as upright.
  return side * (card.width() > card.height() ? QPointF(0, card.height() + kGap) : QPointF(card.width() + kGap, 0));
}

void CardView::showDraft() {
  const CardLayout& layout = draft_.layout();
  // clear() deletes the old items, so no pointer to a SideItem may be kept from one change to the
  // next.
  scene()->clear();
  for (int side = 0; draft_.isOpen() && side < layout.sides(); ++side) {
    auto* item = new SideItem(cardPage(layout, side, draft_.sample()));
    item->setPos(originOf(side));
    scene()->addItem(item);
  }
  const QRectF all = layout.card() | layout.card().translated(originOf(layout.sides() - 1));
  // The border on top is half as wide again, 6 mm instead of 4, to leave room for the captions.
  setSceneRect(all.adjusted(-kBorder, -1.5 * kBorder, kBorder, kBorder));
  applyZoom();
  viewport()->update();
}

void CardView::setZoom(Zoom zoom) {
  zoom_ = zoom;
  // maximumViewportSize() leaves out a bar that is always on. With one that came as needed, the
  // width would be computed without it and the bar would then cover part of the card.
  setVerticalScrollBarPolicy(zoom == Zoom::ToWidth ? Qt::ScrollBarAlwaysOn : Qt::ScrollBarAsNeeded);
  applyZoom();
}

void CardView::applyZoom() {
  constexpr double kShare = 0.95;
  // The lower bound of 50 pixels keeps the scale above zero in a tiny window. With 1000 by 600
  // pixels and two sides of 86 by 54 mm, the room is 950 by 570 and the scene 94 by 126 mm: the
  // width would allow 10.1 pixels per millimetre and the height 4.5, so ToFit takes 4.5.
  const QSizeF room = QSizeF(maximumViewportSize()).expandedTo({50, 50}) * kShare;
  double scale = zoom_ == Zoom::TrueSize ? logicalDpiX() / kMillimetresPerInch : room.width() / sceneRect().width();
  if (zoom_ == Zoom::ToFit) scale = std::min(scale, room.height() / sceneRect().height());
  if (draft_.isOpen()) setTransform(QTransform::fromScale(scale, scale));
}

void CardView::resizeEvent(QResizeEvent* event) {
  QGraphicsView::resizeEvent(event);
  applyZoom();
}

// Changing the tool also ends a drag, so a caller that wants one must set drag_ afterwards.
// toolDropped is sent even if no tool was held.
void CardView::setTool(std::optional<ItemKind> kind) {
  tool_ = kind;
  drag_.reset();
  viewport()->setCursor(kind ? Qt::CrossCursor : Qt::ArrowCursor);
  if (!kind) emit toolDropped();
}

void CardView::drawBackground(QPainter* painter, const QRectF& seen) {
  painter->fillRect(grown(seen, 1), kDesk);
  painter->setPen(Qt::black);
  if (!draft_.isOpen())
    return drawCaption(*painter, mapToScene(viewport()->rect()).boundingRect(), Qt::AlignCenter,
                       "Begin a new card layout (Ctrl+N), or open one (Ctrl+O).");
  for (int side = 0; side < draft_.layout().sides(); ++side) {
    const QRectF card = draft_.layout().card().translated(originOf(side));
    // The shadow is the card's rectangle moved by 3 pixels; the white side, drawn later as a scene
    // item, covers the rest of it.
    painter->fillRect(card.translated(pixels(3), pixels(3)), kDesk.darker(125));
    drawCaption(*painter, card.translated(0, -card.height() - pixels(3)), Qt::AlignHCenter | Qt::AlignBottom,
                side == 0 ? "Front" : "Back");
  }
}

void CardView::drawForeground(QPainter* painter, const QRectF&) {
  for (int side = 0; draft_.isOpen() && side < draft_.layout().sides(); ++side) {
    painter->save();
    // From here on, the painter works in the side's own millimetres, as the places in the layout
    // do.
    painter->translate(originOf(side));
    drawHelpers(*painter, side);
    if (side == draft_.selected().side) drawSelection(*painter);
    painter->restore();
  }
}

// What isn't printed: the bands' outlines, and items that would show nothing.
void CardView::drawHelpers(QPainter& painter, int side) const {
  const CardLayout& layout = draft_.layout();
  const bool hasPhoto = !CardPicture(draft_.sample().bytes(kPhotoField)).isEmpty();
  QList<QRectF> outlines{layout.bandPlace(side)};
  if (layout.bands[side].hasChild) outlines += layout.childPlace(side);
  painter.setRenderHint(QPainter::Antialiasing);
  for (const CardItem& item : layout.bands[side].items) {
    // A photo is blank when the sample user has none, whatever the item holds; an image is blank
    // when it has no picture of its own.
    const bool isBlank = item.isPhoto() ? !hasPhoto : item.kind == ItemKind::TQRImage && item.picture.isEmpty();
    if (isBlank) drawPlaceholder(painter, item.place, item.isPhoto());
    if (isBlank || (item.isText() && (!item.autoSize || item.kind == ItemKind::TQRExpr)))
      outlines += draft_.placeOf(item);
  }
  // Smoothing helps the placeholders but would blur the thin straight outlines.
  painter.setRenderHint(QPainter::Antialiasing, false);
  takeThinPen(painter, kHelper, Qt::DotLine);
  painter.drawRects(outlines);
}

void CardView::drawSelection(QPainter& painter) const {
  if (draft_.selected().what == Selection::Layout) return;
  takeThinPen(painter, kGuide);
  painter.drawLines(guides_);
  takeThinPen(painter, kSelected, Qt::DashLine);
  painter.drawRect(grown(selectedPlace(), pixels(2)));
  takeThinPen(painter, Qt::white);
  // The brush is set after the frame is drawn; any earlier, it would fill the frame and hide the
  // item.
  painter.setBrush(kSelected);
  for (const auto& [edges, at] : handles()) painter.drawRect(grown({at, at}, pixels(3.5)));
}

QRectF CardView::selectedPlace() const {
  Design design = draft_.design();
  if (design.hasItem()) return draft_.placeOf(design.item());
  const int side = design.selected.side;
  return design.selected.what == Selection::Child ? design.layout.childPlace(side) : design.layout.bandPlace(side);
}

// They stand outside, so that even a small item can be taken by its middle.
QList<std::pair<Qt::Edges, QPointF>> CardView::handles() const {
  Design design = draft_.design();
  if (!design.hasItem()) return {};
  // The corners come first in the list and handleAt takes the first hit, so on a small item, where
  // handles overlap, a corner wins over the middle of an edge.
  const QRectF box = grown(selectedPlace(), pixels(3));
  QList<std::pair<Qt::Edges, QPointF>> all{{Qt::BottomEdge | Qt::RightEdge, box.bottomRight()},
                                           {Qt::BottomEdge | Qt::LeftEdge, box.bottomLeft()},
                                           {Qt::TopEdge | Qt::RightEdge, box.topRight()},
                                           {Qt::TopEdge | Qt::LeftEdge, box.topLeft()}};
  if (keepsProportions(design.item())) return all;
  const QPointF middle = box.center();
  return all << std::pair(Qt::RightEdge, QPointF(box.right(), middle.y()))
             << std::pair(Qt::LeftEdge, QPointF(box.left(), middle.y()))
             << std::pair(Qt::BottomEdge, QPointF(middle.x(), box.bottom()))
             << std::pair(Qt::TopEdge, QPointF(middle.x(), box.top()));
}

Qt::Edges CardView::handleAt(QPoint pixel) const {
  const QPointF at = onSide(draft_.selected().side, pixel);
  for (const auto& [edges, handle] : handles())
    if (grown({handle, handle}, pixels(kReach)).contains(at)) return edges;
  return {};
}

std::optional<int> CardView::sideAt(QPoint pixel) const {
  for (int side = 0; draft_.isOpen() && side < draft_.layout().sides(); ++side)
    if (grown(draft_.layout().card(), pixels(kReach)).contains(onSide(side, pixel))) return side;
  return {};
}

// The foremost item; what is seen through an empty shape comes before that.
Selection CardView::selectionAt(QPoint pixel) const {
  const std::optional<int> side = sideAt(pixel);
  if (!side) return {};
  const QPointF at = onSide(*side, pixel);
  const CardBand& band = draft_.layout().bands[*side];
  std::optional<int> hollow;
  // The search runs from the last item to the first. A point well inside an unfilled shape doesn't
  // settle it: the first such shape is remembered and the search goes on below, while a point near
  // the outline takes the shape at once.
  for (int index = int(band.items.size()) - 1; index >= 0; --index) {
    const CardItem& item = band.items[index];
    const QRectF place = draft_.placeOf(item);
    if (!grown(place, pixels(2)).contains(at)) continue;
    const bool isHollow = item.kind == ItemKind::TQRShape && !item.background.isValid() &&
                          item.shape != ::Shape::HorizontalLine && item.shape != ::Shape::VerticalLine;
    if (isHollow && grown(place, -pixels(kReach)).contains(at))
      hollow = hollow.value_or(index);
    else
      return {Selection::Item, *side, hollow && place.contains(band.items[*hollow].place) ? *hollow : index};
  }
  if (hollow) return {Selection::Item, *side, *hollow};
  if (draft_.layout().bandPlace(*side).contains(at)) return {Selection::Band, *side};
  return band.hasChild && draft_.layout().childPlace(*side).contains(at) ? Selection{Selection::Child, *side}
                                                                         : Selection();
}

void CardView::showCursor(QPoint pixel) {
  if (tool_) return;
  const Qt::Edges edges = handleAt(pixel);
  const bool isOnItem = selectionAt(pixel).what == Selection::Item;
  // A handle comes before the item, in the same order as in a press, so the cursor tells what a
  // press would do.
  viewport()->setCursor(edges ? cursorOf(edges) : isOnItem ? Qt::SizeAllCursor : Qt::ArrowCursor);
}

void CardView::mousePressEvent(QMouseEvent* event) {
  const QPoint pixel = event->pos();
  const bool isLeft = event->button() == Qt::LeftButton;
  if (tool_ && isLeft) {
    // A click beside the card keeps the tool for another try, while a press of another button
    // drops it below.
    if (const std::optional<int> side = sideAt(pixel)) place(*side, pixel);
    return;
  }
  setTool({});
  // Handles are tested before the selection changes: they stand outside the item, so selecting
  // first would lose the very item they belong to.
  const Qt::Edges edges = handleAt(pixel);
  if (!edges) draft_.select(selectionAt(pixel));
  Design design = draft_.design();
  if (!isLeft || !design.hasItem()) return;
  drag_ = {pixel, design.item(), edges};
  // The drag starts from the place the handles surround, as placeOf gives it, rather than from the
  // one stored in the item.
  drag_->item.place = selectedPlace();
}

// A shape or picture can be drawn to its size in the same stroke.
void CardView::place(int side, QPoint pixel) {
  CardItem item = newItem(*tool_, Magnet(draft_.layout(), side, pixels(kReach)).point(onSide(side, pixel)));
  if (item.kind == ItemKind::TQRExpr) item.text = wholeName(draft_.fields());
  // The tool has to be used before this line, which empties tool_. When the band is full, the
  // click therefore ends in a beep with the tool already dropped.
  setTool({});
  if (draft_.layout().bands[side].items.size() >= CardLayout::kMostItems) return QApplication::beep();
  // The placing and the drag that may follow both go to the draft as "mouse". This call closes
  // whatever came before, and the release closes the stroke.
  draft_.endGesture();
  draft_.change(
      [&](Design& design) {
        // The size before the item is added is its index afterwards: with 2 items the new one gets
        // 2. The selection is set first because band() takes no side and goes by it.
        design.selected = {Selection::Item, side, int(design.layout.bands[side].items.size())};
        design.band().items += item;
      },
      "mouse");
  if (item.isText()) return emit editWanted();
  drag_ = {pixel, item, Qt::RightEdge | Qt::BottomEdge};
}

void CardView::mouseMoveEvent(QMouseEvent* event) {
  if (!drag_ || !event->buttons().testFlag(Qt::LeftButton)) return showCursor(event->pos());
  // The drag begins once the pointer is 5 pixels away, counted across plus down, so 3 right and 2
  // down is enough. Until then a shaky click changes nothing, and once begun it stays so even back
  // at the start.
  drag_->hasBegun |= (event->pos() - drag_->start).manhattanLength() >= kReach;
  if (drag_->hasBegun) drag(event->pos());
}

void CardView::drag(QPoint pixel) {
  const int side = draft_.selected().side;
  Magnet magnet(draft_.layout(), side, pixels(kReach));
  // Each move starts again from the item as it was at the press, so snapping and limits don't add
  // up along the way.
  CardItem item = drag_->item;
  if (drag_->edges)
    resizeItem(item, drag_->edges, magnet.point(onSide(side, pixel)), draft_.layout().card());
  else
    item.place.moveTopLeft(magnet.corner(item.place.translated(mapToScene(pixel) - mapToScene(drag_->start))));
  guides_ = magnet.guides();
  draft_.change(
      [&](Design& design) {
        // The selection may no longer be an item by now, and item() needs one.
        if (design.hasItem()) design.item() = item;
      },
      "mouse");
}

void CardView::mouseReleaseEvent(QMouseEvent* event) {
  drag_.reset();
  guides_.clear();
  draft_.endGesture();
  showCursor(event->pos());
  viewport()->update();
}

void CardView::mouseDoubleClickEvent(QMouseEvent* event) {
  const Selection hit = selectionAt(event->pos());
  // Qt sends a double click in place of the second press. Unless it hits the item already
  // selected, it is handled as a press, so quick clicks still place or select.
  if (tool_ || hit.what != Selection::Item || hit != draft_.selected()) return mousePressEvent(event);
  if (event->button() == Qt::LeftButton) emit editWanted();
}

void CardView::keyPressEvent(QKeyEvent* event) {
  static const QHash<int, QPointF> arrows{
      {Qt::Key_Left, {-1, 0}}, {Qt::Key_Right, {1, 0}}, {Qt::Key_Up, {0, -1}}, {Qt::Key_Down, {0, 1}}};
  const int key = event->key();
  // Keys are ignored during a drag, because its next move would overwrite what they changed.
  if (drag_) return;
  // The first Escape drops the tool and keeps the selection; the next one clears the selection.
  if (key == Qt::Key_Escape) return tool_ ? setTool({}) : draft_.select({});
  if (!draft_.design().hasItem()) return QGraphicsView::keyPressEvent(event);
  if (arrows.contains(key)) return nudge(arrows[key], event->modifiers());
  if (key == Qt::Key_Return || key == Qt::Key_Enter) return emit editWanted();
  if (key != Qt::Key_Delete) return QGraphicsView::keyPressEvent(event);
  draft_.change([](Design& design) {
    design.band().items.removeAt(design.selected.index);
    // After the removal the index would point at the following item or past the end, so the band
    // is selected instead.
    design.selected = {Selection::Band, design.selected.side};
  });
}

void CardView::nudge(QPointF direction, Qt::KeyboardModifiers modifiers) {
  // A key press moves by half a millimetre, or by 0.1 with Ctrl. With Shift as well, Right moves
  // the item's right edge by 0.1 mm and leaves its top left corner to resizeItem.
  const QPointF step = direction * (modifiers & Qt::ControlModifier ? 0.1 : 0.5);
  draft_.change(
      [&](Design& design) {
        CardItem& item = design.item();
        const QRectF card = design.layout.card();
        if (modifiers & Qt::ShiftModifier)
          resizeItem(item, step.x() != 0 ? Qt::RightEdge : Qt::BottomEdge, item.place.bottomRight() + step, card);
        else
          item.place = keptWithin(item.place.translated(step), card);
      },
      "keys");
}
