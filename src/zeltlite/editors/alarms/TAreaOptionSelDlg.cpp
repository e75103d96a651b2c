#include "zeltlite/editors/alarms/TAreaOptionSelDlg.h"

#include <QCheckBox>
#include <QVBoxLayout>

#include "windows/widgets/Buttons.h"

TAreaOptionSelDlg::TAreaOptionSelDlg(QWidget* owner, const QString& caption, const Row& options) : QDialog(owner) {
  setWindowTitle(caption);
  auto* all = new QVBoxLayout(this);
  for (const AreaOption& option : kAreaOptions) {
    auto* box = boxes_.emplace_back(new QCheckBox(option.caption));
    box->setObjectName(option.column);
    box->setChecked(options.boolean(option.column));
    all->addWidget(box);
  }
  auto* buttons = dialogButtons(this);
  all->addWidget(buttons);
}

Row TAreaOptionSelDlg::options() const {
  Row options;
  for (const QCheckBox* box : boxes_) options.set(box->objectName(), box->isChecked());
  return options;
}
