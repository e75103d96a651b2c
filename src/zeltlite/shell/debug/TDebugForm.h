#pragma once

#include <QStringList>
#include <QWidget>

class QPlainTextEdit;
class QPushButton;

// The trace window of the debug mode: a numbered running log.
class TDebugForm : public QWidget {
  Q_OBJECT

 public:
  explicit TDebugForm(QWidget* parent = nullptr);

  QSize sizeHint() const override { return {600, 320}; }
  void AddLine(const QString& text);
  void AddLines(const QStringList& lines);

 private:
  void PauseButtonClick();
  void ClearBtnClick();

  QPlainTextEdit* Memo1;
  bool Paused = false;
  int LineCount = 0;
};
