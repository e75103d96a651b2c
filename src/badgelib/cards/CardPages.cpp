/*
 * Turns a layout and a user's row into marks on a page, and the pages into a print job. For an
 * item, addItem settles the place with shownPlace and then adds the marks from the background up,
 * because later marks cover earlier ones. Field values and photos are taken from the row at that
 * moment, so the layout itself holds nothing of the user. cardJob wraps this in a function that
 * makes one page for each side.
 */
#include "badgelib/cards/CardPages.h"

#include <QRegularExpression>

#include "badgelib/cards/Expression.h"

namespace {

using Kind = PageMark::Kind;
using Marks = std::vector<PageMark>;

QString textOf(const CardItem& item, const Row& user) {
  return item.kind == ItemKind::TQRExpr ? Expression(item.text).valueFor(user) : item.text;
}

CardPicture pictureOf(const CardItem& item, const Row& user) {
  // A photo item ignores its own picture: the bytes come from the user's row, and a row without a
  // usable photo gives an empty picture.
  return item.isPhoto() ? CardPicture(user.bytes(kPhotoField)) : item.picture;
}

// It grows from the side that it is aligned to.
QRectF aroundText(const CardItem& item, const QString& text, const QRectF& card) {
  // Blank text has no extent to follow, so the item keeps the place it was given.
  if (text.trimmed().isEmpty()) return item.place;
  // Lines wrap at the card's width, not at the item's, since the item is to follow its text.
  const QStringList lines = item.font.wrapped(text, card.width());
  double width = 0;
  for (const QString& line : lines) width = std::max(width, item.font.width(line));
  // With a place from 10 to 30 and a text 30 wide, left alignment starts at 10, right alignment at
  // 0 so that the right edge stays at 30, and centring at 5.
  const double share = item.alignment == Qt::AlignLeft ? 0 : item.alignment == Qt::AlignRight ? 1 : 0.5;
  return {item.place.left() + share * (item.place.width() - width), item.place.top(), width,
          lines.size() * item.font.lineHeight()};
}

QRectF aroundPicture(const CardItem& item, const CardPicture& picture) {
  if (picture.isEmpty()) return item.place;
  // Sizing itself goes before stretching. The result may be larger than the card; shownPlace
  // bounds it afterwards.
  if (item.autoSize) return {item.place.topLeft(), picture.naturalSize()};
  if (item.kind != ItemKind::TmZeltUserImage || !item.stretch) return item.place;
  // The place shrinks to the picture, so that frames lie close around it: a square picture in a
  // place of 20 x 30 takes 20 x 20, from the same top left corner.
  return {item.place.topLeft(), picture.naturalSize().scaled(item.place.size(), Qt::KeepAspectRatio)};
}

void addLine(Marks& marks, QPointF from, QPointF to, const QColor& colour) {
  marks.push_back({.kind = Kind::Line, .place = {from, to}, .colour = colour.rgb()});
}

void addFrames(Marks& marks, const QRectF& place, Frames frames, const QColor& colour = Qt::black) {
  if (frames & Qt::LeftEdge) addLine(marks, place.topLeft(), place.bottomLeft(), colour);
  if (frames & Qt::TopEdge) addLine(marks, place.topLeft(), place.topRight(), colour);
  if (frames & Qt::RightEdge) addLine(marks, place.topRight(), place.bottomRight(), colour);
  if (frames & Qt::BottomEdge) addLine(marks, place.bottomLeft(), place.bottomRight(), colour);
}

void addBackground(Marks& marks, const QRectF& place, const QColor& colour, Kind kind = Kind::Shade) {
  if (colour.isValid()) marks.push_back({.kind = kind, .place = place, .colour = colour.rgb()});
}

// A single line needs no height; of several, the last must have most of it. No word is broken.
bool hasRoom(const PageFont& font, const QString& text, QSizeF room) {
  const qsizetype lines = font.wrapped(text, room.width()).size();
  const QStringList words = text.split(QRegularExpression("\\s"));
  // With three lines of height 5 and a baseline at 4, a room of 14 is enough, though the full
  // lines would take 15.
  return lines == 1 ||
         ((lines - 1) * font.lineHeight() + font.baseline() <= room.height() &&
          std::ranges::all_of(words, [&](const QString& word) { return font.width(word) <= room.width(); }));
}

// A name is never cut: the letters get smaller until all words have room.
void addText(Marks& marks, const CardItem& item, const QRectF& place, const QString& text) {
  // A copy, so the layout keeps its size. Each step takes off 4 percent, 10 points becoming 9.6
  // and then 9.216. The lower limit ends the loop even when the text still has no room.
  PageFont font = item.font;
  while (font.points > CardItem::kLeastPoints && !hasRoom(font, text, place.size())) font.points *= 0.96;
  QRectF line(place.topLeft(), QSizeF(place.width(), font.lineHeight()));
  for (const QString& words : font.wrapped(text, place.width())) {
    // An empty line leaves no mark, but the step down after it keeps its height free.
    if (!words.isEmpty())
      marks.push_back(
          {.place = line, .text = words, .font = font, .alignment = item.alignment, .colour = item.colour.rgb()});
    line.translate(0, line.height());
  }
}

void addShape(Marks& marks, const CardItem& item, const QRectF& place) {
  const bool isRound = item.shape == Shape::Circle;
  const QPointF middle = place.center();
  // A circle gets a disc, as a shaded rectangle would show at its corners.
  addBackground(marks, place, item.background, isRound ? Kind::Disc : Kind::Shade);
  switch (item.shape) {
    case Shape::Rectangle:
    case Shape::Circle:
      return marks.push_back({.kind = isRound ? Kind::Oval : Kind::Frame, .place = place, .colour = item.colour.rgb()});
    case Shape::VerticalLine:
      return addLine(marks, {middle.x(), place.top()}, {middle.x(), place.bottom()}, item.colour);
    case Shape::HorizontalLine:
      return addLine(marks, {place.left(), middle.y()}, {place.right(), middle.y()}, item.colour);
    case Shape::TopAndBottom:
      return addFrames(marks, place, Qt::TopEdge | Qt::BottomEdge, item.colour);
    case Shape::RightAndLeft:
      return addFrames(marks, place, Qt::LeftEdge | Qt::RightEdge, item.colour);
  }
}

// One that isn't stretched has its own size, and is cut where it reaches beyond the place. Nobody is known by a
// squeezed face, so a photo keeps its proportions.
void addPicture(Marks& marks, const CardItem& item, const QRectF& place, const CardPicture& picture) {
  // Here `whole` is where the full picture would lie, `seen` what the place shows of it, and
  // `part` the same area in the picture's dots. An unstretched, centred picture of 96 x 96 dots is
  // 25.4 mm wide; in a place 12.7 wide and 25.4 high it begins 6.35 to the left, and dots 24 to 72
  // across are used.
  QRectF whole = place;
  if (!picture.isEmpty()) {
    const QSizeF natural = picture.naturalSize();
    if (!item.stretch) whole.setSize(natural);
    if (item.stretch && item.isPhoto()) whole.setSize(natural.scaled(place.size(), Qt::KeepAspectRatio));
  }
  // A stretched photo may be narrower or lower than its place, and is centred even when `centre`
  // is off.
  if (item.centre || item.stretch) whole.moveCenter(place.center());
  const QRectF seen = whole & place;
  const double across = picture.dots().width() / whole.width(), down = picture.dots().height() / whole.height();
  const QRectF part = QTransform::fromScale(across, down).mapRect(seen.translated(-whole.topLeft()));
  // Rounding may push the part a dot beyond the picture, so it is cut to the dots there are. An
  // empty or unreadable picture gives no bytes, and then a background appears just for a stretched
  // item.
  const QByteArray jpeg = picture.printable(part.toRect() & QRect({}, picture.dots()), seen.size());
  if (!jpeg.isEmpty())
    marks.push_back({.kind = Kind::Picture, .place = seen, .jpeg = jpeg});
  else if (item.stretch)
    addBackground(marks, place, item.background);
}

void addItem(Marks& marks, const CardItem& item, const Row& user, const QRectF& card) {
  // Background, content and frames share this one place, so they agree when the item sizes itself.
  const QRectF place = shownPlace(item, user, card);
  if (item.kind == ItemKind::TQRShape) return addShape(marks, item, place);
  if (item.isText()) {
    addBackground(marks, place, item.background);
    addText(marks, item, place, textOf(item, user));
  } else {
    addPicture(marks, item, place, pictureOf(item, user));
  }
  addFrames(marks, place, item.frames);
}

}  // namespace

QRectF shownPlace(const CardItem& item, const Row& user, const QRectF& card) {
  if (!item.isText()) return keptWithin(aroundPicture(item, pictureOf(item, user)), card);
  // A text of fixed size stays where the layout has it; addText fits the letters to the place
  // instead.
  return item.autoSize ? keptWithin(aroundText(item, textOf(item, user), card), card) : item.place;
}

// The bands' frames come last: a background would hide them.
Page cardPage(const CardLayout& layout, int side, const Row& user) {
  const CardBand& band = layout.bands[side];
  Page page{.size = layout.card().size()};
  for (const CardItem& item : band.items) addItem(page.marks, item, user, layout.card());
  addFrames(page.marks, layout.bandPlace(side), band.frames);
  if (band.hasChild) addFrames(page.marks, layout.childPlace(side), band.childFrames);
  return page;
}

PageJob cardJob(const CardLayout& layout, const Row& user, const QString& title) {
  // Layout and user are captured as copies, so later edits by the caller don't reach the job.
  const auto make = [layout, user](LongJob::Worker&, PageFile& pages) {
    for (int side = 0; side < layout.sides(); ++side) pages.append(cardPage(layout, side, user));
  };
  // However its size was typed: the printer takes cards upright.
  const QSizeF card = layout.card().size();
  // A landscape card of 85.6 x 54 asks for Custom.54x85.6mm, just as the upright one does.
  const QString media = QString("media=Custom.%1x%2mm")
                            .arg(std::min(card.width(), card.height()))
                            .arg(std::max(card.width(), card.height()));
  QStringList options{"-o", media, "-o", "print-scaling=none"};
  // Its back belongs on the same card, whatever was chosen for reports. Of two options lp takes the last.
  if (layout.isTwoSided)
    options << "-o" << (card.width() > card.height() ? "sides=two-sided-short-edge" : "sides=two-sided-long-edge");
  return {.title = title,
          .make = make,
          .printOptions = options,
          .withoutPrinter = "Card Layout options will not work. ",
          .showsWholePage = true};
}
