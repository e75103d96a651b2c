#pragma once

#include "windows/editor/TZeltForm.h"

// Panels: how each is reached, and of what model it is.
class TE_DrovaFrm : public TZeltForm {
 public:
  explicit TE_DrovaFrm(Workspace& workspace);

 protected:
  void loaded() override;
  void panelShown() override;
  void fieldChanged(const QString& column) override;
  bool isFieldEnabled(const QString& column) const override;
  void ValidateRecord(const Row& record) override;
  void complete(Row& changes) override;
  void WriteRecord(const Row& changes) override;
  bool isAllowed(EditorCommand command) const override;
  void carryOut(EditorCommand command) override;
  void Delete1Click() override;

 private:
  std::optional<PanelModel> shownModel() const;
  bool isStoredAs(PanelModel model) const;
  void modelChosen();
  void authenticationChosen();
  void showModeHints();
  void showTeachDevice();
  void pickTeachDevice();
  void checkRoute(const Row& record);
  void checkPort(const Row& record);
  void transferDescriptions(RequestType request);

  bool asksAboutKvz_ = false;  // a V8 panel has been chosen, and nobody has said whether its KVZ module is there
};
