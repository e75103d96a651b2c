#pragma once

#include "windows/editor/TZeltForm.h"

// Time zones: up to eight periods, each with its days of the week and holiday types.
class TE_TimeZonesFrm : public TZeltForm {
 public:
  explicit TE_TimeZonesFrm(Workspace& workspace);

 protected:
  void panelShown() override;
};
