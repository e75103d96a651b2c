/*
 * Edits a dotted address in four small number fields. A record holds the parts in four columns,
 * which must be bound in their order before load or store, while setValue and value work on the
 * dotted text. An event filter on the fields turns a typed point into a step to the next one.
 */
#include "windows/widgets/bound/OctetsEdit.h"

#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <algorithm>

#include "windows/widgets/bound/TVEdit.h"

OctetsEdit::OctetsEdit(Kind kind) {
  auto* row = new QHBoxLayout(this);
  row->setContentsMargins(0, 0, 0, 0);
  row->setSpacing(3);
  for (int i = 0; i < 4; ++i) {
    // Only the first part of an address has a kind of its own; in a mask all four share one.
    auto* edit = new TVEdit(kind == Address && i == 0 ? VFT_IP_OCTET_1 : VFT_IP_OCTET);
    edit->setMaxLength(3);
    edit->whenChanged([this] { tellChange(); });
    if (i > 0) row->addWidget(new QLabel("."));
    row->addWidget(edit);
    edit->installEventFilter(this);
    edits_.push_back(edit);
  }
  setFocusProxy(edits_.front());
}

// The point behind a part, on some keypads a comma, leads to the next one.
bool OctetsEdit::eventFilter(QObject* part, QEvent* event) {
  if (event->type() != QEvent::KeyPress) return false;
  const QString typed = static_cast<QKeyEvent*>(event)->text();
  if (typed != "." && typed != ",") return false;
  const auto next = std::ranges::find(edits_, part) + 1;
  // Arriving as by Tab selects the part, so digits replace it. While it is selected, a second
  // point doesn't skip it.
  if (next != edits_.end() && !next[-1]->hasSelectedText()) (*next)->setFocus(Qt::TabFocusReason);
  // Swallowed even in the last part, so that no point gets into a number.
  return true;
}

void OctetsEdit::load(const Row& record) {
  for (size_t i = 0; i < edits_.size(); ++i) edits_[i]->setValue(record.value(columns()[qsizetype(i)]));
}

void OctetsEdit::store(Row& record) const {
  for (size_t i = 0; i < edits_.size(); ++i) record.set(columns()[qsizetype(i)], edits_[i]->value());
}

void OctetsEdit::setValue(const QVariant& value) {
  const QStringList parts = value.toString().split('.');
  // Missing parts become empty: "10.0" fills two fields and clears the other two.
  for (size_t i = 0; i < edits_.size(); ++i) edits_[i]->setValue(parts.value(qsizetype(i)));
}

QVariant OctetsEdit::value() const {
  QStringList parts;
  for (const TVEdit* edit : edits_) parts += edit->text();
  // Empty parts keep their points, so four empty fields give "..." and not null.
  return parts.join('.');
}
