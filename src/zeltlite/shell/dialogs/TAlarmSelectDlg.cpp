#include "zeltlite/shell/dialogs/TAlarmSelectDlg.h"

#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTreeWidget>
#include <QVBoxLayout>
#include <algorithm>

#include "core/site/TDataModule1.h"
#include "windows/Workspace.h"

namespace {

QString action(bool isAlarm) {
  return isAlarm ? "Yes" : "No";
}

}  // namespace

TAlarmSelectDlg::TAlarmSelectDlg(Workspace& workspace) : workspace_(workspace) {
  setWindowTitle("Alarm Selection");
  list_ = new QTreeWidget(this);
  list_->setHeaderLabels({"Description", "Action"});
  list_->setRootIsDecorated(false);
  list_->setUniformRowHeights(true);
  list_->setMinimumSize(500, 300);
  list_->header()->setStretchLastSection(false);
  list_->header()->setSectionResizeMode(0, QHeaderView::Stretch);
  codes_ = workspace.site().database.rows("ALARMCD");
  std::ranges::stable_sort(codes_, [](const Row& a, const Row& b) {
    return a.text("DESCRIPTION").compare(b.text("DESCRIPTION"), Qt::CaseInsensitive) < 0;
  });
  for (const Row& code : codes_)
    list_->addTopLevelItem(new QTreeWidgetItem({code.text("DESCRIPTION"), action(code.text("ISALARM") == "T")}));
  list_->setCurrentItem(list_->topLevelItem(0));
  connect(list_, &QTreeWidget::itemActivated, this, &TAlarmSelectDlg::toggle);
  connect(list_, &QTreeWidget::currentItemChanged, this, [this] { changed_ = nullptr; });

  auto* search = new QLineEdit(this);
  connect(search, &QLineEdit::textChanged, this, &TAlarmSelectDlg::find);
  auto* line = new QHBoxLayout;
  line->addWidget(new QLabel("Find :", this));
  line->addWidget(search, 1);
  const auto button = [&](const QString& text, auto pressed) {
    auto* made = new QPushButton(text, this);
    connect(made, &QPushButton::clicked, this, pressed);
    line->addWidget(made);
  };
  button("&Undo", &TAlarmSelectDlg::UndoClick);
  button("&Close", &QWidget::close);
  button("Help", [this] { workspace_.showHelp(kHelp); });
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(list_);
  layout->addLayout(line);
}

void TAlarmSelectDlg::toggle(QTreeWidgetItem* item) {
  Row& code = codes_[list_->indexOfTopLevelItem(item)];
  const bool isAlarm = code.text("ISALARM") != "T";
  const Row change{{"ISALARM", isAlarm ? "T" : "F"}};
  workspace_.site().database.update("ALARMCD", {code.value("ALARMID"), code.value("ALARMGRP"), code.value("INTERNAL")},
                                    change);
  code.merge(change);
  item->setText(1, action(isAlarm));
  changed_ = item;
}

void TAlarmSelectDlg::UndoClick() {
  if (changed_) toggle(changed_);
  changed_ = nullptr;
}

// The closest description at or after the text.
void TAlarmSelectDlg::find(const QString& text) {
  for (int i = 0; i < list_->topLevelItemCount(); ++i)
    if (list_->topLevelItem(i)->text(0).compare(text, Qt::CaseInsensitive) >= 0)
      return list_->setCurrentItem(list_->topLevelItem(i));
}
