/*
 * Declares a form that reads a range and a target from its widgets and has them worked on by the
 * one LongJob it owns. The job's progress and outcome have handlers of their own, and doing_
 * records which step is under way, so a method that starts or ends a step has to keep it in line
 * with the job.
 */
#pragma once

#include <QWidget>

#include "core/archives/Backup.h"
#include "windows/Workspace.h"

class QCheckBox;
class QDateEdit;
class QLabel;
class QLayout;
class QLineEdit;
class QProgressBar;
class QPushButton;
class QRadioButton;
class QSlider;
class QTimeEdit;

// Copies the events between two times into a file, takes them out of the log, or both.
class TBackupForm : public QWidget, public UnsavedWork {
  Q_OBJECT

 public:
  explicit TBackupForm(Workspace& workspace);
  ~TBackupForm() override;

  bool mayClose() override;
  QSize sizeHint() const override;

  std::function<qint64(const QString& folder)> roomIn = BackupDisks::roomIn;  // asked on the job's thread

 protected:
  void closeEvent(QCloseEvent* event) override;

 private:
  enum class Doing { Nothing, Backup, DeletingCopied, Removing };

  QLayout* makeRange();
  QLayout* makeOptions();
  QLayout* makePlace();
  QLayout* makeButtons();
  void showWholeLog();
  void SetDefaultFileName();
  void chooseFolder();

  HistorySelection ReadRange() const;
  BackupTarget readTarget() const;
  bool mayDelete() const;
  bool HasUnacknowledgedAlarms(const HistorySelection& range);
  bool isAnySystemLive();
  // Takes the target by plain reference, unlike startBackup, so the caller's target can be altered
  // before the job gets it.
  bool CheckTargetFile(BackupTarget& target);

  void backUp();
  void startBackup(const HistorySelection& range, const BackupTarget& target, bool deletes);
  void beginDeleting(std::function<void(bool)> goOn);
  void remove();
  bool askToCancel();
  void showProgress(const LongJob::Progress& progress);
  void finished(const LongJob::Outcome& outcome);
  void setDoing(Doing doing);

  Workspace& workspace_;
  QWidget* choices_;
  QDateEdit *fromDate_, *toDate_;
  QTimeEdit *fromTime_, *toTime_;
  QRadioButton* asTable_;
  QCheckBox *deletes_, *compresses_;
  QSlider* packLevel_;
  QLineEdit *folder_, *fileName_;
  QPushButton *remove_, *backUp_, *cancel_;
  QProgressBar* gauge_;
  QLabel* status_;

  Doing doing_ = Doing::Nothing;
  bool isWritten_ = false;
  Backup::Removal removal_;
  bool isAskingToCancel_ = false;
  std::function<void(bool)> deletingWaits_;  // for the answer to that question
  // As the last member it is destroyed first, while the state declared above it still exists.
  LongJob job_;
};
