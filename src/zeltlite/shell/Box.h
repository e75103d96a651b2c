#pragma once

#include <QHash>
#include <QMessageBox>
#include <functional>

// A box for the operator that nobody waits for: the answer comes through the callback. Closed unanswered it is Cancel,
// No, or the only button.
inline void showBox(QWidget* parent, QMessageBox::Icon icon, const QString& text,
                    QMessageBox::StandardButtons buttons = QMessageBox::Ok,
                    std::function<void(QMessageBox::StandardButton)> answered = {}) {
  static const QHash<QMessageBox::Icon, QString> captions{{QMessageBox::Information, "Information"},
                                                          {QMessageBox::Warning, "Warning"},
                                                          {QMessageBox::Critical, "Error"},
                                                          {QMessageBox::Question, "Confirm"}};
  auto* box = new QMessageBox(icon, captions.value(icon), text, buttons, parent);
  box->setTextFormat(Qt::PlainText);
  box->setAttribute(Qt::WA_DeleteOnClose);
  if (answered)
    QObject::connect(box, &QDialog::finished, box,
                     [answered](int button) { answered(QMessageBox::StandardButton(button)); });
  box->open();
}
