#include "windows/control/ControlParts.h"

#include <QHeaderView>
#include <QListView>
#include <QPointer>
#include <QPushButton>
#include <QShortcut>
#include <QTreeView>

#include "base/Texts.h"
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

namespace {

// Panels that wouldn't carry out a command at once.
struct AbsentPanels {
  std::set<int> silent;   // they are tried a few times, then the command is given up
  std::set<int> outside;  // nobody tries them: not in use, of another type than their record says, unplugged, or behind
                          // a modem without a call. The next call may be the panel's own, for an alarm.
};

AbsentPanels absentPanels(const PanelCommunications& communications, const std::set<int>& panels) {
  AbsentPanels absent{.outside = panels};
  for (const PanelState& panel : communications.SaveState())
    if (panel.active && absent.outside.erase(panel.panel) > 0 && !panel.onLine) absent.silent.insert(panel.panel);
  return absent;
}

// Empty when nothing is in the way.
QString whyItWaits(Workspace& workspace, const std::set<int>& panels) {
  if (!workspace.site().session.GlobalSystemLive)
    return "The system is not active. The command will wait, and is carried out as soon as somebody activates the "
           "system.\n";
  const auto [silent, outside] = absentPanels(workspace.communications(), panels);
  QString why;
  if (!silent.empty())
    why += "Not answering: Drovanteer " + listed(silent) +
           ". The command is tried for a while there, and then listed as failed.\n";
  if (!outside.empty())
    why += "Not in use, cut off or not in a call: Drovanteer " + listed(outside) +
           ". The command will wait there, and is carried out when the panel is back or calls, however late that is.\n";
  return why;
}

}  // namespace

// The window closes when another program begins to talk to the panels, even below the question.
bool mayBeQueued(Workspace& workspace, const QWidget* window, const std::set<int>& panels) {
  const QString why = whyItWaits(workspace, panels);
  if (why.isEmpty()) return true;
  const QPointer open(window);
  return confirmed(window, why + "Queue it all the same?", Buttons::NoByDefault) && open;
}

QTreeView* answerList(QAbstractItemModel* lines) {
  auto* list = new QTreeView;
  list->setModel(lines);
  list->setRootIsDecorated(false);
  list->setUniformRowHeights(true);
  list->setAllColumnsShowFocus(true);
  list->header()->setSectionsMovable(false);
  new EmptyHint("The panels' answers appear here.", list);
  return list;
}
