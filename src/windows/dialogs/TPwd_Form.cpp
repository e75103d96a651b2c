/*
 * Asks for one password, typed unseen, and hands the text out through password().
 */
#include "windows/dialogs/TPwd_Form.h"

#include <QLineEdit>
#include <QVBoxLayout>

#include "windows/widgets/Buttons.h"
#include "windows/widgets/Labels.h"

// The edit has no parent yet; adding it to the dialog's layout makes the dialog its owner.
TPwd_Form::TPwd_Form(const QString& why, QWidget* parent) : QDialog(parent), Edit1(new QLineEdit) {
  setWindowTitle("Interbase Master Password");
  Edit1->setEchoMode(QLineEdit::Password);
  auto* layout = new QVBoxLayout(this);
  layout->setSizeConstraint(QLayout::SetFixedSize);
  layout->addWidget(boldLabel("Please enter your interbase master password."));
  // An empty reason adds no paragraph.
  if (!why.isEmpty()) layout->addWidget(paragraph(why));
  layout->addWidget(Edit1);
  layout->addWidget(dialogButtons(this));
}

QString TPwd_Form::password() const {
  return Edit1->text();
}
