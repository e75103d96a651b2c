#pragma once

#include <QPointer>
#include <QTableView>

#include "zeltlite/editors/access/users/PanelRows.h"

// The grid of a user's groups and cards. Typing edits a cell and Delete empties it; a group is also chosen from its
// list, as in the edits of other editors, by a double click or the right mouse button.
class PanelGrid : public QTableView {
  Q_OBJECT

 public:
  explicit PanelGrid(TDataModule1& site);

  PanelRows& rows() const { return *rows_; }
  int currentPanel() const;  // 0: the system has none
  std::vector<int> selectedRows() const;
  void goTo(int panel, const QString& field);  // as a UserRefusal names them

  bool isTypedInto() const { return state() == EditingState; }
  void finishEdit();
  void dropEdit();

  QSize sizeHint() const override;

 signals:
  void pickWanted();  // for the current cell

 protected:
  void keyPressEvent(QKeyEvent* event) override;
  bool focusNextPrevChild(bool next) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;
  void contextMenuEvent(QContextMenuEvent* event) override;

 private:
  void keepPlace();
  void restorePlace();

  struct Cell {
    int panel, column;
  };

  PanelRows* rows_;
  std::vector<Cell> kept_;  // the current one, then those selected
  QPointer<QWidget> edit_;  // of the cell that is typed into
};
