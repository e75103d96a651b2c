/*
 * Declares the port editor as a TZeltForm that overrides the reactions to fields and buttons, the
 * check and the completion.
 */
#pragma once

#include "windows/editor/TZeltForm.h"

// Communication ports of this computer.
class TE_PortFrm : public TZeltForm {
 public:
  explicit TE_PortFrm(Workspace& workspace);

 protected:
  void fieldChanged(const QString& column) override;
  void buttonPressed(const QString& column) override;
  void ValidateRecord(const Row& record) override;
  void complete(Row& changes) override;
};
