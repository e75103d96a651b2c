#include "windows/widgets/bound/OctetsEdit.h"

#include <QHBoxLayout>
#include <QLabel>

#include "windows/widgets/bound/TVEdit.h"

OctetsEdit::OctetsEdit(Kind kind) {
  auto* row = new QHBoxLayout(this);
  row->setContentsMargins(0, 0, 0, 0);
  row->setSpacing(3);
  for (int i = 0; i < 4; ++i) {
    auto* edit = new TVEdit(kind == Address && i == 0 ? VFT_IP_OCTET_1 : VFT_IP_OCTET);
    edit->setMaxLength(3);
    edit->whenChanged([this] { tellChange(); });
    if (i > 0) row->addWidget(new QLabel("."));
    row->addWidget(edit);
    edits_.push_back(edit);
  }
  setFocusProxy(edits_.front());
}

void OctetsEdit::load(const Row& record) {
  for (size_t i = 0; i < edits_.size(); ++i) edits_[i]->setValue(record.value(columns()[qsizetype(i)]));
}

void OctetsEdit::store(Row& record) const {
  for (size_t i = 0; i < edits_.size(); ++i) record.set(columns()[qsizetype(i)], edits_[i]->value());
}

void OctetsEdit::setValue(const QVariant& value) {
  const QStringList parts = value.toString().split('.');
  for (size_t i = 0; i < edits_.size(); ++i) edits_[i]->setValue(parts.value(qsizetype(i)));
}

QVariant OctetsEdit::value() const {
  QStringList parts;
  for (const TVEdit* edit : edits_) parts += edit->text();
  return parts.join('.');
}
