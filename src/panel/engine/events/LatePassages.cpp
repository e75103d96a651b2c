#include "panel/engine/events/LatePassages.h"

void LatePassages::clockShows(int panel, const QDateTime& time) {
  behind_[panel] = time.secsTo(QDateTime::currentDateTime());
}

void LatePassages::reported(int panel, const QDateTime& time) {
  if (isKept(panel, time)) panelReturned(panel);
}

QDateTime LatePassages::momentOf(int panel, const QDateTime& time) const {
  const QDateTime now = QDateTime::currentDateTime();
  return isCatchingUp(panel) ? std::min(now, time.addSecs(behind_.value(panel))) : now;
}

bool LatePassages::isKept(int panel, const QDateTime& time) const {
  constexpr int kNews = 60;  // seconds
  return momentOf(panel, time).secsTo(QDateTime::currentDateTime()) > kNews;
}
