#pragma once

#include <deque>

#include "core/systems/SystemWork.h"

// The rows of a source on their way into the target. They are read ahead, some megabytes at a time, so that the write
// lock is never held for reading.
class CopiedRows {
 public:
  CopiedRows(TMyDatabase& database, std::unique_ptr<PlaceSource> source, const SystemWork::Copy& copy, Tables tables);

  // The row that makes the target exist. It is the caller's to insert.
  const Row& ownRow() const { return ownRow_; }

  qint64 room(LongJob::Worker& worker);  // that all of them take, where the source can tell

  void readAhead();
  bool hasReady() const { return !ready_.empty(); }
  bool isAllRead() const { return next_ == tables_.size(); }
  void writeSome();  // for a few milliseconds; all of that counts as not done when it throws
  void closeSource();

  const TableSchema* table() const { return hasReady() ? ready_.front().table : nullptr; }  // that is written next
  const SystemWork::LeftOut& leftOut() const { return leftOut_; }

 private:
  struct Ready {
    const TableSchema* table;
    QVariantList values;
    qsizetype bytes = 0;
  };

  Row readOwnRow();
  bool isOfAnotherPanel() const;  // whether a panel's programming is to become that of another one
  bool mayLackUsers() const;      // that its panels have, or will have when it gets active
  void take(const TableSchema& table, Row row);
  void moveToTarget(const TableSchema& table, Row& row) const;
  bool isCardOfSameUser(const Row& card);
  bool insert(const Ready& row);

  TMyDatabase& database_;
  std::unique_ptr<PlaceSource> source_;
  const SystemWork::Copy copy_;
  const Tables tables_;
  const bool isBesideLiveSystem_;
  Row ownRow_;
  size_t next_ = 0;  // table to be read
  PlaceSource::Walk walk_;
  std::deque<Ready> ready_;
  qsizetype readyBytes_ = 0;
  QHash<const TableSchema*, QString> inserts_;
  SystemWork::LeftOut leftOut_;
};
