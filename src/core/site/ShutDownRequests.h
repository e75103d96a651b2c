#pragma once

#include <QObject>

#include "core/site/Marks.h"

// Asks the main programs that run on a computer now to end. Cutting their connection would be no use: it comes back by
// itself.
void requestShutDown(TMyDatabase& database, const QString& computer, const QString& operatorName);

// A main program's ear for that. A request from before it was made isn't meant for it.
class ShutDownRequests : public QObject {
  Q_OBJECT

 public:
  static constexpr std::chrono::seconds kNotice{30};

  explicit ShutDownRequests(TMyDatabase& database, std::chrono::milliseconds notice = kNotice);

 signals:
  void announced(const QString& text);  // for the operator; once
  void due();                           // when the time of notice has passed

 private:
  std::optional<Mark> request();
  void look();

  Marks marks_;
  const std::chrono::milliseconds notice_;
  qint64 earlier_ = 0;
  bool isAsked_ = false;
};
