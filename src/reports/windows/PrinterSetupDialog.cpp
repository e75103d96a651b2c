#include "reports/windows/PrinterSetupDialog.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QSpinBox>

#include "windows/widgets/Buttons.h"

PrinterSetupDialog::PrinterSetupDialog(const std::optional<PrinterSetup>& chosen, QWidget* parent)
    : QDialog(parent),
      printer_(new QComboBox),
      copies_(new QSpinBox),
      twoSided_(new QCheckBox("T&wo-sided")),
      allPages_(new QCheckBox("&All pages")),
      first_(new QSpinBox),
      last_(new QSpinBox) {
  constexpr int kMostPages = 999'999;
  setWindowTitle("Printer Setup");
  const PrinterSetup start = chosen.value_or(PrinterSetup());
  if (!start.printer.isEmpty()) printer_->addItem(start.printer, start.printer);
  printer_->addItem(PrinterSetup::kPdfFile);
  printer_->setMinimumContentsLength(24);
  copies_->setRange(1, 99);
  copies_->setValue(start.copies);
  twoSided_->setChecked(start.twoSided);
  allPages_->setChecked(start.lastPage == 0);
  first_->setRange(1, kMostPages);
  first_->setValue(start.firstPage);
  last_->setRange(start.firstPage, kMostPages);
  last_->setValue(start.lastPage);

  auto* searching = new QLabel("Looking for printers...");
  auto* buttons = dialogButtons(this);
  auto* form = new QFormLayout(this);
  form->addRow("&Printer", printer_);
  form->addRow("", searching);
  form->addRow("C&opies", copies_);
  form->addRow("", twoSided_);
  form->addRow("", allPages_);
  form->addRow("&From page", first_);
  form->addRow("&To page", last_);
  form->addRow(buttons);

  connect(printer_, &QComboBox::activated, this, [this] { isPicked_ = true; });
  connect(printer_, &QComboBox::currentIndexChanged, this, &PrinterSetupDialog::followChoices);
  connect(allPages_, &QCheckBox::toggled, this, &PrinterSetupDialog::followChoices);
  connect(first_, &QSpinBox::valueChanged, last_, &QSpinBox::setMinimum);
  followChoices();
  askPrinters(this, [this, searching, isNew = !chosen](const PrinterList& printers) {
    list(printers, isNew && !isPicked_);
    searching->setText(printer_->count() == 1 ? "No printer was found." : "");
  });
}

void PrinterSetupDialog::list(const PrinterList& printers, bool preferUsual) {
  for (const QString& name : printers.names + QStringList{printers.usual})
    if (!name.isEmpty() && printer_->findData(name) < 0) printer_->insertItem(printer_->count() - 1, name, name);
  if (preferUsual) printer_->setCurrentIndex(printers.usual.isEmpty() ? 0 : printer_->findData(printers.usual));
}

void PrinterSetupDialog::followChoices() {
  const bool isPaper = printer_->currentData().isValid();
  copies_->setEnabled(isPaper);
  twoSided_->setEnabled(isPaper);
  first_->setEnabled(!allPages_->isChecked());
  last_->setEnabled(!allPages_->isChecked());
}

PrinterSetup PrinterSetupDialog::setup() const {
  const bool isAll = allPages_->isChecked();
  return {.printer = printer_->currentData().toString(),
          .copies = copies_->value(),
          .twoSided = twoSided_->isChecked(),
          .firstPage = isAll ? 1 : first_->value(),
          .lastPage = isAll ? 0 : last_->value()};
}
