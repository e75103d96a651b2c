#pragma once

#include <optional>
#include <vector>

#include "core/records/PanelModel.h"
#include "database/Row.h"

// A rule of a door controller's macro names its operand by one value, RULEn_CALCVAL; only that travels. People know it
// as a kind and a number: "Door Open" 26.

// One kind of operand: the values from ID to MaxID stand for the numbers from the low to the high value. Some kinds
// have four numbers for each controller.
struct TMacroData {
  QString Description;
  int place = 0;  // in its list, as RULEn_EVNTRLY holds it; 0 is "None"
  int Ctrl = 1;
  int ID = 0;
  int MaxID = 0;
  int MinValue = 0;
  int MaxValue = 0;
  bool RangeUsesCtrl = false;

  int GetLowValue() const { return RangeUsesCtrl ? MinValue + 4 * (Ctrl - 1) : MinValue; }
  int GetHighValue() const { return RangeUsesCtrl ? MinValue + 4 * Ctrl - 1 : MaxValue; }
  int MapValue(int value) const;  // the number that a value stands for; 0 when it isn't of this kind
  int valueOf(int number) const { return ID == 0 ? 0 : ID + number - GetLowValue(); }
  PanelModelSet models() const;  // whose controllers know it
};

// V8 panels have 16 areas, and their controllers other values for them.
namespace MacroValue {
inline constexpr int V8AreaSecure = 513;
inline constexpr int V8AreaInAlarm = 529;
inline constexpr int TimeZone = 545;
inline constexpr int Input = 769;
inline constexpr int AreaSecure = 4091;
inline constexpr int AreaInAlarm = 4190;
}  // namespace MacroValue

// The kinds that the rules of one controller choose from.
class MacroKinds {
 public:
  static constexpr int kActivate = 5;  // the rule that is the macro's target; those before it are its conditions
  static const char* tableOf(int rule) { return rule == kActivate ? "DRMCLSTO" : "DRMCLSTI"; }

  MacroKinds(const Rows& table, int controller);  // all rows, in key order

  const std::vector<TMacroData>& all() const { return kinds_; }  // by their places, without the closing row
  const TMacroData* kindOf(int value) const;                     // nullptr for 0, and for a value that no kind covers

  // Sets the rule's RULEn_EVNTRLY and RULEn_NUMBER by its value, where a kind covers that.
  void mapRule(Row& macro, int rule) const;

 private:
  std::vector<TMacroData> kinds_;
};

inline QString ruleField(int rule, const char* name) {  // "RULE2_CALCVAL"
  return QString("RULE%1_%2").arg(rule).arg(name);
}
