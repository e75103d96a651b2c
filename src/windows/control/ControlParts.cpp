#include "windows/control/ControlParts.h"

#include <QHeaderView>
#include <QListView>
#include <QPointer>
#include <QPushButton>
#include <QShortcut>
#include <QTreeView>

#include "core/site/TDataModule1.h"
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

// The window closes when another program begins to talk to the panels, even below the question.
bool mayBeQueued(const TDataModule1& site, const QWidget* window) {
  if (site.session.GlobalSystemLive) return true;
  const QPointer open(window);
  return confirmed(window,
                   "The system is not active. The command will wait, and is carried out as soon as somebody activates "
                   "the system.\nQueue it all the same?",
                   Buttons::NoByDefault) &&
         open;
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
