#pragma once

#include <QDateTime>
#include <compare>

// What the clock on the wall shows, to the second. Unlike a QDateTime it knows of no summer time: 02:30 exists on every
// day, and is 02:30 again on the next.
struct WallTime {
  QDate date = {1899, 12, 30};
  QTime time = {0, 0};

  static WallTime of(const QDateTime& moment);
  static WallTime now() { return of(QDateTime::currentDateTime()); }

  // The earliest that the clock is still going to show: the time itself, except before it is set back in autumn.
  static WallTime earliestFrom(const QDateTime& moment);

  // Days since 30 December 1899, with the time of day as the fraction.
  static WallTime fromDayNumber(double days);
  double dayNumber() const;

  // Always valid: a time that the clock skips gives the moment at which it goes on.
  QDateTime moment() const;

  QString text(const char* format = "dd/MM/yyyy HH:mm:ss") const;

  bool operator==(const WallTime&) const = default;
  std::strong_ordering operator<=>(const WallTime& other) const { return seconds() <=> other.seconds(); }

 private:
  qint64 seconds() const;
};
