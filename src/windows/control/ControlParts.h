#pragma once

#include <QString>
#include <functional>
#include <set>

class ControlSelection;
class QAbstractItemModel;
class QLabel;
class QListView;
class QPushButton;
class QTreeView;
class QWidget;
class Workspace;

// What control windows and panel dialogs are made of.

// Shows a selection. A double click or Delete takes an entry out.
QListView* selectionList(ControlSelection* selection);
QLabel* selectionTitle(const QString& title, ControlSelection* selection);  // and how many the next command is for

// While the system isn't active, or nobody tries to reach a panel, a command waits in the queue. It would open a door
// or disarm an area on the day on which that changes, so the operator is asked first. A panel that merely doesn't
// answer is none of these: it is tried for a while, and then the command is listed as failed.
std::set<int> outOfReach(Workspace& workspace, std::set<int> panels);

// Asks when one of the panels is out of reach. After false the window may be gone.
bool mayBeQueued(Workspace& workspace, const QWidget* window, const std::set<int>& panels);

// Shows what panels answer, and the hint until they do.
QTreeView* answerList(QAbstractItemModel* lines, const QString& hint);
