#pragma once

#include <QDialog>
#include <optional>

#include "reports/output/Printers.h"

class QCheckBox;
class QComboBox;
class QSpinBox;

// Opens at once; the printers come when the print server has named them.
class PrinterSetupDialog : public QDialog {
  Q_OBJECT

 public:
  PrinterSetupDialog(const std::optional<PrinterSetup>& chosen, QWidget* parent);

  PrinterSetup setup() const;

 private:
  void list(const PrinterList& printers, bool preferUsual);
  void followChoices();

  QComboBox* printer_;
  QSpinBox* copies_;
  QCheckBox* twoSided_;
  QCheckBox* allPages_;
  QSpinBox* first_;
  QSpinBox* last_;
  bool isPicked_ = false;  // by the operator, in this dialog
};
