#include "base/TypedTime.h"

#include <QStringList>

namespace {

// Whichever sign was typed between the numbers.
QString parted(const QString& typed, QChar sign) {
  QString text = typed.trimmed();
  for (const QChar other : {'.', ',', '-'}) text.replace(other, sign);
  return text;
}

}  // namespace

QDate typedDate(const QString& typed) {
  const QString text = parted(typed, '/');
  const QDate date = QDate::fromString(text, "d/M/yyyy");
  return date.isValid() ? date : QDate::fromString(text, "d/M/yy").addYears(100);
}

QTime typedTime(const QString& typed) {
  const QString text = parted(typed, ':');
  if (QStringList{"24", "24:0", "24:00", "24:00:00"}.contains(text)) return kEndOfDay;
  for (const char* format : {"h:m:s", "h:m", "h"})
    if (const QTime time = QTime::fromString(text, format); time.isValid()) return time;
  return {};
}
