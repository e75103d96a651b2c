#pragma once

#include "core/site/TDataModule1.h"
#include "database/TFlushTable.h"
#include "windows/editor/TBulkSaveOptionsForm.h"

// Gives fields of one record to many others of its table, some hundred in each step and transaction. Records that the
// editor's checks refuse stay as they are.
class BulkSave {
 public:
  // Stores one record within the transaction, and what follows from that.
  using Store = std::function<void(const QVariantList& key, const Row& fields)>;

  BulkSave(TDataModule1& site, const EditorSpec& spec, const QString& table, int system, const BulkSaveOptions& options,
           const Row& fields, Store store);

  int count();
  int step();  // how many are done, the refused ones included

  const std::vector<QVariantList>& lastChanged() const { return lastChanged_; }  // by the last step
  int changed() const { return changed_; }
  QString report() const;

 private:
  void apply(const QVariantList& key, const Row& record);
  Row fieldsFor(PanelModel model) const;

  TDataModule1& site_;
  const EditorSpec& spec_;
  const TableSchema& schema_;
  const int system_;
  const BulkSaveOptions options_;
  const Row fields_;
  const Store store_;
  TFlushTable table_;
  int next_;  // number, when records are created
  int done_ = 0;
  int changed_ = 0;
  QString refusal_;  // the first one
  std::vector<QVariantList> lastChanged_;
};
