#pragma once

#include <QTabWidget>

#include "windows/editor/EditorSpec.h"
#include "windows/editor/pages/RecordField.h"

class QGridLayout;

// The pages of a record editor: its controls, laid out in groups, and the record that they show. What the operator has
// changed is what differs from the record as it was shown.
class RecordPages : public QTabWidget {
  Q_OBJECT

 public:
  RecordPages(const std::vector<PageSpec>& pages, const TableSchema& table, TMyDatabase& database);

  // Whose record is shown next; ranges, defaults and states go by it.
  void setOwner(PanelModel model, const Row& key);
  PanelModel model() const { return model_; }

  void load(const Row& record);
  // In place of the stored or default values, without the operator: no change to be asked about.
  void showInstead(const Row& values);
  void keepAsShown();
  const Row& shown() const { return shown_; }
  Row values() const;        // every field, typed as the table has it
  Row changes() const;       // those that differ from the record as shown
  bool isModified() const;   // also when something was typed that is no value, such as half a date
  Row wholeChanges() const;  // with the other columns of a field that was changed
  Row toWrite() const;       // these, and what is shown in place of stored values

  Row defaults() const { return defaults(model_, key_); }
  Row defaults(PanelModel model, const Row& key) const;  // of another record than the shown one
  // A new record has another owner. Fields that the operator hasn't touched take their defaults anew; the function
  // shows what follows from that.
  void takeDefaultsAnew(const std::function<void()>& showStates);

  const std::vector<RecordField>& fields() const { return fields_; }
  const RecordField& field(const QString& column) const;  // the first that has it
  template <class Control>
  Control* control(const QString& column) const {
    return dynamic_cast<Control*>(field(column).widget);
  }
  void showPageOf(const QWidget* widget);

  // Also of the key, and of columns that no control shows.
  QVariant value(const QString& column) const;
  int number(const QString& column, int whenNothing = 0) const { return now().number(column, whenNothing); }
  QString text(const QString& column) const { return value(column).toString(); }
  void setValue(const QString& column, const QVariant& value);  // as if the operator had done it
  void setValues(const Row& values);                            // likewise; columns without a field are passed over

  // Looks, enabled and visible controls. The function can forbid more.
  void showStates(bool readOnly, const std::function<bool(const QString& column)>& isEnabled);

  // A panel's own values stop no save: an edit is checked in a new record, when it was changed, and when a field that
  // it follows was.
  std::vector<TVEdit*> editsToCheck(bool isNew) const;

 signals:
  void changed(const QString& column);
  void pickWanted(TVEdit& edit, const SearchListInfo& list);

 private:
  // A group or a page, and the fields on it.
  struct Frame {
    QWidget* widget;
    size_t first;
    size_t end;
  };

  QWidget* createGroup(const GroupSpec& group, int labelWidth);
  void addField(QGridLayout& grid, int row, int column, const FieldSpec& spec, bool isTable);
  void fieldChanged(const FieldSpec& spec);
  void hideEmptyFrames();
  Shown now() const;

  const TableSchema& table_;
  TMyDatabase& database_;
  std::vector<RecordField> fields_;
  std::vector<Frame> frames_;
  PanelModel model_ = PanelModel::Drovanteer10;
  Row key_;
  Row loaded_;
  Row shown_;
  bool loading_ = false;
};
