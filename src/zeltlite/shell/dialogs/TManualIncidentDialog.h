#pragma once

#include <QPlainTextEdit>

class Workspace;

// "Manual Incident": an operator writes an event into the event log.
class TManualIncidentDialog : public QWidget {
  Q_OBJECT

 public:
  static constexpr int kHelp = 258;

  explicit TManualIncidentDialog(Workspace& workspace);

 private:
  void AddClick();

  Workspace& workspace_;
  QPlainTextEdit* memo_;
};
