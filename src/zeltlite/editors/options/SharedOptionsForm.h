#pragma once

#include "core/work/defaults/DefaultRecords.h"
#include "windows/editor/TZeltForm.h"

// An editor of a few fields in the row of a panel's system options. A row that it has to make gets the default options:
// empty ones would switch tamper monitoring off with the next download.
class SharedOptionsForm : public TZeltForm {
 public:
  using TZeltForm::TZeltForm;

 protected:
  // The row may have been made for the other options, while the panel's own of these were never uploaded.
  bool replacesUnseen(int panel, const Row& row) override {
    const auto isUnknown = [&](const RecordField& field) { return row.isNothing(field.spec->name()); };
    return std::ranges::all_of(pages().fields(), isUnknown) && TZeltForm::replacesUnseen(panel, {});
  }

  void WriteRecord(const Row& changes) override {
    Row row = database().exists(table(), key()) ? Row() : defaultSystemOptions(model());
    row.merge(changes);
    TZeltForm::WriteRecord(row);
  }
};
