/*
 * Builds the dialogs of an update: one asks for a password, one for a card format, and one lists
 * errors. The answers stay in the widgets, where password() and choice() read them, so the dialog
 * must still exist when these are called. The error list has a single button, which first shows a
 * warning and closes the dialog once that is answered.
 */
#include "dbupgrader/window/Dialogs.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGroupBox>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QToolTip>
#include <QVBoxLayout>

#include "base/CardFormats.h"
#include "windows/program/Box.h"
#include "windows/widgets/Buttons.h"
#include "windows/widgets/Labels.h"

namespace {

QDialogButtonBox* okAnd(const QString& declining, QDialog* dialog) {
  auto* buttons = dialogButtons(dialog, {});
  // The role, not the caption, decides which signal the box emits: OK gives accepted, and the
  // other button gives rejected whatever it is called. As the default button, OK also answers to
  // Enter.
  buttons->addButton("OK", QDialogButtonBox::AcceptRole)->setDefault(true);
  buttons->addButton(declining, QDialogButtonBox::RejectRole);
  return buttons;
}

}  // namespace

TPwd_Form::TPwd_Form(const QString& whyAgain, QWidget* parent) : QDialog(parent), Edit1(new QLineEdit) {
  setWindowTitle("Interbase Master Password");
  Edit1->setEchoMode(QLineEdit::Password);
  auto* layout = new QVBoxLayout(this);
  // The dialog keeps to the size its contents ask for, so it is taller when there is a reason to
  // show, and the user can't resize it.
  layout->setSizeConstraint(QLayout::SetFixedSize);
  layout->addWidget(boldLabel("Please enter your interbase master password."));
  if (!whyAgain.isEmpty()) layout->addWidget(paragraph(whyAgain));
  layout->addWidget(Edit1);
  layout->addWidget(okAnd("Cancel", this));
}

QString TPwd_Form::password() const {
  return Edit1->text();
}

TCardSelectDlg::TCardSelectDlg(QWidget* parent)
    : QDialog(parent, Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint),
      cbOverwrite(new QCheckBox("Overwrite existing KVZ data?")),
      ComboBox1(new QComboBox) {
  setWindowTitle("Card Options");
  // The list shows the name and carries the code as the item's data, which is what choice() gives
  // back.
  for (const TKVZType& format : KVZFormats()) ComboBox1->addItem(format.Name, format.Code);
  auto* type = new QGroupBox("Card Type");
  (new QVBoxLayout(type))->addWidget(ComboBox1);
  type->setMinimumWidth(380);

  auto* layout = new QVBoxLayout(this);
  layout->setSizeConstraint(QLayout::SetFixedSize);
  layout->addWidget(paragraph(
      "Please select the card format type to assign to your users as the default raw card data for any KVZ drovanteers "
      "in your systems. NOTE: Selecting overwite will replace any raw card data already assigned with a default."));
  layout->addWidget(cbOverwrite);
  layout->addWidget(type);
  layout->addWidget(okAnd("&Skip", this));
  ComboBox1->setFocus();
}

CardChoice TCardSelectDlg::choice() const {
  // If the list had no entries, currentData() would be invalid and the code an empty string.
  return {ComboBox1->currentData().toString(), cbOverwrite->isChecked()};
}

TError_Form::TError_Form(const QStringList& errors, QWidget* parent) : QDialog(parent) {
  setWindowTitle("Error Log");
  auto* RE_ErrorLog = new QPlainTextEdit(errors.join('\n'));
  RE_ErrorLog->setReadOnly(true);
  QPalette colours = RE_ErrorLog->palette();
  // Background and text are both taken from the tooltip, since a mix of two palettes could leave
  // the text hard to read.
  colours.setColor(QPalette::Base, QToolTip::palette().color(QPalette::ToolTipBase));
  colours.setColor(QPalette::Text, QToolTip::palette().color(QPalette::ToolTipText));
  RE_ErrorLog->setPalette(colours);

  auto* buttons = new QDialogButtonBox;
  QPushButton* BBtn_Done = buttons->addButton("Done", QDialogButtonBox::RejectRole);
  BBtn_Done->setDefault(true);
  // The box's rejected signal isn't connected, so Done closes nothing by itself. The dialog ends
  // in the callback, when the warning has been answered.
  connect(BBtn_Done, &QPushButton::clicked, this, [this] {
    showBox(this, QMessageBox::Warning,
            "Your system has not been installed correctly.\n"
            "Please Contact the Calvermond Security support desk regarding these errors.",
            QMessageBox::Ok, [this](auto) { reject(); });
  });

  auto* layout = new QVBoxLayout(this);
  layout->addWidget(boldLabel("The database was not updated."));
  layout->addWidget(RE_ErrorLog);
  layout->addWidget(buttons);
  BBtn_Done->setFocus();
  resize(640, 360);
}
