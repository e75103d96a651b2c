#include "badgelib/cards/CardPicture.h"

#include <QBuffer>
#include <QCache>
#include <QImageReader>
#include <bit>

#include "reports/pages/Page.h"

namespace {

constexpr double kScreenDots = 96 / kMillimetresPerInch, kPrintedDots = 300 / kMillimetresPerInch;

// No other decoder ever sees the bytes.
class PictureReader : public QImageReader {
 public:
  explicit PictureReader(const QByteArray& bytes) {
    source_.setData(bytes);
    setDevice(&source_);
    setFormat(bytes.startsWith("BM") ? "BMP" : "JPEG");
    setAutoDetectImageFormat(false);
    setAutoTransform(true);  // a camera held upright
  }
  ~PictureReader() { setDevice(nullptr); }

  bool isTurned() const { return transformation().testFlag(QImageIOHandler::TransformationRotate90); }

  // Where a part of the picture as it is seen lies in the file.
  QRect stored(QRect part) const {
    const QSize all = size();
    if (isTurned()) part = {part.top(), all.height() - 1 - part.right(), part.height(), part.width()};
    if (transformation() & QImageIOHandler::TransformationMirror) part.moveLeft(all.width() - 1 - part.right());
    if (transformation() & QImageIOHandler::TransformationFlip) part.moveTop(all.height() - 1 - part.bottom());
    return part;
  }

 private:
  QBuffer source_;
};

// In a few steps only, so that a picture isn't decoded anew at every move of the mouse.
int dotsFor(double millimetres) {
  return int(std::bit_ceil(unsigned(std::max(millimetres * kPrintedDots + 1, 512.0))));
}

// Never at its full size, which is more than Qt decodes for the largest ones.
QImage decoded(const QByteArray& bytes, const QRect& part, QSize wanted, bool isWhole) {
  PictureReader reader(bytes);
  if (!isWhole) reader.setClipRect(reader.stored(part));
  reader.setScaledSize(reader.isTurned() ? wanted.transposed() : wanted);
  return reader.read();
}

}  // namespace

CardPicture::CardPicture(const QByteArray& bytes) {
  if (bytes.isEmpty() || bytes.size() > kMostBytes) return;
  const PictureReader reader(bytes);
  const QSize size = reader.size();
  if (size.isEmpty() || qint64(size.width()) * size.height() > kMostDots) return;
  bytes_ = bytes;
  dots_ = reader.isTurned() ? size.transposed() : size;
}

QSizeF CardPicture::naturalSize() const {
  return QSizeF(dots_) / kScreenDots;
}

QByteArray CardPicture::printable(const QRect& part, QSizeF place) const {
  if (isEmpty() || part.isEmpty()) return {};
  const QSize wanted = part.size().boundedTo({dotsFor(place.width()), dotsFor(place.height())});
  thread_local QCache<size_t, QByteArray> made(8 << 20);
  const size_t key = qHashMulti(0, bytes_, part.x(), part.y(), part.size(), wanted);
  if (const QByteArray* known = made.object(key)) return *known;

  QBuffer jpeg;
  decoded(bytes_, part, wanted, part.size() == dots_).save(&jpeg, "JPEG", 96);
  made.insert(key, new QByteArray(jpeg.data()), jpeg.size() + 1);
  return jpeg.data();
}
