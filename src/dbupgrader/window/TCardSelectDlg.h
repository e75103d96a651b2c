#pragma once

#include <QDialog>

#include "dbupgrader/run/UpdateOperator.h"

class QCheckBox;
class QComboBox;

class TCardSelectDlg : public QDialog {
  Q_OBJECT

 public:
  explicit TCardSelectDlg(QWidget* parent);
  CardChoice choice() const;

 private:
  QCheckBox* cbOverwrite;
  QComboBox* ComboBox1;
};
