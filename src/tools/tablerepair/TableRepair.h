#pragma once

#include <set>

#include "database/longwork/LongJob.h"
#include "database/repair/RenewDatabase.h"
#include "database/repair/TIdxUtl.h"
#include "database/repair/TTUtility.h"

// A line of the verify report.
struct Finding {
  QString table, message;
  int level = 0;  // of damage, as TTUtility tells them; 0: the table is sound now, or it isn't known
  int code = 0;   // the engine's
  QDateTime when = QDateTime::currentDateTime();
};

struct TableDetails {
  QString name;
  int place = 0, tables = 0;  // in the batch, from 1
  int records = -1;           // not known
  int fields = 0, recordSize = 0;
};

// One press of a button of the repair window, on the thread of its long job. Everything but verifying needs the
// database alone.
class TableRepair : public QObject {
  Q_OBJECT

 public:
  enum class Task { VerifyAndRebuild, AlwaysRebuild, VerifyOnly, RebuildOnly, ClearCommandQueue };

  TableRepair(LongJob::Worker& worker, const DatabaseAlias& alias);

  // It ends with found(), also when it is stopped or throws, unless it refuses to begin.
  void run(Task task, const QStringList& batch);

  TTUtility TUtilityVerReb;

 signals:
  void logged(const QString& line);
  void tableBegins(const TableDetails& details);
  void found(const std::vector<Finding>& report);  // what is still damaged, and what was lost

 private:
  void requireDatabase(bool toWrite);
  void clearCommandQueue();
  void verifyOnly();
  void repair(Task task);
  void repairTable(Task task);
  void renew();
  void logRemaining(TMyDatabase& database, Renewed renewed);
  void logInEvents(TMyDatabase& database, const Renewed& renewed);
  void verifyAgain();

  void forEachTable(const std::function<void()>& work);
  bool attempt(const QString& table, const std::function<void()>& work);
  bool isOutdated();
  void checkIndexes();
  bool hasFileDamage();
  bool storeLoss(TMyDatabase& database, const LostRecords& loss);
  void readStoredLosses();
  std::vector<Finding> report() const;

  LongJob::Worker& worker_;
  const DatabaseAlias alias_;
  TIdxUtl IdxUtl1;
  QStringList batch_;
  TableDetails table_;  // the one in work
  bool isOlder_ = false;
  bool needsRenewal_ = false;  // damaged pages stay in a file, whatever is done to its tables
  std::set<QString> suspects_;
  std::vector<LostRecords> losses_, unlogged_;
  std::vector<Finding> findings_;  // beside the utility's errors and the losses
};
