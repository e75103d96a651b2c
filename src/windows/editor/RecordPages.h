#pragma once

#include <QTabWidget>

#include "windows/editor/EditorSpec.h"
#include "windows/widgets/BoundControl.h"

class QAbstractButton;
class QGridLayout;
class QLabel;
class TMyDatabase;
class TVEdit;
struct TableSchema;

// The pages of a record editor: its controls, laid out in groups, and the
// record that they show. What the operator has changed is what differs from the
// record as it was shown.
class RecordPages : public QTabWidget {
  Q_OBJECT

 public:
  struct Field {
    const FieldSpec* spec;
    BoundControl* control;  // nullptr: a label
    QWidget* widget;
    std::vector<QWidget*> around;  // label, unit and button
    QAbstractButton* button;
  };

  RecordPages(const std::vector<PageSpec>& pages, const TableSchema& table, TMyDatabase& database);

  void load(const Row& record);
  void keepAsShown() { shown_ = values(); }
  const Row& shown() const { return shown_; }
  Row values() const;   // every field, typed as the table has it
  Row changes() const;  // those that differ from the record as shown
  Row defaults(PanelModel model) const;

  const std::vector<Field>& fields() const { return fields_; }
  const Field& field(const QString& column) const;
  template <class Control>
  Control* control(const QString& column) const {
    return dynamic_cast<Control*>(field(column).widget);
  }
  void showPageOf(const QWidget* widget);
  int number(const QString& column, int whenNothing = 0) const;
  QString text(const QString& column) const;
  void setValue(const QString& column, const QVariant& value);

  // Value kinds, enabled and visible controls, for this panel model. The
  // function can forbid more.
  void showStates(PanelModel model, bool readOnly, const std::function<bool(const QString& column)>& isEnabled);

 signals:
  void changed(const QString& column);
  void pickWanted(TVEdit& edit, const SearchListInfo& list);

 private:
  QWidget* createGroup(const GroupSpec& group, int labelWidth);
  void addField(QGridLayout& grid, int row, int column, const FieldSpec& spec, bool isTable);
  bool holds(const std::vector<Condition>& conditions) const;

  const TableSchema& table_;
  TMyDatabase& database_;
  std::vector<Field> fields_;
  Row shown_;
  bool loading_ = false;
};
