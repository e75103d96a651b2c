#include "windows/control/ControlParts.h"

#include <QHeaderView>
#include <QLabel>
#include <QListView>
#include <QPointer>
#include <QPushButton>
#include <QShortcut>
#include <QTreeView>

#include "base/Texts.h"
#include "core/records/CommsModes.h"
#include "core/site/PanelCommunications.h"
#include "core/site/TDataModule1.h"
#include "windows/Workspace.h"
#include "windows/control/ControlSelection.h"
#include "windows/dialogs/Questions.h"
#include "windows/widgets/EmptyHint.h"

QListView* selectionList(ControlSelection* selection) {
  auto* list = new QListView;
  list->setModel(selection);
  list->setUniformItemSizes(true);
  list->setToolTip("Double Click to Remove");
  const auto removeCurrent = [list, selection] {
    const int row = list->currentIndex().row();
    if (row >= 0) selection->remove(selection->entries()[size_t(row)].target);
  };
  QObject::connect(list, &QListView::doubleClicked, list, removeCurrent);
  auto* removeKey = new QShortcut(QKeySequence::Delete, list);
  removeKey->setContext(Qt::WidgetShortcut);
  QObject::connect(removeKey, &QShortcut::activated, list, removeCurrent);
  return list;
}

QLabel* selectionTitle(const QString& title, ControlSelection* selection) {
  auto* label = new QLabel;
  const auto count = [=] { label->setText(QString("%1: %2").arg(title).arg(selection->rowCount())); };
  QObject::connect(selection, &ControlSelection::rowsInserted, label, count);
  QObject::connect(selection, &ControlSelection::rowsRemoved, label, count);
  QObject::connect(selection, &ControlSelection::modelReset, label, count);
  count();
  return label;
}

// Not in use, of another type than their record says, unplugged, behind a firmware transfer, or behind a modem without
// a call that has reached them. The next call may be the panel's own, for an alarm.
std::set<int> outOfReach(Workspace& workspace, std::set<int> panels) {
  if (!workspace.site().session.GlobalSystemLive) return panels;
  for (const PanelState& panel : workspace.communications().SaveState())
    if (panel.active && !panel.portIsLent && (panel.onLine || !isDialled(DialStyle(panel.mode))))
      panels.erase(panel.panel);
  return panels;
}

// The window closes when another program begins to talk to the panels, even below the question.
bool mayBeQueued(Workspace& workspace, const QWidget* window, const std::set<int>& panels) {
  const std::set<int> away = outOfReach(workspace, panels);
  if (away.empty()) return true;
  const QString why =
      workspace.site().session.GlobalSystemLive
          ? "Drovanteer " + listed(away) +
                " can't be reached now. The command waits until it is back or calls, however late that is."
          : "The system is not active. The command will wait until somebody activates it.";
  const QPointer open(window);
  return confirmed(window, why + "\nQueue it anyway?", Buttons::NoByDefault) && open;
}

QTreeView* answerList(QAbstractItemModel* lines, const QString& hint) {
  auto* list = new QTreeView;
  list->setModel(lines);
  list->setRootIsDecorated(false);
  list->setUniformRowHeights(true);
  list->setAllColumnsShowFocus(true);
  list->header()->setSectionsMovable(false);
  new EmptyHint(hint, list);
  return list;
}
