#include "reports/pages/Page.h"

#include <QDataStream>
#include <QFontMetricsF>
#include <QImage>
#include <QPainter>

namespace {

// Letters are measured and drawn at one large size and then scaled, so that they take the same room on every device.
constexpr int kDesignSize = 256;

QFont designFont(bool bold) {
  QFont font(PageFont::kFamily);
  font.setPixelSize(kDesignSize);
  font.setBold(bold);
  font.setKerning(false);
  font.setHintingPreference(QFont::PreferNoHinting);
  font.setStyleHint(QFont::SansSerif);
  return font;
}

double scaleOf(const PageFont& font) {
  return font.points * kMillimetresPerPoint / kDesignSize;
}

double designWidth(QChar letter, bool bold) {
  if (letter.isSurrogate()) return kDesignSize * 0.6;
  thread_local QHash<QChar, double> known[2];
  auto found = known[bold].constFind(letter);
  if (found == known[bold].cend())
    found = known[bold].insert(letter, QFontMetricsF(designFont(bold)).horizontalAdvance(letter));
  return *found;
}

// How many letters go on the first line; at least one.
qsizetype firstLine(const PageFont& font, QStringView text, double width) {
  qsizetype afterBlank = 0;
  for (qsizetype i = 0; i < text.size(); ++i) {
    width -= font.width(text.sliced(i, 1));
    if (text[i] == ' ')
      afterBlank = i + 1;
    else if (width < 0 && i > 0 && !text[i].isLowSurrogate())
      return afterBlank > 0 ? afterBlank : i;
  }
  return text.size();
}

void paintText(QPainter& painter, const PageMark& mark) {
  const QTransform before = painter.transform();
  painter.translate(mark.textLeft(), mark.place.top() + mark.font.baseline());
  painter.scale(scaleOf(mark.font), scaleOf(mark.font));
  if (painter.font().bold() != mark.font.bold) painter.setFont(designFont(mark.font.bold));
  painter.drawText(QPointF(), mark.text);
  painter.setTransform(before);
}

void paintMark(QPainter& painter, const PageMark& mark) {
  const QColor colour(mark.colour);
  painter.setPen(QPen(colour, PageMark::kLineWidth));
  painter.setBrush(mark.lit ? QBrush(colour) : QBrush());
  switch (mark.kind) {
    case PageMark::Kind::Text:
      return paintText(painter, mark);
    case PageMark::Kind::Line:
      return painter.drawLine(mark.place.topLeft(), mark.place.bottomRight());
    case PageMark::Kind::Frame:
      return painter.drawRect(mark.place);
    case PageMark::Kind::Shade:
      return painter.fillRect(mark.place, colour);
    case PageMark::Kind::Lamp:
      return painter.drawEllipse(mark.lampCircle());
    case PageMark::Kind::Picture:
      return painter.drawImage(mark.place, QImage::fromData(mark.jpeg, "JPEG"));
  }
}

}  // namespace

double PageFont::width(QStringView text) const {
  double sum = 0;
  for (const QChar letter : text) sum += designWidth(letter, bold);
  return sum * scaleOf(*this);
}

QStringList PageFont::wrapped(const QString& text, double width) const {
  QStringList lines;
  for (QString paragraph : QString(text).remove('\r').split('\n')) {
    for (QChar& letter : paragraph)
      if (letter < ' ') letter = ' ';
    QStringView rest(paragraph);
    do {
      const qsizetype length = firstLine(*this, rest, width + 0.01);
      QStringView line = rest.first(length);
      while (line.endsWith(' ')) line.chop(1);
      lines += line.toString();
      rest = rest.sliced(length);
    } while (!rest.isEmpty());
  }
  return lines;
}

double PageMark::textLeft() const {
  if (alignment == Qt::AlignLeft) return place.left();
  const double spare = place.width() - font.width(text);
  return place.left() + (alignment == Qt::AlignRight ? spare : spare / 2);
}

QRectF PageMark::lampCircle() const {
  QRectF circle(0, 0, kLampDiameter, kLampDiameter);
  circle.moveCenter(place.center());
  return circle;
}

void paintPage(QPainter& painter, const Page& page) {
  painter.save();
  painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
  painter.setFont(designFont(false));
  for (const PageMark& mark : page.marks) paintMark(painter, mark);
  painter.restore();
}

QDataStream& operator<<(QDataStream& stream, const Page& page) {
  stream << page.size << quint32(page.marks.size());
  for (const PageMark& mark : page.marks)
    stream << mark.kind << mark.place << mark.text << mark.font.points << mark.font.bold << mark.alignment << mark.lit
           << mark.colour << mark.jpeg;
  return stream;
}

QDataStream& operator>>(QDataStream& stream, Page& page) {
  quint32 count = 0;
  stream >> page.size >> count;
  page.marks.clear();
  while (count-- > 0 && stream.status() == QDataStream::Ok) {
    PageMark& mark = page.marks.emplace_back();
    stream >> mark.kind >> mark.place >> mark.text >> mark.font.points >> mark.font.bold >> mark.alignment >>
        mark.lit >> mark.colour >> mark.jpeg;
  }
  return stream;
}
