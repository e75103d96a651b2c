#pragma once

#include <QPlainTextEdit>

#include "windows/Workspace.h"

// "Manual Incident": an operator writes an event into the event log.
class TManualIncidentDialog : public QWidget, public UnsavedWork {
  Q_OBJECT

 public:
  static constexpr int kHelp = 258;

  explicit TManualIncidentDialog(Workspace& workspace);

  bool mayClose() override;

 private:
  void closeEvent(QCloseEvent* event) override;
  bool add();  // false: it couldn't be stored, and the operator knows

  Workspace& workspace_;
  QPlainTextEdit* memo_;
};
