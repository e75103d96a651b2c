#pragma once

#include <QDialog>
#include <functional>

#include "database/longwork/Steps.h"
#include "windows/editor/EditorSpec.h"

class QCheckBox;
class QLabel;
class QProgressBar;
class QPushButton;
class QRadioButton;
class TVEdit;

// Where the fields of the shown record are to go.
struct BulkSaveOptions {
  bool OnlyModified = true;  // the fields that the operator has changed, else all
  bool isRange = false;      // of numbers, else every record of the system
  int PanelNo = 0;
  int FirstNo = 0;
  int LastNo = 0;
  bool CreateNew = false;
};

// Applies the shown record to many others, some hundred at a time, so that the program goes on meanwhile.
class TBulkSaveOptionsForm : public QDialog {
  Q_OBJECT

 public:
  // What the editor does: start() saves the shown record and tells how many others are meant, nothing when it can't go
  // on; step() stores the next ones and tells how many are done.
  struct Work {
    std::function<std::optional<int>(const BulkSaveOptions& options)> start;
    std::function<int()> step;
  };

  TBulkSaveOptionsForm(TDataModule1& site, const EditorSpec& spec, int panel, Work work, QWidget* from);

  void reject() override;
  const std::optional<DatabaseError>& failure() const { return failure_; }  // what ended the run early

 private:
  void panelChanged();
  void enableRange();
  BulkSaveOptions ReadOptions() const;
  bool ValidateOptions();
  bool validatePanel();
  void apply();
  void goOn();

  TDataModule1& site_;
  const EditorSpec& spec_;
  Work work_;
  QRadioButton* all_;
  QRadioButton* range_;
  TVEdit* panel_;
  TVEdit* first_;
  TVEdit* last_;
  QCheckBox* createNew_;
  QRadioButton* onlyModified_;
  QPushButton* apply_;
  QPushButton* close_;
  QPushButton* cancel_;  // a run
  QProgressBar* progress_;
  QLabel* count_;
  Steps steps_;
  std::optional<DatabaseError> failure_;
};
