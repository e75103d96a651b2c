#pragma once

#include <QString>
#include <functional>

class ControlSelection;
class QAbstractItemModel;
class QListView;
class QPushButton;
class QTreeView;
class QWidget;

// What control windows and panel dialogs are made of.

// Shows a selection. A double click or Delete takes an entry out.
QListView* selectionList(ControlSelection* selection);

// Shows what panels answer.
QTreeView* answerList(QAbstractItemModel* lines);
