#pragma once

#include <QDialog>
#include <QDialogButtonBox>
#include <QPushButton>
#include <functional>

// In a dialog, Enter stays with the default button.
inline QPushButton* pushButton(const QString& caption, QObject* receiver, std::function<void()> pressed) {
  auto* button = new QPushButton(caption);
  button->setAutoDefault(false);
  QObject::connect(button, &QPushButton::clicked, receiver, std::move(pressed));
  return button;
}

// They accept or reject the dialog, by their roles.
inline QDialogButtonBox* dialogButtons(QDialog* dialog,
                                       QDialogButtonBox::StandardButtons standard = QDialogButtonBox::Ok |
                                                                                    QDialogButtonBox::Cancel) {
  auto* buttons = new QDialogButtonBox(standard);
  QObject::connect(buttons, &QDialogButtonBox::accepted, dialog, &QDialog::accept);
  QObject::connect(buttons, &QDialogButtonBox::rejected, dialog, &QDialog::reject);
  return buttons;
}
