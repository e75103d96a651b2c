/*
 * Measures, wraps, paints and stores the marks of a page. Widths come from one large design size
 * and are scaled to millimetres, and painting scales the same font in the same way, so wrapping
 * and drawing agree. paintPage goes through the marks in order, so later ones cover earlier ones.
 * The two stream operators save and restore a page field by field.
 */
#include "reports/pages/Page.h"

#include <QDataStream>
#include <QFontMetricsF>
#include <QImage>
#include <QPainter>
#include <array>

namespace {

// Letters are measured and drawn at one large size and then scaled, so that they take the same room on every device.
constexpr int kDesignSize = 256;

// Widths are added up letter by letter, so kerning would make the drawn text differ from its
// measure. Hinting would keep the letters from scaling evenly.
QFont designFont(const PageFont& face) {
  QFont font(face.name());
  font.setPixelSize(kDesignSize);
  font.setBold(face.bold);
  font.setItalic(face.italic);
  font.setUnderline(face.underline);
  font.setKerning(false);
  font.setHintingPreference(QFont::PreferNoHinting);
  font.setStyleHint(QFont::SansSerif);
  return font;
}

double scaleOf(const PageFont& font) {
  return font.points * kMillimetresPerPoint / kDesignSize;
}

using Widths = QHash<QChar, double>;

// The index is 0 for plain, 1 for bold, 2 for italic and 3 for both; underlining doesn't change a
// width. Each thread has its own tables, so no lock is needed.
Widths& knownWidths(const PageFont& font) {
  thread_local std::array<Widths, 4> own;
  thread_local std::map<QString, std::array<Widths, 4>> others;
  return (font.family.isEmpty() ? own : others[font.family])[font.bold + 2 * font.italic];
}

double designWidth(QChar letter, const PageFont& font) {
  // Half of a surrogate pair can't be measured alone, so each half counts as 0.6 of the letter
  // size.
  if (letter.isSurrogate()) return kDesignSize * 0.6;
  Widths& known = knownWidths(font);
  auto found = known.constFind(letter);
  if (found == known.cend()) found = known.insert(letter, QFontMetricsF(designFont(font)).horizontalAdvance(letter));
  return *found;
}

// How many letters go on the first line; at least one.
qsizetype firstLine(const PageFont& font, QStringView text, double width) {
  qsizetype afterBlank = 0;
  // With letters of 2 mm and a width of 9, `ab cde` runs over at the d and breaks after the blank,
  // giving 3; `abcdef` has no blank and breaks before the e, giving 4. A blank itself never causes
  // a break, as wrapped() cuts it from the end. A surrogate pair isn't split.
  for (qsizetype i = 0; i < text.size(); ++i) {
    width -= font.width(text.sliced(i, 1));
    if (text[i] == ' ')
      afterBlank = i + 1;
    else if (width < 0 && i > 0 && !text[i].isLowSurrogate())
      return afterBlank > 0 ? afterBlank : i;
  }
  return text.size();
}

// Uses the font that paintPage has set on the painter. The origin is the left end of the baseline.
void paintText(QPainter& painter, const PageMark& mark) {
  const QTransform before = painter.transform();
  painter.translate(mark.textLeft(), mark.place.top() + mark.font.baseline());
  painter.scale(scaleOf(mark.font), scaleOf(mark.font));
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
    case PageMark::Kind::Oval:
      return painter.drawEllipse(mark.place);
    case PageMark::Kind::Disc:
      painter.setPen(Qt::NoPen);
      painter.setBrush(colour);
      return painter.drawEllipse(mark.place);
    case PageMark::Kind::Lamp:
      return painter.drawEllipse(mark.lampCircle());
    case PageMark::Kind::Picture:
      return painter.drawImage(mark.place, QImage::fromData(mark.jpeg, "JPEG"));
  }
}

}  // namespace

double PageFont::width(QStringView text) const {
  double sum = 0;
  for (const QChar letter : text) sum += designWidth(letter, *this);
  return sum * scaleOf(*this);
}

QStringList PageFont::wrapped(const QString& text, double width) const {
  QStringList lines;
  for (QString paragraph : QString(text).remove('\r').split('\n')) {
    for (QChar& letter : paragraph)
      if (letter < ' ') letter = ' ';
    QStringView rest(paragraph);
    // Runs at least once, so an empty paragraph gives one empty line. The extra 0.01 mm keeps a
    // text from wrapping when rounding makes it slightly wider than a column of just its width.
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

// In a place from 20 to 120 mm, a text 40 mm wide starts at 80 when aligned right and at 50 when
// centred. If it is wider than its place, `spare` is negative and it sticks out on the left, or on
// both sides.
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
  const PageFont* font = nullptr;
  for (const PageMark& mark : page.marks) {
    // The font is set only when it differs from that of the previous text. The pointer leads into
    // page.marks, which doesn't change here.
    if (mark.kind == PageMark::Kind::Text && (!font || *font != mark.font)) {
      font = &mark.font;
      painter.setFont(designFont(*font));
    }
    paintMark(painter, mark);
  }
  painter.restore();
}

// The order of the fields is the format: a change here needs the same change in the operator
// below, and pages stored earlier can't be read any more.
QDataStream& operator<<(QDataStream& stream, const Page& page) {
  stream << page.size << quint32(page.marks.size());
  for (const PageMark& mark : page.marks)
    stream << mark.kind << mark.place << mark.text << mark.font.points << mark.font.bold << mark.font.italic
           << mark.font.underline << mark.font.family << mark.alignment << mark.lit << mark.colour << mark.jpeg;
  return stream;
}

QDataStream& operator>>(QDataStream& stream, Page& page) {
  quint32 count = 0;
  stream >> page.size >> count;
  page.marks.clear();
  // Stops at the first failed read, whatever `count` says. The last mark may then be incomplete,
  // so the caller must look at the stream's status before using the page.
  while (count-- > 0 && stream.status() == QDataStream::Ok) {
    PageMark& mark = page.marks.emplace_back();
    stream >> mark.kind >> mark.place >> mark.text >> mark.font.points >> mark.font.bold >> mark.font.italic >>
        mark.font.underline >> mark.font.family >> mark.alignment >> mark.lit >> mark.colour >> mark.jpeg;
  }
  return stream;
}
