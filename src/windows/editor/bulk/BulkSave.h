#pragma once

#include <map>

#include "core/site/TDataModule1.h"
#include "database/TFlushTable.h"
#include "windows/editor/bulk/TBulkSaveOptionsForm.h"

// Gives fields of one record to many others of its table, some hundred in each step and transaction. Records that the
// editor would refuse with these fields stay as they are.
class BulkSave {
 public:
  // Stores one record within the transaction, and what follows from that.
  using Store = std::function<void(const QVariantList& key, const Row& fields)>;

  BulkSave(TDataModule1& site, const EditorSpec& spec, const QString& table, const QVariantList& source,
           const BulkSaveOptions& options, const Row& fields, Store store);

  int count() const { return options_.CreateNew ? options_.LastNo - options_.FirstNo + 1 : existing(); }
  int existing() const;
  int step();  // how many are done, the refused ones included; INT_MAX when there are no more

  const std::vector<QVariantList>& lastChanged() const { return lastChanged_; }  // by the last step
  int changed() const { return changed_; }
  QString report() const;

 private:
  void apply(const QVariantList& key, const Row& record);
  void requireReferences(int panel);
  int panelOf(const QVariantList& key) const;
  PanelModel modelOf(int panel) const;
  Row fieldsOf(PanelModel model, Row fields) const;

  // These throw a Refusal when the record can't take the fields.
  Row fieldsFor(int panel, const Row& record) const;
  void giveName(int panel, const Row& record, Row& fields) const;
  void giveWordsOfName(int panel, Row& fields) const;
  int sameWordOn(int panel, int word) const;
  int wordOn(int panel, const QString& word) const;

  TDataModule1& site_;
  const EditorSpec& spec_;
  const TableSchema& schema_;
  const int system_;
  const int sourcePanel_;
  const BulkSaveOptions options_;
  const Row fields_;
  const Store store_;
  TFlushTable table_;
  int next_;  // number, when records are created
  int done_ = 0;
  int changed_ = 0;
  std::map<int, QString> missing_;  // what the fields name and a panel lacks
  QString refusal_;                 // the first one
  QString last_ = "0";
  bool isCutShort_ = false;  // the command queue is nearly full
  std::vector<QVariantList> lastChanged_;
};
