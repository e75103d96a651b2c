#pragma once

#include "windows/editor/TZeltForm.h"

// Inputs: what they report to depends on their type and on the panel's model.
class TEd_InputFrm : public TZeltForm {
 public:
  explicit TEd_InputFrm(Workspace& workspace);

 protected:
  void fieldChanged(const QString& column) override;
  void buttonPressed(const QString& column) override;

 private:
  void chooseHelpFile();
};
