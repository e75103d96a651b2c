#include "zeltlite/shell/dialogs/TFailDialog.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QScreen>
#include <QTimer>
#include <QVBoxLayout>

#include "windows/widgets/PlainTip.h"
#include "zeltlite/monitoring/TAlarmRespFrm.h"
#include "zeltlite/shell/KeepClear.h"

namespace {

// Each new line has all of them laid out anew, and a download to panels that are away adds hundreds a second.
constexpr int kMostWrapped = 100;
constexpr int kMostLines = 10'000;

void setWrapped(QListWidget& list, bool isWrapped) {
  list.setWordWrap(isWrapped);
  list.setUniformItemSizes(!isWrapped);
}

}  // namespace

// It stays above its parent, but not above everything: there it would hide a question that blocks it.
TFailDialog::TFailDialog(const QString& caption, const QString& label, QWidget* parent) : QDialog(parent) {
  setWindowTitle(caption);
  setAttribute(Qt::WA_ShowWithoutActivating);
  resize(460, 240);
  auto* heading = new QLabel(label, this);
  QFont bold = heading->font();
  bold.setBold(true);
  heading->setFont(bold);
  ListBox1 = new QListWidget(this);
  setWrapped(*ListBox1, true);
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
  (new QListWidgetItem(line, ListBox1))->setToolTip(plainTip(line, "normal"));
  if (ListBox1->count() > kMostWrapped) setWrapped(*ListBox1, false);
  if (ListBox1->count() > kMostLines) {
    delete ListBox1->item(1);
    ListBox1->item(0)->setText(QString("Only the last %1 lines are kept.").arg(kMostLines - 1));
    ListBox1->item(0)->setToolTip({});
  }
  QTimer::singleShot(0, ListBox1, &QListWidget::scrollToBottom);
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
  setWrapped(*ListBox1, true);
}

// Right of the middle, where the message stands that tells why they failed, and clear of an alarm's window.
void TFailDialog::showEvent(QShowEvent* event) {
  constexpr int kHalfMessage = 210;
  if (parentWidget() && !testAttribute(Qt::WA_Moved)) {
    const QPoint middle = parentWidget()->geometry().center();
    const int right = parentWidget()->screen()->availableGeometry().right();  // its own is still the first one
    move(std::min(middle.x() + kHalfMessage, right - width()), middle.y() - height() / 2);
  }
  QDialog::showEvent(event);
  const auto* alarm = parentWidget() ? parentWidget()->findChild<TAlarmRespFrm*>() : nullptr;
  if (alarm && alarm->isVisible()) keepClearOf(*this, {alarm->frameGeometry()});
}

void TFailDialog::reject() {
  clear();
  QDialog::reject();
}
