#pragma once

#include <QDialog>
#include <atomic>
#include <memory>

#include "machine/DatabaseAlias.h"

class QLabel;
class QProgressBar;
class QThread;

// "Checking Database Integrity": reads every table before the program uses the database, and makes damaged indexes
// anew. Of a database on a server it only finds out that the tables answer. The work runs in a thread of its own;
// skipped, it ends after the table in hand.
class TCheckIndicies_Form : public QDialog {
  Q_OBJECT

 public:
  enum class Result { Usable, Corrupt, Unreachable };

  explicit TCheckIndicies_Form(const DatabaseAlias& alias);
  ~TCheckIndicies_Form() override;

  void RunCheck();
  void reject() override { skip(); }

 signals:
  void finished(TCheckIndicies_Form::Result result, const QString& problem);  // once

 private:
  Result check(QString& problem);  // in the thread
  bool checkTable(const QString& table);
  void tell(const QString& status);
  void skip();

  DatabaseAlias alias_;
  QLabel* Log_Lbl;
  QProgressBar* ProgressBar1;
  std::atomic<bool> skip_ = false;
  std::unique_ptr<QThread> thread_;
};
