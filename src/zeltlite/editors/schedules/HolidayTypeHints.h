#pragma once

#include "windows/editor/TZeltForm.h"

inline constexpr int kHolidayTypes = 8;
inline constexpr int kFirstHolidayType = 7;  // the bit of type 1 in the days of a time zone

// An editor whose boxes tell the names of the panel's holiday types, also when these are changed meanwhile.
class HolidayTypeHints : public TZeltForm {
 public:
  HolidayTypeHints(Workspace& workspace, const EditorSpec& spec);

 protected:
  void panelShown() final { ShowHolidayTypeHints(); }
  virtual void ShowHolidayTypeHints() = 0;

  QHash<int, QString> holidayTypeNames(int firstBit) const;  // by the bits of their boxes
};
