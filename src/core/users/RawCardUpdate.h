#pragma once

#include <map>

#include "database/Row.h"

struct TDataModule1;

// Builds the raw data of cards anew from their site codes and numbers, after a panel's card format was changed.
class RawCardUpdate {
 public:
  RawCardUpdate(TDataModule1& site, int panel);  // 0: all panels

  bool updateNextUser();  // a piece for Steps; false when there was none

  int user() const { return user_; }  // how far it has come
  int lastUser() const { return lastUser_; }
  int changed() const { return changed_; }  // cards
  int left() const { return left_; }        // without numbers, not fitting, or equal to another's

 private:
  std::optional<Row> rebuilt(const Row& card) const;

  TDataModule1& site_;
  std::map<int, Row> panels_;  // those with a memory module
  int lastUser_ = 0;
  int user_ = 0;
  int changed_ = 0;
  int left_ = 0;
};
