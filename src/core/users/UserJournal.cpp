#include "core/users/UserJournal.h"

#include "core/site/Session.h"
#include "database/TMyDatabase.h"

namespace {

// The journal keeps days and times of day as moments; the latter on the day from which such moments are counted.
QVariant asMoment(const QVariant& value) {
  if (value.typeId() == QMetaType::QDate) return QDateTime(value.toDate(), QTime(0, 0));
  if (value.typeId() == QMetaType::QTime) return QDateTime(QDate(1899, 12, 30), value.toTime());
  return value;
}

}  // namespace

void writeJournal(TMyDatabase& database, const Session& session, const Row& user, bool hasNewPicture) {
  Row entry;
  for (const auto& [field, value] : user)
    entry.append(field == "LST_REGIONSTR" ? "LSTDR_REGIONSTR" : field, asMoment(value));
  if (!hasNewPicture) entry.remove("PICTURE");
  entry.remove("LSTDR_HEARD");  // only the engine asks for it
  QDateTime time = QDateTime::currentDateTime();
  while (database.exists("USRJRNL", {user.value("SYSTEMNO"), user.value("DEVICENO"), time})) time = time.addMSecs(1);
  entry.set("CHANGEDATE", time);
  entry.set("OPERATORNO", session.OperatorUserId).set("OPERATORNAME", session.OperatorName);
  database.insert("USRJRNL", entry);
}
