/*
 * Writes pages as RTF in which each line of marks becomes a paragraph placed by tab stops.
 * writeRtf opens a section per page, takes the lines from linesOf, and passes `bottom` from
 * paragraph to paragraph, so that each knows how much space to leave above itself. Pictures go
 * into frames positioned on the page and take no part in that reckoning. All measures are turned
 * from millimetres into twips.
 */
#include <QBuffer>
#include <QImageReader>

#include "reports/output/Writers.h"

namespace {

// A twip is a twentieth of a point: 25.4 mm are 72 points and so 1440 twips.
int twips(double millimetres) {
  return qRound(millimetres / kMillimetresPerPoint * 20);
}

QString escaped(const QString& text) {
  QString plain;
  for (const QChar letter : text) {
    if (letter.unicode() > 126)
      plain += QString("{\\u%1?}").arg(qint16(letter.unicode()));
    else if (letter == '\\' || letter == '{' || letter == '}')
      plain += QString('\\') + letter;
    else
      plain += letter;
  }
  return plain;
}

// Positions count from the edge of the paper, which works because all margins are 0.
QString tabStop(const PageMark& mark) {
  if (mark.kind == PageMark::Kind::Lamp || mark.alignment == Qt::AlignHCenter)
    return QString("\\tqc\\tx%1").arg(twips(mark.place.center().x()));
  if (mark.alignment == Qt::AlignRight) return QString("\\tqr\\tx%1").arg(twips(mark.place.right()));
  return QString("\\tx%1").arg(twips(mark.place.left()));
}

// In a frame of its own, so that it doesn't push the lines beside it down.
QString picture(const PageMark& mark) {
  QBuffer jpeg;
  jpeg.setData(mark.jpeg);
  // Reads only the size from the JPEG, without decoding the picture.
  const QSize dots = QImageReader(&jpeg, "JPEG").size();
  return QString(
             "\\pard\\phpg\\pvpg\\posx%1\\posy%2\\absw%3\\wrapthrough"
             "{\\pict\\jpegblip\\picw%5\\pich%6\\picwgoal%3\\pichgoal%4\n")
             .arg(twips(mark.place.left()))
             .arg(twips(mark.place.top()))
             .arg(twips(mark.place.width()))
             .arg(twips(mark.place.height()))
             .arg(dots.width())
             .arg(dots.height()) +
         QString::fromLatin1(mark.jpeg.toHex()) + "}\\par\n";
}

// Yellow is the one colour that the file knows; the backgrounds of a card are left out.
bool isHighlighted(const PageMark& mark, const Page& page) {
  return std::ranges::any_of(page.marks, [&](const PageMark& shade) {
    return shade.kind == PageMark::Kind::Shade && shade.colour == qRgb(255, 255, 0) &&
           shade.place.contains(mark.place.center());
  });
}

// A paragraph of the exact height of the line, so that the page breaks where it did.
QString paragraph(const MarkLine& line, const Page& page, double& bottom) {
  QString pictures, stops, texts;
  QRectF place;
  for (const PageMark* mark : line) {
    if (mark->kind == PageMark::Kind::Picture) {
      pictures += picture(*mark);
      continue;
    }
    place |= mark->place;
    stops += tabStop(*mark);
    // RTF counts letter sizes in half points, so 10 points give \fs20. The text is appended after
    // the last arg(), or a `%1` in it would be replaced.
    texts += QString("\\tab{\\fs%1%2%3%4%5 ")
                 .arg(qRound(mark->font.points * 2))
                 .arg(mark->font.bold ? "\\b" : "", mark->font.italic ? "\\i" : "", mark->font.underline ? "\\ul" : "",
                      isHighlighted(*mark, page) ? "\\highlight1" : "") +
             escaped(mark->kind == PageMark::Kind::Lamp ? lampLetter(*mark) : mark->text) + '}';
  }
  if (texts.isEmpty()) return pictures;
  // With `bottom` at 20 and a line from 25 to 30 mm, 5 mm go above it and its height is 5 mm; the
  // minus after \sl makes that exact. A line that starts above `bottom` is moved down to it, as
  // space above can't be negative.
  const double top = std::max(place.top(), bottom), height = std::max(place.bottom() - top, 1.0);
  const QString spacing = QString("\\pard\\sb%1\\sl-%2\\slmult0").arg(twips(top - bottom)).arg(twips(height));
  bottom = top + height;
  return pictures + spacing + stops + texts + "\\par\n";
}

}  // namespace

void writeRtf(QIODevice& device, const NextPage& next) {
  device.write(
      QString("{\\rtf1\\ansi\\deff0\\uc1{\\fonttbl{\\f0\\fswiss %1;}}{\\colortbl;\\red255\\green255\\blue0;}\n")
          .arg(PageFont::kFamily)
          .toLatin1());
  for (bool isFirst = true; const std::optional<Page> page = next(); isFirst = false) {
    // The first page also sets the paper of the whole document. arg() follows append(), so the
    // same two sizes fill both parts.
    QString text = QString(isFirst ? "\\paperw%1\\paperh%2\\margl0\\margr0\\margt0\\margb0" : "\\sect")
                       .append("\\sectd\\pgwsxn%1\\pghsxn%2\\marglsxn0\\margrsxn0\\margtsxn0\\margbsxn0\n")
                       .arg(twips(page->size.width()))
                       .arg(twips(page->size.height()));
    double bottom = 0;
    for (const MarkLine& line : linesOf(*page)) text += paragraph(line, *page, bottom);
    device.write(text.toLatin1());
  }
  device.write("}\n");
}
