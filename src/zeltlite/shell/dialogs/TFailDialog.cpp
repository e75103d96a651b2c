#include "zeltlite/shell/dialogs/TFailDialog.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QVBoxLayout>

// It stays above its parent, but not above everything: there it would hide a question that blocks it.
TFailDialog::TFailDialog(const QString& caption, const QString& label, QWidget* parent) : QDialog(parent) {
  setWindowTitle(caption);
  setAttribute(Qt::WA_ShowWithoutActivating);
  resize(520, 240);
  auto* heading = new QLabel(label, this);
  QFont bold = heading->font();
  bold.setBold(true);
  heading->setFont(bold);
  ListBox1 = new QListWidget(this);
  ListBox1->setWordWrap(true);
  ListBox1->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  ListBox1->setAlternatingRowColors(true);
  auto* buttons = new QDialogButtonBox(this);
  connect(buttons->addButton("Ok", QDialogButtonBox::RejectRole), &QAbstractButton::clicked, this, &QDialog::reject);
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(heading);
  layout->addWidget(ListBox1);
  layout->addWidget(buttons);
}

void TFailDialog::add(const QString& line) {
  ListBox1->addItem(line);
  ListBox1->scrollToBottom();
  emit added();
}

void TFailDialog::remove(const QString& line) {
  qDeleteAll(ListBox1->findItems(line, Qt::MatchExactly));
}

bool TFailDialog::contains(const QString& line) const {
  return !ListBox1->findItems(line, Qt::MatchExactly).isEmpty();
}

void TFailDialog::clear() {
  ListBox1->clear();
}

void TFailDialog::reject() {
  clear();
  QDialog::reject();
}
