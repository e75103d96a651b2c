#pragma once

#include <QByteArray>
#include <QColor>
#include <QRectF>
#include <QStringList>
#include <vector>

class QDataStream;
class QPainter;

// All places and sizes on a page are millimetres, from its top left corner.
inline constexpr double kMillimetresPerInch = 25.4;
inline constexpr double kMillimetresPerPoint = kMillimetresPerInch / 72;

namespace Paper {
inline constexpr QSizeF A4{210, 297}, Letter{215.9, 279.4}, LetterLandscape{279.4, 215.9};
}

struct PageFont {
  static constexpr const char* kFamily = "Liberation Sans";

  double points = 10;
  bool bold = false, italic = false, underline = false;
  QString family = {};  // empty: the reports' own

  bool operator==(const PageFont&) const = default;
  QString name() const { return family.isEmpty() ? kFamily : family; }
  double lineHeight() const { return points * kMillimetresPerPoint * 1.3; }
  double baseline() const { return points * kMillimetresPerPoint * 0.98; }  // below the top of a line
  double width(QStringView text) const;
  QStringList wrapped(const QString& text, double width) const;  // at blanks where it can, and at line breaks
};

// One thing that is drawn.
struct PageMark {
  enum class Kind : quint8 {
    Text,     // one line that fits its place
    Line,     // from the top left to the bottom right corner
    Frame,    // the outline of its place
    Shade,    // its place, filled
    Oval,     // the outline of the ellipse in its place
    Disc,     // that ellipse, filled
    Lamp,     // a circle in the middle of its place
    Picture,  // stretched over its place
  };
  static constexpr double kLampDiameter = 2.4, kLineWidth = 0.2;

  Kind kind = Kind::Text;
  QRectF place = {};
  QString text = {};
  PageFont font = {};
  Qt::AlignmentFlag alignment = Qt::AlignLeft;
  bool lit = false;
  QRgb colour = qRgb(0, 0, 0);
  QByteArray jpeg = {};

  double textLeft() const;  // where the first letter begins
  QRectF lampCircle() const;
};

// What preview, paper and saved files all show.
struct Page {
  QSizeF size = Paper::A4;
  std::vector<PageMark> marks = {};
};

// The painter's unit is the millimetre.
void paintPage(QPainter& painter, const Page& page);

QDataStream& operator<<(QDataStream& stream, const Page& page);
QDataStream& operator>>(QDataStream& stream, Page& page);
