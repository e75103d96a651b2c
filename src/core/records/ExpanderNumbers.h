#pragma once

// Doors and lifts from 17 on belong to expanders, four to each.
inline constexpr int kFirstDoor = 17;
inline constexpr int kDoorsOfExpander = 4;
constexpr int expanderOf(int doorOrLift) {
  return doorOrLift < kFirstDoor ? 0 : (doorOrLift - kFirstDoor) / kDoorsOfExpander + 1;
}

// Expanders have 16 inputs on V8 panels, and 32 on newer ones. A newer panel that has taken the place of a V8 may keep
// the old numbers: this bit in the FLAGS of its system options says so.
inline constexpr int kV8Numbering = 8;
