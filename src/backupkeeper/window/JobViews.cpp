/*
 * Makes the two tables that follow a TQueue. Both are redrawn on its changed signal: the queue
 * table is emptied and filled anew with its selection kept, while the log table only gets the rows
 * it lacks. Menu actions go the other way: they call the queue and leave the table alone, and the
 * table catches up when the queue signals a change.
 */
#include "backupkeeper/window/JobViews.h"

#include <QAction>
#include <QBoxLayout>
#include <QHeaderView>
#include <QStyledItemDelegate>
#include <QTreeWidget>

#include "backupkeeper/jobs/JobRun.h"
#include "backupkeeper/jobs/queue/TQueue.h"
#include "windows/dialogs/Questions.h"
#include "windows/widgets/EmptyHint.h"
#include "windows/widgets/PlainTip.h"

namespace {

// The order must match the header labels in makeList and the string lists that the queue hands
// out, since both are indexed by these values.
enum Column { Time, Action, Status, Run };

// Qt gives a wrapped text the height of one line.
struct WholeText : QStyledItemDelegate {
  // The view must be the parent: sizeHint casts parent() back to it, and as a child the delegate
  // is deleted along with the view.
  explicit WholeText(QTreeWidget* view) : QStyledItemDelegate(view) {}
  QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override {
    QStyleOptionViewItem cell = option;
    // The width of the column tells the base class where the text wraps, and so how many lines
    // high the cell must be.
    cell.rect = {0, 0, static_cast<QTreeWidget*>(parent())->columnWidth(index.column()), 1};
    return QStyledItemDelegate::sizeHint(cell, index);
  }
};

QTreeWidget* makeList(const QString& name) {
  auto* view = new QTreeWidget;
  view->setObjectName(name);
  view->setHeaderLabels({"Date/Time", "Action", "Status", "Run"});
  view->setRootIsDecorated(false);
  view->setUniformRowHeights(true);
  view->setAllColumnsShowFocus(true);
  view->setContextMenuPolicy(Qt::ActionsContextMenu);
  view->header()->setStretchLastSection(false);
  view->header()->setSectionResizeMode(Action, QHeaderView::Stretch);
  // Each fixed column has room for its longest text and two letters M more; Action takes what is
  // left.
  for (const auto& [column, longest] :
       {std::pair{Time, "88/88/8888 88:88:88"}, {Status, "Suspended"}, {Run, "Half Yearly"}})
    view->setColumnWidth(column, view->fontMetrics().horizontalAdvance(longest + QString("MM")));
  return view;
}

QTreeWidgetItem* addRow(QTreeWidget* view, const QStringList& columns) {
  auto* row = new QTreeWidgetItem(view, columns);
  row->setToolTip(Action, plainTip(columns[Action]));
  if (columns[Status] == nameOf(JobStatus::Failed) || columns[Status] == nameOf(JobStatus::Aborted))
    row->setForeground(Status, Qt::red);
  return row;
}

// The whole menu goes by whether there are rows, not by whether one is selected.
void enableMenu(QTreeWidget* view) {
  for (QAction* item : view->actions()) item->setEnabled(view->topLevelItemCount() > 0);
}

// The id lies in the Time cell, put there by RefreshView. With nothing selected the result is 0,
// and the menu actions pass that on to the queue.
int selectedId(const QTreeWidget* view) {
  const auto rows = view->selectedItems();
  return rows.isEmpty() ? 0 : rows.first()->data(Time, Qt::UserRole).toInt();
}

void RefreshView(QTreeWidget* view, const TQueue& queue) {
  // Remembered first, because clear loses the selection. If that job has left the queue, no row is
  // selected again.
  const int selected = selectedId(view);
  view->clear();
  for (const TJob& job : queue.jobs()) {
    QTreeWidgetItem* row = addRow(view, TQueue::columns(job));
    row->setData(Time, Qt::UserRole, job.Id);
    // Replaces the tip from addRow, adding where the archive goes. Trimming removes the line break
    // when there is no folder or name.
    row->setToolTip(Action, plainTip((job.Description + '\n' + job.Folder + job.ArchiveName).trimmed()));
    if (job.Id == selected) view->setCurrentItem(row);
  }
  enableMenu(view);
}

// The log only grows, or is cleared.
void refreshLog(QTreeWidget* view, const TQueue& queue) {
  if (queue.history().isEmpty()) view->clear();
  // With 5 rows shown and 7 in the history, mid(5) gives the 2 new ones. Rows already shown are
  // not compared, so one that changed in the history would keep its old text.
  for (const QStringList& row : queue.history().mid(view->topLevelItemCount())) addRow(view, row);
  view->scrollToBottom();
  enableMenu(view);
}

QWidget* page(QWidget* view) {
  auto* page = new QWidget;
  (new QVBoxLayout(page))->addWidget(view);
  return page;
}

}  // namespace

QWidget* makeQueueView(TQueue& queue) {
  QTreeWidget* view = makeList("LV_JobQueue");
  auto* hint = new EmptyHint({}, view);
  // The id is looked up when the action is triggered, not when the menu is made. A JobError ends
  // here as a warning.
  const auto offer = [view](const QString& text, std::function<void(int id)> change) {
    view->addAction(text, view, [=] {
      try {
        change(selectedId(view));
      } catch (const JobError& refusal) {
        showWarning(view, QString::fromUtf8(refusal.what()));
      }
    });
  };
  offer("Suspend", [&queue](int id) { queue.SetStatus(id, JobStatus::Suspended); });
  offer("Resume", [&queue](int id) { queue.SetStatus(id, JobStatus::Waiting); });
  offer("Delete", [&queue](int id) { queue.CancelJob(id); });
  offer("Clear", [&queue](int) { queue.ClearAll(); });
  // With the view as context, the connection ends when the view is deleted.
  QObject::connect(&queue, &TQueue::changed, view, [=, &queue] {
    RefreshView(view, queue);
    hint->setText(queue.history().isEmpty() ? "No job is waiting. Fill in one of the other tabs and press Execute."
                                            : "Done: see Job Log");
  });
  return page(view);
}

QWidget* makeLogView(TQueue& queue) {
  QTreeWidget* view = makeList("LV_JobLog");
  new EmptyHint("Jobs that have ended are listed here.", view);
  view->setUniformRowHeights(false);  // a restore has much to tell
  view->setWordWrap(true);
  view->setItemDelegateForColumn(Action, new WholeText(view));
  // A new width wraps the text differently, so the row heights must be worked out again. Queued,
  // this runs after the header has finished its own change.
  QObject::connect(view->header(), &QHeaderView::sectionResized, view, &QTreeView::doItemsLayout, Qt::QueuedConnection);
  view->addAction("&Clear", &queue, &TQueue::ClearHistory);
  QObject::connect(&queue, &TQueue::changed, view, [view, &queue] { refreshLog(view, queue); });
  return page(view);
}
