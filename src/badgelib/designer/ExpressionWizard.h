#pragma once

#include <QDialog>

#include "badgelib/designer/Draft.h"

class QLabel;
class QLineEdit;
class QTreeWidget;

// Puts an expression together from fields and texts, and shows what it gives for the user on the card.
class ExpressionWizard : public QDialog {
 public:
  ExpressionWizard(const Draft& draft, const QString& expression, QWidget* parent);

  QString expression() const;

 private:
  QTreeWidget* listFields();
  void add(const QString& term);
  void showResult();

  const Draft& draft_;
  QLineEdit* expression_;
  QLabel* result_;
  QPushButton* ok_;
};
