#pragma once

#include <QWidget>

#include "windows/editor/pages/FieldControls.h"

class QAbstractButton;
class QHBoxLayout;
class QPushButton;
class QTableWidget;

// The rows that belong to a record, each with its own controls, and an empty one below them for the next. A row without
// a number is none.
//
// As a value they are a list of rows, each the list of its fields' values.
class DetailRows : public QWidget, public BoundControl {
  Q_OBJECT

 public:
  DetailRows(const FieldSpec& spec, TMyDatabase& database, const PickWanted& pick);

  // The text of a record that a row refers to.
  std::function<QString(const SearchListInfo& list, int number)> nameOf;

  void add(int number);  // unless it is there
  void showNames(size_t from = 0);
  void setModel(PanelModel model);
  void addButton(QAbstractButton* button);  // beside Assign and Remove
  QList<TVEdit*> edits() const;

  // A row is selected by entering it; with Ctrl or Shift, several are.
  void select(size_t line);
  Rows selectedRows() const;
  void changeSelected(const Row& fields);
  void removeSelected();

  void setValue(const QVariant& rows) override;
  QVariant value() const override;
  void setReadOnlyState(bool readOnly) override;

 signals:
  void assignWanted();  // several at once
  void removeWanted();
  void numberTaken();

 protected:
  bool eventFilter(QObject* object, QEvent* event) override;

 private:
  struct Line {
    std::vector<BoundControl*> controls;
    QVariant number;  // as last accepted
  };

  void createLine();
  void showLines(size_t count);
  void showName(size_t line, size_t field);
  void numberTyped(size_t line);
  std::vector<size_t> selectedLines() const;
  void extendSelection(int line);
  bool takesClick(int line, Qt::KeyboardModifiers modifiers);
  bool takesKey(int line, int column, const QKeyEvent& key);
  TVEdit* numberEdit(size_t line) const;
  int columnOf(size_t field) const;

  const FieldSpec& spec_;
  TMyDatabase& database_;
  const PickWanted pick_;
  QTableWidget* table_;
  QHBoxLayout* buttons_;
  QPushButton* assign_;
  QPushButton* remove_;
  std::vector<Line> lines_;
  size_t shown_ = 0;
  int anchor_ = 0;  // the line from which Shift selects
  PanelModel model_ = PanelModel::Drovanteer10;
  bool readOnly_ = false;
};
