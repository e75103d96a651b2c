#pragma once

#include <QDialog>

class QPlainTextEdit;

// A text in a small window of its own that blocks nothing and deletes itself when closed.
class TMessageForm : public QDialog {
  Q_OBJECT

 public:
  explicit TMessageForm(QWidget* parent);

  void SetText(const QString& text);
  void AddLine(const QString& text);
  int lines() const;

 private:
  QPlainTextEdit* MessageMemo;
};

// The same for a caller that can't go on before the operator has read it.
void ShowMessageModal(QWidget* owner, const QString& text);
