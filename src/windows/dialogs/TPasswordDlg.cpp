/*
 * Asks for a user id and a password and keeps both texts readable after it closes. OK, Enter,
 * Cancel and Escape all end in the overridden accept() and reject(), which decide whether the
 * dialog may close. Warnings and refusals are labels added to the finished layout, whose size
 * constraint makes the window grow with them.
 */
#include "windows/dialogs/TPasswordDlg.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QPixmap>
#include <QPushButton>
#include <QVBoxLayout>

#include "machine/files/Folders.h"
#include "windows/widgets/Capitals.h"
#include "windows/widgets/Labels.h"

TPasswordDlg::TPasswordDlg(const QString& caption, const QString& banner, QWidget* parent)
    : QDialog(parent, Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowStaysOnTopHint) {
  setWindowTitle(caption);
  setWindowModality(Qt::ApplicationModal);

  auto* heading = boldLabel(banner, 1.5);
  heading->setAlignment(Qt::AlignCenter);

  Name = new QLineEdit(this);
  Name->setObjectName("Name");
  Password = new QLineEdit(this);
  Password->setObjectName("Password");
  Password->setEchoMode(QLineEdit::Password);
  typeCapitals(Name);
  typeCapitals(Password);

  auto* buttons = new QDialogButtonBox(this);
  // Enter in a field presses the default button, so accept() also gets the Enter that is to lead
  // on to the password.
  buttons->addButton("OK", QDialogButtonBox::AcceptRole)->setDefault(true);
  Cancel = buttons->addButton("Cancel", QDialogButtonBox::RejectRole);
  buttons->setCenterButtons(true);
  // Both slots are virtual: although QDialog's are named here, the overrides below are called.
  connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

  auto* layout = new QVBoxLayout(this);
  // Keeps the window at the layout's size hint, also when warn() or refuse() adds a label later.
  layout->setSizeConstraint(QLayout::SetFixedSize);
  layout->setSpacing(14);
  // An image that can't be loaded gives a null pixmap, and the dialog then starts with the
  // heading.
  if (const QPixmap logo(dataFile(DataFolder::Images, "Smalllogo.bmp")); !logo.isNull()) {
    auto* picture = new QLabel(this);
    picture->setPixmap(logo);
    picture->setAlignment(Qt::AlignCenter);
    layout->addWidget(picture);
  }
  layout->addWidget(heading);
  auto* form = new QFormLayout;
  form->addRow("Enter User Id:", Name);
  form->addRow("Enter Password:", Password);
  layout->addLayout(form);
  layout->addWidget(buttons);
  Name->setMinimumWidth(240);
}

void TPasswordDlg::hideCancel() {
  // The hidden button is also the state that reject() tests, so this turns off Escape as well.
  Cancel->hide();
}

void TPasswordDlg::warn(const QString& text) {
  // There is one warning at most. Without one, findChild() gives null and delete does nothing; an
  // empty text just takes the old one away.
  delete findChild<QLabel*>("warning");
  if (text.isEmpty()) return;
  auto* warning = warningBar(text);
  warning->setObjectName("warning");
  warning->setAlignment(Qt::AlignCenter);
  layout()->addWidget(warning);
}

void TPasswordDlg::setName(const QString& name) {
  Name->setText(name);
  if (!name.isEmpty()) Password->setFocus();
}

void TPasswordDlg::refuse(const QString& name) {
  setName(name);
  auto* refusal = boldLabel("Wrong user id or password.");
  refusal->setObjectName("refusal");
  // A row with a single widget spans both columns, below the password.
  findChild<QFormLayout*>()->addRow(refusal);
}

QString TPasswordDlg::name() const {
  return Name->text();
}

QString TPasswordDlg::password() const {
  return Password->text();
}

// Enter leads from the name to the password: a new login would take that for a name, and show it.
void TPasswordDlg::accept() {
  if (Name->hasFocus() && Password->text().isEmpty()) return Password->setFocus();
  QDialog::accept();
}

// Escape is Cancel, and nothing while there is no Cancel.
void TPasswordDlg::reject() {
  if (!Cancel->isHidden()) QDialog::reject();
}
