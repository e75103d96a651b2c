/*
 * Serves card users from a folder of CSV files and a folder of pictures, both named in the
 * registry. A lookup reads the CSV file again, picks a line, and has SelectUser turn it into a row
 * with the known columns and the photo that belongs to the number. The system number is ignored
 * throughout. Unreadable user files raise a CardError, whereas an unreadable picture just leaves
 * the photo empty.
 */
#include "badgelib/data/TZeltDataModule.h"

#include "badgelib/cards/CardPages.h"
#include "badgelib/cards/WholeContent.h"
#include "badgelib/data/Csv.h"
#include "machine/TRegistryKey.h"

namespace {

const QString kClientKey = "SOFTWARE/Pelar/Quaystrand";
// 64 << 20 is 67108864 bytes, or 64 MB.
constexpr qint64 kLargestFile = 64 << 20;

// In any letter case.
QString fileIn(const QDir& folder, const QString& name) {
  // The exact name is tried first; otherwise the folder is listed with the name as a filter, which
  // ignores case by default. When nothing matches, the name itself is used, so that a later error
  // can mention it.
  return folder.filePath(folder.exists(name) ? name : folder.entryList({name}, QDir::Files).value(0, name));
}

// The names must be in capitals, as rowsOfCsv turns the header into capitals before it stores the
// fields under them.
QList<CardField> columns() {
  QList<CardField> all{{"NAMEA", "Name A"},
                       {"NAMEB", "Name B"},
                       {"POSITION", "Position"},
                       {"DEPARTMENT", "Department"},
                       {"USERDEFINED", "User defined"},
                       {"PHONE", "Phone"},
                       {"EXT", "Extension"},
                       {"AFTHOURS", "After hours"},
                       {"USERNUMBER", "User number"}};
  for (int number = 1; number <= 10; ++number)
    all.append({QString("MEMBER_DATA_%1").arg(number), QString("Member data %1").arg(number)});
  return all + QList<CardField>{{"USER_STATUS", "Status"},
                                {"USER_TYPE", "User type"},
                                {"PROFILE", "Profile"},
                                {"PROF_END_DATE", "End of the profile"},
                                {"ALT_PROFILE", "Other profile"},
                                {"MEMBER", "Member"},
                                {"BEGIN_DATE", "Start date"},
                                {"EXPIRY_DATE", "End date"},
                                {"TRACE", "Trace"},
                                {"CARD_ONLY", "Card only"},
                                {"LONG_ACCESS", "Long access"},
                                {"PRIVILEGED", "Privileged"},
                                {"LOCKOUT_TYPE", "Lockout type"}};
}

}  // namespace

TZeltDataModule::TZeltDataModule()
    : localdb(TRegistryKey(kClientKey).Value("localdb")), imagedir(TRegistryKey(kClientKey).Value("imagedir")) {
  if (localdb.isEmpty()) throw CardError(QString("The setting localdb of %1 names no folder.").arg(kClientKey));
  // The rows are thrown away: this read makes a missing or unreadable file fail at construction
  // instead of at the first card.
  userTbl("user.csv");
}

QList<CardField> TZeltDataModule::fields(int) {
  return columns();
}

Rows TZeltDataModule::userTbl(const QString& file) const {
  return rowsOfCsv(wholeContent(fileIn(localdb, file), kLargestFile));
}

std::optional<Row> TZeltDataModule::FindUser(int, int UserNo) {
  for (const Row& line : userTbl("user.csv"))
    if (bool isNumber = false; line.text("USERNUMBER").toInt(&isNumber) == UserNo && isNumber)
      return SelectUser(line, UserNo);
  return {};
}

std::optional<Row> TZeltDataModule::PrepareForBadgeEditPreview(int, int) {
  const Rows samples = userTbl("default.csv");
  // The line numbered -1 is the preferred sample; without one the first line serves. The check for
  // an empty file has to precede front().
  const auto marked = std::ranges::find(samples, "-1", [](const Row& line) { return line.text("USERNUMBER"); });
  if (samples.empty()) return {};
  return SelectUser(marked == samples.end() ? samples.front() : *marked, kNoUser);
}

// Whatever else the file holds is no field.
Row TZeltDataModule::SelectUser(const Row& line, int UserNo) const {
  // The photo goes by the number passed in, not by the line's own, so the preview looks for a
  // picture named -1.
  Row user{{kPhotoField, pictureOf(UserNo)}};
  for (const CardField& column : columns()) user.append(column.name, line.text(column.name));
  return user;
}

QByteArray TZeltDataModule::pictureOf(int UserNo) const try {
  const QString number = QString::number(UserNo);
  // For user 25 the order is 25.bmp, 25.jpg, then blank.bmp. The first that exists settles it: if
  // it is too large or can't be read, the photo stays empty and the next one isn't tried.
  for (const QString& path :
       {fileIn(imagedir, number + ".bmp"), fileIn(imagedir, number + ".jpg"), fileIn(localdb, "blank.bmp")})
    if (QFile::exists(path)) return wholeContent(path, CardPicture::kMostBytes);
  return {};
} catch (const CardError&) {
  return {};  // prints as no photo
}

QString TZeltDataModule::GetCardFile(int, const Row&) {
  return layoutPath(DataFolder::Cards, cardFile_.isEmpty() ? "usercard.qr" : cardFile_);
}
