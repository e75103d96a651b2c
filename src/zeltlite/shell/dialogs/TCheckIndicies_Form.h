#pragma once

#include <QDialog>

#include "database/longwork/LongJob.h"

class QLabel;
class QProgressBar;

// "Checking Database Integrity": reads every table before the program uses the database, and makes damaged indexes
// anew. Of a database on a server it only finds out that the tables answer. The work is a long job;
// skipped, it ends after the table in hand.
class TCheckIndicies_Form : public QDialog {
  Q_OBJECT

 public:
  enum class Result { Usable, Corrupt, Unreachable };

  explicit TCheckIndicies_Form(const DatabaseAlias& alias);

  void RunCheck();
  void reject() override { skip(); }

 signals:
  void finished(TCheckIndicies_Form::Result result, const QString& problem);  // once

 private:
  void showProgress(const LongJob::Progress& progress);
  void end(const LongJob::Outcome& outcome);
  void skip();

  DatabaseAlias alias_;
  QLabel* Log_Lbl;
  QProgressBar* ProgressBar1;
  bool isOver_ = false;
  LongJob job_;
};
