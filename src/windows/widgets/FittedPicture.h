#pragma once

#include <QPixmap>
#include <QWidget>

class QImageReader;

// Reads no more dots than a room of so many needs: a large picture then takes little memory and time.
QImage readWithin(QSize room, QImageReader& reader);

// The same for a person's photo. Null also when it has more dots than a camera gives.
QImage readPhoto(QSize room, QImageReader& reader);

// As large as the room allows, with as many dots as the widget's screen has there.
QPixmap fittedPicture(const QImage& picture, QSize room, const QWidget& widget);
QPixmap fittedPhoto(QByteArray stored, QSize room, const QWidget& widget);  // null when it can't be read
