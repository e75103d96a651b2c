/*
 * Edits the user-defined titles of the system that was current when the window was made. load()
 * fills the fields and disables Apply, typing enables it, and ApplyClick() stores the edited
 * titles and loads again. Cancel is load() too: it drops what was typed but leaves the window
 * open.
 */
#include "zeltlite/shell/dialogs/TUsrDefFrm.h"

#include <QGridLayout>
#include <QLabel>
#include <QPushButton>

#include "core/site/TDataModule1.h"
#include "windows/Workspace.h"

namespace {

constexpr int kTitles = 20;
constexpr int kColumn = kTitles / 2;
constexpr int kLongestText = 30;

QString field(int number) {
  return QString("FIELDDESCRIPTION%1").arg(number);
}

}  // namespace

TUsrDefFrm::TUsrDefFrm(Workspace& workspace) : workspace_(workspace), system_(workspace.site().system()) {
  setWindowTitle("User Defined Titles");
  auto* layout = new QVBoxLayout(this);
  auto* grid = new QGridLayout;
  layout->addLayout(grid);
  for (int i = 0; i < kTitles; ++i) {
    auto* edit = new QLineEdit(this);
    edit->setObjectName(field(i + 1));
    edit->setMaxLength(kLongestText);
    edit->setMinimumWidth(200);
    // Titles run down two blocks of ten, each a column of labels and one of edits: i = 13 is title
    // 14, in row 3, with its label in column 2 and its edit in column 3.
    grid->addWidget(new QLabel(QString("%1.").arg(i + 1), this), i % kColumn, i / kColumn * 2, Qt::AlignRight);
    grid->addWidget(edit, i % kColumn, i / kColumn * 2 + 1);
    titles_.push_back(edit);
  }
  auto* buttons = new QHBoxLayout;
  layout->addLayout(buttons);
  buttons->addStretch();
  const auto button = [&](const QString& text, auto pressed) {
    auto* made = new QPushButton(text, this);
    connect(made, &QPushButton::clicked, this, pressed);
    buttons->addWidget(made);
    return made;
  };
  Apply = button("Apply", &TUsrDefFrm::ApplyClick);
  button("Cancel", &TUsrDefFrm::load);
  button("&Close", &QWidget::close);
  button("Help", [this] { workspace_.showHelp(kHelp); });
  // textEdited comes from the user's typing and not from setText(), so load() doesn't enable Apply
  // again.
  for (QLineEdit* edit : titles_) connect(edit, &QLineEdit::textEdited, Apply, [this] { Apply->setEnabled(true); });
  load();
}

void TUsrDefFrm::load() {
  const Row row = workspace_.site().database.find("USRDEFLD", {system_}).value_or(Row());
  // setText() also resets isModified(), by which ApplyClick() picks the titles to write.
  for (int i = 0; i < kTitles; ++i) titles_[i]->setText(row.text(field(i + 1)));
  Apply->setEnabled(false);
}

// Another workplace may have changed the other titles meanwhile.
void TUsrDefFrm::ApplyClick() {
  Row row{{"SYSTEMNO", system_}};
  for (int i = 0; i < kTitles; ++i)
    if (titles_[i]->isModified()) row.set(field(i + 1), titles_[i]->text());
  workspace_.site().database.upsert("USRDEFLD", row);
  load();
}
