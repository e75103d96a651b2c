/*
 * Builds card users from the site's database. A record of USERS is translated by LayoutData into a
 * row under the names that layouts use, with the photo, the descriptions of coded values and the
 * user-defined fields of USRDEINF added. The names in that row have to agree with those that
 * fields() offers, so both walk kFields and the same twenty numbers. GetCardFile then works on the
 * finished row, not on the stored record.
 */
#include "badgelib/data/TMorvaDataModule.h"

#include "badgelib/cards/CardPages.h"
#include "badgelib/cards/WholeContent.h"
#include "database/TMyDatabase.h"

namespace {

// Ties the name that stands in a layout to the title shown for it and to the column of USERS that
// supplies it.
struct UserField {
  const char *name, *title, *column;
  const char* list = nullptr;  // the table that describes its values
};

constexpr UserField kFields[] = {
    {"_FIRST_NAME", "First name", "FIRST_NAME"},
    {"_LAST_NAME", "Last name", "LAST_NAME"},
    {"_USER_DESCRIPTION", "Short name", "DESCRIPTION"},
    {"_USER_NUMBER", "User number", "DEVICENO"},
    {"_DEPARTMENT", "Department", "DEPARTMENT"},
    {"_MEMBER", "Member", "MEMBER"},
    {"_PHONE", "Phone", "PHONE"},
    {"_EXTENSION", "Extension", "EXTENSION"},
    {"_USERTYPE", "User type", "USERTYPE", "USRTYP"},
    {"_USER_STATUS", "Status", "STATUS", "USRSTATUS"},
    {"_START_DATE", "Start date", "START_DATE"},
    {"_START_TIME", "Start time", "START_TIME"},
    {"_END_DATE", "End date", "END_DATE"},
    {"_END_TIME", "End time", "END_TIME"},
    {"_CARDONLY", "Card only", "CARDONLY"},
    {"_LONGACCESS", "Long access", "LONGACCESS"},
    {"_USERTRACE", "Trace", "USERTRACE"},
    {"_PRIVILEGED", "Privileged", "PRIVILEGED"},
    {"_SYSTEMNO", "System number", "SYSTEMNO"},
};
constexpr int kUserDefinedFields = 20;

// The ninth is spelled so in layouts.
QString userDefinedName(int number) {
  return QString(number == 9 ? "DEF_FEILD_DESC%1" : "DEF_FIELD_DESC%1").arg(number);
}

QString userDefinedColumn(int number) {
  return QString("FIELDDESCRIPTION%1").arg(number);
}

// Gives a stored value the form in which it stands on a card: true becomes T, and 5 March 2024
// becomes 05/03/2024. Dates and times need their own branches, because toString() would write them
// in ISO form.
QString printed(const QVariant& value) {
  if (value.isNull()) return "";
  if (value.typeId() == QMetaType::Bool) return value.toBool() ? "T" : "F";
  if (value.typeId() == QMetaType::QDate) return value.toDate().toString("dd/MM/yyyy");
  if (value.typeId() == QMetaType::QTime) return value.toTime().toString("HH:mm:ss");
  return value.toString().trimmed();  // panels fill names with blanks
}

}  // namespace

QList<CardField> TMorvaDataModule::fields(int SystemNo) {
  QList<CardField> all;
  for (const UserField& field : kFields) all += CardField{field.name, field.title};
  const Row titles = Divevizore.find("USRDEFLD", {SystemNo}).value_or(Row());
  for (int number = 1; number <= kUserDefinedFields; ++number) {
    const QString title = titles.text(userDefinedColumn(number)).trimmed();
    // A blank title falls back on the number, such as "User defined 3".
    all.append({userDefinedName(number), title.isEmpty() ? QString("User defined %1").arg(number) : title});
  }
  return all;
}

std::optional<Row> TMorvaDataModule::FindUser(int SystemNo, int UserNo) try {
  const std::optional<Row> stored = Divevizore.find("USERS", {SystemNo, UserNo});
  return stored ? std::optional(LayoutData(*stored)) : std::nullopt;
} catch (const DatabaseError& error) {
  // Damage to the database goes on unchanged as a DatabaseError, so callers can tell it from a
  // user who merely couldn't be read. Other kinds become a CardError that names the user, such as
  // "User 1.25".
  if (error.kind() == DatabaseError::Kind::Damaged) throw;
  throw CardError(
      QString("ERROR preparing layout data: User %1.%2, %3").arg(SystemNo).arg(UserNo).arg(error.message()));
}

Row TMorvaDataModule::LayoutData(const Row& stored) {
  Row user{{kPhotoField, stored.bytes("PICTURE")}};
  for (const UserField& field : kFields) {
    QVariant value = stored.value(field.column);
    // The stored code is looked up and replaced by its description. A code without an entry falls
    // back on an empty row, while a null one skips the lookup and prints as nothing.
    if (field.list && !value.isNull())
      value = Divevizore.find(field.list, {value.toInt()}).value_or(Row()).text("DESCRIPTION");
    user.append(field.name, printed(value));
  }
  // A user without a record here still gets the twenty names, so a layout that mentions them finds
  // them in the row.
  const Row own = Divevizore.find("USRDEINF", {stored.value("SYSTEMNO"), stored.value("DEVICENO")}).value_or(Row());
  for (int number = 1; number <= kUserDefinedFields; ++number)
    user.append(userDefinedName(number), own.text(userDefinedColumn(number)));
  return user;
}

int TMorvaDataModule::FirstUser(int SystemNo) {
  // Sorting comes before the limit of one row, so the row that is kept has the system's lowest
  // DEVICENO.
  const QString first = R"(SELECT "DEVICENO" FROM "USERS" WHERE "SYSTEMNO" = ? ORDER BY "SYSTEMNO", "DEVICENO")";
  const Rows users = Divevizore.select("USERS", Divevizore.limited(first, 1), {SystemNo});
  return users.empty() ? kNoUser : users.front().integer("DEVICENO");
}

QString TMorvaDataModule::GetCardFile(int SystemNo, const Row& user) {
  const QString name = user.text("_DEPARTMENT");
  // The user's row holds the department as trimmed text, so the description is trimmed too before
  // they are compared, and letter case counts. Of two departments with the same description the
  // first one read decides. The test for an empty name keeps a user without a department from
  // matching a blank description.
  for (const Row& department : Divevizore.rows("DEPARTMENT", {SystemNo}))
    if (!name.isEmpty() && department.text("DESCRIPTION").trimmed() == name)
      return layoutPath(DataFolder::CardFormat, department.text("CARDFRONT"));
  return {};
}
