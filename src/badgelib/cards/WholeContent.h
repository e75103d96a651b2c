#pragma once

#include <QByteArray>
#include <stdexcept>

struct CardError : std::runtime_error {
  explicit CardError(const QString& reason) : std::runtime_error(reason.toStdString()) {}
};

// All of an ordinary file of at most so many bytes, or a CardError.
QByteArray wholeContent(const QString& path, qint64 mostBytes);
