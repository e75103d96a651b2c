#include "tools/cardbitbuilder/CardBitWindow.h"

#include <QDialogButtonBox>
#include <QFormLayout>

#include "base/CardFormats.h"
#include "tools/common/HelpTopics.h"
#include "windows/program/Box.h"
#include "windows/program/Help.h"
#include "windows/widgets/Labels.h"
#include "windows/widgets/OneLine.h"
#include "windows/widgets/bound/TVEdit.h"

namespace {

QLineEdit* digitsEdit(int digits) {
  auto* edit = new TVEdit;
  edit->setValidator(new OneLine(QRegularExpression("[0-9 ]*"), edit));
  edit->setMaxLength(digits);
  return edit;
}

QString RemoveSpaces(QString text) {
  return text.remove(' ');
}

QLineEdit* resultEdit() {
  auto* edit = new QLineEdit;
  edit->setReadOnly(true);
  edit->setFrame(false);
  edit->setAlignment(Qt::AlignCenter);
  emphasize(*edit, 1.6);
  QPalette colours = edit->palette();
  colours.setColor(QPalette::Text, Qt::red);
  colours.setColor(QPalette::Base, colours.color(QPalette::Window));
  edit->setPalette(colours);
  edit->setMinimumWidth(edit->fontMetrics().horizontalAdvance(" 34.255.255.255.255.255.255 "));
  return edit;
}

}  // namespace

CardBitWindow::CardBitWindow() : ESiteCode(digitsEdit(6)), EUserNo(digitsEdit(5)), EData(resultEdit()) {
  setWindowTitle("34Bit Card data");
  offerHelp(this, kCardDataHelp);
  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Close);
  QPushButton* buildButton = buttons->addButton("&Build", QDialogButtonBox::AcceptRole);
  connect(buttons, &QDialogButtonBox::accepted, this, &CardBitWindow::build);
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

  auto* form = new QFormLayout(this);
  form->setSizeConstraint(QLayout::SetFixedSize);
  form->addRow(boldLabel("34-bit User Card Data", 1.2));
  form->addRow("&Site Code", ESiteCode);
  form->addRow("&User # :", EUserNo);
  form->addRow(EData);
  form->addRow(buttons);
  buildButton->setDefault(true);
  ESiteCode->setFocus();
}

void CardBitWindow::build() {
  for (QLineEdit* edit : {ESiteCode, EUserNo}) {
    if (!RemoveSpaces(edit->text()).isEmpty()) continue;
    edit->setFocus();
    return showBox(this, QMessageBox::Critical, edit == ESiteCode ? "Enter a site code." : "Enter a user number.");
  }
  EData->setText(BuildRawCard34(
      {.site = RemoveSpaces(ESiteCode->text()).toUInt(), .card = RemoveSpaces(EUserNo->text()).toUInt()}));
}
