/*
 * Lays out twenty titled edits once in the constructor and afterwards only hides, fills and reads
 * them. showTitles decides which are visible, load fills them and keeps what they then hold in
 * loaded_, and values reads them back, so a change shows as a difference between values and
 * loaded.
 */
#include "zeltlite/editors/access/users/FreeFields.h"

#include <QGridLayout>
#include <QLabel>

#include "database/Schema.h"
#include "windows/widgets/bound/TVEdit.h"

namespace {

constexpr int kFields = 20;
constexpr int kRows = 10;
constexpr int kEditWidth = 240;

}  // namespace

FreeFields::FreeFields() : none_(new QLabel("No field has a title yet. Admin, User Defined Titles gives them one.")) {
  auto* grid = new QGridLayout(this);
  grid->setContentsMargins(0, 8, 0, 0);
  grid->setHorizontalSpacing(8);
  grid->setVerticalSpacing(5);
  for (int i = 0; i < kFields; ++i) {
    const Field field{QString("FIELDDESCRIPTION%1").arg(i + 1), new QLabel, new TVEdit};
    field.title->setTextFormat(Qt::PlainText);
    field.edit->setObjectName(field.column);
    field.edit->setMaxLength(Schema::instance().table("USRDEINF").field(field.column)->width);
    field.edit->setFixedWidth(kEditWidth);
    // Fields run down, then across: i = 13 is FIELDDESCRIPTION14 in row 3, with its title in
    // column 3 and its edit in column 4. Column 2 is the gap between the halves.
    grid->addWidget(field.title, i % kRows, i / kRows * 3);
    grid->addWidget(field.edit, i % kRows, i / kRows * 3 + 1);
    fields_.push_back(field);
  }
  grid->setColumnMinimumWidth(2, 12);
  grid->setColumnStretch(5, 1);
  grid->addWidget(none_, kRows, 0, 1, -1, Qt::AlignCenter);
  grid->setRowStretch(kRows, 1);
}

void FreeFields::showTitles(const Row& titles) {
  bool hasAny = false;
  for (const Field& field : fields_) {
    const QString title = titles.text(field.column).trimmed();
    field.title->setText(title);
    field.title->setHidden(title.isEmpty());
    field.edit->setHidden(title.isEmpty());
    hasAny |= !title.isEmpty();
  }
  none_->setHidden(hasAny);
}

// An edit doesn't show the line end that an older version stored with a pasted text: that is no change.
void FreeFields::load(const Row& stored) {
  for (const Field& field : fields_) field.edit->setValue(stored.value(field.column));
  loaded_ = values();
}

// Hidden edits are read too, so a field without a title keeps its text in the result.
Row FreeFields::values() const {
  Row all;
  for (const Field& field : fields_) all.append(field.column, field.edit->text());
  return all;
}
