/*
 * Shows an address or a key as a set of small number edits and moves it to and from a record. An
 * address or mask has one column for each edit, in the order of columns(); a key is a single value
 * of 16 bytes, so load() and store() pass it whole through setValue() and value().
 */
#include "windows/widgets/OctetsEdit.h"

#include <QGridLayout>
#include <QLabel>

#include "windows/widgets/TVEdit.h"

namespace {
constexpr int kKeyBytes = 16;
constexpr int kInRow = 8;
}  // namespace

OctetsEdit::OctetsEdit(Kind kind) : kind_(kind) {
  auto* grid = new QGridLayout(this);
  grid->setContentsMargins(0, 0, 0, 0);
  grid->setHorizontalSpacing(3);
  const int count = kind == Key ? kKeyBytes : 4;
  for (int i = 0; i < count; ++i) {
    auto* edit = new TVEdit(kind == Address && i == 0 ? VFT_IP_OCTET_1 : VFT_IP_OCTET);
    edit->setMaxLength(3);
    edit->whenChanged([this] { tellChange(); });
    // Every second grid column is left for the dots: octet 2 goes to column 4, the dot before it
    // to column 3.
    grid->addWidget(edit, i / kInRow, i % kInRow * 2);
    if (kind != Key && i > 0) grid->addWidget(new QLabel("."), 0, i * 2 - 1);
    edits_.push_back(edit);
  }
  setFocusProxy(edits_.front());
}

void OctetsEdit::load(const Row& record) {
  if (kind_ == Key) return setValue(record.value(columns().front()));
  for (size_t i = 0; i < edits_.size(); ++i) edits_[i]->setValue(record.value(columns()[qsizetype(i)]));
}

void OctetsEdit::store(Row& record) const {
  if (kind_ == Key) {
    record.set(columns().front(), value());
    return;
  }
  for (size_t i = 0; i < edits_.size(); ++i) record.set(columns()[qsizetype(i)], edits_[i]->value());
}

void OctetsEdit::setValue(const QVariant& value) {
  const QByteArray bytes = value.toByteArray();
  const QStringList parts = value.toString().split('.');
  // Missing bytes of a key show as 0, and uchar keeps a byte of 200 from showing as -56.
  for (size_t i = 0; i < edits_.size(); ++i)
    edits_[i]->setValue(kind_ == Key ? QString::number(uchar(i < size_t(bytes.size()) ? bytes[qsizetype(i)] : 0))
                                     : parts.value(qsizetype(i)));
}

QVariant OctetsEdit::value() const {
  QByteArray bytes;
  QStringList parts;
  for (const TVEdit* edit : edits_) {
    bytes += char(edit->number().value_or(0));
    parts += edit->text();
  }
  return kind_ == Key ? QVariant(bytes) : QVariant(parts.join('.'));
}
