/*
 * Serves both for adding an operator and for editing one, depending on whether a row was passed
 * in. OK runs accept, which asks fault() for the first wrong edit and closes the dialog only if
 * there is none. The caller then reads name(), passwordHash() and copiesRights(), and does the
 * storing itself.
 */
#include "zeltlite/shell/operators/TOperatorFrm.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QRadioButton>
#include <QVBoxLayout>

#include "core/site/rights/Operators.h"
#include "machine/secrets/OperatorPassword.h"
#include "windows/dialogs/Questions.h"
#include "windows/widgets/Capitals.h"
#include "windows/widgets/TypeAnew.h"

constexpr int kNameLength = 30;

TOperatorFrm::TOperatorFrm(const std::optional<Row>& user, QWidget* parent) : QDialog(parent), user_(user) {
  setWindowTitle("Operator");
  auto* layout = new QVBoxLayout(this);
  auto* form = new QFormLayout;
  layout->addLayout(form);
  form->addRow("Name", EName = addEdit("EName", false));
  EName->setMaxLength(kNameLength);
  EName->setMinimumWidth(240);
  if (user) {
    EName->setText(user->text("NAME"));
    form->addRow("Old Password", EOldPassword = addEdit("EOldPassword", true));
  }
  form->addRow(user ? "New Password" : "Password", EPassword = addEdit("EPassword", true));
  form->addRow("Confirm Password", EPasswordConfirm = addEdit("EPasswordConfirm", true));
  // The choice of rights exists for a new operator only. "All False" needs no pointer: the two
  // buttons share a parent and exclude each other, so one answers for both.
  if (!user) {
    auto* options = new QGroupBox("Menu Initialisation Options", this);
    auto* choices = new QVBoxLayout(options);
    choices->addWidget(new QRadioButton("All False", options));
    choices->addWidget(currentOperator_ = new QRadioButton("Current Operator", options));
    currentOperator_->setChecked(true);
    layout->addWidget(options);
  }
  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
  connect(buttons, &QDialogButtonBox::accepted, this, &TOperatorFrm::accept);
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
  layout->addWidget(buttons);
}

QLineEdit* TOperatorFrm::addEdit(const char* name, bool isPassword) {
  auto* edit = new QLineEdit(this);
  edit->setObjectName(name);
  if (isPassword) edit->setEchoMode(QLineEdit::Password);
  typeCapitals(edit);
  return edit;
}

QString TOperatorFrm::name() const {
  return EName->text().trimmed();  // at the login nobody sees a blank at its end
}

QString TOperatorFrm::passwordHash() const {
  // The same two steps as for the master operator in OperatorLogin, so that both passwords are
  // stored in one form.
  return HashOperatorPassword(operatorPassword(EPassword->text()));
}

bool TOperatorFrm::copiesRights() const {
  // While editing there are no buttons, the pointer is null and the answer is false.
  return currentOperator_ && currentOperator_->isChecked();
}

std::pair<QLineEdit*, QString> TOperatorFrm::fault() const {
  if (name().isEmpty()) return {EName, "The name cannot be blank."};
  if (EPassword->text().isEmpty()) return {EPassword, "Password cannot be blank."};
  // Compared with the row as it was when the dialog opened, not read again from the database.
  if (user_ && !IsOperatorPassword(operatorPassword(EOldPassword->text()), user_->text("PASSWD")))
    return {EOldPassword, "Old Operator Password is incorrect"};
  if (EPassword->text() != EPasswordConfirm->text()) return {EPassword, "Operator Password confirmation is incorrect"};
  return {};
}

// What is typed next mustn't go behind a password that nobody can read.
void TOperatorFrm::accept() {
  const auto [edit, text] = fault();
  // The empty pair from fault() has a null edit, which means that all is well.
  if (!edit) return QDialog::accept();
  showError(this, text);
  typeAnew(edit);
}
