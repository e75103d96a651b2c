/*
 * Asks for the master password with the typing masked, and gives the reason when it has to ask
 * again. password() reads the text as typed, spaces included, from the field, so the dialog must
 * still exist then.
 */
#include "dbupgrader/window/TPwd_Form.h"

#include <QLineEdit>
#include <QVBoxLayout>

#include "dbupgrader/window/UpdateHelp.h"
#include "windows/program/Help.h"
#include "windows/widgets/Buttons.h"
#include "windows/widgets/Labels.h"

TPwd_Form::TPwd_Form(const QString& whyAgain, QWidget* parent) : QDialog(parent), Edit1(new QLineEdit) {
  setWindowTitle("Interbase Master Password");
  offerHelp(this, kUpdateHelp);
  Edit1->setEchoMode(QLineEdit::Password);
  auto* layout = new QVBoxLayout(this);
  layout->setSizeConstraint(QLayout::SetFixedSize);
  layout->addWidget(boldLabel("Please enter your interbase master password."));
  if (!whyAgain.isEmpty()) layout->addWidget(paragraph(whyAgain));
  layout->addWidget(Edit1);
  layout->addWidget(dialogButtons(this));
}

QString TPwd_Form::password() const {
  return Edit1->text();
}
