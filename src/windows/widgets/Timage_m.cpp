/*
 * Shows a picture from its encoded bytes, scaled to fit the label. A double click replaces it from
 * a file and Delete empties it; both are ignored when read-only, and both end in setValue, which
 * also serves loading.
 */
#include "windows/widgets/Timage_m.h"

#include <QBuffer>
#include <QFileDialog>
#include <QKeyEvent>
#include <QPointer>

Timage_m::Timage_m(QSize size) {
  setFixedSize(size);
  setFrameShape(StyledPanel);
  setAlignment(Qt::AlignCenter);
  setFocusPolicy(Qt::StrongFocus);
  setToolTip("Double click to choose a picture, Delete to remove it");
}

void Timage_m::setValue(const QVariant& value) {
  jpeg_ = value.toByteArray();
  const QPixmap picture = QPixmap::fromImage(QImage::fromData(jpeg_));
  // Bytes that are no picture, or none at all, clear the label; the bytes are kept even so.
  setPixmap(picture.isNull() ? picture
                             : picture.scaled(contentsRect().size(), Qt::KeepAspectRatio, Qt::SmoothTransformation));
  tellChange();
}

void Timage_m::mouseDoubleClickEvent(QMouseEvent*) {
  if (readOnly_) return;
  const QPointer<Timage_m> self(this);
  const QString file = QFileDialog::getOpenFileName(window(), "Open", {}, "Pictures (*.jpg *.jpeg *.png *.bmp)");
  const QImage picture(file);
  // A cancelled dialog gives an empty name and so a null image, which leaves the old picture in
  // place.
  if (!self || picture.isNull()) return;
  QBuffer buffer;
  // Whatever the file's format, JPEG is what is kept, so transparency is lost.
  picture.save(&buffer, "JPEG");
  setValue(buffer.data());
}

void Timage_m::keyPressEvent(QKeyEvent* event) {
  if (event->key() == Qt::Key_Delete && !readOnly_)
    setValue({});
  else
    QLabel::keyPressEvent(event);
}
