/*
 * Declares the dialog that asks for a default card format and whether to overwrite existing data.
 */
#pragma once

#include <QDialog>

#include "dbupgrader/run/UpdateOperator.h"

class QCheckBox;
class QComboBox;

class TCardSelectDlg : public QDialog {
  Q_OBJECT

 public:
  TCardSelectDlg(const QString& format, QWidget* parent);
  CardChoice choice() const;

 private:
  QCheckBox* cbOverwrite;
  QComboBox* ComboBox1;
};
