/*
 * Lets the operator build an expression by typing or by adding terms, and checks it at each
 * change. The buttons and a double click go through add(), which rewrites the edit; its
 * textChanged signal runs showResult(), which shows the fault or the printed value and enables OK
 * to match. The caller reads expression() once the dialog is accepted. The Draft is held by
 * reference, so it must outlive the dialog.
 */
#include "badgelib/designer/ExpressionWizard.h"

#include <QHeaderView>
#include <QTreeWidget>

#include "badgelib/cards/Expression.h"
#include "windows/widgets/Buttons.h"

namespace {
enum Column { Title, Name, Example };
}

ExpressionWizard::ExpressionWizard(const Draft& draft, const QString& expression, QWidget* parent)
    : QDialog(parent), draft_(draft), expression_(new QLineEdit(expression)), result_(new QLabel) {
  setWindowTitle("Expression Wizard");
  expression_->setMaxLength(CardItem::kLongestText);
  // Plain text, so that a value with angle brackets is shown as it is.
  result_->setTextFormat(Qt::PlainText);
  // The label's width hint is ignored, so a long result does not widen the dialog.
  result_->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
  QTreeWidget* fields = listFields();
  auto* text = new QLineEdit;
  text->setPlaceholderText("A text that is the same on every card");
  auto* buttons = dialogButtons(this);
  ok_ = buttons->button(QDialogButtonBox::Ok);

  auto* grid = new QGridLayout(this);
  const auto addButton = [&](int row, const char* name, const std::function<void()>& pressed) {
    grid->addWidget(pushButton(name, this, pressed), row, 1, Qt::AlignTop);
  };
  const auto addField = [this, fields] { add(fields->currentItem()->text(Name)); };
  grid->addWidget(expression_, 0, 0);
  addButton(0, "C&lear", [this] { expression_->clear(); });
  grid->addWidget(result_, 1, 0, 1, 2);
  grid->addWidget(fields, 2, 0, 2, 1);
  addButton(2, "Add &Field", addField);
  addButton(3, "Add &Blank", [this] { add(Expression::quoted(" ")); });
  grid->setRowStretch(3, 1);
  grid->addWidget(text, 4, 0);
  addButton(4, "Add &Text", [this, text] {
    if (!text->text().isEmpty()) add(Expression::quoted(text->text()));
    text->clear();
  });
  grid->addWidget(buttons, 5, 0, 1, 2);

  connect(fields, &QTreeWidget::itemDoubleClicked, this, addField);
  connect(expression_, &QLineEdit::textChanged, this, &ExpressionWizard::showResult);
  // The edit got its first text before textChanged was connected, so the first check is made by
  // hand.
  showResult();
}

QTreeWidget* ExpressionWizard::listFields() {
  auto* list = new QTreeWidget;
  list->setHeaderLabels({"Field", "Name", "Example"});
  list->setRootIsDecorated(false);
  list->setMinimumSize(460, 320);
  list->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
  for (const CardField& field : draft_.fields())
    list->addTopLevelItem(new QTreeWidgetItem({field.title, field.name, draft_.sample().text(field.name)}));
  list->setCurrentItem(list->topLevelItem(0));
  return list;
}

QString ExpressionWizard::expression() const {
  return expression_->text().trimmed();
}

void ExpressionWizard::add(const QString& term) {
  const QString before = expression();
  // Adding Name to an empty text gives Name, to A gives A + Name, and to a text that ends in a
  // plus gives no second plus.
  expression_->setText(before.isEmpty() ? term : before + (before.endsWith('+') ? " " : " + ") + term);
}

void ExpressionWizard::showResult() {
  const QString fault = draft_.faultOf(expression());
  result_->setText(fault.isEmpty() ? "Prints as: " + Expression(expression()).valueFor(draft_.sample()) : fault);
  result_->setStyleSheet(fault.isEmpty() ? "" : "color: #c62828");
  ok_->setEnabled(fault.isEmpty());
}
