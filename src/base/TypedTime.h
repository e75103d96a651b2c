#pragma once

#include <QDateTime>

// Dates and times as operators type them: 24/12/2027 also as 24.12.27, for the keypads of some countries have no "/",
// and 7:00:00 as 7. Invalid when it is neither.
QDate typedDate(const QString& typed);
QTime typedTime(const QString& typed);

inline const QTime kEndOfDay(23, 59, 59);  // for which 24:00 may be typed
