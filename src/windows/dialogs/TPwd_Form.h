#pragma once

#include <QDialog>

class QLineEdit;

// Asks for the server's password, and may tell why.
class TPwd_Form : public QDialog {
  Q_OBJECT

 public:
  TPwd_Form(const QString& why, QWidget* parent);
  QString password() const;

 private:
  QLineEdit* Edit1;
};
