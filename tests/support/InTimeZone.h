#pragma once

#include <QByteArray>
#include <ctime>

// The computer stands in another time zone for as long as this lives.
class InTimeZone {
 public:
  explicit InTimeZone(const QByteArray& zone) { enter(zone); }
  ~InTimeZone() { enter(before_); }
  Q_DISABLE_COPY_MOVE(InTimeZone)

 private:
  static void enter(const QByteArray& zone) {
    zone.isNull() ? qunsetenv("TZ") : qputenv("TZ", zone);
    tzset();
  }

  const QByteArray before_ = qgetenv("TZ");
};
