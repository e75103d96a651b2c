#pragma once

#include <QString>
#include <functional>

class ControlSelection;
class QAbstractItemModel;
class QListView;
class QPushButton;
class QTreeView;
class QWidget;
struct TDataModule1;

// What control windows and panel dialogs are made of.

// Shows a selection. A double click or Delete takes an entry out.
QListView* selectionList(ControlSelection* selection);

// While the system isn't active, a command waits in the queue. It would open a door or disarm an area on the day on
// which somebody activates the system, so the operator is asked first. After false the window may be gone.
bool mayBeQueued(const TDataModule1& site, const QWidget* window);

// Shows what panels answer.
QTreeView* answerList(QAbstractItemModel* lines);
