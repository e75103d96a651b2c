#pragma once

#include <QDialog>

#include "database/longwork/LongJob.h"
#include "reports/layout/ReportRun.h"

class QCheckBox;
class QFormLayout;
class QLineEdit;
class Workspace;

// Asks what a report is to print. A dialog is made of parts, from top to bottom; on Print each of them reads its
// controls into the run, or keeps the dialog open with a message. Cancel always closes.
class SelectionDialog : public QDialog {
  Q_OBJECT

 public:
  SelectionDialog(Workspace& workspace, const QString& heading, const ReportRun& preset);

  const ReportRun& run() const { return run_; }  // the preset, until Print has been accepted
  void accept() override;

 protected:
  struct RangeControls {
    QLineEdit *from, *to;
    QCheckBox* all;

    void takeOnlyDigits() const;
  };

  Workspace& workspace() const { return workspace_; }
  void setHelpTopic(int topic) { helpTopic_ = topic; }

  void addPanel(bool onePanel = false);  // else 0 stands for all
  // From, to and "All". They begin as the lowest and highest number in the table, or without one as the preset has
  // them.
  RangeControls addRange(const QString& table = {}, const QString& label = "Print  From");
  void beforePrint(std::function<void()> fillIn);  // before any part is read
  void addSort(bool checked = false);
  void addDepartments(bool withSorting = true, const QString& all = "ALL");

  // For parts of one's own. A reader answers false after refuse().
  void addRow(const QString& label, QWidget* control);
  void addRow(const QString& label, const QList<QWidget*>& controls);
  void addRow(QWidget* wide);
  void onPrint(std::function<bool(ReportRun&)> reader) { readers_ += std::move(reader); }
  bool refuse(QWidget* control, const QString& message);

 private:
  void offerKeyboard(const QList<QWidget*>& controls);
  void setreportdialogminmax(const QString& table, QLineEdit* from, QLineEdit* to);

  Workspace& workspace_;
  ReportRun run_;
  QFormLayout* form_;
  QList<std::function<bool(ReportRun&)>> readers_;
  int helpTopic_;
  LongJob presetting_;
};
