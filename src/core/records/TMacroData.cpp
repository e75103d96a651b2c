/*
 * Translates the operand value of a macro rule into a kind and a number. The constructor makes the
 * kinds from the table's rows, kindOf() tries them in turn through MapValue(), and mapRule()
 * writes the result into the macro's row.
 */
#include "core/records/TMacroData.h"

int TMacroData::MapValue(int value) const {
  // With ID 513 and low value 1, value 515 is number 3.
  const int number = value - ID + GetLowValue();
  return value != 0 && ID <= value && value <= MaxID && number <= GetHighValue() ? number : 0;
}

PanelModelSet TMacroData::models() const {
  if (ID == MacroValue::V8AreaSecure || ID == MacroValue::V8AreaInAlarm) return Models::V8;
  if (ID == MacroValue::AreaSecure || ID == MacroValue::AreaInAlarm) return Models::Drovanteer10;
  return Models::All;
}

// A kind ends where the next one begins; the last row only says where.
MacroKinds::MacroKinds(const Rows& table, int controller) {
  // The rows must come with rising ID: starts at 513 and 529 make the first kind 513 to 528. The
  // test adds to place because size() - 1 would wrap round for an empty table.
  for (size_t place = 0; place + 1 < table.size(); ++place) {
    const Row& row = table[place];
    kinds_.push_back({.Description = row.text("DESCRIPTION"),
                      .place = int(place),
                      .Ctrl = controller,
                      .ID = row.integer("ID"),
                      .MaxID = table[place + 1].integer("ID") - 1,
                      .MinValue = row.integer("MINVALUE"),
                      .MaxValue = row.integer("MAXVALUE"),
                      .RangeUsesCtrl = row.boolean("RANGEUSESCTRL")});
  }
}

const TMacroData* MacroKinds::kindOf(int value) const {
  for (const TMacroData& kind : kinds_)
    if (kind.MapValue(value) != 0) return &kind;
  return nullptr;
}

void MacroKinds::mapRule(Row& macro, int rule) const {
  const int value = macro.integer(ruleField(rule, "CALCVAL"));
  // Without a kind both fields keep what they held.
  if (const TMacroData* kind = kindOf(value))
    macro.set(ruleField(rule, "EVNTRLY"), kind->place).set(ruleField(rule, "NUMBER"), kind->MapValue(value));
}
