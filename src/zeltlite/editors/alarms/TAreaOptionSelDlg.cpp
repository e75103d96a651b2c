/*
 * Shows a tick box for each area option and returns the ticks as a row.
 */
#include "zeltlite/editors/alarms/TAreaOptionSelDlg.h"

#include <QCheckBox>
#include <QVBoxLayout>

#include "windows/widgets/Buttons.h"

TAreaOptionSelDlg::TAreaOptionSelDlg(QWidget* owner, const Row& options) : QDialog(owner) {
  setWindowTitle("Area Options");
  auto* all = new QVBoxLayout(this);
  for (const AreaOption& option : kAreaOptions) {
    auto* box = boxes_.emplace_back(new QCheckBox(option.caption));
    // The object name holds the column, which options() reads back as its key.
    box->setObjectName(option.column);
    box->setChecked(options.boolean(option.column));
    all->addWidget(box);
  }
  all->addWidget(dialogButtons(this));
}

Row TAreaOptionSelDlg::options() const {
  Row options;
  // Boxes without a tick are set to false, so the row names every option.
  for (const QCheckBox* box : boxes_) options.set(box->objectName(), box->isChecked());
  return options;
}
