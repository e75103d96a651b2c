#include "reports/pages/Band.h"

double Band::add(const PageMark& mark) {
  marks.push_back(mark);
  height = std::max(height, mark.place.bottom());
  return mark.place.bottom();
}

double Band::addText(QPointF at, double width, const QString& text, PageFont font, Qt::AlignmentFlag alignment) {
  for (const QString& line : font.wrapped(text, width)) {
    const QRectF place(at, QSizeF(width, font.lineHeight()));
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

Band stacked(const Bands& bands) {
  Band all;
  const Band* headings = nullptr;
  for (const Band& band : bands) {
    if (band.headings && band.headings.get() != headings) all.add(*band.headings, {0, all.height});
    headings = band.headings.get();
    all.add(band, {0, all.height});
  }
  return all;
}
