#pragma once

#include "windows/editor/TZeltForm.h"

// An editor of groups that users have. Users keep the number of a group that was deleted, and a new one gets the lowest
// free number: whoever would get what the new group allows is named before it is saved.
class GroupEditor : public TZeltForm {
 public:
  using TZeltForm::TZeltForm;

 protected:
  QStringList doubts(const std::set<int>& panels) override;

 private:
  QString doubtAboutUsers(std::set<int> panels) const;
};
