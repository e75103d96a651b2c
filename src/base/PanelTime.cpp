#include "base/PanelTime.h"

#include "base/ByteWriter.h"
#include "base/LocalTime.h"

namespace {

struct BitField {
  int shift;
  int width;

  int in(quint32 stamp) const { return int(stamp >> shift & ((1u << width) - 1)); }
  quint32 holding(int value) const {
    if (value < 0 || value >> width != 0)
      throw RangeError(std::to_string(value) + " does not fit a panel's time stamp");
    return quint32(value) << shift;
  }
};

struct StampLayout {
  int firstYear;
  BitField day, month, year, second, minute, hour;
};

constexpr StampLayout kStamp1990{1990, {0, 5}, {5, 4}, {9, 6}, {15, 6}, {21, 6}, {27, 5}};
constexpr StampLayout kStamp2000{2000, {17, 5}, {22, 4}, {26, 6}, {0, 6}, {6, 6}, {12, 5}};

QDate dateIn(int year, const StampLayout& layout, quint32 stamp) {
  const QDate date(year, layout.month.in(stamp), std::max(1, layout.day.in(stamp)));
  return date.isValid() ? date : QDate(2001, 1, 1);
}

// A panel that doesn't know summer time also reports the hour that is left out. Of the hour that comes twice it reports
// the second, too: QDateTime mostly takes the one that it is now.
QDateTime timeOn(QDate date, const StampLayout& layout, quint32 stamp) {
  QTime time(layout.hour.in(stamp), layout.minute.in(stamp), layout.second.in(stamp));
  if (!time.isValid()) time = QTime(0, 0);
  const QDateTime local(date, time);
  return local.isValid() ? local : localTime(date, time);
}

QDateTime decode(const StampLayout& layout, quint32 stamp) {
  return timeOn(dateIn(layout.firstYear + layout.year.in(stamp), layout, stamp), layout, stamp);
}

quint32 encode(const StampLayout& layout, const QDateTime& when) {
  const QDate date = when.date();
  const QTime time = when.time();
  return layout.day.holding(date.day()) | layout.month.holding(date.month()) |
         layout.year.holding(date.year() - layout.firstYear) | layout.second.holding(time.second()) |
         layout.minute.holding(time.minute()) | layout.hour.holding(time.hour());
}

}  // namespace

QDateTime DecodePanelTime1990(quint32 stamp) {
  return decode(kStamp1990, stamp);
}

quint32 EncodePanelTime1990(const QDateTime& time) {
  return encode(kStamp1990, time);
}

quint32 stampOfOwnEvent(const QDateTime& time) try { return encode(kStamp1990, time); } catch (const RangeError&) {
  return 0;
}

QDateTime DecodePanelTimeInYear(quint32 stamp, int year) {
  constexpr int kLeapYear = 2000;
  const QDate date = dateIn(kLeapYear, kStamp1990, stamp);
  return timeOn(date.addYears(year - date.year()), kStamp1990, stamp);
}

QDateTime DecodePanelTime2000(quint32 stamp) {
  return localTime(decode(kStamp2000, stamp));
}

quint32 EncodePanelTime2000(const QDateTime& time) {
  return encode(kStamp2000, time);
}
