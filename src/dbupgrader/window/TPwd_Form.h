#pragma once

#include <QDialog>

class QLineEdit;

// Asks for the server's password, and tells why if it has asked before.
class TPwd_Form : public QDialog {
  Q_OBJECT

 public:
  TPwd_Form(const QString& whyAgain, QWidget* parent);
  QString password() const;

 private:
  QLineEdit* Edit1;
};
