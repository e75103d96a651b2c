#pragma once

#include <QCheckBox>
#include <QMap>

#include "windows/editor/EditorSpec.h"

class EditorWindow;
struct TableSchema;

// "Create for All Drovanteers in System": which panels get the shown record, and as what. The editor checks the record
// once, asks for the keys, and writes them all in one transaction.
class AllPanelsSave {
 public:
  AllPanelsSave(EditorWindow& window, const EditorSpec& spec, const TableSchema& schema);

  QCheckBox* box() const { return box_; }  // for the window to take
  bool isWanted() const { return box_->isChecked(); }

  // The shown key on every panel that is admitted, but for those whose record the operator wants to keep. Cancel ends
  // the step.
  std::vector<QVariantList> askKeys(const QVariantList& shown);

  Row fitted(const Row& record, int from, const QVariantList& key);  // a Refusal when that panel can't take it
  void tellRemarks();                                                // of the editor's own fitting

 private:
  void fitField(const FieldSpec& field, PanelModel from, const Shown& target, bool isNew, Row& record) const;

  EditorWindow& window_;
  const EditorSpec& spec_;
  const TableSchema& schema_;
  QCheckBox* box_;
  QMap<QString, QStringList> remarks_;  // each with its panels
};
