/*
 * Shows findings as a table in a window of its own, or a short box when there are none.
 * showVerifyReport() returns without waiting for the window, so the grid holds copies of the texts
 * and the caller's list may change meanwhile.
 */
#include "tools/tablerepair/VerifyReport.h"

#include <QHeaderView>
#include <QTreeWidget>

#include "tools/common/HelpTopics.h"
#include "windows/program/Box.h"
#include "windows/program/Help.h"
#include "windows/widgets/Buttons.h"
#include "windows/widgets/PlainTip.h"

namespace {

constexpr int kMessageColumn = 1;

QTreeWidget* gridOf(const std::vector<Finding>& findings) {
  auto* grid = new QTreeWidget;
  grid->setHeaderLabels({"Table Name", "Error Message", "Error Level", "Error Code", "Date", "Time"});
  grid->setRootIsDecorated(false);
  grid->setAlternatingRowColors(true);
  // Level 0 and code 0 mean that nothing is known, so their cells stay empty.
  const auto unlessZero = [](int number) { return number ? QString::number(number) : QString(); };
  for (const Finding& finding : findings) {
    // simplified() puts a message of several lines on one; the tip keeps it as it came.
    auto* line = new QTreeWidgetItem(
        grid, {finding.table, finding.message.simplified(), unlessZero(finding.level), unlessZero(finding.code),
               finding.when.toString("dd/MM/yyyy"), finding.when.time().toString()});
    line->setToolTip(kMessageColumn, plainTip(finding.message));
  }
  // The message takes the spare width instead of the last column.
  grid->header()->setStretchLastSection(false);
  grid->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
  grid->header()->setSectionResizeMode(kMessageColumn, QHeaderView::Stretch);
  return grid;
}

}  // namespace

void showVerifyReport(QWidget* parent, const std::vector<Finding>& findings) {
  if (findings.empty()) return showBox(parent, QMessageBox::Information, "No unrepairable error(s) were Detected!.");
  auto* window = new QDialog(parent);
  window->setWindowTitle("Verify Report");
  offerHelp(window, kRepairHelp);
  // Nobody keeps a pointer to the window, so it deletes itself.
  window->setAttribute(Qt::WA_DeleteOnClose);
  auto* buttons = dialogButtons(window, QDialogButtonBox::Close);
  auto* column = new QVBoxLayout(window);
  column->addWidget(gridOf(findings));
  column->addWidget(buttons);
  window->resize(860, 340);
  window->open();
}
