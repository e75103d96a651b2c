#pragma once

#include "windows/editor/pages/FieldControls.h"

class QAbstractButton;
class QLabel;

// One field on the pages of an editor: its control, what stands around it, and how both follow the declaration.
class RecordField {
 public:
  RecordField(const FieldSpec& spec, const TableSchema& table, TMyDatabase& database, const PickWanted& pick);

  const FieldSpec* spec;
  BoundControl* control = nullptr;  // none for what holds no value
  QWidget* widget = nullptr;
  QLabel* label = nullptr;
  QAbstractButton* button = nullptr;
  std::vector<QWidget*> around;  // label, unit and button

  const Look& look() const { return look_; }  // as it is now
  Row values() const;                         // of its columns, as the control has them

  void load(const Row& record, const Shown& shown);
  // The editor can lock the field, or disable it.
  void showState(const Shown& shown, bool readOnly, bool isAllowed);
  void followChange(const Shown& shown);  // the operator has changed a field that this one follows
  void showInstead(const Row& values);

  void keepAsShown() { asShown_ = values(); }
  const Row& asShown() const { return asShown_; }
  bool isChanged() const { return values() != asShown_; }
  bool showsOwnValue() const { return showsOwnValue_; }  // one in place of the stored one

  // Those whose range a save checks: all of them, or only the ones that were typed into.
  std::vector<TVEdit*> editsToCheck(bool all) const;

 private:
  void showLook(const Shown& shown);
  void showLabel(const QString& text);
  void showNumber(TVEdit& edit, const Look& look, PanelModel model);
  void showBoxes(const Shown& shown);

  PickWanted pick_;
  Look look_;
  int usualLength_ = 0;  // of a text
  Row asShown_;
  bool showsOwnValue_ = false;
};
