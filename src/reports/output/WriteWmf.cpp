/*
 * Builds a placeable Windows metafile in memory, one per page. Metafile turns each mark into
 * records, and bytes() puts the headers in front at the end, because they hold sizes that are
 * known only then. Records refer to pens, brushes and fonts by their place in a table, so the
 * class must foresee where each new object lands. Between marks, Pen, NoBrush and the current font
 * are always the selected objects.
 */
#include <QBuffer>
#include <QImage>
#include <numeric>

#include "reports/output/Writers.h"

namespace {

// Coordinates are signed 16-bit numbers, so at this scale a page can reach about 577 mm.
constexpr int kUnitsPerInch = 1440;
constexpr QRgb kBlack = qRgb(0, 0, 0);

enum Function : quint16 {
  End = 0x0000,
  SetBackgroundMode = 0x0102,
  SetMapMode = 0x0103,
  SelectObject = 0x012D,
  SetTextAlign = 0x012E,
  DeleteObject = 0x01F0,
  SetTextColour = 0x0209,
  SetWindowOrigin = 0x020B,
  SetWindowExtent = 0x020C,
  LineTo = 0x0213,
  MoveTo = 0x0214,
  CreatePen = 0x02FA,
  CreateFont = 0x02FB,
  CreateBrush = 0x02FC,
  Ellipse = 0x0418,
  Rectangle = 0x041B,
  TextOut = 0x0521,
  StretchBitmap = 0x0F43,
};

int units(double millimetres) {
  return qRound(millimetres / kMillimetresPerInch * kUnitsPerInch);
}

// Each value becomes two bytes, the low one first: -240 gives 10 FF. Higher bits are dropped, so a
// 32-bit number has to be passed as `size, size >> 16`.
QByteArray words(const QList<int>& values) {
  QByteArray bytes;
  for (const int value : values) bytes.append(char(value)).append(char(value >> 8));
  return bytes;
}

// Red is the lowest byte, then green, then blue: an orange of 255, 128, 0 gives the words 0x80FF
// and 0.
QByteArray colourWords(QRgb colour) {
  return words({qRed(colour) | qGreen(colour) << 8, qBlue(colour)});
}

// Records are measured in words of two bytes, so their data must have an even length.
QByteArray padded(QByteArray bytes) {
  return bytes.size() % 2 ? bytes.append('\0') : bytes;
}

// The records of one page. An object takes the first free place of the file's table, and is known by that place.
class Metafile {
 public:
  // The objects must be created in the order of Place, since each takes the lowest free number:
  // Pen 0, NoPen 1, NoBrush 2, the font 3. Parameters stand in reverse, height before width and y
  // before x.
  explicit Metafile(QSizeF size) : width_(units(size.width())), height_(units(size.height())) {
    constexpr int kAnisotropic = 8, kTransparent = 1, kAtBaseline = 24, kSolid = 0, kNoPen = 5, kNoBrush = 1;
    add(SetMapMode, words({kAnisotropic}));
    add(SetWindowOrigin, words({0, 0}));
    add(SetWindowExtent, words({height_, width_}));
    add(SetBackgroundMode, words({kTransparent}));
    add(SetTextAlign, words({kAtBaseline}));
    add(CreatePen, words({kSolid, units(PageMark::kLineWidth), 0, 0, 0}));
    add(CreatePen, words({kNoPen, 0, 0, 0, 0}));
    add(CreateBrush, words({kNoBrush, 0, 0, 0}));
    select(Pen);
    select(NoBrush);
    createFont({});
    select(font_);
  }

  void draw(const PageMark& mark) {
    switch (mark.kind) {
      case PageMark::Kind::Text:
        return text(mark);
      case PageMark::Kind::Line:
      case PageMark::Kind::Frame:
      case PageMark::Kind::Oval:
        return outline(mark);
      case PageMark::Kind::Shade:
      case PageMark::Kind::Disc:
        // Without a pen the area gets no border. Pen has to be selected again for the marks that
        // follow.
        select(NoPen);
        filled(mark.kind == PageMark::Kind::Disc ? Ellipse : Rectangle, mark.place, mark.colour);
        return select(Pen);
      case PageMark::Kind::Lamp:
        return mark.lit ? filled(Ellipse, mark.lampCircle(), mark.colour) : shape(Ellipse, mark.lampCircle());
      case PageMark::Kind::Picture:
        return picture(mark);
    }
  }

  // Adds the closing record, so it may be called only once, after the last mark.
  QByteArray bytes() {
    constexpr int kHeaderWords = 9;
    add(End, {});
    QList<int> placeable{0xCDD7, 0x9AC6, 0, 0, 0, width_, height_, kUnitsPerInch, 0, 0};
    // The eleventh word is a checksum, the exclusive or of the ten before it. These eleven words
    // aren't part of `size`, which counts the nine of the second header and the records.
    placeable += std::accumulate(placeable.begin(), placeable.end(), 0, std::bit_xor());
    const int size = kHeaderWords + int(records_.size() / 2);
    return words(placeable) + words({1, kHeaderWords, 0x0300, size, size >> 16, Places, largest_, largest_ >> 16, 0}) +
           records_;
  }

 private:
  enum Place { Pen, NoPen, NoBrush, First, Second, Places };  // of the last two one holds the font, the other is free

  void add(Function function, const QByteArray& parameters) {
    // Two words for the size and one for the function come before the parameters, so a record with
    // one parameter has size 4.
    const int size = 3 + int(parameters.size() / 2);
    largest_ = std::max(largest_, size);
    records_ += words({size, size >> 16, function}) + parameters;
  }
  void select(Place place) { add(SelectObject, words({place})); }
  // Places 0 to 2 stay taken for the whole file, so the next object created lands in the one of
  // these two that the font doesn't hold.
  Place freePlace() const { return font_ == First ? Second : First; }

  void createFont(const PageFont& font) {
    // A negative height measures the letters themselves and not their line: 12 points give -240.
    // Italic and underline share one word, and the name fills 32 bytes including its closing zero.
    const int height = -units(font.points * kMillimetresPerPoint);
    add(CreateFont, words({height, 0, 0, 0, font.bold ? 700 : 400, font.italic | font.underline << 8, 0, 0, 0}) +
                        font.name().toLatin1().left(31).leftJustified(32, '\0'));
    current_ = font;
  }

  // The format knows only letters of one byte.
  void text(const PageMark& mark) {
    if (mark.font != current_) {
      createFont(mark.font);
      select(freePlace());
      // The old font is deleted only when the new one is selected. freePlace() is evaluated before
      // the exchange: with the font in First, the new one is in Second, First is deleted, and
      // font_ becomes Second.
      add(DeleteObject, words({std::exchange(font_, freePlace())}));
    }
    // Text starts out black, as ink_ does, so a record is needed only when the colour changes.
    if (std::exchange(ink_, mark.colour) != mark.colour) add(SetTextColour, colourWords(ink_));
    add(TextOut, words({int(mark.text.size())}) + padded(mark.text.toLatin1()) +
                     words({units(mark.place.top() + mark.font.baseline()), units(mark.textLeft())}));
  }

  void outline(const PageMark& mark) {
    const bool hasOwnPen = mark.colour != kBlack;
    if (hasOwnPen) {
      add(CreatePen, words({0, units(PageMark::kLineWidth), 0}) + colourWords(mark.colour));
      // The pen borrows the free place. It must be deselected and deleted before the next mark, or
      // a new object would land elsewhere.
      select(freePlace());
    }
    if (mark.kind == PageMark::Kind::Line) {
      add(MoveTo, words({units(mark.place.top()), units(mark.place.left())}));
      add(LineTo, words({units(mark.place.bottom()), units(mark.place.right())}));
    } else {
      shape(mark.kind == PageMark::Kind::Oval ? Ellipse : Rectangle, mark.place);
    }
    if (!hasOwnPen) return;
    select(Pen);
    add(DeleteObject, words({freePlace()}));
  }

  void shape(Function function, const QRectF& place) {
    add(function, words({units(place.bottom()), units(place.right()), units(place.top()), units(place.left())}));
  }

  void filled(Function function, const QRectF& place, QRgb colour) {
    add(CreateBrush, words({0}) + colourWords(colour) + words({0}));
    select(freePlace());
    shape(function, place);
    select(NoBrush);
    add(DeleteObject, words({freePlace()}));
  }

  void picture(const PageMark& mark) {
    constexpr int kFileHeader = 14, kCopy = 0x00CC0020;
    const QImage image = QImage::fromData(mark.jpeg, "JPEG").convertToFormat(QImage::Format_RGB32);
    QBuffer bitmap;
    // A picture that can't be decoded gives an empty image, which isn't saved, and the mark is
    // left out.
    if (!image.save(&bitmap, "BMP")) return;
    // The record wants the bitmap without the header that only a BMP file has, so its first 14
    // bytes are cut off.
    add(StretchBitmap, words({kCopy, kCopy >> 16, 0, image.height(), image.width(), 0, 0, units(mark.place.height()),
                              units(mark.place.width()), units(mark.place.top()), units(mark.place.left())}) +
                           padded(bitmap.data().mid(kFileHeader)));
  }

  const int width_, height_;
  QByteArray records_;
  int largest_ = 0;
  Place font_ = First;
  PageFont current_;
  QRgb ink_ = kBlack;
};

}  // namespace

void writeWmf(QIODevice& device, const Page& page) {
  Metafile file(page.size);
  for (const PageMark& mark : page.marks) file.draw(mark);
  device.write(file.bytes());
}
