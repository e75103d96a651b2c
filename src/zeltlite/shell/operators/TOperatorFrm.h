#pragma once

#include <QDialog>
#include <optional>
#include <utility>

#include "database/Row.h"

class QLineEdit;
class QRadioButton;

// Asks for an operator's name and password; for an existing one also for the password so far.
class TOperatorFrm : public QDialog {
  Q_OBJECT

 public:
  TOperatorFrm(const std::optional<Row>& user, QWidget* parent);

  QString name() const;
  QString passwordHash() const;
  bool copiesRights() const;  // of the operator who is adding this one; else he may do next to nothing

  void accept() override;

 private:
  QLineEdit* addEdit(const char* name, bool isPassword);
  std::pair<QLineEdit*, QString> fault() const;  // the edit that is wrong, if any, and why

  const std::optional<Row> user_;
  QLineEdit* EName;
  QLineEdit* EOldPassword = nullptr;
  QLineEdit* EPassword;
  QLineEdit* EPasswordConfirm;
  QRadioButton* currentOperator_ = nullptr;
};
