/*
 * Builds strips of a page from marks and other strips. Each add function places marks relative to
 * the band's top, raises `height` to hold them and returns the lower end, which a caller can use
 * as the next position. stacked joins finished bands and puts in the headings they need.
 */
#include "reports/pages/Band.h"

double Band::add(const PageMark& mark) {
  marks.push_back(mark);
  height = std::max(height, mark.place.bottom());
  return mark.place.bottom();
}

double Band::addText(QPointF at, double width, const QString& text, PageFont font, Qt::AlignmentFlag alignment) {
  for (const QString& line : font.wrapped(text, width)) {
    const QRectF place(at, QSizeF(width, font.lineHeight()));
    // An empty line leaves no mark but still takes its height.
    if (!line.isEmpty()) add({.place = place, .text = line, .font = font, .alignment = alignment});
    at.setY(place.bottom());
  }
  height = std::max(height, at.y());
  return at.y();
}

double Band::addLamp(QPointF at, double width, bool lit) {
  return add({.kind = PageMark::Kind::Lamp, .place = {at, QSizeF(width, PageFont().lineHeight())}, .lit = lit});
}

double Band::addRule(QPointF at, double width) {
  return add({.kind = PageMark::Kind::Line, .place = {at, QSizeF(width, 0)}});
}

double Band::add(const Band& other, QPointF at) {
  for (const PageMark& mark : other.marks) marks.emplace_back(mark).place.translate(at);
  height = std::max(height, at.y() + other.height);
  return at.y() + other.height;
}

void Band::addHeadings(const Headings& wanted, const Headings& above) {
  // Everything from the first difference on is added: after {A, B}, a band with {A, C} gets only
  // C, but one with {D, B} gets both. Pointers are compared, so bands must share the same heading
  // object, not an equal one.
  for (auto heading = std::ranges::mismatch(wanted, above).in1; heading != wanted.end(); ++heading)
    add(**heading, {0, height});
}

Band stacked(const Bands& bands) {
  Band all;
  Headings above;
  for (const Band& band : bands) {
    all.addHeadings(band.headings, above);
    all.add(band, {0, all.height});
    above = band.headings;
  }
  return all;
}
