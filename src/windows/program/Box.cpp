/*
 * Keeps the operator's message boxes in a queue and opens one at a time. showBox() adds a box to
 * the list and calls openNextBox(), which does nothing while one is visible and otherwise opens
 * the first whose parent is enabled. A finished box leaves the list before its callback runs, and
 * its destruction calls openNextBox() again.
 */
#include "windows/program/Box.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QHash>
#include <QKeyEvent>
#include <QPointer>
#include <QPushButton>

namespace {

QList<QPointer<QMessageBox>> boxes;  // one of them is open

bool mayOpen(const QPointer<QMessageBox>& box) {
  return !box->parentWidget() || box->parentWidget()->isEnabled();
}

bool isTold(const QString& text) {
  return std::ranges::any_of(boxes, [&](const auto& box) { return box && box->text() == text; });
}

}  // namespace

void Box::comesUnasked() {
  takesLetters_ = false;
  // The last match wins: with No and Cancel both there, Cancel becomes the default.
  for (const auto harmless : {Abort, No, Cancel})
    if (standardButtons().testFlag(harmless)) setDefaultButton(harmless);
}

void Box::addAboveButtons(QWidget* widget) {
  auto* grid = qobject_cast<QGridLayout*>(layout());
  const int row = grid->rowCount();
  grid->addWidget(widget, row, 0, 1, -1);
  // Adding the buttons again moves them to the row below the new widget.
  grid->addWidget(findChild<QDialogButtonBox*>(), row + 1, 0, 1, -1);
}

void Box::keyPressEvent(QKeyEvent* event) {
  const bool isLetter = event->text().size() == 1 && event->text().front().isLetterOrNumber();
  // Shift still makes a plain letter, but Alt+Y is meant for the box and passes.
  if (takesLetters_ || !isLetter || event->modifiers() & ~Qt::ShiftModifier) return QMessageBox::keyPressEvent(event);
  setFocus();  // or the next space would press the button
}

void openNextBox() {
  // Has to come first: the lines below use each pointer without asking whether its box still
  // exists.
  boxes.removeAll(nullptr);
  if (std::ranges::any_of(boxes, &QMessageBox::isVisible, &QPointer<QMessageBox>::get)) return;
  if (const auto next = std::ranges::find_if(boxes, mayOpen); next != boxes.end()) (*next)->open();
}

void showBox(QWidget* parent, QMessageBox::Icon icon, const QString& text, QMessageBox::StandardButtons buttons,
             std::function<void(QMessageBox::StandardButton)> answered, QWidget* control) {
  static const QHash<QMessageBox::Icon, QString> captions{{QMessageBox::Information, "Information"},
                                                          {QMessageBox::Warning, "Warning"},
                                                          {QMessageBox::Critical, "Error"},
                                                          {QMessageBox::Question, "Confirm"}};
  // Only news is dropped as a repetition. A question has a caller who needs the answer, so it
  // comes even with the same text.
  if (!answered && isTold(text)) return;
  if (!parent) parent = QApplication::activeModalWidget();  // such as the login, which stays on top
  auto* box = new Box(icon, captions.value(icon), text, buttons, parent);
  box->setTextFormat(Qt::PlainText);
  box->comesUnasked();
  box->setAttribute(Qt::WA_DeleteOnClose);
  if (control) box->addAboveButtons(control);
  // Once: what follows from the answer may close all boxes, also this one.
  const auto finished = [box, answered](int button) {
    // Before the callback, so that this may tell the same text again without isTold() finding the
    // old box.
    boxes.removeAll(box);
    if (answered) answered(QMessageBox::StandardButton(button));
  };
  QObject::connect(box, &QDialog::finished, box, finished, Qt::SingleShotConnection);
  QObject::connect(box, &QObject::destroyed, qApp, openNextBox, Qt::QueuedConnection);
  boxes += box;
  openNextBox();
}

void closeBoxes() {
  // Goes through a copy, because each reject() takes its box out of the list.
  for (const auto& box : QList(boxes))
    if (box) box->reject();
}

void keepQuestionInFront() {
  QWidget* question = QApplication::activeModalWidget();
  if (question && question->isActiveWindow()) question->raise();
}

void guardOpenQuestion() {
  auto* box = dynamic_cast<Box*>(QApplication::activeModalWidget());
  if (!box) return;
  // The order matters: this may choose a default button and give it the keyboard, which the next
  // two steps take back.
  box->comesUnasked();
  box->setFocus();
  for (auto* button : box->findChildren<QPushButton*>()) button->setDefault(false);
}
