/*
 * Holds a picture as JPEG bytes and shows it fitted to a label of fixed size. A file picked by
 * mouse or keyboard is scaled, painted on white and encoded again before setValue() stores it, so
 * both loaded and chosen pictures take that one path to the screen and to tellChange().
 */
#include "windows/widgets/bound/Timage_m.h"

#include <QBuffer>
#include <QImageReader>
#include <QKeyEvent>
#include <QPainter>
#include <QPointer>

#include "windows/dialogs/FileDialog.h"
#include "windows/dialogs/Questions.h"
#include "windows/widgets/FittedPicture.h"

namespace {

constexpr int kLongestSide = 1024;  // pixels

// Upright as the camera was held, and on white where it is transparent. Empty when the file is no picture.
QByteArray jpegOf(const QString& file) {
  QImageReader reader(file);
  reader.setAutoTransform(true);
  const QImage picture = readPhoto({kLongestSide, kLongestSide}, reader);
  if (picture.isNull()) return {};
  QImage opaque(picture.size(), QImage::Format_RGB32);
  opaque.fill(Qt::white);
  // The unnamed painter ends with this statement, so the drawing is finished before save() reads
  // the image.
  QPainter(&opaque).drawImage(opaque.rect(), picture);
  QBuffer buffer;
  opaque.save(&buffer, "JPEG");
  return buffer.data();
}

void choosePicture(const QPointer<Timage_m>& image) {
  const QString file = chosenFile(image->window(), "Open", {}, "Pictures (*.jpg *.jpeg *.png *.bmp)");
  // The widget may be deleted while the dialog is open, which leaves the QPointer null. A
  // cancelled choice gives no file.
  if (!image || file.isEmpty()) return;
  const QByteArray jpeg = jpegOf(file);
  jpeg.isEmpty() ? showError(image, "This file can't be read as a picture:\n" + file) : image->setValue(jpeg);
}

}  // namespace

Timage_m::Timage_m(QSize size) {
  setFixedSize(size);
  setFrameShape(StyledPanel);
  setAlignment(Qt::AlignCenter);
  setFocusPolicy(Qt::StrongFocus);
  setToolTip("Double click to choose a picture, Delete to remove it");
}

void Timage_m::setValue(const QVariant& value) {
  jpeg_ = value.toByteArray();
  const QPixmap picture = fittedPhoto(jpeg_, contentsRect().size(), *this);
  // Empty bytes and bytes that give no picture both end here.
  if (picture.isNull())
    setText("Double click to\nchoose a picture");
  else
    setPixmap(picture);
  tellChange();
}

void Timage_m::mouseDoubleClickEvent(QMouseEvent*) {
  if (!readOnly_) choosePicture(this);
}

void Timage_m::keyPressEvent(QKeyEvent* event) {
  if (event->key() == Qt::Key_Delete && !readOnly_)
    setValue({});
  else if (event->key() == Qt::Key_Space && !readOnly_)
    choosePicture(this);
  else
    QLabel::keyPressEvent(event);
}
