/*
 * Turns dates and times into text and back on top of a plain edit. The text is the only thing
 * held: value() parses it anew at each call, and isValid tells an empty field from an unreadable
 * one. Leaving the field rewrites readable text in its full form before the base class looks for a
 * change, while ValidateValue also checks the year and asks for new input.
 */
#include "windows/widgets/bound/TED_DateTime.h"

#include <QDateTime>
#include <QPointer>

#include "base/TypedTime.h"
#include "windows/dialogs/Questions.h"
#include "windows/widgets/TypeAnew.h"

namespace {

QString textOf(const QTime& time) {
  return time == kEndOfDay ? "24:00:00" : time.toString("hh:mm:ss");
}

}  // namespace

TED_DateTime::TED_DateTime(DateFormatType format, NumberRange years) : format_(format), years_(years) {
  setToolTip(format == DF_Time         ? "Hours:minutes:seconds, up to 24:00:00"
             : format == DF_HourMinute ? "Hours:minutes, up to 23:59"
             : format == DF_Date       ? "Day/month/year"
                                       : "Day/month/year hours:minutes:seconds");
}

QString TED_DateTime::shown(const QVariant& value) const {
  if (value.isNull()) return {};
  if (format_ == DF_HourMinute) return value.toTime().toString("hh:mm");
  if (format_ == DF_Time) return textOf(value.toTime());
  return format_ == DF_Date ? value.toDate().toString("dd/MM/yyyy")
                            : value.toDateTime().toString("dd/MM/yyyy hh:mm:ss");
}

void TED_DateTime::setValue(const QVariant& value) {
  TVEdit::setValue(shown(value));
}

QVariant TED_DateTime::value() const {
  if (format_ == DF_Time || format_ == DF_HourMinute) {
    const QTime time = typedTime(text());
    // The end of the day is a time only where seconds are shown; with hours and minutes alone it
    // counts as invalid.
    return time.isValid() && (format_ == DF_Time || time != kEndOfDay) ? QVariant(time) : QVariant();
  }
  // The first blank parts date and time: everything behind it is read as the time.
  const QDate date = typedDate(text().section(' ', 0, 0));
  if (!date.isValid()) return {};
  if (format_ == DF_Date) return date;
  const QString time = text().section(' ', 1);
  // A date alone means midnight, but a time that can't be read makes the whole value null.
  const QTime timeOfDay = time.isEmpty() ? QTime(0, 0) : typedTime(time);
  return timeOfDay.isValid() ? QVariant(QDateTime(date, timeOfDay)) : QVariant();
}

// What was typed is shown as it will be read: 8:30 as 08:30:00.
bool TED_DateTime::finish() {
  // Must come before the base class compares with the remembered text: 8:30 typed over 08:30:00
  // then counts as unchanged. Text that can't be read stays as typed, to be corrected.
  if (isValid()) setText(shown(value()));
  return TVEdit::finish();
}

bool TED_DateTime::ValidateValue() {
  // Times have no day, and neither has an empty field, so the year test below is skipped for both.
  const QDate day = format_ == DF_Date || format_ == DF_DateTime ? value().toDate() : QDate();
  if (isValid() && (!day.isValid() || years_.contains(day.year()))) return true;
  const QPointer<TED_DateTime> self(this);
  // Reached with a valid value only when its year is out of range, which picks the message.
  showError(this, isValid() ? QString("Year out of Range.\nAllowed Range %1 to %2").arg(years_.first).arg(years_.last)
                            : "Invalid Date or Time");
  // The edit can be gone by the time the message is closed.
  if (self) typeAnew(this);
  return false;
}

// The length isn't limited: a date that is typed among the digits of another one would lose its end without a word.
QSize TED_DateTime::sizeHint() const {
  // Signs of the full form: 19 for date and time, 5 for hours and minutes, 10 for a date; a time
  // with seconds needs 8 and gets 10 too.
  const int signs = format_ == DF_DateTime ? 19 : format_ == DF_HourMinute ? 5 : 10;
  return {fontMetrics().horizontalAdvance('0') * signs + 20, TVEdit::sizeHint().height()};
}
