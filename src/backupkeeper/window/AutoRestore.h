#pragma once

#include "backupkeeper/window/Backupkeeper_frm.h"

// For the operator whose main program has ended with its database damaged.
inline const QString kUnwatchedUntilRestored =
    "Nobody sees alarms until the database is restored and Morva runs again.";

// The conversation after the main program has found its database corrupt: the newest full backup, then the ones before
// it; without any, a new database of what can still be read. No other job runs meanwhile.
class AutoRestore : public QObject {
  Q_OBJECT

 public:
  explicit AutoRestore(TBackupkeeper_Form& window);

  // Nothing while it is under way. It asks for somebody who may maintain the site, except for the main program.
  void start(bool isForMainProgram = false);

 signals:
  void over();  // with nothing left to do here; not after a failure, which leaves the window on DB Restore

 private:
  void restoreNewest();
  void restored(const TJob& job, const JobResult& result);
  void leaveIfWithdrawn();
  void offerOlder(const QString& failure);
  void offerRenewal();
  void renewed(const JobResult& result);

  bool isPermitted();
  void ask(const QString& question, void (AutoRestore::*yes)(), void (AutoRestore::*no)());
  void renew();
  void succeed(const QString& text, const JobResult& result);
  void fail(JobResult result);
  void leave();
  void end();

  TBackupkeeper_Form& window_;
  bool isUnderWay_ = false, isForMainProgram_ = false;
  QStringList archives_;  // still to be tried, the newest last
  int job_ = 0;
};
