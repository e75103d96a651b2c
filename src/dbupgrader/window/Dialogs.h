#pragma once

#include <QDialog>

#include "dbupgrader/run/UpdateOperator.h"

class QCheckBox;
class QComboBox;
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

class TCardSelectDlg : public QDialog {
  Q_OBJECT

 public:
  explicit TCardSelectDlg(QWidget* parent);
  CardChoice choice() const;

 private:
  QCheckBox* cbOverwrite;
  QComboBox* ComboBox1;
};

// What went wrong in a run.
class TError_Form : public QDialog {
  Q_OBJECT

 public:
  TError_Form(const QStringList& errors, QWidget* parent);
};
