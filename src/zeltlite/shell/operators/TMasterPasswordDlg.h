#pragma once

#include <QDialog>

class QLineEdit;

// The first start: gives the master operator his password.
class TMasterPasswordDlg : public QDialog {
  Q_OBJECT

 public:
  TMasterPasswordDlg();

  QString password() const;
  void accept() override;

 private:
  QLineEdit* EPassword;
  QLineEdit* EPasswordConfirm;
};
