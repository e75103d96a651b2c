#pragma once

#include <QWidget>

class QTreeWidget;
class RowTable;
class TVEdit;
class Workspace;

// The user journal: every state that an operator has saved a user in, and below them the groups of the current one.
class TE_CrdJnlFrm : public QWidget {
 public:
  explicit TE_CrdJnlFrm(Workspace& workspace);

  void showUser(int user);  // alone

  QSize sizeHint() const override { return {980, 480}; }

 private:
  void showGroups();
  void print();

  Workspace& workspace_;
  TVEdit* user_;
  RowTable* entries_;
  QTreeWidget* groups_;
};
