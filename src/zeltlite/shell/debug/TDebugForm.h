#pragma once

#include <QWidget>

class QPlainTextEdit;

// The trace window of the debug mode: a numbered running log.
class TDebugForm : public QWidget {
  Q_OBJECT

 public:
  explicit TDebugForm(QWidget* parent = nullptr);

  QSize sizeHint() const override { return {600, 320}; }
  void AddLine(const QString& text);

 private:
  void PauseButtonClick();
  void ClearBtnClick();

  QPlainTextEdit* Memo1;
  bool Paused = false;
  int LineCount = 0;
};
