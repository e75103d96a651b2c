#pragma once

#include <QMainWindow>

#include "database/longwork/LongJob.h"
#include "dbupgrader/run/DatabaseUpdate.h"

class QFormLayout;
class QLabel;
class QPlainTextEdit;
class QProgressBar;
class QPushButton;
class QRadioButton;

// The program's window. With "SINGLE_USER" or "MULTI_USER" as the first argument it makes one run and closes; else it
// waits for the operator.
class TMorvaDatabaseUpdate : public QMainWindow {
  Q_OBJECT

 public:
  // `hasFailed` outlives the window: it is true while a run that was begun, or asked for, hasn't ended well.
  TMorvaDatabaseUpdate(const QStringList& arguments, bool& hasFailed,
                       const QString& folder = QCoreApplication::applicationDirPath());

  static constexpr int kUnknown = -1;
  void showProgress(UpdateOperator::Gauge gauge, int percent);
  void ShowStatus(const QString& text);

 protected:
  void closeEvent(QCloseEvent* event) override;

 private:
  QLayout* makeHeading();
  QWidget* makeChoice();
  void offer(const KnownDatabases& known);
  void start(bool isMultiUser);
  void end(DatabaseUpdate::Result result, const QStringList& errors, const QString& inUse);

  bool& hasFailed_;
  const QString folder_;
  bool isRunning_ = false, closesAfterRun_ = false;
  LongJob job_;

  QPlainTextEdit* mainMemo;
  QLabel* pStatus;
  QFormLayout* gauges_;
  QProgressBar *_Overallprogress, *_progress, *RecordCopyProgress;
  QRadioButton *SU_RBut, *MU_RBut;
  QPushButton *Start, *Cancel;
};
