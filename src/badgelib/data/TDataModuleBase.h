#pragma once

#include <optional>

#include "database/Row.h"
#include "machine/files/Folders.h"

struct CardField {
  QString name, title;
};

// The first two fields are the parts of a name.
inline QString wholeName(const QList<CardField>& fields) {
  return fields.value(0).name + " + ' ' + " + fields.value(1).name;
}

// Where the users of cards come from. A user is a row of texts under the fields' names, and the photo; no PIN and no
// card number is among them. Failures are exceptions.
class TDataModuleBase {
 public:
  static constexpr int kNoUser = -1;

  virtual ~TDataModuleBase() = default;

  virtual QList<CardField> fields(int SystemNo) = 0;
  virtual std::optional<Row> FindUser(int SystemNo, int UserNo) = 0;
  virtual int FirstUser(int SystemNo) = 0;                         // the number, or kNoUser
  virtual QString GetCardFile(int SystemNo, const Row& user) = 0;  // empty: none is named
  virtual void SetCardFile(const QString&) {}

  // The user of the designer's preview; a client has a sample, under kNoUser.
  virtual std::optional<Row> PrepareForBadgeEditPreview(int SystemNo, int UserNo) { return FindUser(SystemNo, UserNo); }
};

// A name without a folder lies in the one given, in any letter case.
inline QString layoutPath(DataFolder folder, const QString& name) {
  return name.contains('/') ? QDir(dataFolder(folder)).filePath(name) : dataFile(folder, name);
}
