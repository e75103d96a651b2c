/*
 * Shows the errors of a failed run as a read-only log, one after the other. Done leads to a
 * warning box first, and the answer to that rejects the dialog, so whoever waits for finished
 * hears of it only then.
 */
#include "dbupgrader/window/TError_Form.h"

#include <QDialogButtonBox>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QToolTip>
#include <QVBoxLayout>

#include "dbupgrader/window/UpdateHelp.h"
#include "windows/program/Box.h"
#include "windows/program/Help.h"
#include "windows/widgets/Labels.h"

TError_Form::TError_Form(const QStringList& errors, QWidget* parent) : QDialog(parent) {
  setWindowTitle("Error Log");
  offerHelp(this, kUpdateHelp);
  auto* RE_ErrorLog = new QPlainTextEdit(errors.join('\n'));
  RE_ErrorLog->setReadOnly(true);
  QPalette colours = RE_ErrorLog->palette();
  // Background and text change together, so that they stay a readable pair under any desktop
  // theme.
  colours.setColor(QPalette::Base, QToolTip::palette().color(QPalette::ToolTipBase));
  colours.setColor(QPalette::Text, QToolTip::palette().color(QPalette::ToolTipText));
  RE_ErrorLog->setPalette(colours);

  auto* buttons = new QDialogButtonBox;
  QPushButton* BBtn_Done = buttons->addButton("Done", QDialogButtonBox::RejectRole);
  BBtn_Done->setDefault(true);
  // Nothing is connected to the button box's rejected signal, so this handler alone decides when
  // Done closes the dialog.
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
