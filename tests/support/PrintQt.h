#pragma once

#include <QVariant>
#include <ostream>

// How a failed expectation shows Qt's values; every test includes this without asking.
inline void PrintTo(const QString& text, std::ostream* out) {
  *out << '"' << text.toStdString() << '"';
}
inline void PrintTo(const QByteArray& bytes, std::ostream* out) {
  *out << bytes.toHex(' ').toStdString();
}
inline void PrintTo(const QVariant& value, std::ostream* out) {
  *out << (value.isNull() ? "nothing" : value.toString().toStdString());
}
