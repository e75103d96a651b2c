/*
 * Puts all message boxes through show(), which picks the parent, the default button and what
 * Escape means, and blocks until the box closes. The functions below it turn the pressed button
 * into a bool or an Answer, with anything unclear taken as the cautious one. UnexpectedQuestions
 * raises a counter that show() reads while a box is made.
 */
#include "windows/dialogs/Questions.h"

#include <QApplication>

#include "windows/program/Box.h"

namespace {

// A count and not a flag, so that the end of an inner UnexpectedQuestions doesn't end an outer
// one.
int unexpected = 0;

int show(const QWidget* from, QMessageBox::Icon icon, const QString& title, const QString& text,
         QMessageBox::StandardButtons buttons = QMessageBox::Ok,
         QMessageBox::StandardButton byDefault = QMessageBox::NoButton) {
  // Above an open dialog, or it would be hidden below.
  QWidget* dialog = QApplication::activeModalWidget();
  Box box(icon, title, text, buttons, dialog ? dialog : from ? from->window() : nullptr);
  // Texts can hold file names or device names; as plain text, a "<" in them isn't taken for
  // markup.
  box.setTextFormat(Qt::PlainText);
  box.setDefaultButton(byDefault);
  if (unexpected > 0) box.comesUnasked();
  // Cancel goes before No: with Yes, No and Cancel, Escape cancels; with Yes and No, it means No.
  if (buttons.testFlag(QMessageBox::Cancel))
    box.setEscapeButton(QMessageBox::Cancel);
  else if (buttons.testFlag(QMessageBox::No))
    box.setEscapeButton(QMessageBox::No);
  return box.exec();
}

QMessageBox::StandardButton defaultOf(Buttons buttons) {
  // NoButton leaves the choice of default to Qt.
  return buttons == Buttons::NoByDefault ? QMessageBox::No : QMessageBox::NoButton;
}

}  // namespace

UnexpectedQuestions::UnexpectedQuestions() {
  ++unexpected;
}

UnexpectedQuestions::~UnexpectedQuestions() {
  --unexpected;
}

void showInformation(const QWidget* from, const QString& text) {
  show(from, QMessageBox::Information, "Information", text);
}

void showWarning(const QWidget* from, const QString& text) {
  show(from, QMessageBox::Warning, "Warning", text);
}

void showError(const QWidget* from, const QString& text) {
  show(from, QMessageBox::Critical, "Error", text);
}

bool confirmed(const QWidget* from, const QString& question, Buttons buttons) {
  // Such an OK overwrites something, or goes against advice.
  if (buttons == Buttons::OkCancel)
    return show(from, QMessageBox::Question, "Confirm", question, QMessageBox::Ok | QMessageBox::Cancel,
                QMessageBox::Cancel) == QMessageBox::Ok;
  return show(from, QMessageBox::Question, "Confirm", question, QMessageBox::Yes | QMessageBox::No,
              defaultOf(buttons)) == QMessageBox::Yes;
}

Answer askYesNoCancel(const QWidget* from, const QString& question, Buttons buttons) {
  switch (show(from, QMessageBox::Question, "Confirm", question,
               QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel, defaultOf(buttons))) {
    case QMessageBox::Yes:
      return Answer::Yes;
    case QMessageBox::No:
      return Answer::No;
    // Whatever isn't a plain Yes or No ends here, so the caller doesn't go on.
    default:
      return Answer::Cancel;
  }
}
