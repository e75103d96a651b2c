/*
 * Asks which card format is to be the default and whether it should replace data already assigned.
 * The constructor preselects the format it is given, and choice() reads the answer from the
 * widgets, so the dialog must still exist then.
 */
#include "dbupgrader/window/TCardSelectDlg.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGroupBox>
#include <QVBoxLayout>

#include "base/CardFormats.h"
#include "dbupgrader/window/UpdateHelp.h"
#include "windows/program/Help.h"
#include "windows/widgets/Buttons.h"
#include "windows/widgets/Labels.h"

TCardSelectDlg::TCardSelectDlg(const QString& format, QWidget* parent)
    : QDialog(parent, Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint),
      cbOverwrite(new QCheckBox("Overwrite existing KVZ data?")),
      ComboBox1(new QComboBox) {
  setWindowTitle("Card Options");
  offerHelp(this, kUpdateHelp);
  for (const TKVZType& type : KVZFormats()) ComboBox1->addItem(type.Name, type.Code);
  // MatchFixedString ignores case, so "abc" would find "ABC". For a code that isn't in the list
  // findData() gives -1, which would clear the selection; max() makes it the first entry instead.
  ComboBox1->setCurrentIndex(std::max(0, ComboBox1->findData(format, Qt::UserRole, Qt::MatchFixedString)));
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
  QDialogButtonBox* buttons = dialogButtons(this);
  // Only the caption changes. The button keeps its reject role, so Skip declines the dialog.
  buttons->button(QDialogButtonBox::Cancel)->setText("&Skip");
  layout->addWidget(buttons);
  ComboBox1->setFocus();
}

CardChoice TCardSelectDlg::choice() const {
  return {ComboBox1->currentData().toString(), cbOverwrite->isChecked()};
}
