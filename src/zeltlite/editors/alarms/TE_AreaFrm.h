#pragma once

#include "windows/editor/TZeltForm.h"

// Areas. Whether an area is global to linked panels is a bit of the panel's link record.
class TE_AreaFrm : public TZeltForm {
 public:
  explicit TE_AreaFrm(Workspace& workspace);

 protected:
  void loaded() override;
  bool isFieldEnabled(const QString& column) const override;
  void WriteRecord(const Row& changes) override;
  void saved(const Row& changes) override;
  void DeleteShownRecord() override;
  void deleted() override;

 private:
  std::optional<Row> panelLink() const;
  bool hasGlobalBit() const;
  void setGlobal(bool global, bool download);
  void warnOfMissingLink();

  bool globalChanged_ = false;  // by the save in hand
};
