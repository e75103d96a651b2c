#pragma once

#include "badgelib/data/TDataModuleBase.h"

// The users of another product's client: its files, read anew for every card. It knows no systems.
class TZeltDataModule : public TDataModuleBase {
 public:
  TZeltDataModule();  // throws when the users can't be read

  QList<CardField> fields(int) override;
  std::optional<Row> FindUser(int, int UserNo) override;
  int FirstUser(int) override { return kNoUser; }
  QString GetCardFile(int, const Row&) override;
  void SetCardFile(const QString& name) override { cardFile_ = name; }
  std::optional<Row> PrepareForBadgeEditPreview(int, int) override;

 private:
  Rows userTbl(const QString& file) const;
  Row SelectUser(const Row& line, int UserNo) const;
  QByteArray pictureOf(int UserNo) const;

  const QString localdb, imagedir;
  QString cardFile_;
};
