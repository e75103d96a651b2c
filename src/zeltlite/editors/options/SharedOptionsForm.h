#pragma once

#include "core/work/defaults/DefaultRecords.h"
#include "windows/editor/TZeltForm.h"

// An editor of a few fields in the row of a panel's system options. A row that it has to make gets the default options:
// empty ones would switch tamper monitoring off with the next download.
class SharedOptionsForm : public TZeltForm {
 public:
  using TZeltForm::TZeltForm;

 protected:
  void WriteRecord(const Row& changes) override {
    Row row = database().exists(table(), key()) ? Row() : defaultSystemOptions(model());
    row.merge(changes);
    TZeltForm::WriteRecord(row);
  }
};
