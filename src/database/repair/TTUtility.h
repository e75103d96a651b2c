#pragma once

#include <QObject>
#include <atomic>
#include <functional>
#include <optional>

#include "database/DatabaseError.h"
#include "machine/DatabaseAlias.h"

class TMyDatabase;

// How far a verification is.
struct TVerifyCBData {
  enum Phase { Header, Index, Data, SecondaryHeader, SecondaryIndex, SecondaryData, Integrity, Status };

  static constexpr int kInWork = -1;  // a percentage that isn't known

  Phase phase = Status;
  int percent = 0;
  QString message;  // of the phase Status
  int index = 0;    // the secondary index in work, and how many there are
  int indexes = 0;
};

struct TRebuildCBData {
  int percent = 0;
  QString message;
};

// What a verification found, for a report over several tables.
struct VerifyError {
  QString table;
  QString message;
  int level = 0;
};

class ETUtilityError : public DatabaseError {
 public:
  explicit ETUtilityError(const QString& message) : DatabaseError(Kind::Other, message) {}
};

// Verifies and rebuilds tables of the embedded database. Levels of damage:
//   0  sound
//   1  an index disagrees with its table; the table itself is whole
//   2  damaged pages or values in this table, while others still answer
//   3  the table is missing or isn't made as the schema says
//   4  not repairable here: the file as a whole, or a database on a server, which has a tool of its own
// A large table takes a while: call the operations from a thread of their own. They open a connection for themselves.
// The signals then reach windows as usual.
class TTUtility : public QObject {
  Q_OBJECT

 public:
  enum class Process { Verify, Rebuild };

  explicit TTUtility(const DatabaseAlias& alias, QObject* parent = nullptr) : QObject(parent), alias_(alias) {}

  void SetTableName(const QString& name);  // throws ETUtilityError for a table that the suite doesn't have
  const QString& TableName() const { return table_; }
  bool AlwaysRebuild = false;  // also when the verification finds nothing

  // Called within the transaction that rebuilds a table, when records are lost; nothing: not known how many.
  std::function<void(TMyDatabase& database, std::optional<int> lost)> noteLoss = [](TMyDatabase&, auto) {};

  int Verify();
  // Without asking for the level. The old table stays under a name with "_" unless all of it was copied.
  void Rebuild();
  void VerifyAndRebuild();
  void abort() { aborted_ = true; }  // from any thread: VerifyAndRebuild() ends before its next step

  int ErrorLevel() const { return level_; }
  std::optional<int> lostRecords() const { return lost_; }            // by the last rebuild; nothing: not known
  const std::vector<VerifyError>& errors() const { return errors_; }  // of all verifications since clearErrors()
  void clearErrors() { errors_.clear(); }

  // Of the table, for those who show it. A damaged one may have no count: -1.
  int RecordCount();
  int RecordSize() const;  // bytes of a record whose texts are full, without memos and pictures
  int FieldCount() const;

 signals:
  void OnInfoVerify(const TVerifyCBData& progress);
  void OnInfoRebuild(const TRebuildCBData& progress);
  void OnInfoVerReb(const QString& message, TTUtility::Process process);
  void verified();  // the verification has ended, with an error or without
  void rebuilt();

 private:
  int examine();
  bool report(const QString& message, Process process);

  DatabaseAlias alias_;
  QString table_;
  int level_ = 0;
  std::optional<int> lost_ = 0;
  std::vector<VerifyError> errors_;
  std::atomic<bool> aborted_ = false;
};
