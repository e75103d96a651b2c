/*
 * Builds a dialog with two hidden password edits and closes it as accepted only when both hold the
 * same text and it isn't blank. The caller then reads password(), which still comes from the edit,
 * so the dialog must live until then.
 */
#include "zeltlite/shell/operators/TMasterPasswordDlg.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QMessageBox>
#include <QVBoxLayout>

#include "core/site/rights/Operators.h"
#include "windows/widgets/Capitals.h"
#include "windows/widgets/TypeAnew.h"

TMasterPasswordDlg::TMasterPasswordDlg() {
  setWindowTitle("Morva");
  EPassword = new QLineEdit(this);
  EPasswordConfirm = new QLineEdit(this);
  for (QLineEdit* edit : {EPassword, EPasswordConfirm}) {
    edit->setEchoMode(QLineEdit::Password);
    typeCapitals(edit);
  }
  EPassword->setObjectName("EPassword");
  EPasswordConfirm->setObjectName("EPasswordConfirm");

  auto* welcome = new QLabel(QString("This database has no operator yet.\n\n"
                                     "The first one is the master operator, who may do everything\n"
                                     "and adds the others. Choose a password for the user id\n\n%1")
                                 .arg(kMasterName),
                             this);
  auto* form = new QFormLayout;
  form->addRow("Password", EPassword);
  form->addRow("Confirm Password", EPasswordConfirm);
  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
  connect(buttons, &QDialogButtonBox::accepted, this, &TMasterPasswordDlg::accept);
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
  auto* layout = new QVBoxLayout(this);
  // The dialog keeps to the size that its contents need, and the user can't resize it.
  layout->setSizeConstraint(QLayout::SetFixedSize);
  layout->setSpacing(14);
  layout->addWidget(welcome);
  layout->addLayout(form);
  layout->addWidget(buttons);
}

QString TMasterPasswordDlg::password() const {
  return EPassword->text();
}

void TMasterPasswordDlg::accept() {
  // Blank is tested first, because two empty edits are equal and would pass the comparison.
  const QString fault = password().isEmpty()                     ? "Password cannot be blank."
                        : password() != EPasswordConfirm->text() ? "Operator Password confirmation is incorrect"
                                                                 : "";
  // Only the base method closes the dialog. After a fault it stays open, and the user can try
  // again or cancel.
  if (fault.isEmpty()) return QDialog::accept();
  QMessageBox::critical(this, "Morva", fault);
  typeAnew(EPassword);
}
