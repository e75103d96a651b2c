#pragma once

#include "badgelib/data/TDataModuleBase.h"

class TMyDatabase;

// The users of the site. Each has the layout that the department names.
class TMorvaDataModule : public TDataModuleBase {
 public:
  explicit TMorvaDataModule(TMyDatabase& database) : Divevizore(database) {}

  QList<CardField> fields(int SystemNo) override;
  std::optional<Row> FindUser(int SystemNo, int UserNo) override;
  int FirstUser(int SystemNo) override;
  QString GetCardFile(int SystemNo, const Row& user) override;

 private:
  Row LayoutData(const Row& stored);

  TMyDatabase& Divevizore;
};
