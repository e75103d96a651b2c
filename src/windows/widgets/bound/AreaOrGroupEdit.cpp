/*
 * Joins a list and a number field into one control over two columns, the type first and the number
 * second. The type decides which kind of number the field accepts, and a change of either is told
 * on as a change of the whole.
 */
#include "windows/widgets/bound/AreaOrGroupEdit.h"

#include <QHBoxLayout>

#include "windows/widgets/bound/TComboBox_M.h"
#include "windows/widgets/bound/TVEdit.h"

namespace {
constexpr int kGroup = 1;
}

AreaOrGroupEdit::AreaOrGroupEdit()
    : type_(new TComboBox_M(numbered({"Area", "Area Group"}))), number_(new TVEdit(VFT_AREA_V10)) {
  auto* row = new QHBoxLayout(this);
  row->setContentsMargins(0, 0, 0, 0);
  row->addWidget(type_);
  row->addWidget(number_);
  row->addStretch();
  setFocusProxy(type_);
  type_->whenChanged([this] {
    // The kind is switched before the change is told, so a listener finds the number field already
    // matching the type.
    number_->SetValidateNo(kindOf(type_->value().toInt()));
    tellChange();
  });
  number_->whenChanged([this] { tellChange(); });
}

bool AreaOrGroupEdit::isGroup() const {
  return type_->value().toInt() == kGroup;
}

ValueKind AreaOrGroupEdit::kindOf(int type) {
  return type == kGroup ? VFT_AREA_GROUP_V10 : VFT_AREA_V10;
}

// A number without a type is an area's.
void AreaOrGroupEdit::load(const Row& record) {
  // The type goes first so that the number arrives under its own kind. A listener can therefore be
  // told while the old number is still there.
  type_->setValue(record.integer(columns()[0]));
  number_->setValue(record.value(columns()[1]));
}

void AreaOrGroupEdit::store(Row& record) const {
  record.set(columns()[0], type_->value());
  record.set(columns()[1], number_->value());
}

void AreaOrGroupEdit::setValue(const QVariant& value) {
  // A single value reaches the type only; the number needs load.
  type_->setValue(value);
}

QVariant AreaOrGroupEdit::value() const {
  return type_->value();
}
