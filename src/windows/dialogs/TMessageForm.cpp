/*
 * Shows read-only text that can be replaced or added to line by line, either in a window that
 * stays open or, by ShowMessageModal(), until it is closed.
 */
#include "windows/dialogs/TMessageForm.h"

#include <QDialogButtonBox>
#include <QPlainTextEdit>
#include <QVBoxLayout>

TMessageForm::TMessageForm(QWidget* parent) : QDialog(parent) {
  setWindowTitle("Morva Message");
  // Closing deletes the window, so it has to be made with new, and a kept pointer is invalid
  // afterwards.
  setAttribute(Qt::WA_DeleteOnClose);
  setAttribute(Qt::WA_ShowWithoutActivating);
  resize(400, 230);
  MessageMemo = new QPlainTextEdit(this);
  MessageMemo->setReadOnly(true);
  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok, this);
  connect(buttons, &QDialogButtonBox::accepted, this, &QWidget::close);
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(MessageMemo);
  layout->addWidget(buttons);
}

void TMessageForm::SetText(const QString& text) {
  MessageMemo->setPlainText(text);
}

void TMessageForm::AddLine(const QString& text) {
  MessageMemo->appendPlainText(text);
}

int TMessageForm::lines() const {
  // An empty document still has one block, which would count as a line.
  return MessageMemo->document()->isEmpty() ? 0 : MessageMemo->blockCount();
}

void ShowMessageModal(QWidget* owner, const QString& text) {
  auto* window = new TMessageForm(owner);  // not on the stack: the owner may go meanwhile, and take it along
  window->SetText(text);
  // The window is already deleted when this returns.
  window->exec();
}
