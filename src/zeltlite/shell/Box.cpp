/*
 * Keeps message boxes in a queue, of which only the first is open: showBox appends one, and the
 * destruction of a box opens the next.
 */
#include "zeltlite/shell/Box.h"

#include <QApplication>
#include <QHash>
#include <QPointer>

namespace {

QList<QPointer<QMessageBox>> boxes;  // the first one is open

void openNext() {
  // Boxes destroyed without finishing, such as together with their parent, have left null
  // pointers.
  boxes.removeAll(nullptr);
  if (!boxes.isEmpty() && !boxes.first()->isVisible()) boxes.first()->open();
}

bool isTold(const QString& text) {
  return std::ranges::any_of(boxes, [&](const auto& box) { return box && box->text() == text; });
}

}  // namespace

void showBox(QWidget* parent, QMessageBox::Icon icon, const QString& text, QMessageBox::StandardButtons buttons,
             std::function<void(QMessageBox::StandardButton)> answered) {
  static const QHash<QMessageBox::Icon, QString> captions{{QMessageBox::Information, "Information"},
                                                          {QMessageBox::Warning, "Warning"},
                                                          {QMessageBox::Critical, "Error"},
                                                          {QMessageBox::Question, "Confirm"}};
  // A message is dropped while the same text is open or waiting, but not one with a callback,
  // whose caller expects an answer.
  if (!answered && isTold(text)) return;
  auto* box = new QMessageBox(icon, captions.value(icon), text, buttons, parent);
  box->setTextFormat(Qt::PlainText);
  box->setAttribute(Qt::WA_DeleteOnClose);
  // Once: what follows from the answer may close all boxes, also this one.
  const auto finished = [box, answered](int button) {
    boxes.removeAll(box);
    if (answered) answered(QMessageBox::StandardButton(button));
  };
  QObject::connect(box, &QDialog::finished, box, finished, Qt::SingleShotConnection);
  // Queued and tied to qApp, since the box itself is gone by then.
  QObject::connect(box, &QObject::destroyed, qApp, openNext, Qt::QueuedConnection);
  boxes += box;
  openNext();
}

void closeBoxes() {
  // Over a copy, because rejecting a box takes it out of the list.
  for (const auto& box : QList(boxes))
    if (box) box->reject();
}
